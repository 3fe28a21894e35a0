// What this module is called, and its version.
#pragma once

#include "lumora.h"

constexpr const char* kEdition = "Lumora X";
constexpr const char* kModuleVersionText = "2022.1-RC1-[r2]";
constexpr const char* kEngineSdkText = "2022.1 RC 1";
constexpr std::int32_t kModuleVersion = Lumora::kVersion; // stored in documents and given to other plug-ins
