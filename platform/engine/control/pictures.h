// Pictures of the render result in the form that callers ask for.
#pragma once

#include "files/colors.h"
#include "render/renderer.h"

#include <mutex>
#include <optional>

namespace Lumora {

// How a picture is to come out.
struct PictureForm {
    std::int32_t bufferType = bufferType::bytes;
    std::int32_t colorSpace = namedColorSpace::sRgb;
    std::shared_ptr<const ApiOutputColorSpaceInfo> info; // with colour space 1000
    std::int32_t premultipliedAlpha = premultipliedAlpha::none;

    PictureForm() = default;
    PictureForm(std::int32_t bufferType, const OutputColorSpace& space, std::int32_t premultipliedAlpha);
    OutputColorSpace space() const { return info ? OutputColorSpace(info.get()) : OutputColorSpace(colorSpace); }
};

// What grabs deliver.
class AsyncTonemap {
public:
    PictureForm form() const;
    void setForm(PictureForm form);
    std::vector<std::int32_t> passes() const;
    void setPasses(std::vector<std::int32_t> passes);

private:
    mutable std::mutex mutex;
    PictureForm current;
    std::vector<std::shared_ptr<const ApiOutputColorSpaceInfo>> known; // callers may still look at earlier ones
    std::vector<std::int32_t> wanted{renderPass::beauty};
};

// RGBA floats, top row first, in the form's colours; empty without a picture of the pass.
struct FloatPicture {
    std::uint32_t width = 0, height = 0;
    std::vector<float> pixels;
};
std::optional<FloatPicture> renderedPicture(const Render::Renderer& renderer, std::int32_t pass,
                                            const PictureForm& form, bool forScreen = false);

} // namespace Lumora
