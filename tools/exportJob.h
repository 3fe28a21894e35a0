// Steps the animation of the active document through the live render. Each time step becomes one of a package, or the
// picture of each frame a file. The job never waits: its owner calls `step` again and again, and may end it in between.
#pragma once

#include "core/engine/engineOwner.h"
#include "core/nodes/linkTo.h"
#include "lumora.h"

#include <memory>

struct ExportOptions {
    Bool makesPackage = true;
    Bool asksForImages = false; // the window shows how they are saved
    Bool showsResult = false;   // each frame waits until the live viewer has its picture
    Bool sendsToCloud = false;
    String packageFile, imageFile;

    Int32 fileType = Lumora::saveFormat::png8;
    Int32 compression = Lumora::exrCompression::zip;
    Int32 alphaType = Lumora::premultipliedAlpha::linearized;
    Int32 colorSpace = Lumora::namedColorSpace::sRgb; // or `ocio` with the two names
    String ocioSpace, ocioLook;
    Bool forceToneMapping = true;
    Bool savesPasses = false, halfFloats = false; // of EXR files

    Bool isExr() const { return fileType >= Lumora::saveFormat::exr16; }
};

// Who shows how far the job is.
class ExportView {
public:
    virtual void showProgress(const String& frame, const String& message) = 0;
    virtual void showState(const String& caption) = 0; // on the button that starts and ends it

protected:
    ~ExportView() = default;
};

class ExportJob {
public:
    explicit ExportJob(ExportView* view) : view(view) {} // null: from the command line
    ~ExportJob() { finish(); }
    ExportJob(const ExportJob&) = delete;
    ExportJob& operator=(const ExportJob&) = delete;

    ExportOptions options;

    // From -1: the document's first frame; to -1: its last one. False: nothing was begun.
    Bool start(Int32 from, Int32 to);
    Bool step();   // true while it runs
    void finish(); // with what is there; nothing when it does not run
    Bool isRunning() const { return phase != Phase::idle; }

    Bool chooseIvexFile(); // false: cancelled
    Bool chooseImageFile();

private:
    enum class Phase { idle, frame, picture, samples, upload };
    struct Deleter {
        void operator()(Lumora::ApiSceneExporter* exporter) const { Lumora::ApiSceneExporter::destroy(exporter); }
    };

    void takeRange(Int32 from, Int32 to);
    Int64 countSteps() const { return Int64(timeSteps) * (Int64(lastFrame) - firstFrame + 1); }
    void setTime(const BaseTime& time);
    Bool sendScene();
    String tellEnd() const;
    void endExportMode();
    void giveBack(); // the engine, and the document at its former time

    void exportFrame();
    Bool isPictureWanted() const;
    void waitForPicture();
    void waitForSamples();
    void saveImage();
    Bool writeImage(const String& path) const;
    void nextStep();

    void finishPackage();
    void resetEngine();
    void startUpload();
    void followUpload();
    void showProgress(const String& message);

    ExportView* const view;
    Phase phase = Phase::idle;
    EngineClaim engine;
    std::unique_ptr<Lumora::ApiSceneExporter, Deleter> exporter;
    LinkTo<BaseDocument> document;
    BaseTime formerTime;   // of the document
    Float64 startTime = 0; // host clock
    Int32 firstFrame = 0, lastFrame = 0, frameRate = 25;
    Int32 timeSteps = 1, stepsDone = 0; // time steps a frame
    Float currentFrame = 0;
    UInt64 awaitedLevel = 0; // of the picture
    String packagePath;      // where the package is written
    String fault;            // of the last picture that could not be saved, or what broke the export off
    Bool brokeOff = false;
};
