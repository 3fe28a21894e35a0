#include "settings/documentChange.h"

#include "core/kept.h"
#include "settings/settings.h"

#include <utility>

namespace {

constexpr Int32 kParts = generalPart | kernelPart | imagerPart | postPart; // passes stand in the video post

Kept<BaseContainer> seen; // by the last look

BaseContainer getValues(const Settings& settings) {
    BaseContainer values;
    settings.writePrmsBC(values, kParts);
    return values;
}

} // namespace

void followDocumentSettings(Settings& settings) {
    constexpr Int32 kKernel = 3001, kSavedKernel = 2999;
    const BaseContainer* const container = settings.getContainer();
    const BaseContainer stored = container ? *container : BaseContainer();
    if (!settings.getDoc() || std::exchange(*seen, stored) == stored) return;

    // Mostly it was the module itself.
    const BaseContainer known = getValues(settings); // first: some switches serve the whole module, and are read below
    Settings present;
    if (container) {
        present.readPrmsBC(stored, kParts);
        present.kernelType = stored.GetInt32(kKernel, kernelInfoChannels); // an info channel may be shown for a while
        present.savedKernelType = stored.GetInt32(kSavedKernel, -1);
    }
    if (getValues(present) != known) settings.followContainer();
}
