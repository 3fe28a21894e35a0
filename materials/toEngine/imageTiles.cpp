#include "materials/toEngine/imageTiles.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "materials/toEngine/imageTextures.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <array>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

using namespace nodes::imageTiles;

namespace {

constexpr Int32 kMostNumbers = 2;
using Numbers = std::array<Int32, kMostNumbers>;

Bool isDigit(Int32 letter) {
    return letter >= '0' && letter <= '9';
}

// The last numbers in the file's name, in their order.
Numbers readNumbers(const String& name, Int32 runs) {
    Numbers numbers{1, 1};
    Int32 end = 0;
    const String last = getTrailingDigits(name, end);
    end += last.GetLength();
    for (Int32 i = std::min(runs, kMostNumbers); i-- > 0;) {
        while (end > 0 && !isDigit(name[end - 1])) --end;
        Int32 first = end;
        while (first > 0 && isDigit(name[first - 1])) --first;
        if (first < end) numbers[std::size_t(i)] = name.SubStr(first, end - first).ToInt32();
        end = first;
    }
    return numbers;
}

// Only the places that a pattern of ours has are filled; all else stays as it is written.
String fillPattern(const String& pattern, const Numbers& numbers) {
    String name;
    Int32 next = 0;
    const Int32 length = pattern.GetLength();
    for (Int32 i = 0; i < length; ++i) {
        Int32 end = i + 2, width = 0;
        while (end < length && isDigit(pattern[end]) && width < 100) width = width * 10 + Int32(pattern[end++] - '0');
        const Bool isPlace = pattern[i] == '%' && i + 1 < length && pattern[i + 1] == '0' && end > i + 2 &&
                             end < length && pattern[end] == 'd' && next < kMostNumbers;
        if (isPlace) {
            const String number = numberText(numbers[std::size_t(next++)]);
            name += String(std::max(width - number.GetLength(), 0), U'0') + number;
            i = end;
        } else {
            name += pattern.SubStr(i, 1);
            if (pattern[i] == '%' && i + 1 < length && pattern[i + 1] == '%') ++i;
        }
    }
    return name;
}

String findFile(const ShaderCall& call) {
    String path = getImageTexturePath(call.manager.document, call.shader);
    if (path.IsEmpty()) path = getPrmString(call.shader, fileText);
    return getSequenceFileName(call.manager, call.record, call.shader, path);
}

ApiNode* translateTiles(const ShaderCall& call) {
    const std::vector<std::string> files = getTileFiles(call.shader, findFile(call));
    if (files.empty()) return nullptr;
    const auto isThere = [](const std::string& file) { return GeFExist(Filename(file)); };
    if (!files[0].empty() && std::ranges::none_of(files, isThere))
        call.record.tellOnce("FILE is not found:" + String(files[0]));
    ApiNode* node = translateByTable(call, *nodes::findByHost(call.shader->GetType()), nullptr);
    if (!node) return nullptr;
    if (ApiNode* space = node->connectedNode(Pin::colorSpace)) {
        setAttribute(*space, Attribute::colorSpace, getPrmInt(call.shader, colorSpace, 0));
        setAttribute(*space, Attribute::ocioColorSpaceName, getPrmString(call.shader, ocioName));
    }
    const Bool again = takeReload(call.manager, call.shader);
    if (node->getStringArray(Attribute::fileName) == files && !again) return node;
    node->set(Attribute::fileName, Lumora::Elements(files), false);
    node->set(Attribute::reload, true, true);
    node->evaluate();
    return node;
}

constexpr ShaderCase kCases[] = {{pluginId::ImageTiles, translateTiles}};

} // namespace

constinit const std::span<const ShaderCase> tileCases = kCases;

TilePattern getTilePattern(const String& file) {
    TilePattern own;
    Int32 digits = 0;
    own.name = makeSequencePattern(file, digits, own.numbers);
    own.first = readNumbers(Filename(file).GetFileString(), own.numbers);
    constexpr Int32 kFirst = 1001; // where tiles are counted from, whichever of them was chosen
    if (own.numbers == 1 && digits == 4 && own.first[0] > kFirst) own.first[0] = kFirst;
    return own;
}

std::vector<std::string> getTileFiles(const BaseShader* tiles, const String& file) {
    constexpr Int32 kMost = 100;
    const Int32 width = std::min(getPrmInt(tiles, columns, 1), kMost);
    const Int32 height = std::min(getPrmInt(tiles, rows, 1), kMost);
    TilePattern used = getTilePattern(file);
    if (const String chosen = getPrmString(tiles, pattern); !chosen.IsEmpty()) {
        const Int32 first = getPrmInt(tiles, start, 1);
        used.name = chosen;
        used.first = {first, first};
    }
    const String folder = Filename(file).GetDirectory().GetString();
    std::vector<std::string> files;
    for (Int32 row = 0; row < height; ++row)
        for (Int32 column = 0; column < width; ++column) {
            const Numbers numbers = used.numbers < 2 ? Numbers{used.first[0] + row * width + column, 0}
                                                     : Numbers{used.first[0] + column, used.first[1] + row};
            const String name = fillPattern(used.name, numbers);
            files.push_back((folder.IsEmpty() ? name : folder + "/" + name).ToUtf8());
        }
    return files;
}
