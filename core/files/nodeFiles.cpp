#include "core/files/nodeFiles.h"

#include "catalogues/nodes/ids.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/numberText.h"

#include <algorithm>
#include <array>

Bool isSameFile(const BaseDocument* document, const Filename& kept, const Filename& meant) {
    if (kept == meant) return true;
    return !kept.IsEmpty() && kept.GetFileString() == meant.GetFileString() &&
           resolveTexturePath(document, kept, {}, true) == resolveTexturePath(document, meant, {}, true);
}

Bool haveSameContent(const Filename& one, const Filename& other) {
    constexpr Int64 kPiece = 1 << 16;
    static std::array<char, kPiece> a, b;
    BaseFile first, second;
    if (one == other) return true;
    if (!first.Open(one) || !second.Open(other) || first.GetLength() != second.GetLength()) return false;
    for (Int64 read = kPiece; read == kPiece;) {
        read = first.ReadBytes(a.data(), kPiece);
        if (second.ReadBytes(b.data(), kPiece) != read || !std::equal(a.begin(), a.begin() + read, b.begin()))
            return false;
    }
    return true;
}

void renameFile(BaseList2D& node, Int32 parameter, RenameAssetData& request) {
    if (!isSameFile(node.GetDocument(), node.GetDataInstance()->GetFilename(parameter), request.oldName)) return;
    node.GetDataInstance()->SetFilename(parameter, request.newName);
    node.SetDirty(dirty::dirtyData);
    ++request.changes;
}

void serveFiles(BaseList2D& node, std::span<const Int32> parameters, Int32 type, void* data) {
    BaseContainer& values = *node.GetDataInstance();
    for (const Int32 id : parameters) {
        const Filename file = values.GetFilename(id);
        if (file.IsEmpty()) continue;
        if (type == nodeMessage::dropFolders) values.SetFilename(id, file.GetFileString());
        if (type == nodeMessage::collectAssets && data) static_cast<AssetData*>(data)->Add(file, &node, id);
        if (type == nodeMessage::renameAsset && data) renameFile(node, id, *static_cast<RenameAssetData*>(data));
    }
}

// ---- Sequences

// The file's last number in its place, with its width.
static String frameName(const String& file, const String& digits, Int32 position, Int32 frame) {
    String number = numberText(frame);
    if (const Int32 missing = digits.GetLength() - number.GetLength(); missing > 0)
        number.Insert(0, String(missing, U'0'));
    String name = file;
    name.Replace(position, digits.GetLength(), number);
    return name;
}

void collectFrames(BaseList2D& node, const String& name, Int32 parameter, AssetData& assets) {
    using namespace nodes::imageTexture;
    BaseContainer& values = *node.GetDataInstance();
    if (name.IsEmpty()) return;
    if (!isBitmapSequence(&node) || isMovieFile(name)) return assets.Add(name, &node, parameter);

    BaseDocument* document = node.GetDocument();
    Int32 position = 0;
    const Int32 folder = name.GetLength() - Filename(name).GetFileString().GetLength();
    const String digits = getTrailingDigits(Filename(name).GetFileString(), position);
    if (digits.IsEmpty() || !document) return assets.Add(name, &node, parameter);
    position += folder;

    Filename suggested;
    if (const String path = resolveTexturePath(document, name, {}, true); !path.IsEmpty() && GeFExist(path)) {
        suggested = Filename(path).GetDirectory();
        values.SetString(cachedPath, path);
    } else if (const String shown = getImageTexturePath(document, &node); GeFExist(shown)) {
        suggested = Filename(shown).GetDirectory(); // before the scene was saved elsewhere
    }
    Int32 first = values.GetInt32(firstFrame), last = values.GetInt32(lastFrame);
    if (assets.currentFrameOnly) {
        first = getSequenceFrame(document->GetFps(), &node, document->GetTime());
        last = first + 1;
    }
    constexpr Int64 kMostFrames = 100'000; // a range may be much longer than what is there
    const std::size_t before = assets.GetAssets().size();
    for (Int64 frame = first; frame <= std::min<Int64>(last, first + kMostFrames); ++frame) {
        const String shown = frameName(name, digits, position, Int32(frame));
        const String path = resolveTexturePath(document, shown, suggested, true);
        if (!path.IsEmpty() && GeFExist(path)) assets.Add(shown, &node, parameter);
    }
    if (assets.GetAssets().size() == before) assets.Add(name, &node, parameter); // so that somebody misses it
}
