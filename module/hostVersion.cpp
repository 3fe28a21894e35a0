#include "module/hostVersion.h"

const std::int32_t kHostVersion = LUMORA_HOST_VERSION;
const char* const kHostVersionText = LUMORA_HOST_NAME;
