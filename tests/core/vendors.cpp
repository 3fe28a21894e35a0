// Other vendors' plug-ins: installed, missing, and older than the module expects.
#include "core/objects/fluids.h"
#include "core/objects/xParticles.h"
#include "tests/support/host.h"

#include <array>

namespace {

using Vendors = HostTest;

// A function table as such a plug-in publishes it, up to this byte.
class Table {
public:
    explicit Table(Int32 size) : size(size) {}
    template <class Function>
    void set(std::size_t offset, Function* function) {
        entries[offset / sizeof(void*)] = reinterpret_cast<void*>(function);
    }
    Bool install(Int32 id) { return InstallLibrary(id, entries.data(), 1, size); }

private:
    std::array<void*, 200> entries{};
    const Int32 size;
};

Int32 releasedChannels = 0;

} // namespace

TEST_F(Vendors, WithoutThemEveryAnswerIsEmpty) {
    EXPECT_EQ(xpGetParticleCount(nullptr), 0);
    EXPECT_EQ(xpGetParticleGroup(nullptr), -1);
    EXPECT_EQ(xpGetParticleId(nullptr), -1);
    EXPECT_EQ(xpGetParticleMatrix(nullptr), Matrix());
    EXPECT_EQ(xpGetHairData(nullptr), nullptr);
    EXPECT_EQ(tfdSampleScalar(tfdGetChannel(nullptr, "density"), {}, 0), 0);
    EXPECT_FALSE(fumeFxIsAvailable());
    EXPECT_EQ(fumeFxGetGridSize(nullptr).x, 0);
}

TEST_F(Vendors, AnOlderTableEndsBeforeWhatItLacks) {
    static Table table(456);
    table.set(
        408, +[](const BaseObject*) -> Int32 { return 12; });
    table.set(
        96, +[](Vector* position, const XpParticle*) {
            *position = {1, 2, 3};
        });
    table.set(
        464, +[](const XpParticle*) -> Float { return 5; });
    ASSERT_TRUE(table.install(hostLibrary::particlesLibrary));
    EXPECT_EQ(xpGetParticleCount(nullptr), 12);
    EXPECT_EQ(xpGetParticlePosition(nullptr), Vector(1, 2, 3));
    EXPECT_EQ(xpGetParticleAge(nullptr), 0);        // has no entry
    EXPECT_EQ(xpGetParticleValueMode6(nullptr), 0); // lies behind the end
}

TEST_F(Vendors, AChannelIsFreedOnceAfterItsLastUser) {
    static Table table(64);
    static const std::string density = "density";
    table.set(
        16, +[](const BaseObject*, const String* name) -> const TfdChannel* {
            return name->ToUtf8() == density ? reinterpret_cast<const TfdChannel*>(&density) : nullptr;
        });
    table.set(
        24, +[](const TfdChannel*, const Vector* at, Int32 mode) -> Float { return at->x + mode; });
    table.set(
        48, +[](const TfdChannel*) { ++releasedChannels; });
    ASSERT_TRUE(table.install(hostLibrary::turbulenceLibrary));
    EXPECT_EQ(tfdGetChannel(nullptr, "fuel"), nullptr);
    {
        const TfdChannelRef channel = tfdGetChannel(nullptr, "density"), copy = channel;
        EXPECT_EQ(tfdSampleScalar(copy, {4, 0, 0}, 1), 5);
        EXPECT_EQ(releasedChannels, 0);
    }
    EXPECT_EQ(releasedChannels, 1);
}
