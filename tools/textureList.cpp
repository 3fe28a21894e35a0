#include "tools/textureList.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "materials/toEngine/shaderBaking.h"

#include <algorithm>
#include <unordered_set>

namespace {

constexpr char kBakedPath[] = "[Shd->Tex]";

Bool showsFile(const BaseList2D* shader) {
    return shader->GetType() == pluginId::ImageTexture || shader->GetType() == shaderType::bitmapShader;
}

String getFileName(const BaseList2D* shader) {
    return shader->GetType() == shaderType::bitmapShader
               ? getPrmFilename(shader, bitmapShaderParam::file, {}).GetString()
               : getPrmString(shader, nodes::imageTexture::fileText);
}

} // namespace

// Deep pictures take eight bytes a pixel, those of the sky at least as many.
Int64 TextureRow::getMemory() const {
    constexpr Int32 kPlainDepth = 40, kPlain = 4, kDeep = 8, kDeepSky = 12;
    const Int32 bytes = depth < kPlainDepth ? kPlain : depth / 8;
    const BaseList2D* user = owner;
    const Bool isSky = user && user->GetType() == pluginId::LumoraEnvironmentTag;
    const Int32 perPixel = isSky ? (bytes > kPlain ? kDeepSky : kDeep) : bytes > kPlain ? kDeep : bytes;
    return Int64(width) * height * perPixel;
}

// ---- The scan

TextureRow& TextureList::getRow(BaseList2D* owner, BaseList2D* shader, Bool used) {
    TextureRow*& row = rowOf[shader];
    if (!row) {
        row = rows.emplace_back(std::make_unique<TextureRow>()).get();
        row->shader = shader;
    }
    row->owner = owner;
    row->used = used;
    return *row;
}

Bool TextureList::scanOwner(BaseDocument* document, BaseList2D* owner, Bool used) {
    std::vector<BaseList2D*> shaders;
    collectShaderTree(shaders, owner, true);
    Bool bakes = false;
    for (BaseList2D* shader : shaders) {
        if (!showsFile(shader)) {
            bakes |= isHostShader(shader->GetType());
            continue;
        }
        TextureRow& row = getRow(owner, shader, used);
        const Int32 changes = shader->GetDirty(dirty::dirtyAll);
        const Bool isKnown = std::exchange(row.shaderChanges, changes) == changes;
        if (isKnown && row.fileExists && GeFExist(Filename(row.realPath))) continue; // files come and go
        row.storedPath = getFileName(shader);
        const String path = resolveTexturePath(document, Filename(row.storedPath), {}, true);
        if (std::exchange(row.realPath, path.IsEmpty() ? row.storedPath : path) != row.realPath)
            row.width = row.height = row.depth = 0, row.measured = false;
        row.fileExists = !path.IsEmpty() && GeFExist(Filename(path));
        if (shader->GetType() == pluginId::ImageTexture)
            row.importType = getPrmInt(shader, nodes::imageTexture::compression, -1);
    }
    return bakes;
}

void TextureList::addBaked(const MatRecord& record, BaseMaterial* material, Bool used) {
    for (const NodeCacheEntry& entry : record.nodes) {
        if (!entry.baked || !entry.shader) continue;
        TextureRow& row = getRow(material, entry.shader, used);
        row.storedPath = row.realPath = kBakedPath;
        row.width = Int32(entry.bakeWidth), row.height = Int32(entry.bakeHeight), row.depth = Int32(entry.bakeDepth);
        row.baked = row.fileExists = row.measured = true;
    }
}

Bool TextureList::removeDeleted() {
    const auto isDeleted = [](const TextureRow& row) {
        const BaseList2D* shader = row.shader;
        return !shader || !shader->GetDocument(); // undo may keep it
    };
    std::erase_if(rowOf, [&](const auto& entry) { return isDeleted(*entry.second); });
    return std::erase_if(rows, [&](const auto& row) { return isDeleted(*row); }) > 0;
}

void TextureList::scanObjects(BaseDocument* document, BaseObject* first) {
    for (BaseObject* object = first; object; object = object->GetNext()) {
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
            if (tag->GetType() == pluginId::LumoraEnvironmentTag || tag->GetType() == pluginId::LumoraLightTag)
                scanOwner(document, tag, true);
        scanObjects(document, object->GetDown());
    }
}

void TextureList::scan(BaseDocument* document) {
    std::erase_if(rows, [&](const auto& row) {
        const BaseList2D* shader = row->shader;
        return !shader || shader->GetDocument() != document;
    });
    rowOf.clear();
    for (const auto& row : rows) rowOf[row->shader] = row.get();
    if (!document) return;

    scanObjects(document, document->GetFirstObject());
    std::vector<BaseMaterial*> unusedList;
    collectUnusedMaterials(document, unusedList, false, false);
    const std::unordered_set<const BaseMaterial*> unused(unusedList.begin(), unusedList.end());
    const auto known = std::exchange(converted, {}); // less those that have gone, which may come back
    for (BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext()) {
        const Bool used = !unused.contains(material), bakes = scanOwner(document, material, used);
        if (!bakes) continue;
        if (const MatRecord* record = matMngr->findRecordByPtr(material))
            addBaked(*record, material, used);
        else if (const Int64 changes = converted[material] = countChanges(material);
                 !known.contains(material) || known.at(material) != changes)
            unknown.push_back({material, used});
    }
}

// ---- What takes time

Bool TextureList::readNext() {
    return measureNext() || convertNext();
}

Bool TextureList::convertNext() {
    if (unknown.empty() || !engineStarted) return false;
    const Unknown next = std::exchange(unknown.back(), {});
    unknown.pop_back();
    BaseMaterial* material = next.material;
    auto* graph = material ? Lumora::ApiRootNodeGraph::create(Lumora::kVersion) : nullptr;
    if (!graph) return true;
    {
        MatManager manager;
        manager.setDocument(material->GetDocument());
        MatRecord& record = *manager.addMaterialToGraph(graph, material);
        manager.convertMat(material, record);
        addBaked(record, material, next.used);
    }
    graph->destroy();
    return true;
}

Bool TextureList::measureNext() {
    const auto next = std::ranges::find_if(rows, [](const auto& row) { return row->fileExists && !row->measured; });
    if (next == rows.end()) return false;
    const String path = (*next)->realPath;
    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    const Bool isRead = picture->Init(Filename(path)) == imageResult::IMAGERESULT_OK;
    for (const auto& row : rows) { // each file is read once, however many use it
        if (row->measured || !row->fileExists || row->realPath != path) continue;
        row->measured = true;
        if (isRead) row->width = picture->GetBw(), row->height = picture->GetBh(), row->depth = picture->GetDepth();
    }
    return true;
}

String TextureList::getMemoryText() const {
    std::unordered_set<std::string> files;
    Int64 memory = 0;
    Int32 count = 0;
    for (const auto& row : rows) {
        if (!row->used) continue;
        if (!row->baked && !files.insert(row->storedPath.ToUtf8()).second) continue;
        memory += row->getMemory();
        ++count;
    }
    return "VRam Usage:" + formatBytes(UInt64(memory)) + "   Used Texture Count:" + numberText(count);
}

// ---- Replacing parts of file names

void TextureList::previewReplacement(const String& from, const String& to) {
    const Int32 within = to.FindFirst(from); // the new text may hold the old one, and is there after a first click
    const auto find = [&](const String& path) {
        const Int32 at = path.FindFirst(from), begin = at - within;
        return at >= 0 && within >= 0 && begin >= 0 && path.SubStr(begin, to.GetLength()) == to ? -1 : at;
    };
    for (const auto& row : rows) {
        const Int32 at = row->baked || from.IsEmpty() ? -1 : find(row->storedPath);
        row->newPath = at < 0 ? String() : row->storedPath;
        if (at >= 0) row->newPath.Replace(at, from.GetLength(), to);
    }
}

void TextureList::replace(BaseDocument* document) {
    const UndoStep step(document);
    for (const auto& row : rows) {
        BaseList2D* shader = row->shader;
        if (!shader || row->newPath.IsEmpty()) continue;
        recordChange(shader);
        if (shader->GetType() == shaderType::bitmapShader) {
            shader->SetParameter(bitmapShaderParam::file, Filename(row->newPath));
        } else {
            shader->SetParameter(nodes::imageTexture::fileText, row->newPath);
            shader->SetParameter(nodes::imageTexture::file,
                                 Filename(row->newPath)); // what the user sees in the material
        }
        shader->SetDirty(dirty::dirtyAll);
        shader->Message(nodeMessage::MSG_UPDATE);
    }
    EventAdd();
}
