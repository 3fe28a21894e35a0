// Render data with its video posts and pass entries, the buffers of a render, and takes.
#include "c4d/render.h"

#include "c4d/document.h"
#include "platform/host/bitmaps/bitmapData.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/rendering/renderBuffers.h"

#include <algorithm>
#include <cstdio>
#include <mutex>

// ---- Nodes

MultipassObject* MultipassObject::Alloc() {
    // NodeOf does the allocating for nodes of this area; the caller only names the type.
    return NodeOf::Alloc(multipassObject::Zmultipass);
}
RenderData* RenderData::Alloc() {
    return NodeOf::Alloc(baseType::renderData);
}

BaseVideoPost* RenderData::GetFirstVideoPost() const {
    // The cast holds because InsertVideoPost, which takes nothing but video posts, is how entries
    // get into this list. The multipass list below keeps the same rule with its own type.
    return static_cast<BaseVideoPost*>(videoPosts.GetFirst());
}
void RenderData::InsertVideoPost(BaseVideoPost* videoPost, BaseVideoPost* predecessor) {
    videoPosts.Insert(videoPost, predecessor);
}
MultipassObject* RenderData::GetFirstMultipass() const {
    return static_cast<MultipassObject*>(multipass.GetFirst());
}
void RenderData::InsertMultipass(MultipassObject* entry, MultipassObject* predecessor) {
    multipass.Insert(entry, predecessor);
}

// Base behaviour for video posts: no buffers are asked for, no render info flags are set, and
// Execute reports success so that the render goes on.
void VideoPostData::AllocateBuffers(BaseVideoPost*, Render*, BaseDocument*) {}
Int32 VideoPostData::GetRenderInfo(BaseVideoPost*) {
    return 0;
}
Int32 VideoPostData::Execute(BaseVideoPost*, VideoPostStruct*) {
    return renderResult::ok;
}
Bool VideoPostData::HostQuery(BaseVideoPost*) {
    return false;
}

// ---- Buffers

Int32 VPBuffer::GetInfo(Int32 what) const {
    // A request for anything else gives 0, so callers cannot tell an unknown question from a real
    // zero.
    switch (what) {
    case bufferInfo::width:
        return GetBw();
    case bufferInfo::height:
        return GetBh();
    case bufferInfo::channels:
        return channels;
    default:
        return 0;
    }
}

// Writes `count` pixels from (x, y) to the right. `line` holds `channels` components per pixel, as
// bytes or as 32-bit floats; other depths, a null line or a start outside the image are refused
// before anything is written.
Bool VPBuffer::SetLine(Int32 x, Int32 y, Int32 count, const void* line, Int32 bits, Bool) {
    BitmapData& image = BitmapAccess::data(*this);
    if (!line || !image.holds(x, y) || (bits != 8 && bits != 32)) return false;
    // Alpha lives in a separate internal image, not beside the colours, and may be missing.
    BitmapData* alpha = image.internal ? &BitmapAccess::data(*image.internal) : nullptr;
    // Clips at the right edge: with a width of 100, x = 90 and count = 20, ten pixels are written.
    count = std::min(count, image.width - x);
    auto value = [&](std::size_t index) {
        // Bytes are scaled to 0..1, 255 becoming 1.0, while floats pass unchanged and may lie
        // outside that range.
        return bits == 8 ? static_cast<const UInt8*>(line)[index] / 255.0f : static_cast<const Float32*>(line)[index];
    };
    for (Int32 i = 0; i < count; ++i) {
        // The source index steps by `channels`, the target offset comes from the image: with 4
        // channels, pixel 2 starts at component 8 of the line.
        const std::size_t pixel = std::size_t(i) * channels, at = image.offset(x + i, y);
        for (Int32 c = 0; c < 3; ++c) image.setComponent(at + c, value(pixel + c));
        if (alpha && channels == 4) alpha->setComponent(alpha->offset(x + i, y), value(pixel + 3));
    }
    return true;
}

Render::Render() : buffers(std::make_unique<RenderBuffers>()) {}
// Defined here because RenderBuffers must be a complete type where it is destroyed.
Render::~Render() = default;

// Type and id must both match. The buffer stays owned by its entry, and the pointer survives the
// adding of further buffers, since growing the vector moves only the owning pointers.
VPBuffer* Render::GetBuffer(Int32 type, Int32 id) const {
    for (const RenderBuffers::Entry& entry : buffers->entries)
        if (entry.type == type && entry.id == id) return entry.buffer.get();
    return nullptr;
}

// The unnamed third argument is ignored. Returns the id to pass to GetBuffer, or -1.
Int32 Render::AllocateBufferFX(Int32 type, const String& name, Int32, Bool visible) {
    return RenderAccess::add(*buffers, type, name, visible);
}

Int32 RenderAccess::add(RenderBuffers& buffers, Int32 type, const String& name, Bool visible) {
    auto free = [](VPBuffer* buffer) { delete buffer; };
    // The id is the number of entries so far, counted over all types: the first buffer gets 0, the
    // next 1, whatever their types. The entry owns the buffer from here on, so the early return
    // below frees it.
    RenderBuffers::Entry entry{type, Int32(buffers.entries.size()), name, visible, {new VPBuffer, free}};
    if (entry.buffer->Init(buffers.width, buffers.height, 128) != imageResult::IMAGERESULT_OK ||
        !entry.buffer->AddChannel(true, true))
        return -1;
    // Reached only by a usable buffer; a failed one leaves no entry behind, and its id goes to the
    // next.
    buffers.entries.push_back(std::move(entry));
    return buffers.entries.back().id;
}

RenderAccess::RenderAccess(Int32 width, Int32 height) {
    // The size must be set before add, which reads it for each new buffer. The RGBA buffer has to
    // be the first one added, because rgba() looks for it under id 0.
    render.buffers->width = width;
    render.buffers->height = height;
    add(*render.buffers, renderBuffer::rgba, "RGBA", true);
}

AutoFree<MultipassBitmap> RenderAccess::copy() const {
    AutoFree<MultipassBitmap> result;
    for (const RenderBuffers::Entry& entry : render.buffers->entries) {
        if (!entry.visible) continue;
        MultipassBitmap* layer = nullptr;
        // The first visible buffer becomes the picture itself and sets its size; later ones become
        // layers of it.
        if (!result) {
            result.reset(MultipassBitmap::Alloc(entry.buffer->GetBw(), entry.buffer->GetBh(), colorMode::RGB8));
            layer = result.get();
        } else
            layer = result->AddLayer(colorMode::RGB8);
        // One failure gives up the whole copy, so callers get either the complete picture or none.
        if (!layer || !entry.buffer->CopyTo(layer)) return {};
        layer->SetParameter(layerParam::MPBTYPE_NAME, entry.name);
    }
    return result;
}

// ---- Takes

Bool BaseTake::IsMain() const {
    // True for each take, as makeTakeData creates just the main one.
    return true;
}
void BaseTakeData::RecordChange(BaseTake*, BaseList2D*, BaseList2D*) {} // there is no other take to keep it for

std::shared_ptr<BaseTakeData> RenderAccess::makeTakeData() {
    auto data = std::make_shared<BaseTakeData>();
    data->mainTake.reset(BaseTake::Alloc(baseType::take));
    return data;
}

BaseTakeData* BaseDocument::GetTakeData() const {
    static std::mutex mutex; // documents are read from every thread
    // One lock for all documents covers the check and the making, so that two threads cannot both
    // create the data. The document keeps ownership of what is returned.
    std::lock_guard lock(mutex);
    std::shared_ptr<BaseTakeData>& data = NodeAccess::own(this).takes;
    if (!data) data = RenderAccess::makeTakeData();
    return data.get();
}

// Fills in the tokens of an output path: "$take_$frame" with take "Main" and frame 7 gives
// "Main_0007". A missing document, take or render data puts an empty text in the token's place.
Filename ReplacePathTokens(const Filename& path, const PathTokens& tokens) {
    String text = path.GetString();
    if (!text.Contains("$")) return path;
    const BaseContainer& settings = tokens.settings ? *tokens.settings : BaseContainer::kEmpty;
    char frame[16];
    // Pads to at least four digits; 12345 keeps all five. Sixteen characters hold any Int32 with
    // its sign.
    std::snprintf(frame, sizeof frame, "%04d", tokens.frame);
    const Filename project = tokens.document ? tokens.document->GetDocumentName() : Filename();
    text.ReplaceAll("$project", project.GetFileStringNoSuffix());
    text.ReplaceAll("$take", tokens.take ? tokens.take->GetName() : String());
    text.ReplaceAll("$settings", tokens.renderData ? tokens.renderData->GetName() : String());
    text.ReplaceAll("$frame", frame);
    text.ReplaceAll("$layer", tokens.layerName);
    // Sizes are stored as floats and lose their fraction here: 1920.5 is written as 1920.
    text.ReplaceAll("$width", String::IntToString(Int32(settings.GetFloat(renderDataParam::width))));
    text.ReplaceAll("$height", String::IntToString(Int32(settings.GetFloat(renderDataParam::height))));
    return Filename(text);
}
