// Clean pictures from few samples.
#pragma once

#include "render/workers.h"

#include <vector>

namespace Lumora::Render {

// Removes noise: pixels take on their neighbours where surface and colour go on. `error` says how far each may be off.
std::vector<float> denoise(std::vector<float> noisy, const std::vector<float>& albedo, const std::vector<float>& normal,
                           const std::vector<float>& error, int width, int height, Workers& workers);

} // namespace Lumora::Render
