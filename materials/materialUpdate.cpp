// Keeps the engine's materials in step with the document: new ones, changed ones, and those that are gone.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/instanceColor.h"
#include "catalogues/pluginIds.h"
#include "core/elapsedTimer.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineGraph.h"
#include "core/engine/engineOwner.h"
#include "core/flagGuard.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "materials/moGraphCache.h"
#include "materials/osl/osl.h"
#include "materials/toEngine/shaderBaking.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

using Lumora::ApiNode, Lumora::NodeType, Lumora::Pin;

// ---- Has a material changed?

namespace {

// A number for everything that the material's parameters say, in their order.
class Checksum {
public:
    explicit Checksum(const BaseDocument* document) : document(document) {}
    operator UInt64() const { return sum; }
    // A link leads to what was deleted: undo brings that back, and tells the material nothing.
    Bool missesNodes() const { return misses; }

    // With all nodes that its links reach, each once.
    void add(const BaseList2D* node) {
        for (reach(node); !reached.empty();) {
            node = reached.back();
            reached.pop_back();
            if (node->GetType() == shaderType::layerShader) sum.add(node->GetDirty(dirty::dirtyData));
            const BaseContainer* data = node->GetDataInstance();
            for (Int32 i = 0; i < data->GetCount(); ++i) {
                const Int32 id = data->GetIndexId(i);
                if (id < nodeEntry::boxLayout || id > pluginId::uniqueIdApplication) add(*data->GetIndexData(i), id);
            }
        }
    }

private:
    void reach(const BaseList2D* node) {
        if (seen.insert(node).second) reached.push_back(node);
    }
    void add(const GeData& value, Int32 id) {
        sum.add(id);
        switch (value.GetType()) {
        case dataType::typeLink:
            if (const BaseList2D* target = value.GetLink(document)) {
                sum.add(target);
                reach(target);
            } else if (value.GetLink(nullptr)) {
                misses = true;
            }
            break;
        case dataType::typeBool:
        case dataType::typeInt32:
            return sum.add(value.GetInt32());
        case dataType::typeInt64:
            return sum.add(value.GetInt64());
        case dataType::typeFloat:
            return sum.add(value.GetFloat());
        case dataType::typeVector:
            return sum.add(value.GetVector());
        case dataType::typeTime:
            return sum.add(value.GetTime().Get());
        case dataType::typeString:
            return sum.add(value.GetString());
        case dataType::typeFilename:
            return sum.add(value.GetFilename().GetString());
        default:
            if (const CustomData* custom = value.GetCustomData()) sum.add(custom->GetText());
        }
    }

    const BaseDocument* document;
    ChangeSum sum;
    Bool misses = false;
    std::unordered_set<const BaseList2D*> seen;
    std::vector<const BaseList2D*> reached; // and not looked at yet
};

template <class T>
Bool replace(T& value, const T& fresh) {
    return std::exchange(value, fresh) != fresh;
}

// Where the objects stand that place textures, and what was done to them.
UInt64 sumLinkedObjects(const MatManager& manager, const MatRecord& record) {
    ChangeSum sum;
    for (const BaseLink& link : record.linkedObjects) {
        const BaseList2D* object = link.GetLink(manager.document);
        if (!object) continue;
        sum.add(object->GetHDirty(dirty::dirtyAll));
        if (!object->IsInstanceOf(baseType::object)) continue;
        const Matrix matrix = static_cast<const BaseObject*>(object)->GetMg();
        for (const Vector& part : {matrix.off, matrix.v1, matrix.v2, matrix.v3}) sum.add(part);
    }
    return sum;
}

// What the material shows of other nodes of the document.
UInt64 sumSources(const MatManager& manager, const MatRecord& record, const BaseMaterial* material) {
    const UInt64 sum = record.flags & MatRecord::tracksObjects ? sumLinkedObjects(manager, record) : 0;
    return record.hasInstanceColor ? sum + UInt64(manager.sumInstanceColorSources(material)) : sum;
}

// The counts tell that something may have changed, the parameters whether it did.
Bool hasChanged(MatManager& manager, MatRecord& record, const BaseMaterial* material) {
    if (countChanges(material) != record.dirtySum) {
        const Bool countsTell = material->GetType() == materialType::standardMaterial ||
                                getEngineOwner() == EngineOwner::finalFrames ||
                                (manager.paintTexture && material == manager.updateChannelMaterial);
        if (countsTell) return true;
        if (manager.updateChecksum(*material, record)) return true;
    }
    const Bool newFrame = manager.frame != manager.lastFrame;
    Bool changed = newFrame && (record.flags & MatRecord::maybeAnimated || record.hasInstanceColor);
    changed |= replace(record.linkedSum, sumSources(manager, record, material));
    changed |= record.hostShaderWay && record.hostShaderWay != getHostShaderWay();
    if (record.trackChecksum) changed |= manager.updateChecksum(*material, record);
    return changed;
}

} // namespace

Bool MatManager::updateChecksum(const BaseMaterial& material, MatRecord& record) const {
    Checksum sum(document);
    sum.add(&material);
    record.trackChecksum |= sum.missesNodes();
    return replace(record.checksum, UInt64(sum));
}

UInt64 MatManager::getLook(const MatRecord& record) const {
    ChangeSum look;
    look.add(linearWorkflow);
    look.add(record.hostShaderWay);
    look.add(record.linkedSum);
    if (record.flags & MatRecord::animatedImage) look.add(frame);
    for (const NodeCacheEntry& entry : record.nodes) look.add(entry.lastLook);
    return look;
}

Int32 MatManager::sumInstanceColorSources(const BaseMaterial* material) const {
    constexpr Int32 kInstanceObjects = 2009, kCounts = 906;
    std::vector<BaseList2D*> shaders;
    collectLinkedNodes(shaders, const_cast<BaseMaterial*>(material), pluginId::InstanceColor);
    Int32 sum = 0;
    for (const BaseList2D* shader : shaders) {
        const BaseList2D* source = getPrmLink(shader, nodes::instanceColor::sourceLink);
        if (!source) continue;
        sum += source->GetHDirty(dirty::dirtyAll);
        if (source->GetType() != objectType::cloner) continue;
        for (const BaseList2D* object : getInExcludeObjects(source->GetDocument(), source, kInstanceObjects))
            if (getPrmBool(object, kCounts, false)) sum += object->GetHDirty(dirty::dirtyAll);
    }
    return sum;
}

// ---- Changed types

Bool MatManager::changeMaterialType(BaseMaterial* material, MatRecord& record) {
    ApiNode* former = record.apiMat;
    record.apiMat = createMaterialNode(record.graph, material, record.matType);
    record.filledPins.clear();
    if (record.outputNode) record.outputNode->connectTo(Pin::input, record.apiMat);
    convertMat(material, record);
    logMsg(LOG_MAT, "CHANGE MAT TIP");

    Bool rewired = false;
    std::vector<ApiNode*> meshes;
    if (former && engineContent->renderTarget)
        collectGeometryNodes(engineContent->renderTarget->inputNode(Pin::mainGeometry), meshes);
    for (ApiNode* mesh : meshes) {
        for (Int32 pin = 0; pin < mesh->pinCount(); ++pin) {
            if (mesh->connectedNodeIx(pin) != former) continue;
            mesh->connectToIx(pin, record.apiMat);
            rewired = true;
        }
    }
    if (isItemInGraph(record.graph, former)) former->destroy();
    return rewired;
}

// ---- The pass

namespace {

constexpr Int32 kNeverConverted = -1; // of `dirtySum`

void queueNewMaterials(MatManager& manager) {
    std::unordered_set<const BaseList2D*> known(manager.newMaterials.begin(), manager.newMaterials.end());
    for (const auto& record : manager.records) known.insert(record->baseLink.GetLink(manager.document));
    for (BaseMaterial* material = manager.document->GetFirstMaterial(); material; material = material->GetNext())
        if (known.insert(material).second) manager.newMaterials.push_back(material);
}

void touch(MatRecord& record) {
    record.dirtySum = kNeverConverted;
    record.checksum = 0;
}

// The document says how colours are meant.
void followLinearWorkflow(MatManager& manager) {
    const Int32 linear = getDocLinearWorkflow(manager.document);
    if (std::exchange(manager.linearWorkflow, linear) == linear) return;
    for (const auto& record : manager.records) touch(*record);
}

// Mixes hold the engine node of what they mix, and this is a new one.
void touchMixesOf(MatManager& manager, const BaseMaterial* material) {
    for (const auto& record : manager.records) {
        const BaseList2D* mix = record->baseLink.GetLink(manager.document, pluginId::LumoraMixMaterial);
        if (!mix || (getPrmLink(mix, nodes::mixMaterial::first) != material &&
                     getPrmLink(mix, nodes::mixMaterial::second) != material))
            continue;
        touch(*record);
        pendingUpdateFlags |= updateOfMaterials; // this pass may have been there before
    }
}

void addQueuedMaterials(MatManager& manager) {
    for (BaseMaterial* material : std::exchange(manager.newMaterials, {})) {
        if (!isMaterialInDocument(manager.document, material)) continue;
        if (std::ranges::find(manager.unusedMaterials, material) != manager.unusedMaterials.end()) continue;
        manager.addMaterial(material)->dirtySum = kNeverConverted;
        touchMixesOf(manager, material);
    }
}

void convertAgain(MatManager& manager, MatRecord& record, BaseMaterial* material) {
    logMsg(LOG_MAT, "MATCHANGE:[" + material->GetName() + "]  BIT:" + numberText(countChanges(material)) +
                        "  LMR:" + String::PointerToString(record.apiMat));
    if (record.stacked) pendingUpdateFlags |= updateOfObjects; // each object has a stack of its own
    record.flags = 0;
    record.linkedObjects.clear();
    record.hasInstanceColor = record.trackChecksum = false;
    record.hostShaderWay = 0;
    record.resetUsed();
    if (manager.getApiMatType(material) == record.matType) {
        manager.convertMat(material, record);
        // Pins may have held what was destroyed.
        if (record.purgeUnused()) manager.convertMat(material, record);
    } else {
        manager.changeMaterialType(material, record);
        record.purgeUnused();
        touchMixesOf(manager, material);
    }
    record.linkedSum = sumSources(manager, record, material);
    manager.updateChecksum(*material, record);
}

// A shader wants its file read again. The first material that is converted with it ends the wish, and others show the
// file too.
struct FileRequest {
    BaseList2D* shader;
    Int32 parameter;
};

std::vector<FileRequest> findFileRequests(const MatManager& manager) {
    constexpr std::pair<Int32, Int32> kRequests[] = {{pluginId::ImageTexture, nodes::imageTexture::reload},
                                                     {pluginId::ImageTiles, nodes::imageTexture::reload},
                                                     {pluginId::InstanceColor, nodes::imageTexture::reload},
                                                     {pluginId::OslTexture, oslSlot::compileRequest}};
    std::vector<FileRequest> requests;
    for (const auto& record : manager.records)
        for (const NodeCacheEntry& entry : record->nodes) {
            BaseList2D* const shader = entry.shader;
            for (const auto& [type, parameter] : kRequests)
                if (shader && shader->GetType() == type && getPrmBool(shader, parameter, false))
                    requests.push_back({shader, parameter});
        }
    return requests;
}

Bool renewFileRequests(const std::vector<FileRequest>& requests, const MatRecord& record) {
    Bool renewed = false;
    for (const auto& [shader, parameter] : requests) {
        if (std::ranges::none_of(record.nodes, [=](auto& entry) { return entry.shader == shader; })) continue;
        shader->GetDataInstance()->SetBool(parameter, true);
        renewed = true;
    }
    return renewed;
}

void removeRecord(MatManager& manager, std::size_t index) {
    MatRecord& record = *manager.records[index];
    if (record.graph && isItemInGraph(nullptr, record.graph))
        record.graph->destroy();
    else if (isItemInGraph(nullptr, record.apiMat))
        record.apiMat->destroy();
    manager.records.erase(manager.records.begin() + std::ptrdiff_t(index));
}

} // namespace

Bool checkAndUpdate(MatManager& manager, Float64 longest) {
    const Float64 end = GeGetMilliSeconds() + longest;
    ElapsedTimer timer;
    timer.restart();
    if (!manager.document) return false;
    const FlagGuard guard(manager.busy);
    if (!guard) {
        pendingUpdateFlags |= updateOfMaterials; // later
        return false;
    }
    const auto trace = [](Int32 category, const String& text) {
        logMask != 0 ? logMsg(category, text) : logStatus(text);
    };
    trace(LOG_RENDER, "<<< Mat checkAndUpdate  STARTED >>> ");
    followLinearWorkflow(manager);
    manager.readDocument();
    manager.paintTexture = GetActivePaintTexture();
    queueNewMaterials(manager);
    addQueuedMaterials(manager);

    const std::vector<FileRequest> requests = findFileRequests(manager);
    Bool converted = false;
    for (std::size_t i = 0; i < manager.records.size();) {
        MatRecord& record = *manager.records[i];
        auto* material = static_cast<BaseMaterial*>(record.baseLink.GetLink(manager.document, baseType::material));
        if (!material) {
            removeRecord(manager, i);
            continue;
        }
        if (converted && record.dirtySum == kNeverConverted && GeGetMilliSeconds() > end) {
            pendingUpdateFlags |= updateOfMaterials;
            ++i;
            continue;
        }
        if (renewFileRequests(requests, record) || hasChanged(manager, record, material)) {
            convertAgain(manager, record, material);
            converted = true;
        }
        ++i;
    }

    if (manager.cloneTexturesPending.exchange(false)) moGraphCache->updateCloneTextures(manager.linearWorkflow);
    manager.lastFrame = manager.frame;
    manager.updateChannelMaterial = nullptr;
    trace(LOG_MAT,
          String("Material check/update finished in") + (logMask != 0 ? ":" : "") + elapsedMsText(timer, true));
    return converted;
}
