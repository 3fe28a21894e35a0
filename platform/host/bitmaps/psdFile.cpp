#include "platform/host/bitmaps/psdFile.h"

#include <bit>
#include <fstream>

namespace {

// Numbers with their highest byte first.
class Bytes {
public:
    void add(UInt64 value, Int32 size) {
        while (size--) data += char(value >> 8 * size);
    }
    void add(std::string_view text) { data += text; }
    void pad(std::size_t from, std::size_t multiple) {
        while ((data.size() - from) % multiple) data += '\0';
    }
    std::string data;
};

class PsdWriter {
public:
    PsdWriter(Bool large, Int32 flags)
        : lengthSize(large ? 8 : 4), alpha(flags & saveFlag::SAVEBIT_ALPHA),
          sampleSize(flags & saveFlag::SAVEBIT_32BITCHANNELS   ? 4
                     : flags & saveFlag::SAVEBIT_16BITCHANNELS ? 2
                                                               : 1) {}

    std::string write(std::span<const NamedImage> images) {
        const BaseBitmap& merged = *images.front().image;
        Bytes file;
        file.add("8BPS");
        file.add(lengthSize == 8 ? 2 : 1, 2);
        file.add(0, 6);
        file.add(channelCount(merged), 2);
        file.add(merged.GetBh(), 4);
        file.add(merged.GetBw(), 4);
        file.add(8 * sampleSize, 2);
        file.add(3, 2); // red, green, blue
        file.add(0, 4); // no palette
        file.add(0, 4); // no further resources
        const std::string layers = images.size() > 1 ? writeLayers(images) : std::string();
        file.add(layers.empty() ? 0 : layers.size() + lengthSize + 4, lengthSize);
        if (!layers.empty()) {
            file.add(layers.size(), lengthSize);
            file.add(layers);
            file.add(0, 4); // no mask for all layers
        }
        file.add(0, 2); // not compressed
        for (Int32 i = 0; i < channelCount(merged); ++i) addChannel(file, merged, i);
        return std::move(file.data);
    }

private:
    Int32 channelCount(const BaseBitmap& image) const { return alpha && image.GetFirstAlpha() ? 4 : 3; }

    std::string writeLayers(std::span<const NamedImage> images) const {
        Bytes layers;
        layers.add(images.size(), 2);
        for (const NamedImage& layer : images) {
            const Int32 width = layer.image->GetBw(), height = layer.image->GetBh(),
                        channels = channelCount(*layer.image);
            for (Int32 edge : {0, 0, height, width}) layers.add(edge, 4);
            layers.add(channels, 2);
            for (Int32 i = 0; i < channels; ++i) {
                layers.add(i == 3 ? 0xFFFF : i, 2); // -1: alpha
                layers.add(2 + UInt64(width) * height * sampleSize, lengthSize);
            }
            layers.add("8BIMnorm");
            layers.add(0xFF000000, 4); // opaque
            Bytes extra;
            extra.add(0, 4); // no mask
            extra.add(0, 4); // blends over the whole range
            const std::string name = layer.name.substr(0, 255);
            extra.add(name.size(), 1);
            extra.add(name);
            extra.pad(8, 4);
            layers.add(extra.data.size(), 4);
            layers.add(extra.data);
        }
        for (const NamedImage& layer : images) {
            for (Int32 i = 0; i < channelCount(*layer.image); ++i) {
                layers.add(0, 2); // not compressed
                addChannel(layers, *layer.image, i);
            }
        }
        layers.pad(0, 2);
        return std::move(layers.data);
    }

    void addChannel(Bytes& target, const BaseBitmap& image, Int32 channel) const {
        const BitmapData& data = BitmapAccess::data(channel == 3 ? *image.GetFirstAlpha() : image);
        const std::size_t count = std::size_t(data.width) * data.height, offset = channel == 3 ? 0 : channel;
        const Float32 highest = sampleSize == 2 ? 65535.0f : 255.0f;
        for (std::size_t i = 0; i < count; ++i) {
            const Float32 value = data.component(i * data.components + offset);
            if (sampleSize == 4) // as it is: depth and position go beyond 1
                target.add(std::bit_cast<UInt32>(value), sampleSize);
            else
                target.add(value >= 1 ? UInt64(highest) : value > 0 ? UInt64(value * highest + 0.5f) : 0, sampleSize);
        }
    }

    Int32 lengthSize;
    Bool alpha;
    Int32 sampleSize;
};

} // namespace

Int32 writePsdFile(std::span<const NamedImage> images, const std::string& path, Bool large, Int32 flags) {
    const std::string content = PsdWriter(large, flags).write(images);
    std::ofstream file(path, std::ios::binary);
    file.write(content.data(), std::streamsize(content.size()));
    return file.flush() ? imageResult::IMAGERESULT_OK : imageResult::failed;
}
