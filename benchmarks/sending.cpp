// How long a scene takes on its way to the engine, next to what the machine needs for the plain work in it.

#include "scene/instanceCollector.h"
#include "tests/support/home.h"
#include "tests/support/sentDocument.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <cstring>
#include <fstream>
#include <functional>

#include <malloc.h>
#include <unistd.h>

namespace {

// Best of some runs, in seconds.
Float64 timeOf(const std::function<void()>& run, Int32 runs = 5) {
    Float64 best = INFINITY;
    for (Int32 i = 0; i < runs; ++i) {
        Lumora::ApiRenderEngine::setRenderTargetNode(nullptr); // it would go on rendering meanwhile
        const auto start = std::chrono::steady_clock::now();
        run();
        best = std::min(best, std::chrono::duration<Float64>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

// The host with the module and the engine, and a document without objects. There is one host in a process.
SentDocument& scene() {
    static TestHome home;
    static std::unique_ptr<Session> session = std::make_unique<Session>(SessionOptions{.home = Filename(home.path)});
    static SentDocument sent;
    if (!sent.document) {
        String error;
        if (!session->LoadPlugin(Filename(kPlugins + "c4dLumora-R27"), error)) std::abort();
        sent.open();
        std::atexit([] { session = nullptr; }); // before what the host keeps
    }
    while (BaseObject* object = sent.document->GetFirstObject()) BaseObject::Free(object);
    return sent;
}

// A wavy square of this many quads along each side, smooth and with texture coordinates.
PolygonObject* makeGrid(Int32 side) {
    PolygonObject* grid = PolygonObject::Alloc((side + 1) * (side + 1), side * side);
    Vector* points = grid->GetPointsW();
    for (Int32 y = 0; y <= side; ++y)
        for (Int32 x = 0; x <= side; ++x) *points++ = Vector(x, std::sin(x * 0.1) * std::cos(y * 0.1), y);
    auto* uvws = UVWTag::Alloc(side * side);
    Polygon* polygons = grid->GetPolygonsW();
    for (Int32 i = 0; i < side * side; ++i) {
        const Int32 x = i % side, y = i / side, first = y * (side + 1) + x;
        polygons[i] = {first, first + 1, first + side + 2, first + side + 1};
        const Float u = Float(x) / side, v = Float(y) / side, step = 1.0 / side;
        uvws->Set(i, {{u, v, 0}, {u + step, v, 0}, {u + step, v + step, 0}, {u, v + step, 0}});
    }
    grid->InsertTag(uvws);
    grid->SetPhong(true, true, 0.7);
    return grid;
}

// The arrays that the engine gets for a mesh of this many quads, copied by one thread into fresh memory.
Float64 timeOfCopying(std::size_t quads) {
    std::vector<std::vector<char>> arrays;
    for (const std::size_t bytes : {4, 4, 4, 16, 16, 16, 12, 48, 48}) arrays.emplace_back(quads * bytes, 'x');
    return timeOf([&] {
        for (const auto& array : arrays) {
            const std::unique_ptr<char[]> copy(new char[array.size()]);
            std::memcpy(copy.get(), array.data(), array.size());
            benchmark::DoNotOptimize(copy.get());
        }
    });
}

void bigMesh(benchmark::State& state) {
    constexpr Int32 kSide = 1000;
    SentDocument& sent = scene();
    sent.document->InsertObject(makeGrid(kSide));
    for (auto _ : state) {
        const Float64 copying = timeOfCopying(kSide * kSide), sending = timeOf([&] { sent.send(); });
        const Float64 checking = timeOf([&] {
            if (sent.check() != 0) state.SkipWithError("An unchanged document counts as changed");
        });
        state.counters["send/copy"] = sending / copying;
        state.counters["check/send"] = checking / sending;
        state.counters["send_ms"] = sending * 1000;
    }
}

void manyObjects(benchmark::State& state) {
    const auto timeOfObjects = [](Int32 count) {
        SentDocument& sent = scene();
        for (Int32 i = 0; i < count; ++i) {
            PolygonObject* object = makeGrid(10);
            object->SetRelPos(Vector(i % 100, 0, i / 100) * 12);
            sent.document->InsertObject(object);
        }
        return timeOf([&] { sent.send(); }) / count;
    };
    for (auto _ : state) {
        const Float64 few = timeOfObjects(1000), many = timeOfObjects(10000);
        state.counters["10000/1000"] = many / few;
        state.counters["us_each"] = many * 1e6;
    }
}

Float64 bytesAllocated() {
    const auto info = mallinfo2();
    return Float64(info.uordblks + info.hblkhd);
}

Float64 bytesResident() {
    Int64 total = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return Float64(resident * sysconf(_SC_PAGESIZE));
}

void manyInstances(benchmark::State& state) {
    constexpr Int32 kCount = 100000;
    SentDocument& sent = scene();
    instanceCollector->reuseLinkedMeshes = true; // as the options say at first
    BaseObject* source = makeGrid(10);
    sent.document->InsertObject(source);
    for (Int32 i = 0; i < kCount; ++i) {
        BaseObject* instance = BaseObject::Alloc(objectType::instance);
        instance->SetParameter(instanceParam::reference, GeData(BaseLink(source)));
        instance->SetRelPos(Vector(i % 300, 0, i / 300) * 12);
        sent.document->InsertObject(instance);
    }
    for (auto _ : state) {
        state.counters["us_each"] = timeOf([&] { sent.send(); }) / kCount * 1e6;
        Lumora::ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
        Lumora::ApiNodeArray meshes;
        root->findNodes(Lumora::NodeType::mesh, meshes, true);
        state.counters["meshes"] = meshes.size();

        const Float64 full = bytesAllocated();
        root->clear();
        Lumora::ApiChangeManager::update();
        state.counters["store_bytes"] = (full - bytesAllocated()) / kCount;

        sent.send();
        malloc_trim(0);
        const Float64 before = bytesResident();
        Lumora::ApiRenderEngine::setRenderTargetNode(liveController->renderTarget);
        Lumora::ApiChangeManager::update();
        while (Lumora::ApiRenderEngine::getRenderImageChangeLevel() < Lumora::ApiRenderEngine::getCurrentChangeLevel())
            GeSleep(1);
        state.counters["renderer_bytes"] = (bytesResident() - before) / kCount;
    }
}

BENCHMARK(bigMesh)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(manyObjects)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(manyInstances)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
