// The table of the application options: stored id, defaults, and how the settings window shows each.
#pragma once

#include "core/settingPage.h"

struct PluginPrefs;

setting::Rows<PluginPrefs> optionRows();
std::span<const setting::Page> optionPages(); // of the settings window
