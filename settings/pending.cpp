// Services that are declared but not built yet: each answers so that its callers go on.
#include "settings/settings.h"

// clang-format off
void Settings::fillDialog(SettingsDialog*) {}
