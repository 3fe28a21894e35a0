// The window that exports the animation as a package or as pictures, frame by frame in the live render.
#pragma once

#include "tools/exportJob.h"

class ExportDialog : public GeDialog, private ExportView {
public:
    explicit ExportDialog(const ExportOptions& options = {}) { job.options = options; }
    void startExport(Int32 from, Int32 to); // as ExportJob::start
    void fillColorSpaces();                 // shows all that is set

    Bool CreateLayout() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    void Timer(const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;
    Bool AskClose() override;
    void DestroyWindow() override { job.finish(); }

private:
    void addPackageOptions();
    void addImageOptions();
    void addChoice(Int32 id, const char* title, const std::vector<std::pair<Int32, String>>& choices, Int32 group = 0);
    void callOff();
    void takeColorSpace(Int32 space);

    void showProgress(const String& frame, const String& message) override;
    void showState(const String& caption) override;

    ExportJob job{this};
    Int32 chosenLook = 0; // of the list
    Float64 restTime = 0; // host clock; when the button's caption goes back
};
