#include "c4d.h"
