// Stored images of the live viewer, for comparing and saving.
#pragma once

#include <memory>

class ImageManager {};

extern std::unique_ptr<ImageManager> imageManager;
