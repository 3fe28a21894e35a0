// What moves or grows in a scene must not slow down the edits of everything else in it.
#include "benchmarks/figures.h"
#include "benchmarks/sentScene.h"
#include "catalogues/pluginIds.h"
#include "core/pluginPrefs.h"
#include "res/description/LumoraObjectTag.h"

#include <cstring>

namespace {

BaseObject* addHair(SentDocument& sent, Int32 count, Int32 segments) {
    BaseObject* hair = BaseObject::Alloc(objectType::hairObject);
    hair->GetDataInstance()->SetInt32(hairParam::count, count);
    hair->GetDataInstance()->SetInt32(hairParam::segments, segments);
    sent.document->InsertObject(hair);
    return hair;
}

void addParticles(SentDocument& sent) {
    constexpr Int32 kCount = 100000;
    BaseObject* emitter = BaseObject::Alloc(objectType::emitter);
    ParticleTag* particles = ParticleTag::Alloc(kCount);
    for (Int32 i = 0; i < kCount; ++i) particles->GetDataW()[i] = {3, Vector(i % 300, 50, i / 300)};
    emitter->InsertTag(particles);
    emitter->MakeTag(pluginId::LumoraObjectTag)->SetParameter(objectTagParam::particleMode, 1);
    sent.document->InsertObject(emitter);
}

// Coloured, so that all clones are numbered.
void addCloner(SentDocument& sent) {
    BaseObject* effector = BaseObject::Alloc(objectType::Obaseeffector);
    effector->SetParameter(effectorParam::effectorColors, Int32(1));
    sent.document->InsertObject(effector);
    BaseObject* cloner = BaseObject::Alloc(objectType::cloner);
    cloner->GetDataInstance()->SetInt32(clonerParam::count, 100);
    InExcludeData effectors;
    effectors.InsertObject(effector, 1);
    cloner->SetParameter(clonerParam::clonerEffectors, GeData(effectors));
    makeGrid(10)->InsertUnder(cloner);
    sent.document->InsertObject(cloner);
}

void blurMotion(SentDocument& sent) {
    pluginPrefs->cameraMotionBlur = pluginPrefs->objectMotionBlur = true;
    constexpr Int32 kOn = 1448, kShutter = 1449;
    BaseObject* camera = BaseObject::Alloc(objectType::camera);
    sent.document->InsertObject(camera);
    sent.document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    BaseContainer& blur = *camera->MakeTag(pluginId::LumoraCameraTag)->GetDataInstance();
    blur.SetBool(kOn, true);
    blur.SetFloat(kShutter, 1.0 / sent.document->GetFps());
}

// The same objects with and without something else beside them, one right after the other.
void measureEdits() {
    SentDocument& sent = sentScene();
    addGrids(sent, 10000);
    BaseObject* moved = sent.document->GetFirstObject();
    const auto compare = [&](const std::string& with, const auto& add) {
        const auto time = [&] {
            sent.send();
            return timeOfFollowing(sent, *moved).module;
        };
        time(); // the first send finds the memory in order
        const Float64 alone = time();
        add(sent);
        print("Following one of 10 000 objects, next to that alone: with " + with, time() / alone);
        for (BaseObject* added = sent.document->GetFirstObject(); added != moved;
             added = sent.document->GetFirstObject())
            BaseObject::Free(added);
    };
    compare("10 000 hairs", [](SentDocument& scene) { addHair(scene, 10000, 9); });
    compare("100 000 particles", addParticles);
    compare("coloured clones", addCloner);
    compare("motion blur", blurMotion);
    pluginPrefs->cameraMotionBlur = pluginPrefs->objectMotionBlur = false;
}

// The strands have been grown already.
void measureHair() {
    constexpr Int32 kHairs = 100000, kSegments = 9;
    SentDocument& sent = sentScene();
    BaseObject* hair = addHair(sent, kHairs, kSegments);
    auto& library = *static_cast<HairLibrary*>(CheckLib(hostLibrary::hairLibrary));
    const HairLibrary own = library;
    static HairRenderHandle* handle = nullptr;
    library.lock(hair, sent.document);
    static HairStrands* strands = library.generate(hair, 0, -1, -1, handle);
    library.unlock(hair);
    library.generate = [](BaseObject*, Int32, Int32, Int32, HairRenderHandle*& given) {
        return given = handle, strands;
    };
    library.freeHandle = [](HairRenderHandle*) {};
    library.freeStrands = [](HairStrands*) {};
    const Float64 sending = timeOfSending(sent);
    library = own;
    BaseObject::Free(hair);
    const Float64 empty = timeOfSending(sent);

    // Points and widths, and four values a strand.
    const std::vector<char> arrays(std::size_t(kHairs) * ((kSegments + 1) * 16 + 20), 'x');
    const Float64 copying = timeOf([&] {
        const std::unique_ptr<char[]> copy(new char[arrays.size()]);
        std::memcpy(copy.get(), arrays.data(), arrays.size());
        [[maybe_unused]] volatile char kept = copy[arrays.size() / 2];
    });
    print("100 000 hairs of ten points: sending, next to copying their arrays", (sending - empty) / copying);
}

} // namespace

void measureFollowing() {
    measureHair();
    measureEdits();
}
