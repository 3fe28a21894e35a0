// Saves the pass that the live viewer shows, as PNG or EXR. Choices stay for as long as the window's owner does.
#pragma once

#include "c4d.h"

constexpr Int32 kSaveImageWindow = 11986; // as the host knows it

class SaveImageDialog : public GeDialog {
public:
    Bool CreateLayout() override;
    Bool Command(Int32 id, const BaseContainer& message) override;

private:
    struct Kind { // of file
        Int32 bitDepth, colorSpace;
    };
    Kind& kind() { return isExr ? exr : png; }
    void refresh();
    void chooseColorSpace(Int32 item);
    void chooseLook(Int32 item);
    String getColorSpaceName();
    void save();

    Bool isExr = true, forceToneMapping = false;
    Kind png{8, 0}, exr{16, 1};
    Int32 compression = 4, premultipliedAlpha = 0;
    Int32 lookIndex = 0; // 0 of the view, 1 none, then those of the configuration
    String ocioSpace, lookName;
    Filename file;
    Int32 lastPass = -1; // that was saved to it
};
