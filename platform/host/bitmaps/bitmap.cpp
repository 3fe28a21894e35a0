// Bitmaps in memory: pixels, channels and layers.
#include "platform/host/bitmaps/bitmapData.h"

#include "c4d/files.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <stdexcept>

// ---- Colour profiles

const ColorProfile* ColorProfile::GetDefaultSRGB() {
    // Made at the first call and kept until the program ends, so bitmaps can hold the bare pointer
    // without owning it.
    static const ColorProfile profile("sRGB IEC61966-2.1");
    return &profile;
}

const ColorProfile* ColorProfile::GetDefaultLinearRGB() {
    static const ColorProfile profile("Linear Color Space");
    return &profile;
}

String ColorProfile::GetInfo(Int32 what) const {
    return what == 0 ? String(description) : String();
}

// ---- Making and freeing

Bool BitmapData::allocate(Int32 newWidth, Int32 newHeight, Int32 newDepth, Int32 newComponents) {
    *this = {};
    // The reset above comes first, so a refused size or failed allocation still leaves an empty
    // bitmap: old pixels and channels are gone and the profile is sRGB again.
    if (newWidth < 1 || newHeight < 1) return false;
    try {
        // Widened before multiplying: 50000 x 50000 x 3 is 7.5 billion, more than an Int32 holds.
        std::size_t size = std::size_t(newWidth) * newHeight * newComponents;
        // The depth counts the bits of a whole pixel. 24 and 32 are bytes, 96 and 128 are floats,
        // so exactly 32 must stay on the byte side.
        if (newDepth > 32)
            floats.resize(size);
        else
            bytes.resize(size);
    } catch (const std::exception&) { // no memory, or more than a vector can hold
        return false;
    }
    // Set only once the storage exists, so `holds` accepts no pixel that has no memory behind it.
    width = newWidth, height = newHeight, depth = newDepth, components = newComponents;
    return true;
}

BaseBitmap::BaseBitmap() : data(std::make_unique<BitmapData>()) {}
BaseBitmap::~BaseBitmap() = default;

BaseBitmap* BaseBitmap::Alloc() {
    return new BaseBitmap;
}

// Nulls the caller's pointer before deleting, so a second call with the same variable does
// nothing.
void BaseBitmap::Free(BaseBitmap*& bitmap) {
    delete std::exchange(bitmap, nullptr);
}

Int32 BaseBitmap::Init(Int32 width, Int32 height, Int32 depth) {
    // `allocate` would refuse such a size too, but that would be reported as a lack of memory.
    if (width < 1 || height < 1) {
        Flush();
        return imageResult::failed;
    }
    // Three components whatever the depth: a depth of 32 gets no alpha here, which has to be added
    // as a channel.
    return data->allocate(width, height, depth, 3) ? imageResult::IMAGERESULT_OK : imageResult::outOfMemory;
}

Int32 BaseBitmap::Init(const Filename& file, Int32 frame, Bool* isMovie) {
    Bool film = false;
    const Int32 result = readImageFile(*this, file.GetString().ToUtf8(), frame, film);
    if (isMovie) *isMovie = film;
    return result;
}

void BaseBitmap::Flush() {
    *data = {};
}

Int32 BaseBitmap::GetBw() const {
    return data->width;
}
Int32 BaseBitmap::GetBh() const {
    return data->height;
}
Int32 BaseBitmap::GetDepth() const {
    return data->depth;
}

// ---- Pixels

void BaseBitmap::GetPixel(Int32 x, Int32 y, Int32& red, Int32& green, Int32& blue) const {
    // Outside the image the result is black, because the zeros are set before the check.
    red = green = blue = 0;
    if (!data->holds(x, y)) return;
    // The step is 1 for colour and 0 for a single component, so a grey pixel is read three times
    // from the same place.
    std::size_t at = data->offset(x, y), step = data->components == 3;
    auto value = [&](std::size_t i) -> Int32 { return data->isFloat() ? toByte(data->floats[i]) : data->bytes[i]; };
    red = value(at), green = value(at + step), blue = value(at + 2 * step);
}

void BaseBitmap::SetPixel(Int32 x, Int32 y, Int32 red, Int32 green, Int32 blue) {
    if (!data->holds(x, y)) return;
    const Int32 color[] = {red, green, blue};
    std::size_t at = data->offset(x, y);
    // Goes through 0 to 1 so that both kinds of storage are served; a byte comes back as it was,
    // 200 as 200. A bitmap of one component takes red and ignores the other two.
    for (Int32 i = 0; i < data->components; ++i) data->setComponent(at + i, std::clamp(color[i], 0, 255) / 255.0f);
}

namespace {

// How a pixel lies in a caller's buffer.
struct Layout {
    // Both describe the caller's buffer, not the bitmap, whose storage may be of the other kind. A
    // mode not named here counts as RGB in bytes.
    Bool isFloat, alpha;
    explicit Layout(Int32 mode)
        : isFloat(mode == colorMode::RGBFloat || mode == colorMode::ARGBFloat),
          alpha(mode == colorMode::ARGB8 || mode == colorMode::ARGBFloat) {}
};

// Equal types pass unchanged, so floats above 1 survive from float to float. Towards bytes they
// are clamped and rounded, 0.5 to 128; towards floats 255 becomes 1.
template <class To, class From>
To convert(From value) {
    if constexpr (std::is_same_v<To, From>)
        return value;
    else if constexpr (std::is_same_v<To, UInt8>)
        return toByte(value);
    else
        return value / 255.0f;
}

// Colours as bytes on both sides: what windows show at each frame takes the short way.
template <class Buffer, class Image>
Bool isPlain(const BitmapData& data, Bool withAlpha) {
    // Grey has to be spread over three values and alpha has to be put between the colours, so
    // neither can be copied straight.
    return std::is_same_v<Buffer, UInt8> && std::is_same_v<Image, UInt8> && data.components == 3 && !withAlpha;
}

// One run between an image and a buffer, both ways; rows of one component serve as grey.
template <class Buffer, class Image>
void readRun(const BitmapData& data, const BitmapData* alpha, const Image* image, std::size_t first, Int32 count,
             UInt8* buffer, Int32 step, Bool withAlpha) {
    if (isPlain<Buffer, Image>(data, withAlpha)) {
        const Image* pixel = image + first * 3;
        // Copied pixel by pixel, because `step` is the caller's distance in bytes and may be more
        // than 3.
        for (Int32 i = 0; i < count; ++i, buffer += step, pixel += 3) std::memcpy(buffer, pixel, 3);
        return;
    }
    // Offsets 1 and 2 for colour, 0 and 0 for one component, which gives equal red, green and
    // blue.
    std::size_t green = data.components == 3, blue = 2 * green;
    for (Int32 i = 0; i < count; ++i, buffer += step) {
        const Image* pixel = image + (first + i) * data.components;
        // Alpha lies first in the buffer. It starts as fully opaque, which is what a bitmap
        // without an alpha channel reports.
        Buffer values[4] = {convert<Buffer>(Float32(1)), convert<Buffer>(pixel[0]), convert<Buffer>(pixel[green]),
                            convert<Buffer>(pixel[blue])};
        if (withAlpha && alpha) {
            // The pixel index needs no factor here: a channel made by `AddChannel` has one
            // component and the size of its bitmap. Its storage is asked for separately from that
            // of the image.
            if (alpha->isFloat())
                values[0] = convert<Buffer>(alpha->floats[first + i]);
            else
                values[0] = convert<Buffer>(alpha->bytes[first + i]);
        }
        // Without alpha the copy starts at the second value and takes three, otherwise it takes
        // all four. `memcpy` also spares the buffer from having to be aligned for floats.
        std::memcpy(buffer, values + !withAlpha, (3 + withAlpha) * sizeof(Buffer));
    }
}

// The reverse of `readRun`. An image of one component keeps the red value only, and the alpha
// channel stays as it is unless the buffer brings alpha and the channel exists.
template <class Buffer, class Image>
void writeRun(BitmapData& data, BitmapData* alpha, Image* image, std::size_t first, Int32 count, const UInt8* buffer,
              Int32 step, Bool withAlpha) {
    if (isPlain<Buffer, Image>(data, withAlpha)) {
        Image* pixel = image + first * 3;
        for (Int32 i = 0; i < count; ++i, buffer += step, pixel += 3) std::memcpy(pixel, buffer, 3);
        return;
    }
    for (Int32 i = 0; i < count; ++i, buffer += step) {
        Buffer values[4];
        // Without alpha the first value stays unset; it is read below only when `withAlpha` is
        // true.
        std::memcpy(values + !withAlpha, buffer, (3 + withAlpha) * sizeof(Buffer));
        Image* pixel = image + (first + i) * data.components;
        for (Int32 c = 0; c < data.components; ++c) pixel[c] = convert<Image>(values[1 + c]);
        if (withAlpha && alpha) {
            if (alpha->isFloat())
                alpha->floats[first + i] = convert<Float32>(values[0]);
            else
                alpha->bytes[first + i] = convert<UInt8>(values[0]);
        }
    }
}

// The internal channel if there is one, else the first added; null without channels, which both
// run functions accept.
const BitmapData* alphaOf(const BaseBitmap& bitmap) {
    const BaseBitmap* channel = bitmap.GetFirstAlpha();
    return channel ? &BitmapAccess::data(*channel) : nullptr;
}

} // namespace

void BaseBitmap::GetPixelCnt(Int32 x, Int32 y, Int32 count, void* buffer, Int32 step, Int32 mode) const {
    if (!buffer || !data->holds(x, y)) return;
    // A run ends with its row and does not go on in the next: at x 90 of 100, a count of 20
    // handles 10 pixels and the rest of the buffer stays untouched.
    count = std::min(count, data->width - x);
    std::size_t first = std::size_t(y) * data->width + x;
    auto* bytes = static_cast<UInt8*>(buffer);
    Layout layout(mode);
    const BitmapData* alpha = layout.alpha ? alphaOf(*this) : nullptr;
    // The argument only carries the buffer's type. Both types are thus chosen once for a run and
    // not again for each pixel.
    auto run = [&]<class Buffer>(Buffer) {
        if (data->isFloat())
            readRun<Buffer>(*data, alpha, data->floats.data(), first, count, bytes, step, layout.alpha);
        else
            readRun<Buffer>(*data, alpha, data->bytes.data(), first, count, bytes, step, layout.alpha);
    };
    layout.isFloat ? run(Float32()) : run(UInt8());
}

void BaseBitmap::SetPixelCnt(Int32 x, Int32 y, Int32 count, const void* buffer, Int32 step, Int32 mode, Int32) {
    if (!buffer || !data->holds(x, y)) return;
    count = std::min(count, data->width - x);
    std::size_t first = std::size_t(y) * data->width + x;
    auto* bytes = static_cast<const UInt8*>(buffer);
    Layout layout(mode);
    // The cast is needed because `alphaOf` takes and returns const; the channel belongs to this
    // bitmap, which is being changed here.
    BitmapData* alpha = layout.alpha ? const_cast<BitmapData*>(alphaOf(*this)) : nullptr;
    auto run = [&]<class Buffer>(Buffer) {
        if (data->isFloat())
            writeRun<Buffer>(*data, alpha, data->floats.data(), first, count, bytes, step, layout.alpha);
        else
            writeRun<Buffer>(*data, alpha, data->bytes.data(), first, count, bytes, step, layout.alpha);
    };
    layout.isFloat ? run(Float32()) : run(UInt8());
}

// Changes the bitmap's own components only; its channels keep their values.
void BaseBitmap::Clear(Int32 red, Int32 green, Int32 blue) {
    for (Int32 y = 0; y < data->height; ++y)
        for (Int32 x = 0; x < data->width; ++x) SetPixel(x, y, red, green, blue);
}

Bool BaseBitmap::CopyTo(BaseBitmap* destination) const {
    // Copying onto itself counts as done. It has to stop here, since `allocate` would clear the
    // source.
    if (!destination || destination == this) return destination != nullptr;
    BitmapData& target = *destination->data;
    // An empty source is refused before `allocate` runs, so the destination then keeps its
    // content.
    if (!data->width || !target.allocate(data->width, data->height, data->depth, data->components)) return false;
    // Both vectors are copied, which also settles the kind of storage: a float channel has depth
    // 32, for which `allocate` has just made bytes.
    target.bytes = data->bytes;
    target.floats = data->floats;
    target.profile = data->profile;
    for (const AutoFree<BaseBitmap>& channel : data->channels) {
        AutoFree<BaseBitmap> copy(BaseBitmap::Alloc());
        if (!channel->CopyTo(copy.get())) return false;
        // The mark must point to the copy; the source's channel belongs to another bitmap and may
        // be freed earlier.
        if (channel.get() == data->internal) target.internal = copy.get();
        target.channels.push_back(std::move(copy));
    }
    return true;
}

// ---- Channels

BaseBitmap* BitmapAccess::newChannel(Int32 width, Int32 height, Bool isFloat) {
    AutoFree<BaseBitmap> channel(BaseBitmap::Alloc());
    BitmapData& data = *channel->data;
    // 33 is only there to get floats, as `allocate` takes 32 for bytes. The true depth is set
    // right after.
    if (!data.allocate(width, height, isFloat ? 33 : 8, 1)) return nullptr;
    data.depth = isFloat ? 32 : 8;
    // One of the two vectors is empty, so only the filled one is set, to opaque either way.
    std::fill(data.bytes.begin(), data.bytes.end(), 255);
    std::fill(data.floats.begin(), data.floats.end(), 1.0f);
    return channel.release();
}

BaseBitmap* BaseBitmap::GetInternalChannel() const {
    return data->internal;
}

BaseBitmap* BaseBitmap::GetFirstAlpha() const {
    // The internal channel goes first even if others were added before it.
    if (data->internal) return data->internal;
    return data->channels.empty() ? nullptr : data->channels.front().get();
}

BaseBitmap* BaseBitmap::AddChannel(Bool internal, Bool) {
    // There is at most one internal channel; asking again returns the existing one.
    if (internal && data->internal) return data->internal;
    if (!data->width) return nullptr;
    AutoFree<BaseBitmap> channel(BitmapAccess::newChannel(data->width, data->height, data->isFloat()));
    if (!channel) return nullptr;
    data->channels.push_back(std::move(channel));
    // Taken from the list, as the local owner is empty after the move. The pointer stays good
    // while the list grows, because the list holds owners and not the bitmaps themselves.
    BaseBitmap* added = data->channels.back().get();
    if (internal) data->internal = added;
    return added;
}

void BaseBitmap::RemoveChannel(BaseBitmap* channel) {
    if (!channel) return;
    // Must come before the erasing, which deletes the channel and would leave `internal` pointing
    // to freed memory.
    if (channel == data->internal) data->internal = nullptr;
    std::erase_if(data->channels, [&](const AutoFree<BaseBitmap>& one) { return one.get() == channel; });
}

void BaseBitmap::GetAlphaPixel(const BaseBitmap* channel, Int32 x, Int32 y, Int32& value) const {
    Int32 green, blue;
    value = 0;
    // A channel of one component gives the same number three times, so the first is enough.
    // Without a channel the value is 0.
    if (channel) channel->GetPixel(x, y, value, green, blue);
}

void BaseBitmap::SetAlphaPixel(BaseBitmap* channel, Int32 x, Int32 y, Int32 value) {
    if (channel) channel->SetPixel(x, y, value, value, value);
}

Bool BaseBitmap::SetColorProfile(const ColorProfile* profile) {
    if (!profile) return false;
    // Keeps the pointer and no copy, so the profile must outlive its use by this bitmap.
    data->profile = profile;
    return true;
}

const ColorProfile* BaseBitmap::GetColorProfile(Int32) const {
    return data->profile;
}

// ---- Files

Int32 BaseBitmap::Save(const Filename& file, Int32 format, const BaseContainer* settings, Int32 flags) const {
    std::vector<NamedImage> images;
    // Layers are gathered only when the flag is set and this really is a layered bitmap; otherwise
    // the loop below does not run.
    auto* layers = flags & saveFlag::SAVEBIT_MULTILAYER ? dynamic_cast<const MultipassBitmap*>(this) : nullptr;
    for (Int32 i = 0; layers && i < layers->GetLayerCount(); ++i) {
        const MultipassBitmap* layer = layers->GetLayerNum(i);
        const BaseContainer& parameters = BitmapAccess::layer(*layer).parameters;
        if (parameters.GetBool(layerParam::layerSaved))
            images.push_back({layer, parameters.GetString(layerParam::MPBTYPE_NAME).ToUtf8()});
    }
    // With no layer marked as saved, or none gathered, the bitmap itself is written as the one
    // image.
    if (images.empty()) images.push_back({this, ""});
    return writeImageFile(images, file.GetString().ToUtf8(), format, settings, flags);
}

BaseBitmap* LoadIcon(const String& name, Float) {
    AutoFree<BaseBitmap> icon(BaseBitmap::Alloc());
    Filename file = GeGetPluginPath() + Filename("res") + Filename(name);
    // On success the caller owns the icon; on failure it is freed here and the result is null.
    return icon->Init(file) == imageResult::IMAGERESULT_OK ? icon.release() : nullptr;
}

// ---- Layers

MultipassBitmap::MultipassBitmap() : layer(std::make_unique<MultipassLayer>()) {}
MultipassBitmap::~MultipassBitmap() = default;

MultipassBitmap* BitmapAccess::newLayer(Int32 width, Int32 height, Int32 mode) {
    AutoFree<MultipassBitmap> made(new MultipassBitmap);
    Layout layout(mode);
    // Gives 24 or 32 for bytes and 96 or 128 for floats, which `allocate` tells apart by the limit
    // of 32.
    Int32 depth = (layout.isFloat ? 32 : 8) * (layout.alpha ? 4 : 3);
    if (made->Init(width, height, depth) != imageResult::IMAGERESULT_OK) return nullptr;
    // Alpha is kept in the internal channel and not as a fourth component, so the colours stay
    // three wide.
    if (layout.alpha && !made->AddChannel(true, true)) return nullptr;
    return made.release();
}

MultipassBitmap* MultipassBitmap::Alloc(Int32 width, Int32 height, Int32 mode) {
    return BitmapAccess::newLayer(width, height, mode);
}

void MultipassBitmap::Free(MultipassBitmap*& bitmap) {
    delete std::exchange(bitmap, nullptr);
}

MultipassBitmap* MultipassBitmap::AddLayer(Int32 mode) {
    // A layer takes the size of this bitmap, so an empty one cannot get layers and null is
    // returned.
    AutoFree<MultipassBitmap> added(BitmapAccess::newLayer(GetBw(), GetBh(), mode));
    if (!added) return nullptr;
    // Without this mark `Save` would pass over the new layer.
    added->layer->parameters.SetBool(layerParam::layerSaved, true);
    layer->further.push_back(std::move(added));
    return layer->further.back().get();
}

Int32 MultipassBitmap::GetLayerCount() const {
    return 1 + Int32(layer->further.size());
}

MultipassBitmap* MultipassBitmap::GetLayerNum(Int32 index) const {
    // Index 0 is this bitmap itself and the added layers follow: with two of them the count is 3,
    // and index 2 is `further[1]`.
    if (index == 0) return const_cast<MultipassBitmap*>(this);
    return index > 0 && index < GetLayerCount() ? layer->further[index - 1].get() : nullptr;
}

Bool MultipassBitmap::SetParameter(Int32 id, const GeData& value) {
    layer->parameters.SetData(id, value);
    return true;
}

Bool MultipassBitmap::GetParameter(Int32 id, GeData& value) const {
    // An id that was not set gives false and leaves the caller's value as it was.
    const GeData* found = layer->parameters.GetDataPointer(id);
    if (found) value = *found;
    return found != nullptr;
}
