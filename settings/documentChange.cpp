#include "settings/documentChange.h"

#include "settings/settings.h"

namespace {

constexpr Int32 kParts = generalPart | kernelPart | imagerPart | postPart; // passes stand in the video post

enum Entry : Int32 {
    savedKernel = 2999,
    kernel = 3001,
    channel = 3025,
    lockedSize = 3226,
    subSampling = 3228,
    imageFormat = 3229,
    zoom = 3330,
    colorSpace = 3530,
};

BaseContainer getValues(Settings& settings) {
    BaseContainer values;
    settings.writePrmsBC(values, kParts);
    return values;
}

// What was chosen in the viewer since is no part of what an undo takes back: size, zoom and colours of the image, and a
// fact that it shows, while that hides the same kernel.
std::vector<Int32> findChangedView(const BaseContainer& stored, const BaseContainer& known, Bool hidesSameKernel) {
    std::vector<Int32> ids = {lockedSize, subSampling, imageFormat, zoom, colorSpace};
    if (hidesSameKernel) ids.insert(ids.end(), {savedKernel, kernel, channel});
    std::erase_if(ids, [&](Int32 id) { return stored.GetData(id) == known.GetData(id); });
    return ids;
}

} // namespace

void followDocumentSettings(Settings& settings) {
    if (!settings.getDoc()) return;
    BaseContainer* const container = settings.getContainer();

    // Mostly it was the module itself.
    const BaseContainer known = getValues(settings); // first: some switches serve the whole module, and are read below
    Settings present;
    if (container) {
        present.readPrmsBC(*container, kParts);
        present.kernelType = container->GetInt32(kernel, kernelInfoChannels); // a fact may be shown for a while
        present.savedKernelType = container->GetInt32(savedKernel, -1);
    }
    const BaseContainer stored = getValues(present);
    if (stored == known) return;

    const std::vector<Int32> view = findChangedView(stored, known, present.getOwnKernel() == settings.getOwnKernel());
    const auto keepView = [&](BaseContainer& values) {
        for (const Int32 id : view) values.SetData(id, known.GetData(id));
    };
    BaseContainer others = stored;
    keepView(others);
    if (container && others != known) keepView(*container); // else only the view was changed, on purpose
    settings.followContainer();
}
