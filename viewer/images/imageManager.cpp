#include "viewer/images/imageManager.h"

#include "core/engine/renderStats.h"
#include "core/lumoraLive.h"

std::unique_ptr<ImageManager> imageManager;

RenderBuffer* ImageManager::add() {
    auto buffer = std::make_unique<RenderBuffer>();
    Bool resized = false;
    if (!liveController->copyRenderToBitmap(buffer->image.get(), false, 0, 0, 0, 1, liveController->width,
                                            liveController->height, resized))
        return nullptr;
    buffer->name = "Image" + String::IntToString(nextNumber++);
    buffer->description = getRenderStatusText(Lumora::renderPass::beauty, statusDetails).line;
    if (buffers.size() >= kMost) buffers.erase(buffers.begin());
    return buffers.emplace_back(std::move(buffer)).get();
}

RenderBuffer* ImageManager::get(Int32 index) const {
    return index >= 0 && index < count() ? buffers[std::size_t(index)].get() : nullptr;
}

void ImageManager::remove(Int32 index) {
    if (get(index)) buffers.erase(buffers.begin() + index);
}
