#include "settings/documentChange.h"

#include "settings/settings.h"

namespace {

constexpr Int32 kParts = generalPart | kernelPart | imagerPart | postPart; // passes stand in the video post

BaseContainer getValues(const Settings& settings) {
    BaseContainer values;
    settings.writePrmsBC(values, kParts);
    return values;
}

} // namespace

void followDocumentSettings(Settings& settings) {
    constexpr Int32 kKernel = 3001, kSavedKernel = 2999;
    if (!settings.getDoc()) return;
    const BaseContainer* const container = settings.getContainer();

    // Mostly it was the module itself.
    const BaseContainer known = getValues(settings); // first: some switches serve the whole module, and are read below
    Settings present;
    if (container) {
        present.readPrmsBC(*container, kParts);
        present.kernelType =
            container->GetInt32(kKernel, kernelInfoChannels); // an info channel may be shown for a while
        present.savedKernelType = container->GetInt32(kSavedKernel, -1);
    }
    if (getValues(present) != known) settings.followContainer();
}
