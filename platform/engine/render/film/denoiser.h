// Clean pictures from few samples.
#pragma once

#include "render/workers.h"

#include <vector>

namespace Lumora::Render {

// Removes noise: pixels take on their neighbours where surface and colour go on. `error` says how far each may be off,
// `weight` how much each counts for the others.
std::vector<float> denoise(std::vector<float> noisy, const std::vector<float>& albedo, const std::vector<float>& normal,
                           const std::vector<float>& error, int width, int height, Workers& workers,
                           const std::vector<float>& weight = {});

// The same for a picture with an alpha channel, in which shadows on the background may be.
std::vector<float> denoiseCutOut(std::vector<float> noisy, std::vector<float> albedo, const std::vector<float>& normal,
                                 const std::vector<float>& error, int width, int height, bool showsSky,
                                 Workers& workers);

} // namespace Lumora::Render
