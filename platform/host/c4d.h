// The host application's interface.
#pragma once

#include "c4d/ids.h"
