// The window that makes and orders AOV nodes.
#pragma once

#include "c4d.h"

class RenderAovManager : public GeDialog {};
