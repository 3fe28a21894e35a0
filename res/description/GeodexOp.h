// Parameters of the Geodex operator, which joins the shapes below it.
#pragma once

namespace geodexOpParam {
enum : int { operation = 1179, smoothing = 1180, bounds = 1183 };
}
