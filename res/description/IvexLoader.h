// Parameters of the package loader.
#pragma once

namespace ivexParam {
enum : int {
    size = 10000,
    file = 10001,
    showBoxes = 10002,
    pointShare = 10003, // percent
    reloadButton = 10013,
    standaloneButton = 10014,
    helpButton = 10015,
};
}
