#include "blend2d.h"
