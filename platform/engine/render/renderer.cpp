#include "render/renderer.h"

#include <atomic>

namespace Lumora::Render {

// Until there are pictures: every commit is done at once.
struct Renderer::Impl {
    Events events;
    std::atomic<std::uint64_t> level{0};
    std::atomic<bool> paused{false};
};

Renderer::Renderer(Events events) : impl(std::make_unique<Impl>()) {
    impl->events = std::move(events);
}
Renderer::~Renderer() = default;
void Renderer::commit(NodeRef, std::uint64_t level, float, float) {
    impl->level = level;
}
std::uint64_t Renderer::imageLevel() const {
    return impl->level;
}
void Renderer::stop() {}
void Renderer::pause() {
    impl->paused = true;
}
void Renderer::proceed() {
    impl->paused = false;
}
void Renderer::restart() {}
bool Renderer::paused() const {
    return impl->paused;
}
void Renderer::resetFailure() {}
void Renderer::setRegion(const Region&) {}
void Renderer::setSubSampling(int) {}
void Renderer::setClayMode(int) {}
RenderResultStatistics Renderer::statistics() const {
    return {};
}
GeometryStatistics Renderer::geometryStatistics() const {
    return {};
}
TexturesStatistics Renderer::texturesStatistics() const {
    return {};
}
ResourceStatistics Renderer::memory() const {
    return {};
}
PictureRef Renderer::picture(int, Encoding) const {
    return nullptr;
}
std::shared_ptr<const DeepPicture> Renderer::deepPicture() const {
    return nullptr;
}
std::vector<ApiRenderEngine::PickIntersection> Renderer::pick(int, int, std::size_t, bool) const {
    return {};
}
void Renderer::failNext() {}
void Renderer::setSampleLimit(int) {}

bool renderPreview(const NodeRef&, int, int, int, float, bool, float*) {
    return false;
}

} // namespace Lumora::Render
