// Services that are declared but not built yet: each answers so that its callers go on.
#include "settings/settings.h"
#include "settings/window/settingsDialog.h"

// clang-format off
void Settings::fillDialog(SettingsDialog*) {}
void SettingsDialog::setDocument(BaseDocument*) {}
void SettingsDialog::showPage(Int32, Int32) {}
