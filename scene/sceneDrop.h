// A send or an update that cannot come to its end.
#pragma once

#include <exception>

// Nothing of the scene stays in the engine, so that there is room to go on and to save. The user is told why.
void dropScene(const std::exception& reason);
