// Parameters of the render video post.
#pragma once

namespace videoPostParam {
enum : int {
    aovInputCount = 1800, // of the AOV output group
    firstAovInput = 3600, // 16 links
    aovCount = 3700,      // render AOVs
    firstAov = 3740,      // their links
};
}
