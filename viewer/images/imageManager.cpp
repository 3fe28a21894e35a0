#include "viewer/images/imageManager.h"

#include "core/engine/engineContent.h"
#include "core/numberText.h"

Kept<ImageManager> imageManager;

RenderBuffer* ImageManager::add(const RenderBuffer::Request& request) {
    auto buffer = std::make_unique<RenderBuffer>();
    if (!buffer->StoreAllRenderPasses(request)) return nullptr;
    buffer->number = nextNumber++;
    buffer->name = "Image" + numberText(buffer->number);
    buffer->describe(engineContent->renderTarget);
    if (buffers.size() >= kMost) buffers.erase(buffers.begin());
    return buffers.emplace_back(std::move(buffer)).get();
}

RenderBuffer* ImageManager::get(Int32 index) const {
    return index >= 0 && index < count() ? buffers[std::size_t(index)].get() : nullptr;
}

void ImageManager::remove(Int32 index) {
    if (get(index)) buffers.erase(buffers.begin() + index);
}
