// The host application's interface.
#pragma once

#include <cstdint>
