// The host application's interface.
#pragma once

#include "c4d/ids.h"
#include "c4d/container.h"
#include "c4d/customdata.h"
#include "c4d/document.h"
#include "c4d/node.h"
#include "c4d/object.h"
#include "c4d/parallel.h"
#include "c4d/tag.h"
#include "c4d/types.h"
#include "c4d/vector.h"
