#include "plugins/textures/imageTiles.h"

#include "catalogues/nodes/ids.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "materials/toEngine/imageTiles.h"

#include <algorithm>

using namespace nodes::imageTiles;

namespace {

constexpr ColorSpaceIds kColorSpace{colorSpace, ocioName, ocioLabel, colorSpaceGroup, imageGroup, ocioButton};

String getFile(BaseList2D* node) {
    const String path = getImageTexturePath(node->GetDocument(), node);
    return path.IsEmpty() ? getPrmString(node, nodes::imageTexture::fileText) : path;
}

// As the user reads them: a line for each row.
void listNames(BaseList2D* node) {
    const Int32 width = std::max(getPrmInt(node, columns, 1), 1);
    String text;
    Int32 place = 0;
    for (const std::string& file : getTileFiles(static_cast<const BaseShader*>(node), getFile(node))) {
        if (place > 0) text += place % width == 0 ? ",\n" : ", ";
        text += Filename(file).GetFileString();
        ++place;
    }
    node->SetParameter(DescID(list), GeData(text));
}

} // namespace

Bool ImageTiles::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    const Bool result = ImageFileNode::GetDDescription(node, description, flags);
    if (!(flags & parameterFlag::DESCFLAGS_DESC_LOADED)) return false;
    describeColorSpace(node, description, kColorSpace);
    describeRange(node, description);
    return result;
}

void ImageTiles::press(BaseList2D* node, Int32 button, const String&) {
    BaseContainer& values = *node->GetDataInstance();
    switch (button) {
    case reloadButton:
        values.SetBool(nodes::imageTexture::reload, true);
        forgetPath(values);
        node->SetDirty(dirty::dirtyAll);
        return listNames(node);
    case patternButton:
        changeValues(node, [&](BaseContainer& changed) {
            const TilePattern own = getTilePattern(getFile(node));
            changed.SetString(pattern, own.name);
            // Columns and rows are counted from the same number, whichever tile was chosen.
            changed.SetInt32(start, own.numbers < 2 ? own.first[0] : std::min({own.first[0], own.first[1], 1}));
        });
        return listNames(node);
    case listButton:
        return listNames(node);
    case ocioButton:
        return pickColorSpace(node, kColorSpace);
    case nodes::imageTexture::reloadDone:
        values.SetBool(nodes::imageTexture::reload, false);
        return;
    default:
        return;
    }
}

void ImageTiles::collectFiles(BaseList2D* node, AssetData& assets) {
    const std::size_t before = assets.GetAssets().size();
    for (const std::string& file : getTileFiles(static_cast<const BaseShader*>(node), getFile(node)))
        if (GeFExist(Filename(file))) assets.Add(file, node, nodes::imageTexture::file);
    if (assets.GetAssets().size() == before) ImageFileNode::collectFiles(node, assets); // so that somebody misses it
}

// A pattern of the user's own takes what the new name begins with.
Bool ImageTiles::rename(BaseList2D* node, RenameAssetData& request) {
    if (!ImageFileNode::rename(node, request)) return false;
    const String before = request.oldName.GetFileString(), now = request.newName.GetFileString();
    const String own = getPrmString(node, pattern), added = now.Left(now.GetLength() - before.GetLength());
    if (!own.IsEmpty() && now == added + before) node->GetDataInstance()->SetString(pattern, added + own);
    return true;
}
