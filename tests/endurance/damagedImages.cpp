// Images, films and what else textures are read from.
#include "platform/engine/files/codec.h"
#include "platform/engine/render/shading/image.h"
#include "platform/engine/store/store.h"
#include "platform/imageHeads.h"
#include "tests/endurance/damagedFiles.h"
#include "tests/support/film.h"

#include <zlib.h>

namespace {

using namespace Lumora;

constexpr int kWidth = 9, kHeight = 7;

void writeImage(const std::string& path) {
    ImageFile image;
    image.width = kWidth;
    image.height = kHeight;
    image.channels = {"R", "G", "B", "A"};
    if (path.ends_with("hdr") || path.ends_with("jpg")) image.channels.pop_back();
    image.depth = path.ends_with("exr") || path.ends_with("hdr") ? ImageFile::floats : ImageFile::bytes;
    for (std::size_t i = 0; i < kWidth * kHeight * image.channels.size(); i++)
        image.large.push_back(float(i % 50) / 50);
    if (path.ends_with("plain.exr")) image.compression = "none";
    if (path.ends_with("deep.exr")) image.samples.assign(kWidth * kHeight, 1);
    EXPECT_EQ(imageCodec().write(path.c_str(), image), "");
}

void writeLayers(const std::string& path) {
    const AutoFree<MultipassBitmap> image(MultipassBitmap::Alloc(kWidth, kHeight, colorMode::ARGBFloat));
    for (const char* name : {"Reflection", "Diffuse"})
        image->AddLayer(colorMode::ARGBFloat)->SetParameter(layerParam::MPBTYPE_NAME, GeData(name));
    const Int32 format = path.ends_with("exr")   ? fileFormat::FILTER_EXR
                         : path.ends_with("psd") ? fileFormat::FILTER_PSD
                                                 : fileFormat::FILTER_TIF;
    EXPECT_EQ(image->Save(Filename(path), format, nullptr, saveFlag::SAVEBIT_MULTILAYER | saveFlag::SAVEBIT_ALPHA),
              imageResult::IMAGERESULT_OK);
}

// A PNG file's head and its rows, each with the number of its filter.
void writeRows(const std::string& path) {
    std::string content = number(kWidth, false) + number(kHeight, false) + std::string("\x08\x06\0\0\0", 5);
    for (int y = 0; y < kHeight; ++y) {
        content += char(y % 5);
        for (int i = 0; i < kWidth * 4; ++i) content += char(i * 7 + y);
    }
    writeBytes(path, content);
}

std::string packPng(const std::string& content) {
    const std::size_t head = std::min<std::size_t>(content.size(), 13);
    uLongf length = compressBound(uLong(content.size()));
    std::string packed(length, '\0');
    const auto* rows = reinterpret_cast<const Bytef*>(content.data() + head);
    compress(reinterpret_cast<Bytef*>(packed.data()), &length, rows, uLong(content.size() - head));
    packed.resize(length);
    std::string file = "\x89PNG\r\n\x1a\n";
    const auto add = [&](const std::string& chunk) { // its name comes first
        const uLong sum = crc32(0, reinterpret_cast<const Bytef*>(chunk.data()), uInt(chunk.size()));
        file += number(std::uint32_t(chunk.size() - 4), false) + chunk + number(std::uint32_t(sum), false);
    };
    add("IHDR" + content.substr(0, head));
    add("IDAT" + packed);
    add("IEND");
    return file;
}

void writeShortFilm(const std::string& path) {
    writeFilm(path, "rg");
}

// Of a kind that nobody paints textures in, but that the library knows: it claims thousands of channels.
void writeRare(const std::string& path) {
    std::string head("\x01\xda\0\1\0\3\x40\0\x40\0\x40\0", 12);
    head.resize(512);
    writeBytes(path, head);
}

template <const char* head, std::size_t size>
void writeValues(const std::string& path) {
    writeBytes(path, head + std::string(size * kWidth * kHeight * 3, '\x3f'));
}
constexpr char kByteHead[] = "P6\n9 7\n255\n", kFloatHead[] = "PF\n9 7\n-1.0\n";

void writeLamp(const std::string& path) {
    writeBytes(path, "IESNA:LM-63-1995\n[TEST] one\nTILT=NONE\n1 1000 1 3 2 1 1 0 0 0\n1 1 50\n"
                     "0 45 90\n0 90\n100 50 0\n80 40 0\n");
}

void readImage(const std::string& path) {
    const AutoFree<BaseBitmap> host(BaseBitmap::Alloc());
    host->Init(Filename(path));
    host->Init(Filename(path), 1); // of films another frame
    ImageInfo info;
    info.initFromFile(path.c_str());
    ApiNode* texture = makeFileNode(NodeType::imageTexture, path);
    const NodeRef state = [&] {
        Lock lock;
        return lock->state(*Store::node(texture));
    }();
    Lumora::Render::Image::load(*state, Lumora::Render::Image::Curve::automatic, 1);
    texture->destroy();
}

constexpr FileKind kImages[] = {
    {"a.png", writeImage, readImage},
    {"rows.png", writeRows, readImage, packPng},
    {"a.jpg", writeImage, readImage},
    {"a.exr", writeImage, readImage},
    {"plain.exr", writeImage, readImage},
    {"deep.exr", writeImage, readImage},
    {"parts.exr", writeLayers, readImage},
    {"a.hdr", writeImage, readImage},
    {"a.tif", writeImage, readImage},
    {"pages.tif", writeLayers, readImage},
    {"a.bmp", writeImage, readImage},
    {"a.gif", writeImage, readImage},
    {"a.tga", writeImage, readImage},
    {"a.webp", writeImage, readImage},
    {"a.psd", writeLayers, readImage},
    {"a.avi", writeShortFilm, readImage},
    {"a.mov", writeShortFilm, readImage},
    {"rare.sgi", writeRare, readImage},
    {"lamp.ies", writeLamp, readImage},
    {"a.ppm", writeValues<kByteHead, 1>, readImage},
    {"a.pfm", writeValues<kFloatHead, 4>, readImage},
};
INSTANTIATE_TEST_SUITE_P(Images, DamagedFiles, testing::ValuesIn(kImages), DamagedFiles::nameOf);

} // namespace

// What a head claims costs memory before anybody misses the values, so large pictures are told from damaged ones by it.
TEST_F(EngineTest, LargePicturesAreToldFromDamagedHeads) {
    using namespace std::string_literals;
    const struct {
        const char* file;
        void (*write)(const std::string& path);
        bool (*isSound)(ImageHead&);
        std::string mark; // what stands before the claim
        std::size_t skipped;
        std::string claim;
        bool sound;
    } cases[] = {
        {"a.exr", writeImage, isExrSound, "dataWindow\0box2i\0"s, 12, "\xff\x3f\0\0\xff\x1f\0\0"s, true}, // 16k x 8k
        {"a.exr", writeImage, isExrSound, "dataWindow\0box2i\0"s, 12, "\0\0\x4a\0"s, false},
        {"deep.exr", writeImage, isExrSound, "chlist\0"s, 6, "\3"s, false}, // an unknown type of pixels
        {"parts.exr", writeLayers, isExrSound, "chlist\0"s, 0, "\x48"s, false},
        {"a.gif", writeImage, isGifSound, "GIF8"s, 2, "\x40\x1f\x40\x1f"s, true}, // 8000 x 8000, most of it empty
        {"a.gif", writeImage, isGifSound, "GIF8"s, 2, "\xff\xff\xff\xff"s, false},
        {"a.psd", writeLayers, isPsdSound, "8BPS"s, 22, "\x7f"s, false}, // colours
        {"a.psd", writeLayers, isPsdSound, "8BPS"s, 48, "\0\0\x1f\x40\0\0\x1f\x40"s, true},
        {"a.psd", writeLayers, isPsdSound, "8BPS"s, 48, "\x40"s, false}, // a layer's height
    };
    for (const auto& row : cases) {
        const std::string path = home.path + "/" + row.file;
        row.write(path);
        std::string bytes = readBytes(path);
        for (const bool claimed : {false, true}) {
            if (claimed)
                bytes.replace(bytes.find(row.mark) + row.mark.size() + row.skipped, row.claim.size(), row.claim);
            writeBytes(path, bytes);
            std::ifstream file(path, std::ios::binary);
            ImageHead head(file);
            EXPECT_EQ(row.isSound(head), !claimed || row.sound) << row.file << " " << testing::PrintToString(row.claim);
        }
    }
}
