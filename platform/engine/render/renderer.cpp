#include "render/renderer.h"

#include "render/film/outputs.h"
#include "render/rendering.h"

#include <chrono>
#include <stdexcept>
#include <utility>

namespace Lumora::Render {

namespace {

using Clock = std::chrono::steady_clock;
constexpr int kMostGivenUp = 3;

enum class Change { none, limit, look, scene };

// What an edit of the render target asks for: nothing, another sample limit, the same light shown otherwise, or a new
// image.
Change changeBetween(const NodeRef& before, const NodeRef& after) {
    if (before == after) return Change::none;
    if (!before || !after || before->inputs.size() != after->inputs.size()) return Change::scene;
    Change change = Change::none;
    const auto isInput = [&](std::size_t i, Pin pin) {
        return after->input(pin) && after->inputAt(i) == after->input(pin);
    };
    for (std::size_t i = 0; i < after->inputs.size(); ++i) {
        const NodeState *a = before->inputAt(i), *b = after->inputAt(i);
        if (a == b) continue;
        if (!a || !b || a->type != b->type) return Change::scene;
        if (isInput(i, Pin::imager) && flag(*a, Pin::denoise) == flag(*b, Pin::denoise)) {
            change = std::max(change, Change::look);
        } else if (isInput(i, Pin::postProcessing) || (isInput(i, Pin::aovOutputGroup) && needSamePasses(*a, *b))) {
            change = std::max(change, Change::look);
        } else if (isInput(i, Pin::kernel) && a->inputs.size() == b->inputs.size()) {
            for (std::size_t k = 0; k < b->inputs.size(); ++k)
                if (a->inputAt(k) != b->inputAt(k) && b->inputAt(k) != b->input(Pin::maxSamples)) return Change::scene;
            change = std::max(change, Change::limit);
        } else {
            return Change::scene;
        }
    }
    return change;
}

} // namespace

// Callers only leave their wishes here; one thread builds and renders, another tells what happened.
struct Renderer::Impl {
    explicit Impl(Events events)
        : events(std::move(events)), renderThread([this] { render(); }), eventThread([this] { tell(); }) {}
    ~Impl() {
        {
            const std::lock_guard lock(mutex);
            quit = true;
            givenUp = 0;
            ++generation;
        }
        wake.notify_all();
        tellMore.notify_all();
        renderThread.join();
        eventThread.join();
    }

    // With the lock held: the image begins anew.
    void begin() {
        ++generation;
        current = nullptr;
        state = target ? resultState::rendering : resultState::idle;
        seconds = 0;
        if (!runs()) {
            imageLevel = level;
            givenUp = 0; // what still renders ends at once
        }
        wake.notify_all();
    }
    bool runs() const { return target && !stopped && !paused && !failed && !quit; }
    void announce() {
        news = true;
        tellMore.notify_all();
    }

    void render();
    void renderOne(std::unique_lock<std::mutex>& lock);
    void fail(const std::string& reason);
    void tell();

    Events events;
    mutable std::mutex mutex; // of all below
    std::condition_variable wake, tellMore;
    NodeRef target;
    Rendering::Options options;
    std::uint64_t level = 0, imageLevel = 0;
    std::atomic<std::uint64_t> generation{0}; // of the image that is wanted
    std::uint64_t built = 0;
    std::atomic<int> givenUp{0}; // images in a row that an edit overtook
    bool stopped = false, paused = false, failed = false, quit = false, failWanted = false;
    bool isOther = false; // the scene: it has taken the place of another
    int sampleLimit = 0;
    std::shared_ptr<Rendering> current; // null until its first sample is done
    std::shared_ptr<Rendering> shown;   // the newest with a sample
    std::shared_ptr<Rendering> working;
    std::int32_t state = resultState::idle;
    double seconds = 0;
    bool news = false, failureNews = false;
    std::string logLine;

    WorldBuilder builder; // of the render thread
    Workers workers;
    std::thread renderThread, eventThread;
};

void Renderer::Impl::render() {
    std::unique_lock lock(mutex);
    while (!quit) {
        const bool ready = runs() && (built != generation || (working && !working->done()));
        if (!ready) {
            wake.wait(lock);
            continue;
        }
        try {
            renderOne(lock);
        } catch (const std::exception& problem) {
            if (!lock.owns_lock()) lock.lock();
            fail(problem.what());
        }
    }
}

void Renderer::Impl::fail(const std::string& reason) {
    failed = true;
    current = working = shown = nullptr;
    state = resultState::finished; // nobody waits for an image that will not come
    imageLevel = level;
    failureNews = true;
    logLine = "Rendering failed: " + reason;
    tellMore.notify_all();
}

// One step of the wanted image, after building it when it is new.
void Renderer::Impl::renderOne(std::unique_lock<std::mutex>& lock) {
    const std::uint64_t wanted = generation;
    // Edits that follow each other too fast for one image would leave the viewer with none: then an old one is shown.
    const auto cancelled = [&] { return generation != wanted && givenUp < kMostGivenUp; };
    if (std::exchange(failWanted, false)) throw std::runtime_error("a failure was asked for");
    if (built != wanted) {
        const NodeRef scene = target;
        const Rendering::Options with = options;
        const auto previous = shown;
        working = nullptr;
        lock.unlock();
        auto made = Rendering::begin(builder, scene, with, previous.get(), cancelled);
        lock.lock();
        if (!made || cancelled()) {
            ++givenUp;
            return;
        }
        working = std::move(made);
        built = wanted;
        if (sampleLimit > 0) working->setMaxSamples(std::min(sampleLimit, working->kernel.maxSamples));
        if (working->empty()) { // a film without pixels is done at once
            current = nullptr;
            working = nullptr;
            state = resultState::finished;
            imageLevel = level;
            return;
        }
    }
    const auto rendering = working;
    const double had = seconds;
    lock.unlock();
    const auto start = Clock::now();
    const bool whole = rendering->finished() || rendering->step(workers, cancelled);
    if (whole) rendering->refine(workers, had + std::chrono::duration<double>(Clock::now() - start).count());
    const double took = std::chrono::duration<double>(Clock::now() - start).count();
    lock.lock();
    if (!whole || cancelled()) {
        ++givenUp;
        return;
    }
    givenUp = 0;
    shown = rendering;
    announce();
    if (generation != wanted) return;
    seconds += took;
    current = rendering;
    if (std::exchange(isOther, false)) builder.dropUnused(); // the former scene has just gone
    imageLevel = level;
    state = rendering->done() ? resultState::finished : paused ? resultState::paused : resultState::rendering;
}

// Events go out without the lock: those who hear them ask questions.
void Renderer::Impl::tell() {
    std::unique_lock lock(mutex);
    while (!quit) {
        if (!news && !failureNews) {
            tellMore.wait(lock);
            continue;
        }
        const bool image = std::exchange(news, false), failure = std::exchange(failureNews, false);
        const std::string line = std::exchange(logLine, {});
        lock.unlock();
        if (!line.empty() && events.log) events.log(line);
        if (failure && events.failure) events.failure();
        if (image && events.newImage) events.newImage();
        lock.lock();
    }
}

Renderer::Renderer(Events events) : impl(std::make_unique<Impl>(std::move(events))) {}
Renderer::~Renderer() = default;

void Renderer::commit(NodeRef target, std::uint64_t level, float time, float framesPerSecond) {
    const std::lock_guard lock(impl->mutex);
    Impl& r = *impl;
    Change change = changeBetween(r.target, target);
    if (r.options.time != time || r.options.framesPerSecond != framesPerSecond) change = Change::scene;
    const bool other = !r.target || !target || r.target->node != target->node;
    if (other) r.stopped = false, r.isOther = true;
    r.target = std::move(target);
    r.level = level;
    r.options.time = time;
    r.options.framesPerSecond = framesPerSecond;
    if (change == Change::scene) {
        r.begin();
        return;
    }
    if (r.built != r.generation && r.runs()) return; // the image on its way will show it
    if (change != Change::none && r.working) {
        r.working->setLook(r.target);
        if (change == Change::limit) {
            const Kernel kernel(r.target->input(Pin::kernel));
            r.working->setMaxSamples(r.sampleLimit > 0 ? std::min(r.sampleLimit, kernel.maxSamples)
                                                       : kernel.maxSamples);
            r.state = r.working->done() ? resultState::finished : resultState::rendering;
            r.wake.notify_all();
        }
        r.announce();
    }
    if (r.current || !r.runs()) r.imageLevel = level;
}

std::uint64_t Renderer::imageLevel() const {
    const std::lock_guard lock(impl->mutex);
    return impl->imageLevel;
}

void Renderer::stop() {
    const std::lock_guard lock(impl->mutex);
    impl->stopped = true;
    impl->givenUp = 0;
    ++impl->generation; // ends the step that runs
    impl->imageLevel = impl->level;
    if (impl->state == resultState::rendering) impl->state = resultState::idle;
}

void Renderer::pause() {
    const std::lock_guard lock(impl->mutex);
    impl->paused = true;
    impl->imageLevel = impl->level;
    if (impl->state == resultState::rendering) impl->state = resultState::paused;
}

void Renderer::proceed() {
    const std::lock_guard lock(impl->mutex);
    impl->paused = false;
    if (std::exchange(impl->stopped, false)) {
        impl->begin();
        return;
    }
    if (impl->state == resultState::paused) impl->state = resultState::rendering;
    impl->wake.notify_all();
}

void Renderer::restart() {
    const std::lock_guard lock(impl->mutex);
    impl->paused = impl->stopped = false;
    impl->begin();
}

bool Renderer::paused() const {
    const std::lock_guard lock(impl->mutex);
    return impl->paused;
}

void Renderer::resetFailure() {
    const std::lock_guard lock(impl->mutex);
    if (!std::exchange(impl->failed, false)) return;
    impl->begin();
}

void Renderer::setRegion(const Region& region) {
    const std::lock_guard lock(impl->mutex);
    if (impl->options.region == region) return;
    impl->options.region = region;
    impl->begin();
}

void Renderer::setSubSampling(int size) {
    const std::lock_guard lock(impl->mutex);
    impl->options.subSampling = size;
}

void Renderer::setClayMode(int mode) {
    const std::lock_guard lock(impl->mutex);
    if (std::exchange(impl->options.clayMode, mode) != mode) impl->begin();
}

RenderResultStatistics Renderer::statistics() const {
    const std::lock_guard lock(impl->mutex);
    RenderResultStatistics s;
    s.state = impl->state;
    s.renderTime = impl->seconds;
    const auto& now = impl->current;
    if (!now) return s;
    const auto share = [](std::uint32_t done, std::uint32_t most) {
        return most ? std::min(1.F, float(done) / float(most)) : 1.F;
    };
    s.beautySamples = now->samples;
    s.maxBeautySamples = now->maxSamples;
    s.denoisedSamples = now->denoisedSamples;
    s.infoSamples = now->infoSamples;
    s.maxInfoSamples = now->maxInfoSamples;
    const double pixels = double(now->film.width()) * now->film.height();
    for (const Pass& pass : now->film.passes()) {
        if (pass.hidden) continue;
        const bool info = pass.isInfo(), denoised = pass.kind == Pass::Kind::denoised;
        const std::uint32_t done = info       ? s.infoSamples
                                   : denoised ? s.denoisedSamples
                                              : s.beautySamples,
                            most = info ? s.maxInfoSamples : s.maxBeautySamples;
        s.passes.push_back(
            {pass.id, done, most, impl->seconds > 0 ? pixels * done / impl->seconds : 0, share(done, most)});
    }
    const double progress = share(s.beautySamples, s.maxBeautySamples);
    s.expectedTime = progress > 0 ? impl->seconds / progress : 0;
    return s;
}

GeometryStatistics Renderer::geometryStatistics() const {
    const std::lock_guard lock(impl->mutex);
    return impl->shown ? impl->shown->world->statistics : GeometryStatistics{};
}

TexturesStatistics Renderer::texturesStatistics() const {
    const auto counts = impl->builder.images.countByFormat();
    return {counts[0], counts[1], counts[2], counts[3]};
}

ResourceStatistics Renderer::memory() const {
    ResourceStatistics s;
    s.images = impl->builder.images.bytes();
    const std::lock_guard lock(impl->mutex);
    if (!impl->shown) return s;
    s.film = impl->shown->film.bytes();
    s.geometry = impl->shown->world->bytes;
    s.runtimeData = s.film;
    return s;
}

std::shared_ptr<Picture> Renderer::picture(int pass, Encoding encoding) const {
    std::shared_ptr<Rendering> shown;
    {
        const std::lock_guard lock(impl->mutex);
        shown = impl->shown;
    }
    return shown ? shown->picture(pass, encoding) : nullptr;
}

std::shared_ptr<const DeepPicture> Renderer::deepPicture() const {
    std::shared_ptr<Rendering> now;
    {
        const std::lock_guard lock(impl->mutex);
        now = impl->current;
    }
    return now ? now->deepPicture() : nullptr;
}

std::vector<ApiRenderEngine::PickIntersection> Renderer::pick(int x, int y, std::size_t room,
                                                              bool filterDuplicates) const {
    std::shared_ptr<Rendering> shown;
    {
        const std::lock_guard lock(impl->mutex);
        shown = impl->shown;
    }
    return shown ? shown->pick(x, y, room, filterDuplicates) : std::vector<ApiRenderEngine::PickIntersection>{};
}

void Renderer::announce() {
    const std::lock_guard lock(impl->mutex);
    impl->announce();
}

void Renderer::failNext() {
    const std::lock_guard lock(impl->mutex);
    impl->failWanted = true;
}

void Renderer::setSampleLimit(int samples) {
    const std::lock_guard lock(impl->mutex);
    impl->sampleLimit = samples;
}

} // namespace Lumora::Render
