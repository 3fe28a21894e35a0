// Clones by the million, and volume files.
#include "benchmarks/figures.h"
#include "benchmarks/sentScene.h"
#include "catalogues/pluginIds.h"
#include "res/description/ScatterObject.h"
#include "res/description/VolumeObject.h"

#include <openvdb/openvdb.h>

#include <cmath>

namespace {

// A ball of smoke in a cube of this many voxels along each side.
void writeSmoke(const std::string& path, Int32 side) {
    openvdb::initialize();
    const auto grid = openvdb::FloatGrid::create();
    grid->setName("density");
    openvdb::FloatGrid::Accessor voxels = grid->getAccessor();
    for (Int32 x = 0; x < side; ++x)
        for (Int32 y = 0; y < side; ++y)
            for (Int32 z = 0; z < side; ++z)
                voxels.setValue({x, y, z}, 1.1F + Float32(std::sin(x * 0.1) * std::cos(y * 0.2) * std::sin(z * 0.3)));
    openvdb::io::File(path).write({grid});
}

} // namespace

void measureScattering() {
    constexpr Int32 kClones = 1000000;
    SentDocument& sent = sentScene();
    BaseObject* ground = makeGrid(316); // 100 000 polygons
    sent.document->InsertObject(ground);
    BaseObject* scatter = BaseObject::Alloc(pluginId::ScatterObject);
    sent.document->InsertObject(scatter);
    sent.document->InsertObject(makeGrid(1), scatter);
    scatter->SetParameter(scatterParam::surface, BaseLink(ground));
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    scatter->SetParameter(scatterParam::count, kClones);
    Float seed = 0;
    const Float64 time = timeOf(
        [&] {
            scatter->SetParameter(scatterParam::seed, ++seed);
            sent.send();
        },
        3);
    print("A million clones scattered and sent: time of each", 1e6 * time / kClones, "us");
    const auto bytesOfScene = [&] {
        const Float64 full = bytesAllocated();
        Lumora::ApiProjectManager::rootNodeGraph()->clear();
        Lumora::ApiChangeManager::update();
        return full - bytesAllocated();
    };
    const Float64 full = bytesOfScene();
    scatter->SetParameter(scatterParam::count, 0);
    sent.send();
    print("The same clones: memory of each in the scene sent", (full - bytesOfScene()) / kClones, "bytes");
}

void measureVolumes() {
    SentDocument& sent = sentScene();
    const std::string path = GeGetC4DPath(hostFolder::preferencesFolder).GetString().ToUtf8() + "/smoke.vdb";
    writeSmoke(path, 256);
    const Float64 reading = timeOf([&] {
        openvdb::io::File file(path);
        file.open(false);
        file.getGrids();
    });
    const auto list = [&] { return Lumora::VdbInfo(path.c_str()).gridCount(); };
    print("A volume of 256 x 256 x 256 voxels: listing its grids, next to reading it", 100 * timeOf(list) / reading,
          "%");
    BaseObject* volume = BaseObject::Alloc(pluginId::VolumeObject);
    sent.document->InsertObject(volume);
    volume->SetParameter(volumeObjectParam::kind, Int32(volumeObjectParam::vdbFile));
    volume->SetParameter(volumeObjectParam::file, Filename(path));
    Int32 unit = 0;
    const Float64 sending = timeOf([&] {
        volume->SetParameter(volumeObjectParam::importUnit, ++unit); // the engine reads it again
        sent.send();
    });
    print("The same volume: sending, next to reading it", sending / reading);
}
