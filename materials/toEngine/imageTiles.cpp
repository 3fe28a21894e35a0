// One texture from a grid of image files that are numbered in their names.
#include "core/engine/enginePin.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "materials/toEngine/imageTextures.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <array>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

enum Parameter : Int32 { fileText = 1100, columns = 1114, rows, pattern, start, colorSpace = 1123, ocioName = 1125 };

constexpr Int32 kMostNumbers = 2;
using Numbers = std::array<Int32, kMostNumbers>;

Bool isDigit(Int32 letter) {
    return letter >= '0' && letter <= '9';
}

// The last numbers in the file's name, in their order.
Numbers readNumbers(const String& name, Int32 runs) {
    Numbers numbers{1, 1};
    Int32 end = name.GetLength();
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
            const String number = String::IntToString(numbers[std::size_t(next++)]);
            name += String(std::max(width - number.GetLength(), 0), U'0') + number;
            i = end;
        } else {
            name += pattern.SubStr(i, 1);
            if (pattern[i] == '%' && i + 1 < length && pattern[i + 1] == '%') ++i;
        }
    }
    return name;
}

std::vector<std::string> getTileFiles(const ShaderCall& call, Int32 width, Int32 height) {
    String path = getImageTexturePath(call.manager.document, call.shader);
    if (path.IsEmpty()) path = getPrmString(call.shader, fileText);
    if (isBitmapSequence(call.shader)) {
        call.record.flags |= MatRecord::animatedImage;
        if (!isMovieFile(path)) path = getSequenceFileName(call.manager, call.shader, path);
    }
    Int32 digits = 0, runs = 0;
    const String own = makeSequencePattern(path, digits, runs);
    const String chosen = getPrmString(call.shader, pattern);
    const Int32 first = getPrmInt(call.shader, start, 1);
    const Numbers from = chosen.IsEmpty() ? readNumbers(Filename(path).GetFileString(), runs) : Numbers{first, first};
    const String folder = Filename(path).GetDirectory().GetString();
    std::vector<std::string> files;
    for (Int32 row = 0; row < height; ++row)
        for (Int32 column = 0; column < width; ++column) {
            const Numbers numbers =
                runs < 2 ? Numbers{from[0] + row * width + column, 0} : Numbers{from[0] + column, from[1] + row};
            const String name = fillPattern(chosen.IsEmpty() ? own : chosen, numbers);
            files.push_back((folder.IsEmpty() ? name : folder + "/" + name).ToUtf8());
        }
    return files;
}

ApiNode* translateTiles(const ShaderCall& call) {
    constexpr Int32 kMost = 100;
    const Int32 width = std::min(getPrmInt(call.shader, columns, 1), kMost);
    const Int32 height = std::min(getPrmInt(call.shader, rows, 1), kMost);
    if (width <= 0 || height <= 0) return nullptr;
    ApiNode* node = translateByTable(call, *nodes::findByHost(call.shader->GetType()), nullptr);
    if (!node) return nullptr;
    if (ApiNode* space = node->connectedNode(Pin::colorSpace)) {
        setAttribute(*space, Attribute::colorSpace, getPrmInt(call.shader, colorSpace, 0));
        setAttribute(*space, Attribute::ocioColorSpaceName, getPrmString(call.shader, ocioName));
    }
    const std::vector<std::string> files = getTileFiles(call, width, height);
    if (node->getStringArray(Attribute::fileName) == files) return node;
    node->set(Attribute::fileName, Lumora::Elements(files), false);
    node->set(Attribute::reload, true, true);
    node->evaluate();
    return node;
}

constexpr ShaderCase kCases[] = {{shaderType::ImageTiles, translateTiles}};

} // namespace

constinit const std::span<const ShaderCase> tileCases = kCases;
