#include "render/packageExport.h"

#include "core/files/texturePath.h"
#include "core/log.h"
#include "scene/engineScene.h"

PackageExport::PackageExport(const Filename& name) : file(withoutFormat(name).GetString() + ".ivex") {
    engineScene->exportMode = true;
}

PackageExport::~PackageExport() {
    engineScene->exportMode = false;
}

Bool PackageExport::addFrame(Int32 frameRate) {
    constexpr Int32 kGeometryFormat = 1;
    if (!exporter) {
        GeFCreateDirRec(file.GetDirectory());
        Lumora::ApiNode* target = Lumora::ApiRenderEngine::getRenderTargetNode();
        exporter.reset(Lumora::ApiSceneExporter::create(file.GetString().ToUtf8().c_str(), &target, 1,
                                                        1.0F / Float32(frameRate), nullptr, 0, kGeometryFormat));
        exporter ? logPrint("Created Ivex:" + file.GetString() + " to write.")
                 : reportFailure("Can't write Ivex:" + file.GetString() + " file...");
    }
    if (exporter) exporter->exportSample(0, 0);
    return exporter != nullptr;
}

Bool PackageExport::finish(Int32 frameRate) {
    const Bool written = exporter && exporter->finish(Float32(frameRate), true, false);
    written ? logPrint("Export completed.") : reportFailure("Export error!");
    return written;
}
