// Volume files.

#include "startedEngine.h"

#include "snapshot.h"
#include "store/store.h"

#include <openvdb/openvdb.h>

#include <fstream>
#include <random>

namespace Lumora {
namespace {

// Writes small OpenVDB files and reads them back in two ways: directly through VdbInfo and its
// samplers, and through a volume node whose state goes to the renderer. The expected numbers
// follow from the voxel values, voxel sizes and offsets written here. The last test feeds in
// damaged files, which must yield no grids instead of failing.
class Volumes : public StartedEngine {
protected:
    // "density" with value x + 10 y + 100 z in a box from (2, 0, 0) to (5, 3, 1), and a grid of vectors.
    void writeFile(const std::string& path) {
        // Registers the grid types, which OpenVDB needs before it reads or writes files; repeated
        // calls do no harm.
        openvdb::initialize();
        const auto density = openvdb::FloatGrid::create();
        density->setName("density");
        density->setTransform(openvdb::math::Transform::createLinearTransform(0.5));
        // The value is 1 + x + 10 y + 100 z, counted from the corner (2, 0, 0). Voxel (5, 2, 1)
        // thus holds 1 + 3 + 20 + 100 = 124, and each voxel can be told from the others.
        for (int z = 0; z < 2; z++)
            for (int y = 0; y < 4; y++)
                for (int x = 0; x < 4; x++)
                    density->getAccessor().setValue({x + 2, y, z}, float(1 + x + 10 * y + 100 * z));
        const auto velocity = openvdb::Vec3SGrid::create();
        velocity->setName("velocity");
        velocity->getAccessor().setValue({0, 0, 0}, {3, 0, 4});
        openvdb::io::File(path).write({density, velocity});
    }
};

TEST_F(Volumes, GridsAreDescribedAndSampled) {
    writeFile(file("cloud.vdb"));
    const VdbInfo info(file("cloud.vdb").c_str());
    ASSERT_EQ(info.gridCount(), 2U);
    // The order of the grids is not taken for granted. With two of them, 1 - density is the index
    // of the other.
    const bool first = std::string(info.grid(0).name()) == "density";
    const std::uint32_t density = first ? 0 : 1;
    const VdbGridInfo& grid = info.grid(density);
    EXPECT_STREQ(grid.type(), "float");
    EXPECT_EQ(grid.resolution(), (Int3{4, 4, 2}));
    EXPECT_EQ(grid.minBound(), (Int3{2, 0, 0}));
    EXPECT_EQ(grid.maxBound(), (Int3{5, 3, 1}));
    EXPECT_EQ(grid.transform()[0], 0.5F);

    VdbGridSampler* sampler = info.sampler(density, true);
    ASSERT_TRUE(sampler);
    // Samplers count from the lower corner of the grid, so (0, 0, 0) is voxel (2, 0, 0) of the
    // file.
    EXPECT_EQ(sampler->getValue(0, 0, 0), 1);
    EXPECT_EQ(sampler->getValue(3, 2, 1), 124);
    // Halfway between the voxels with 2 and 3.
    EXPECT_NEAR(sampler->getValue(1.5F, 0, 0), 2.5F, 1e-5F);
    info.destroySampler(sampler);
    VdbGridSampler* speed = info.sampler(1 - density, true);
    // A vector is sampled as its length: the root of 9 + 0 + 16 is 5.
    EXPECT_EQ(speed->getValue(0, 0, 0), 5);
    info.destroySampler(speed);
    // Indices past the end give a null sampler, or a description with an empty name.
    EXPECT_FALSE(info.sampler(2, true));
    EXPECT_STREQ(info.grid(7).name(), "");
}

TEST_F(Volumes, NodesHandTheirFileToTheRenderer) {
    writeFile(file("cloud.vdb"));
    ApiNode* volume = make(NodeType::volume);
    // Holds the lock only while it fetches the state. The returned reference is used after the
    // lock is gone.
    const auto state = [&] {
        Lock lock;
        return lock->state(*Store::node(volume));
    };
    volume->set(Attribute::fileName, file("cloud.vdb"), false);
    volume->set(Attribute::scatterGridName, "density", false);
    volume->set(Attribute::importUnit, 3, false); // 0.1 m
    // Setting attributes without evaluation loads nothing yet; evaluate reads the file.
    EXPECT_FALSE(state()->attribute(Attribute::gridValues));
    volume->evaluate();
    // Kept in a variable because the pointers and references taken below lead into this state.
    const NodeRef loaded = state();
    const AttributeData* values = loaded->attribute(Attribute::gridValues);
    ASSERT_TRUE(values);
    const auto& floats = std::get<std::vector<float>>(values->values);
    ASSERT_EQ(floats.size(), std::size_t(4 * 4 * 2));
    // Values run along x first, then y, then z. Index 1 + 4 * 2 = 9 is voxel (1, 2, 0), with 1 + 1
    // + 20 = 22.
    EXPECT_EQ(floats[1 + 4 * 2], 22); // of voxel (1, 2, 0)
    const auto channel = [&](Attribute id) {
        return std::get<std::vector<std::int32_t>>(loaded->attribute(id)->values)[0];
    };
    EXPECT_EQ(channel(Attribute::scatterChannel), 0);
    // A channel of -1 stands for a grid that was not named.
    EXPECT_EQ(channel(Attribute::absorptionChannel), -1);
    const auto& transform = std::get<std::vector<float>>(loaded->attribute(Attribute::transforms)->values);
    // A voxel of 0.5 units at 0.1 m each is 0.05 m wide. The grid begins at voxel 2, whose cell
    // starts half a voxel earlier: (2 - 0.5) * 0.05 = 0.075.
    EXPECT_NEAR(transform[0], 0.05F, 1e-6F);
    EXPECT_NEAR(transform[3], 0.075F, 1e-6F); // the first voxel is the middle of the first cell
    EXPECT_TRUE(volume->getFloatArray(Attribute::gridValues).empty()); // a file is no value of the node

    volume->set(Attribute::velocityYGridName, "density", false); // wanted only when they blur
    volume->set(Attribute::reload, true, true);
    EXPECT_EQ(std::get<std::vector<std::int32_t>>(state()->attribute(Attribute::velocityYChannel)->values)[0], -1);
    volume->set(Attribute::velocityGridsOn, true, true);
    // The grid is loaded already for scattering, so both uses share channel 0.
    EXPECT_EQ(std::get<std::vector<std::int32_t>>(state()->attribute(Attribute::velocityYChannel)->values)[0], 0);

    volume->set(Attribute::fileName, file("missing.vdb"), true);
    // A file that can't be read must also drop the values of the one before.
    EXPECT_FALSE(state()->attribute(Attribute::gridValues));
}

// Heat with voxels twice as large, which begin elsewhere, lies where it lies in the file.
TEST_F(Volumes, GridsOfOtherVoxelsLieWhereTheyBelong) {
    openvdb::initialize();
    const auto heat = openvdb::FloatGrid::create(), density = openvdb::FloatGrid::create();
    heat->setName("heat");
    heat->setTransform(openvdb::math::Transform::createLinearTransform(2));
    heat->transform().postTranslate({1, 0, 0});
    density->setName("density");
    for (int i = 0; i < 4; i++) {
        heat->getAccessor().setValue({i, 0, 0}, float(i)); // at 1, 3, 5 and 7
        density->getAccessor().setValue({i, 0, 0}, 1);
    }
    openvdb::io::File(file("two.vdb")).write({heat, density});
    ApiNode* volume = make(NodeType::volume);
    volume->set(Attribute::fileName, file("two.vdb"), false);
    volume->set(Attribute::absorptionGridName, "heat", false);
    volume->set(Attribute::scatterGridName, "density", false);
    volume->evaluate();
    Lock lock;
    const NodeRef loaded = lock->state(*Store::node(volume));
    const auto numbers = [&](Attribute id) { return std::get<std::vector<float>>(loaded->attribute(id)->values); };
    // The finer voxels win: density has size 1 and heat size 2, so the common grid has size 1 and
    // spans both, from 0 to 7.
    EXPECT_EQ(numbers(Attribute::gridResolution), (std::vector<float>{8, 1, 1})); // from 0 to 7
    EXPECT_EQ(numbers(Attribute::transforms)[3], -0.5F);
    // Pairs of heat and density for each voxel. At 2, heat lies halfway between 0 (at 1) and 1 (at
    // 3), which gives 0.5. Density is 1 up to voxel 3 and 0 beyond.
    EXPECT_EQ(numbers(Attribute::gridValues),
              (std::vector<float>{0, 1, 0, 1, 0.5F, 1, 1, 1, 1.5F, 0, 2, 0, 2.5F, 0, 3, 0}));
}

TEST_F(Volumes, DamagedFilesHaveNoGrids) {
    writeFile(file("cloud.vdb"));
    std::ifstream in(file("cloud.vdb"), std::ios::binary);
    const std::string good{std::istreambuf_iterator<char>(in), {}};
    const auto grids = [&](const std::string& bytes) {
        // The temporary stream closes at the end of this statement, so all bytes are written
        // before VdbInfo opens the file.
        std::ofstream(file("bad.vdb"), std::ios::binary) << bytes;
        return VdbInfo(file("bad.vdb").c_str()).gridCount();
    };
    EXPECT_EQ(VdbInfo(file("none.vdb").c_str()).gridCount(), 0U);
    EXPECT_EQ(VdbInfo(nullptr).gridCount(), 0U);
    EXPECT_EQ(grids("no volume"), 0U);
    // Tries at most six lengths, from the empty file upwards; the complete file is never among
    // them.
    for (std::size_t size = 0; size < good.size(); size += 1 + good.size() / 6)
        EXPECT_EQ(grids(good.substr(0, size)), 0U);
    std::mt19937 random(1);
    for (int i = 0; i < 10; i++) {
        std::string bytes = good;
        bytes[random() % bytes.size()] = char(random());
        // The count is not checked, since a changed byte may hit harmless data. Reading only has
        // to return.
        grids(bytes); // may be readable still
    }
}

} // namespace
} // namespace Lumora
