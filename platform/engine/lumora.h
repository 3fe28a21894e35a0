// The render engine's interface. Everything is static or goes to an object held by pointer; a failure is false, null, 0
// or empty, never an exception. Texts are UTF-8. Calls may come from any thread.
#pragma once

#include "lumora/files.h"
#include "lumora/items.h"
#include "lumora/manage.h"
#include "lumora/render.h"
#include "lumora/scripts.h"
