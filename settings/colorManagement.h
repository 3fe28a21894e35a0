// OCIO: the configuration in force, and the colour spaces of images.
#pragma once

#include "c4d.h"
#include "core/kept.h"
#include "lumora.h"

#include <vector>

class ColorManagement {
public:
    ColorManagement() = default;
    ~ColorManagement();
    ColorManagement(const ColorManagement&) = delete;
    ColorManagement& operator=(const ColorManagement&) = delete;

    void loadOcioConfig();                    // that the preferences name, with its lists
    Bool updateOcioView();                    // the viewer's colour space, as the settings choose it
    String showColorSpaceMenu(String& label); // empty, and the label unchanged, when nothing is chosen
    Lumora::ApiOutputColorSpaceInfo* createOcioColorSpace(const String& name, Bool forceToneMapping,
                                                          const String& look); // the caller destroys it

    Bool isLoaded() const { return loaded; }
    const std::vector<String>& getViews() const { return views; }
    const std::vector<String>& getLooks() const { return looks; }
    Lumora::ApiOutputColorSpaceInfo* getOutputSpace() const { return outputSpace; } // null: plain sRGB
    Int32 getIntermediateSpace() const { return intermediateSpace; }
    const String& getIntermediateSpaceName() const { return intermediateSpaceName; }

private:
    void guessIntermediateSpace();
    void listConfig();

    Lumora::ApiOcioConfig* config = nullptr;
    Lumora::ApiOutputColorSpaceInfo* outputSpace = nullptr;
    String configPath;
    Int32 intermediateSpace = 0;
    String intermediateSpaceName;
    Bool loaded = false;
    std::vector<String> views, looks;
    struct {                               // what the menu of colour spaces offers
        std::vector<String> labels, names; // side by side
        BaseContainer menu;
    } spaces;
};
extern Kept<ColorManagement> liveColors;
