// The renderer: takes a scene from the node store, renders it in the background, hands out pictures and statistics.
#pragma once

#include "snapshot.h"

#include <array>
#include <functional>

namespace Lumora::Render {

// One image, top row first. Light is linear sRGB, its colour premultiplied by alpha; facts and mattes are plain
// numbers.
struct Picture {
    int width = 0, height = 0;
    int pass = 0;
    std::vector<float> pixels; // RGBA
};
using PictureRef = std::shared_ptr<const Picture>;

enum class Encoding {
    linear,  // as rendered
    exposed, // brightness and colours as the imager has them, without its curves
    mapped,  // the curves applied too, then made linear again
};

// A rectangle of the image in pixels; off: the whole image.
struct Region {
    bool on = false;
    int x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    bool operator==(const Region&) const = default;
};

// One deep sample list a pixel.
struct DeepSample {
    float front = 0, back = 0; // distance from the camera
    std::array<float, 4> color{};
};
struct DeepPicture {
    int width = 0, height = 0;
    std::vector<std::vector<DeepSample>> pixels;
    std::vector<int> passes; // that its file holds besides the beauty
};

class Renderer {
public:
    // Called on the renderer's threads while it holds no lock.
    struct Events {
        std::function<void()> newImage;
        std::function<void()> failure;
        std::function<void(const std::string&)> log;
    };

    explicit Renderer(Events events);
    ~Renderer();

    // The committed state of the render target, null without one, at a change level and a time of its graph. Returns
    // at once. When the image begins anew, samples, progress and state are already reset.
    void commit(NodeRef target, std::uint64_t level, float time, float framesPerSecond);
    std::uint64_t imageLevel() const;

    void stop(); // until the next commit with a change, or restart
    void pause();
    void proceed(); // goes on after a pause
    void restart();
    bool paused() const;
    void resetFailure();

    void setRegion(const Region& region);
    void setSubSampling(int size); // 1, 2 or 4 pixels in a row and column share one sample while the image is young
    void setClayMode(int mode);    // 0 off, 1 grey, 2 coloured

    RenderResultStatistics statistics() const; // its passes in the order in which files and layers list them
    GeometryStatistics geometryStatistics() const;
    TexturesStatistics texturesStatistics() const;
    ResourceStatistics memory() const;
    std::shared_ptr<Picture>
    picture(int pass, Encoding encoding) const; // a new one; null before the first image; unknown pass: null
    std::shared_ptr<const DeepPicture> deepPicture() const; // null unless the kernel asks for it and the frame is done
    // Nearest first.
    std::vector<ApiRenderEngine::PickIntersection> pick(int x, int y, std::size_t room, bool filterDuplicates) const;

    void announce(); // a new-image event, soon

    // For tests.
    void failNext();                  // the next sample fails
    void setSampleLimit(int samples); // at most so many samples a frame, 0 as the scene says

private:
    struct Impl;
    std::unique_ptr<Impl> impl;
};

// A material on a ball, or a texture spread over the picture, apart from the running render: linear RGBA, top row
// first. Of a material the type `texture` gives its plain color, and 3 the same with its opacity. False leaves the
// pixels grey.
bool renderPreview(const NodeRef& node, int width, int height, int samples, float objectSize, int type, float* pixels);

} // namespace Lumora::Render
