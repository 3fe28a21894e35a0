// Clones, particles, hair and volumes.
#include "tests/support/host.h"

namespace {

class CloneTest : public HostTest {
protected:
    void SetUp() override {
        document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
    }
    BaseObject* add(Int32 type, BaseObject* parent = nullptr) {
        BaseObject* object = BaseObject::Alloc(type);
        document->InsertObject(object, parent);
        return object;
    }
    void evaluate() { document->ExecutePasses(nullptr, true, true, true, 0); }
    BaseDocument* document = nullptr;
};

Int32 countChildren(const BaseObject* object) {
    Int32 count = 0;
    for (const BaseObject* child = object ? object->GetDown() : nullptr; child; child = child->GetNext()) ++count;
    return count;
}

} // namespace

TEST_F(CloneTest, ArraysKeepContentsAndDefaults) {
    AutoFree<MoData> data(MoData::Alloc());
    EXPECT_EQ(data->GetCount(), 0);
    const Int32 index = data->AddArray(moChannel::moColor, dataType::typeVector, "Color");
    EXPECT_EQ(data->AddArray(moChannel::moColor, dataType::typeVector, "Color"), index);
    EXPECT_EQ(data->AddArray(moChannel::moFlags, dataType::typeString, "Flags"), -1);
    EXPECT_TRUE(data->SetCount(3));
    auto colors = data->GetChannel<Vector>(moChannel::moColor, Vector(9));
    colors[1] = Vector(1, 2, 3);
    EXPECT_TRUE(data->SetCount(3));
    EXPECT_EQ(colors[1], Vector(1, 2, 3)); // the view still holds
    EXPECT_EQ(colors[3], Vector(9));
    colors[3] = Vector(5);
    EXPECT_EQ(colors[3], Vector(9));
    auto weights = data->GetChannel<Float>(moChannel::moWeight, 0.5);
    EXPECT_EQ(weights.GetData(), nullptr);
    EXPECT_EQ(weights[0], 0.5);
    data->AddArray(moChannel::moWeight, dataType::typeFloat, "Weight");
    data->SetCount(5); // effectors work on new clones at once
    for (Int32 i = 0; i < 5; ++i) EXPECT_EQ(data->GetChannel<Float>(moChannel::moWeight)[i], 1);
}

TEST_F(CloneTest, EffectorsChangeClonesInTheirOrder) {
    BaseObject* cloner = add(objectType::cloner);
    add(objectType::cube, cloner);
    BaseObject *first = add(objectType::Obaseeffector), *second = add(objectType::Obaseeffector);
    first->GetDataInstance()->SetVector(effectorParam::offset, Vector(0, 5, 0));
    second->GetDataInstance()->SetVector(effectorParam::color, Vector(1, 0, 0));
    second->GetDataInstance()->SetInt32(effectorParam::effectorColors, 1);
    InExcludeData effectors;
    effectors.InsertObject(first);
    effectors.InsertObject(second);
    cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
    cloner->GetDataInstance()->SetInt32(clonerParam::count, 4);
    evaluate();

    BaseTag* tag = cloner->GetTag(tagType::ID_MOTAGDATA);
    ASSERT_TRUE(tag);
    GetMoDataMessage message;
    ASSERT_TRUE(tag->Message(nodeMessage::MSG_GET_MODATA, &message));
    EXPECT_FALSE(message.callerOwns);
    ASSERT_EQ(message.data->GetCount(), 4);
    EXPECT_EQ(message.data->GetChannel<Matrix>(moChannel::moMatrix)[2].off, Vector(200, 5, 0));
    EXPECT_EQ(message.data->GetChannel<Vector>(moChannel::moColor)[3], Vector(1, 0, 0));
    tag->GetDataInstance()->SetBool(moDataParam::handsOver, true);
    GetMoDataMessage given;
    ASSERT_TRUE(tag->Message(nodeMessage::MSG_GET_MODATA, &given));
    EXPECT_TRUE(given.callerOwns);
    AutoFree<MoData> owned(given.data);
    EXPECT_NE(owned.get(), message.data);
    EXPECT_EQ(owned->GetCount(), 4);
    tag->GetDataInstance()->RemoveData(moDataParam::handsOver);

    BaseObject* cache = cloner->GetCache();
    EXPECT_EQ(countChildren(cache), 4);

    evaluate(); // nothing changed: nothing is built again
    EXPECT_EQ(cloner->GetCache(), cache);
    first->SetParameter(effectorParam::offset, GeData(Vector(0, 7, 0)));
    evaluate();
    tag->Message(nodeMessage::MSG_GET_MODATA, &message);
    EXPECT_EQ(message.data->GetChannel<Matrix>(moChannel::moMatrix)[2].off, Vector(200, 7, 0));

    // Clones whose places are given do not go farther each time, or with each copy.
    cloner->GetDataInstance()->RemoveData(clonerParam::count);
    auto places = message.data->GetChannel<Matrix>(moChannel::moMatrix);
    places[2].off = {50, 0, 0};
    for (const Float height : {3, 4}) {
        first->SetParameter(effectorParam::offset, GeData(Vector(0, height, 0)));
        evaluate();
        EXPECT_EQ(places[2].off, Vector(50, height, 0));
    }
    AutoFree<BaseList2D> copy(tag->GetClone());
    copy->Message(nodeMessage::MSG_GET_MODATA, &message);
    EXPECT_EQ(message.data->GetChannel<Matrix>(moChannel::moMatrix)[2].off, Vector(50, 0, 0));
}

TEST_F(CloneTest, ClonersInClonersEndSomewhere) { // all of them would make more than a million million copies
    BaseObject* outermost = add(objectType::cloner);
    BaseObject* cloner = outermost;
    for (int level = 0; level < 40; ++level) {
        cloner->GetDataInstance()->SetInt32(clonerParam::count, 2);
        cloner = add(objectType::cloner, cloner);
    }
    evaluate();
    EXPECT_EQ(countChildren(outermost->GetCache()), 2);
}

TEST_F(CloneTest, DataSurvivesCopyAndSave) {
    BaseObject* instance = add(objectType::instance);
    BaseObject* source = add(objectType::cube);
    instance->GetDataInstance()->SetLink(instanceParam::reference, source);
    instance->GetDataInstance()->SetInt32(instanceParam::mode, instanceParam::modeMultiInstance);
    instance->SetMl(MatrixMove(Vector(1, 0, 0)));
    MoData& data = dynamic_cast<MoDataTag&>(*instance->MakeTag(tagType::ID_MOTAGDATA)).GetMoData();
    data.SetCount(2);
    data.AddArray(moChannel::moMatrix, dataType::typeMatrix, "Matrix");
    data.GetChannel<Matrix>(moChannel::moMatrix)[1] = MatrixMove(Vector(0, 9, 0));
    ParticleTag* particles = ParticleTag::Alloc(2);
    particles->GetDataW()[1] = {3, Vector(1, 2, 3), 0.5, 4};
    add(objectType::particleGroup)->InsertTag(particles);

    const Filename file(home.path + "/clones.scene");
    ASSERT_TRUE(SaveDocument(document, file));
    String error;
    AutoFree<BaseDocument> loaded(LoadDocument(file, &error)), copy(dynamic_cast<BaseDocument*>(document->GetClone()));
    ASSERT_TRUE(loaded) << error.ToUtf8();
    const auto* library = static_cast<const InstanceLibrary*>(CheckLib(hostLibrary::instanceLibrary));
    ASSERT_TRUE(library);
    for (BaseDocument* twin : {loaded.get(), copy.get()}) {
        const BaseObject* group = twin->GetFirstObject();
        const BaseObject* found = group->GetNext()->GetNext();
        ASSERT_EQ(found->GetType(), objectType::instance);
        EXPECT_EQ(library->getCount(found), 2);
        EXPECT_EQ(library->getReference(found), group->GetNext());
        EXPECT_EQ(library->getMatrix(found, 1).off, Vector(1, 9, 0));
        EXPECT_EQ(library->getMatrix(found, -1).off, Vector(1, 0, 0));

        auto* system = dynamic_cast<ParticleSystem*>(twin->FindSceneHook(sceneHook::particleSystem));
        ASSERT_TRUE(system);
        EXPECT_EQ(system->GetCount(), 2);
        EXPECT_EQ(system->GetMatrix(1).off, Vector(1, 2, 3));
        EXPECT_EQ(system->GetSize(1), 4);
        EXPECT_EQ(system->GetParticleGroup(1), group);
        EXPECT_TRUE(system->IsSkipped(2));
    }
    EXPECT_EQ(library->getCount(source), 0);
}

TEST_F(CloneTest, HairIsMadeBetweenLockAndUnlock) {
    const auto* library = static_cast<const HairLibrary*>(CheckLib(hostLibrary::hairLibrary));
    ASSERT_TRUE(library);
    BaseObject* hair = add(objectType::hairObject);
    hair->GetDataInstance()->SetInt32(hairParam::count, 9);
    hair->GetDataInstance()->SetInt32(hairParam::segments, 4);
    HairRenderHandle* handle = nullptr;
    EXPECT_EQ(library->generate(hair, 0, -1, -1, handle), nullptr);
    ASSERT_TRUE(library->lock(hair, document));
    EXPECT_FALSE(library->lock(hair, document));
    EXPECT_TRUE(library->isLocked(hair));
    HairStrands* strands = library->generate(hair, 0, -1, -1, handle);
    ASSERT_TRUE(strands);
    EXPECT_EQ(strands->GetCount(), 9);
    EXPECT_EQ(strands->GetSegmentCount(), 4);
    EXPECT_EQ(strands->GetPoints()[4].y, 20);
    EXPECT_GT(strands->GetThickness(handle, 0, -1, 0), strands->GetThickness(handle, 0, -1, 1));
    library->freeHandle(handle);
    library->freeStrands(strands);
    constexpr Int32 kSenseless = 2147483647;
    strands = library->generate(hair, 0, 3, kSenseless, handle);
    EXPECT_LE(strands->GetSegmentCount(), 1000);
    library->unlock(hair);
    library->freeHandle(handle);
    library->freeStrands(strands);
    EXPECT_FALSE(library->isLocked(hair));
    EXPECT_FALSE(library->lock(add(objectType::null), document));
    EXPECT_TRUE(library->getGuides(hair));
}

TEST_F(CloneTest, VolumeObjectHasVoxelsInItsCache) {
    BaseObject* volume = add(objectType::volumeObject);
    volume->GetDataInstance()->SetFloat(volumeParam::radius, 50);
    volume->GetDataInstance()->SetFloat(volumeParam::voxelSize, 10);
    evaluate();
    const BaseObject* cache = volume->GetCache();
    ASSERT_TRUE(cache);
    EXPECT_EQ(cache->GetType(), objectType::volumeCache);
    const VolumeInterface* grid = GetVolume(cache);
    ASSERT_TRUE(grid);
    EXPECT_EQ(grid->GetGridTransform().v1, Vector(10, 0, 0));
    VoxelIndex lowest, highest;
    grid->GetActiveBox(lowest, highest);
    EXPECT_NEAR(lowest.x, -5, 1);
    EXPECT_NEAR(highest.z, 5, 1);
    Int32 count = 0;
    Float32 middle = 0;
    grid->ForEachVoxel([&](const VoxelIndex& index, Float32 value) {
        ++count;
        if (!index.x && !index.y && !index.z) middle = value;
    });
    EXPECT_NEAR(count, 4.0 / 3 * M_PI * 125, 120);
    EXPECT_EQ(middle, 1);
    evaluate();
    EXPECT_EQ(volume->GetCache(), cache);
    volume->SetParameter(volumeParam::file, GeData(Filename("/no/such.vdb")));
    evaluate();
    EXPECT_EQ(volume->GetCache(), nullptr);
    EXPECT_EQ(GetVolume(volume), nullptr);

    // Its file travels with the scene.
    AssetData assets;
    MultiMessage(document, nodeMessage::collectAssets, &assets);
    ASSERT_EQ(assets.GetAssets().size(), 1u);
    RenameAssetData request{assets.GetAssets()[0].file, Filename("fire.vdb")};
    MultiMessage(document, nodeMessage::renameAsset, &request);
    document->SetDocumentPath(LUMORA_EXAMPLES);
    evaluate();
    EXPECT_TRUE(GetVolume(volume->GetCache()));
}
