// Scenes over time, written as a package.

#include "lumora/files.h"
#include "store/package.h"

#include <filesystem>
#include <fstream>

namespace Lumora {

struct ExportJob {
    std::string path;
    std::vector<ApiNode*> nodes;
    float timeStep = 0;
    std::uint32_t steps = 0;
    PackageSteps scene;
};

ApiSceneExporter* ApiSceneExporter::create(const char* path, ApiNode* const* nodes, std::uint32_t nodeCount,
                                           float timeStep, const float*, std::uint32_t, std::int32_t) {
    if (!path || !*path || !nodes || nodeCount == 0) return nullptr;
    const std::filesystem::path probe = std::string(path) + ".part";
    const bool writable = std::ofstream(probe, std::ios::binary).good();
    std::error_code error;
    std::filesystem::remove(probe, error);
    if (!writable || std::filesystem::is_directory(path, error)) return nullptr;
    auto* exporter = new ApiSceneExporter;
    exporter->job = {new ExportJob{path, {nodes, nodes + nodeCount}, timeStep}, [](ExportJob* job) { delete job; }};
    return exporter;
}

void ApiSceneExporter::exportSample(float, float) {
    Package step;
    {
        Lock lock;
        std::vector<Record*> roots;
        for (const ApiNode* node : job->nodes)
            if (Record* record = Store::record(node)) roots.push_back(record);
        step = pack(roots, nullptr);
    }
    job->scene.add(std::move(step), float(job->steps++) * job->timeStep);
}

bool ApiSceneExporter::finish(float, bool packAssets, bool) {
    return writePackage(job->path.c_str(), job->scene.take(), packAssets);
}

void ApiSceneExporter::destroy(ApiSceneExporter* exporter) {
    delete exporter;
}

} // namespace Lumora
