// One image in the making: a world, a camera and the film that fills up. Pictures can be taken at any time.
#pragma once

#include "render/film/film.h"
#include "render/film/imager.h"
#include "render/integrator.h"

namespace Lumora::Render {

class Rendering {
public:
    struct Options {
        Region region;
        int subSampling = 1, clayMode = 0;
        float time = 0, framesPerSecond = 25;
    };
    using Cancelled = std::function<bool()>;

    // Null when it was given up; `previous` lends what lies outside of a render region.
    static std::shared_ptr<Rendering> begin(WorldBuilder& builder, const NodeRef& target, const Options& options,
                                            const Rendering* previous, const Cancelled& cancelled);

    // More samples for each pixel (or one for one pixel of each block, while the image is young). False when given up.
    bool step(Workers& workers, const Cancelled& cancelled);
    void refine(Workers& workers, double seconds); // denoises when it is time; `seconds`: that the image renders

    bool finished() const { return samples >= maxSamples && infoSamples >= maxInfoSamples; }
    bool done() const { return finished() && completed == samples; }
    bool empty() const { return film.width() == 0; }
    void setMaxSamples(int count) { maxSamples = std::uint32_t(count); }
    void setLook(const NodeRef& target); // what is made of the light: tone mapping and composed outputs

    std::shared_ptr<Picture> picture(int pass, Encoding encoding) const;
    std::shared_ptr<const DeepPicture> deepPicture() const;
    std::vector<ApiRenderEngine::PickIntersection> pick(int x, int y, std::size_t room, bool filterDuplicates) const;

    std::shared_ptr<const World> world;
    Kernel kernel;
    Film film;
    std::atomic<std::uint32_t> samples{0}, maxSamples{0}, infoSamples{0}, maxInfoSamples{0}, denoisedSamples{0};

private:
    Rendering(std::shared_ptr<const World> world, const Kernel& kernel, Camera camera, int width, int height,
              std::vector<Pass> passes);
    std::uint32_t samplesAtOnce(std::uint32_t left) const;
    void denoisePasses(Workers& workers);
    std::vector<float> pixels(int index) const;
    std::vector<float> pixelsOf(int pass) const;
    std::shared_ptr<const Imager> currentImager() const;
    bool shines(int pass) const;                // light alone, where it covers nothing
    NodeRef outputNode(const Pass& pass) const; // null: it is no output

    Camera camera;
    LightGuide guide;
    Integrator integrator;
    Film::Area area, firstArea; // where pixels are rendered, and where they get their first sample
    int blockSize = 1, blockStep = 0;
    double pace = 0;                         // seconds that the last sample took
    std::atomic<std::int64_t> completed{-1}; // samples at that time
    double lastDenoised = 0;                 // seconds
    struct Denoiser {
        bool onlyAtTheEnd = false;
        int interval = 20; // seconds
        std::uint32_t minSamples = 10;
        float original = 0; // share of the noisy picture that stays
    };
    mutable std::mutex mutex; // of what follows
    Denoiser denoiser;
    std::shared_ptr<const Imager> imager;
    NodeRef outputs;                                                                 // their group
    std::vector<std::pair<int, std::shared_ptr<const std::vector<float>>>> denoised; // by pass
    mutable std::shared_ptr<const DeepPicture> deep;                                 // once somebody asked
};

} // namespace Lumora::Render
