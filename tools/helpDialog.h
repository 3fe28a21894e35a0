// The help window.
#pragma once

#include "c4d.h"

class HelpDialog : public GeDialog {};
