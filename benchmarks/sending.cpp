// How long a scene takes on its way to the engine, next to what the machine needs for the plain work in it.
#include "benchmarks/figures.h"
#include "benchmarks/sentScene.h"
#include "core/engine/engineContent.h"
#include "scene/geometry/instanceCollector.h"

#include <cstring>
#include <fstream>

#include <malloc.h>
#include <unistd.h>

namespace {

// The arrays that the engine gets for a mesh of this many quads, copied by one thread into fresh memory.
Float64 timeOfCopying(std::size_t quads) {
    std::vector<std::vector<char>> arrays;
    for (const std::size_t bytes : {4, 4, 4, 16, 16, 16, 12, 48, 48}) arrays.emplace_back(quads * bytes, 'x');
    return timeOf([&] {
        for (const auto& array : arrays) {
            const std::unique_ptr<char[]> copy(new char[array.size()]);
            std::memcpy(copy.get(), array.data(), array.size());
            [[maybe_unused]] volatile char kept = copy[array.size() / 2];
        }
    });
}

void measureBigMesh() {
    constexpr Int32 kSide = 1000;
    SentDocument& sent = sentScene();
    sent.document->InsertObject(makeGrid(kSide));
    const Float64 sending = timeOfSending(sent);
    print("A mesh of a million polygons: sending, next to copying its arrays", sending / timeOfCopying(kSide * kSide));
    print("The same mesh: seeing that nothing changed, next to sending", 100 * timeOf([&] { sent.check(); }) / sending,
          "%");
}

Float64 timeOfEachObject(Int32 count) {
    SentDocument& sent = sentScene();
    addGrids(sent, count);
    return timeOfSending(sent) / count;
}

void measureMovingOne(Float64 timeOfSendingAll) {
    SentDocument& sent = sentScene(false);
    const Following time = timeOfFollowing(sent, *sent.document->GetFirstObject());
    print("Following one of the 10 000 that moved, next to sending all", 100 * time.module / timeOfSendingAll, "%");
    print("The same with the host's evaluation of the scene", 100 * time.all / timeOfSendingAll, "%");
}

Float64 bytesResident() {
    Int64 total = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return Float64(resident * sysconf(_SC_PAGESIZE));
}

void measureInstances(Float64 timeOfObject) {
    constexpr Int32 kCount = 100000;
    SentDocument& sent = sentScene();
    instanceCollector->reuseLinkedMeshes = true; // as the options say at first
    BaseObject* source = makeGrid(10);
    sent.document->InsertObject(source);
    for (Int32 i = 0; i < kCount; ++i) {
        BaseObject* instance = BaseObject::Alloc(objectType::instance);
        instance->SetParameter(instanceParam::reference, GeData(BaseLink(source)));
        instance->SetRelPos(Vector(i % 300, 0, i / 300) * 12);
        sent.document->InsertObject(instance);
    }
    print("100 000 instances: time of each, next to an object of its own",
          100 * timeOfSending(sent) / kCount / timeOfObject, "%");

    Lumora::ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    const Float64 full = bytesAllocated();
    root->clear();
    Lumora::ApiChangeManager::update();
    print("The same instances: memory of each in the scene sent", (full - bytesAllocated()) / kCount, "bytes");

    sent.send();
    malloc_trim(0);
    const Float64 before = bytesResident();
    Lumora::ApiRenderEngine::setRenderTargetNode(engineContent->renderTarget);
    Lumora::ApiChangeManager::update();
    while (Lumora::ApiRenderEngine::getRenderImageChangeLevel() < Lumora::ApiRenderEngine::getCurrentChangeLevel())
        GeSleep(1);
    print("The same instances: memory of each in the renderer", (bytesResident() - before) / kCount, "bytes");
    Lumora::ApiRenderEngine::setRenderTargetNode(nullptr);
}

} // namespace

void measureSending() {
    measureBigMesh();
    const Float64 few = timeOfEachObject(1000), many = timeOfEachObject(10000);
    print("10 000 objects: time of each, next to 1000 objects", many / few);
    measureMovingOne(many * 10000);
    measureInstances(many);
}
