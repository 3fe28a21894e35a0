// The module for image files.

#include "files/codec.h"
#include "platform/imageInput.h"

#include <OpenImageIO/deepdata.h>

#include <algorithm>

namespace Lumora {
namespace {

// Errors stay with the thread until somebody takes them.
std::string takeError(const std::string& otherwise) {
    // Fetching the error also clears it, so the next failure on this thread doesn't report an old
    // one.
    std::string error = OIIO::geterror();
    return error.empty() ? otherwise : error;
}

ImageFile describe(const OIIO::ImageSpec& spec) {
    ImageFile image;
    image.width = spec.width;
    image.height = spec.height;
    // Halves are asked for before floating point in general, which includes them. Doubles count as
    // floats, and whole numbers other than UINT8 as shorts.
    image.depth = spec.format == OIIO::TypeDesc::UINT8  ? ImageFile::bytes
                  : spec.format == OIIO::TypeDesc::HALF ? ImageFile::halves
                  : spec.format.is_floating_point()     ? ImageFile::floats
                                                        : ImageFile::shorts;
    image.channels = spec.channelnames;
    return image;
}

// The last rows are written as the file is closed, and nobody tells whether the disk had room for them.
bool isComplete(const char* path, const OIIO::ImageSpec& spec) {
    // Opens the finished file anew and reads its last row, so the writer must be closed before.
    // Deep files need their own call, as their pixels vary in length.
    const auto in = openImage(path);
    const int last = spec.height - 1;
    OIIO::DeepData samples;
    std::vector<float> row(std::size_t(spec.width) * std::size_t(spec.nchannels));
    const bool found =
        in && (spec.deep ? in->read_native_deep_scanlines(0, 0, last, last + 1, 0, 0, spec.nchannels, samples)
                         : in->read_scanline(last, 0, OIIO::TypeDesc::FLOAT, row.data()));
    // Taken only to clear it; the caller learns no more than yes or no.
    if (!found && in) in->geterror();
    return found;
}

// Has no state, so one object can serve all callers.
class Codec final : public ImageCodec {
    bool read(const char* path, ImageFile& image) const override {
        try {
            OIIO::ImageSpec asStored; // colours as the file has them, not multiplied by alpha
            asStored.attribute("oiio:UnassociatedAlpha", 1);
            const auto in = openImage(path, asStored);
            if (!in) return false;
            const OIIO::ImageSpec& spec = in->spec();
            if (!isPicture(spec)) return false;
            // Channels beyond the fourth are dropped, and below their names too, so that names and
            // values agree.
            const int channels = std::min(spec.nchannels, 4);
            image = describe(spec);
            image.channels.resize(std::size_t(channels));
            // Bytes stay bytes in `small`; every other depth goes to `large`.
            return image.depth == ImageFile::bytes ? readRows(*in, spec, channels, image.small)
                                                   : readRows(*in, spec, channels, image.large);
        } catch (const std::exception&) {
            // `image` may be partly filled by now, so on false its content must not be used.
            return false;
        }
    }

    // Describes each part of the file without reading pixels. Ends at the first part that can't be
    // reached; an exception discards those already found.
    std::vector<ImageFile> layers(const char* path) const override {
        constexpr int kMost = 1000; // the frames of films count, too, and damaged ones claim billions
        std::vector<ImageFile> parts;
        try {
            if (const auto in = openImage(path))
                for (int part = 0; part < kMost && in->seek_subimage(part, 0); part++)
                    parts.push_back(describe(in->spec()));
        } catch (const std::exception&) {
            parts.clear();
        }
        return parts;
    }

    // Returns an empty text on success, otherwise the reason.
    std::string write(const char* path, const ImageFile& image) const override {
        try {
            // Indexed by `image.depth`, so the order must match the values of that type: bytes,
            // shorts, halves, floats.
            constexpr OIIO::TypeDesc::BASETYPE types[] = {OIIO::TypeDesc::UINT8, OIIO::TypeDesc::UINT16,
                                                          OIIO::TypeDesc::HALF, OIIO::TypeDesc::FLOAT};
            OIIO::ImageSpec spec(image.width, image.height, int(image.channels.size()),
                                 OIIO::TypeDesc(types[image.depth]));
            spec.channelnames = image.channels;
            // Channels marked exact keep full floats beside the others: halves with marks false,
            // true give HALF, FLOAT. Without marks the list stays empty and all channels have the
            // common type.
            for (const bool exact : image.exact)
                spec.channelformats.emplace_back(exact ? OIIO::TypeDesc::FLOAT : types[image.depth]);
            const auto alpha = std::find(image.channels.begin(), image.channels.end(), "A");
            // The place of the channel named A, 3 in R, G, B, A; -1 means there is none.
            spec.alpha_channel = alpha == image.channels.end() ? -1 : int(alpha - image.channels.begin());
            spec.attribute("oiio:UnassociatedAlpha", 1); // alpha is as it shall be: the writer leaves it alone
            if (!image.compression.empty()) spec.attribute("compression", image.compression);
            for (const auto& [name, text] : image.entries) spec.attribute(name, text);
            spec.deep = !image.samples.empty();
            const auto out = OIIO::ImageOutput::create(path);
            if (!out || !out->open(path, spec)) return out ? out->geterror() : takeError("unknown kind of file");
            // Values are handed over as floats whatever the depth; the library converts them to
            // the types of the file.
            const bool done = spec.deep ? out->write_deep_image(deepData(image, spec))
                                        : out->write_image(OIIO::TypeDesc::FLOAT, image.large.data());
            // Closes even if writing failed, and must do so before isComplete() opens the file.
            if (!out->close() || !done) return out->geterror() + " while writing";
            return isComplete(path, spec) ? "" : "the file is not complete";
        } catch (const std::exception& error) {
            return error.what();
        }
    }

    static OIIO::DeepData deepData(const ImageFile& image, const OIIO::ImageSpec& spec) {
        OIIO::DeepData data;
        data.init(std::int64_t(image.samples.size()), spec.nchannels, OIIO::TypeDesc(OIIO::TypeDesc::FLOAT),
                  spec.channelnames);
        // Makes room for the samples, so it has to come before the values are set.
        data.set_all_samples(image.samples);
        // Runs through pixels, then samples, then channels. Counts 2, 0, 1 with four channels need
        // 12 values, and the third pixel begins at value 8. `large` must hold that many.
        const float* value = image.large.data();
        for (std::size_t pixel = 0; pixel < image.samples.size(); pixel++)
            for (std::uint32_t sample = 0; sample < image.samples[pixel]; sample++)
                for (int channel = 0; channel < spec.nchannels; channel++)
                    data.set_deep_value(std::int64_t(pixel), channel, int(sample), *value++);
        return data;
    }
};

} // namespace
} // namespace Lumora

// C linkage keeps the symbol's name plain, so it can be looked up by name.
extern "C" const Lumora::ImageCodec* lumoraImageCodec() {
    // Made at the first call and owned by the module; callers must not delete it.
    static const Lumora::Codec codec;
    return &codec;
}
