// Image files through OpenImageIO: a library of its own, loaded with the first file.
#include "platform/host/images/formats.h"
#include "platform/imageInput.h"

#include <OpenImageIO/filesystem.h>

#include <algorithm>
#include <fstream>
#include <set>

using OIIO::ImageInput;
using OIIO::ImageOutput;
using OIIO::ImageSpec;
using OIIO::TypeDesc;

namespace {

// The place of the first three colours and of the alpha among a file's channels.
struct Channels {
    Int32 color[3], alpha;

    explicit Channels(const ImageSpec& spec) : alpha(spec.alpha_channel) {
        Int32 colors = spec.nchannels - (alpha >= 0);
        for (Int32 i = 0; i < 3; ++i) {
            color[i] = colors >= 3 ? i : 0;
            if (alpha >= 0 && color[i] >= alpha && spec.nchannels > 1) ++color[i];
        }
    }
};

template <class T>
Bool readPixels(ImageInput& input, const ImageSpec& spec, BaseBitmap& target, std::vector<T> BitmapData::*plane) {
    std::vector<T> pixels;
    if (!readRows(input, spec, spec.nchannels, pixels)) return false;
    const Int32 depth = 8 * sizeof(T) * (spec.alpha_channel >= 0 ? 4 : 3);
    if (target.Init(spec.width, spec.height, depth) != imageResult::IMAGERESULT_OK) throw std::bad_alloc();
    const Channels channels(spec);
    BitmapData& data = BitmapAccess::data(target);
    BaseBitmap* alpha = channels.alpha >= 0 ? target.AddChannel(true, true) : nullptr;
    for (std::size_t i = 0, count = std::size_t(spec.width) * spec.height; i < count; ++i) {
        const T* pixel = &pixels[i * spec.nchannels];
        for (Int32 c = 0; c < 3; ++c) (data.*plane)[i * 3 + c] = pixel[channels.color[c]];
        if (alpha) (BitmapAccess::data(*alpha).*plane)[i] = pixel[channels.alpha];
    }
    return true;
}

// Films stay on their last frame.
Bool seekFrame(ImageInput& film, Int32 frame) {
    const Int32 last = film.spec().get_int_attribute("oiio:subimages", 1) - 1;
    return film.seek_subimage(std::clamp(frame, 0, std::max(last, 0)), 0);
}

Int32 read(BaseBitmap& target, const std::string& path, Int32 frame, Bool& isFilm) {
    ImageSpec asStored; // colours as the file has them, not multiplied by alpha
    asStored.attribute("oiio:UnassociatedAlpha", 1);
    const auto input = openImage(path, asStored);
    if (!input) return imageResult::failed;
    const std::string format = input->format_name();
    isFilm = format == kFilmReader;
    if (isFilm && !seekFrame(*input, frame)) return imageResult::failed;
    ImageSpec spec = input->spec();
    if (spec.alpha_channel >= spec.nchannels) spec.alpha_channel = -1; // GIF files may name one that they lack
    if (!isPicture(spec)) return imageResult::failed;
    const Bool bytes = spec.format.basetype == TypeDesc::UINT8;
    const Bool done = bytes ? readPixels(*input, spec, target, &BitmapData::bytes)
                            : readPixels(*input, spec, target, &BitmapData::floats);
    if (!done) {
        input->geterror();
        return imageResult::failed;
    }
    if (format == "openexr" || format == "hdr" || spec.get_string_attribute("oiio:ColorSpace") == "Linear")
        target.SetColorProfile(ColorProfile::GetDefaultLinearRGB());
    return imageResult::IMAGERESULT_OK;
}

// ---- Writing

const char* formatName(Int32 format) {
    switch (format) {
    case fileFormat::FILTER_TIF:
        return "tiff";
    case fileFormat::FILTER_TGA:
        return "targa";
    case fileFormat::FILTER_JPG:
        return "jpeg";
    case fileFormat::FILTER_PNG:
        return "png";
    case fileFormat::FILTER_EXR:
        return "openexr";
    default:
        return nullptr;
    }
}

TypeDesc pixelType(Int32 format, const BaseContainer* exrSettings, Int32 flags) {
    const Bool deep = flags & saveFlag::SAVEBIT_32BITCHANNELS, middle = flags & saveFlag::SAVEBIT_16BITCHANNELS;
    if (format == fileFormat::FILTER_EXR)
        return (exrSettings ? !exrSettings->GetBool(1, true) : deep) ? TypeDesc::FLOAT : TypeDesc::HALF;
    if (format == fileFormat::FILTER_TIF && deep) return TypeDesc::FLOAT;
    const Bool sixteen = format == fileFormat::FILTER_TIF || format == fileFormat::FILTER_PNG;
    return sixteen && (deep || middle) ? TypeDesc::UINT16 : TypeDesc::UINT8;
}

std::vector<Float32> interleave(const BaseBitmap& image, Int32 channels) {
    const BitmapData& data = BitmapAccess::data(image);
    const BaseBitmap* alpha = image.GetFirstAlpha();
    const std::size_t count = std::size_t(data.width) * data.height, step = data.components == 3;
    std::vector<Float32> pixels(count * channels);
    for (std::size_t i = 0; i < count; ++i) {
        for (Int32 c = 0; c < 3; ++c) pixels[i * channels + c] = data.component(i * data.components + c * step);
        if (channels == 4) pixels[i * 4 + 3] = alpha ? BitmapAccess::data(*alpha).component(i) : 1.0f;
    }
    return pixels;
}

// What is written last does not report a full disk: the list of the layers.
Bool isComplete(const std::string& path, std::size_t layers) {
    const auto input = openImage(path);
    return input && input->seek_subimage(Int32(layers) - 1, 0);
}

Bool writeBytes(const std::string& path, const std::vector<unsigned char>& bytes) {
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    file.close();
    return Bool(file);
}

Int32 write(std::span<const NamedImage> images, const std::string& path, Int32 format, const BaseContainer* settings,
            Int32 flags) {
    const char* name = formatName(format);
    if (!name) return imageResult::failed;
    const BaseContainer* exrSettings =
        settings && format == fileFormat::FILTER_EXR ? settings->GetContainerInstance(0) : nullptr;
    const TypeDesc type = pixelType(format, exrSettings, flags);
    static const char* const compressions[] = {"none",  "rle", "zips", "zip",  "piz",
                                               "pxr24", "b44", "b44a", "dwaa", "dwab"};
    std::vector<ImageSpec> specs;
    std::set<std::string> names;
    for (const NamedImage& image : images) {
        const BaseBitmap* alpha = image.image->GetFirstAlpha();
        const Bool withAlpha = alpha && (flags & saveFlag::SAVEBIT_ALPHA);
        ImageSpec spec(image.image->GetBw(), image.image->GetBh(), withAlpha ? 4 : 3, type);
        spec.attribute("oiio:UnassociatedAlpha", 1);
        const Bool linear = image.image->GetColorProfile() == ColorProfile::GetDefaultLinearRGB();
        spec.attribute("oiio:ColorSpace", linear ? "Linear" : "sRGB");
        if (exrSettings) {
            const Int32 choice = exrSettings->GetInt32(0, 3);
            spec.attribute("compression", compressions[std::clamp(choice, 0, Int32(std::size(compressions)) - 1)]);
        }
        if (images.size() > 1) { // parts of one file need different names
            std::string unique = image.name;
            for (Int32 i = 2; !names.insert(unique).second; ++i) unique = image.name + " " + std::to_string(i);
            spec.attribute("oiio:subimagename", unique);
            spec.attribute("ImageDescription", unique);
        }
        specs.push_back(spec);
    }
    auto output = ImageOutput::create(name);
    if (!output) {
        OIIO::geterror();
        return imageResult::failed;
    }
    // On a full disk the writers of single pictures end the program or say nothing.
    OIIO::Filesystem::IOVecOutput memory;
    const Bool throughMemory = !output->supports("multiimage");
    if (throughMemory) output->set_ioproxy(&memory);
    for (std::size_t i = 0; i < images.size(); ++i) {
        const Bool opened = i ? output->open(path, specs[i], ImageOutput::AppendSubimage)
                            : specs.size() > 1 && output->supports("multiimage")
                                ? output->open(path, Int32(specs.size()), specs.data())
                                : output->open(path, specs[0]);
        if (!opened || !output->write_image(TypeDesc::FLOAT, interleave(*images[i].image, specs[i].nchannels).data())) {
            output->geterror();
            return imageResult::failed;
        }
    }
    const Bool done =
        output->close() && (throughMemory ? writeBytes(path, memory.buffer()) : isComplete(path, images.size()));
    return done ? imageResult::IMAGERESULT_OK : imageResult::failed;
}

} // namespace

extern "C" const ImageFormats imageFormats{read, write};
