// The frames of a picture-viewer render as one package that the engine plays back.
#pragma once

#include "lumora.h"

#include <memory>

class PackageExport {
public:
    explicit PackageExport(const Filename& file);
    ~PackageExport();
    Bool addFrame(Int32 frameRate); // the scene in the engine; false: the file cannot be written
    Bool finish(Int32 frameRate);   // false: there is no whole file
    const Filename& getFile() const { return file; }

private:
    struct Destroy {
        void operator()(Lumora::ApiSceneExporter* exporter) const { Lumora::ApiSceneExporter::destroy(exporter); }
    };
    Filename file;
    std::unique_ptr<Lumora::ApiSceneExporter, Destroy> exporter;
};
