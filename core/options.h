// The table of the application options: stored id, defaults, and how the settings window shows each.
#pragma once

#include "core/setting.h"

struct PluginPrefs;

setting::Rows<PluginPrefs> optionRows();
