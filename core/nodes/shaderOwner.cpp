#include "core/nodes/shaderOwner.h"

#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"

#include <algorithm>
#include <unordered_set>

namespace {

Bool isShader(const BaseList2D* node) {
    return node && node->IsInstanceOf(baseType::shader);
}

template <class T, class U>
Bool isIn(const std::vector<T*>& list, const U* item) {
    return std::ranges::find(list, item) != list.end();
}

// The shaders right below a node. One that takes the node out of its place may do so.
template <class Visit>
void forEachShaderBelow(const BaseList2D* node, const Visit& visit) {
    const auto visitList = [&](BaseList2D* first) {
        for (BaseList2D *each = first, *next; each; each = next) {
            next = each->GetNext();
            visit(static_cast<BaseShader*>(each));
        }
    };
    visitList(node->GetFirstShader());
    if (isShader(node)) visitList(node->GetDown());
}

// ---- Who needs which shaders

// Shaders that have lost a user or got a new one, with all that hangs on them. Each goes to an owner that needs it.
class Resettlement {
public:
    // `leaving` does not stay just because it lies below one that does.
    explicit Resettlement(const BaseList2D* leaving = nullptr) : leaving(leaving) {}

    void add(BaseList2D* shader, Bool withInputs) {
        if (!isShader(shader) || !owners.try_emplace(shader).second) return;
        shaders.push_back(static_cast<BaseShader*>(shader));
        forEachShaderBelow(shader, [&](BaseShader* below) { add(below, withInputs); });
        if (withInputs) forEachTarget(shader, [&](BaseList2D* input) { add(input, withInputs); });
    }

    // Looks for users among the other nodes of the document.
    void findUsers(const BaseDocument* document) {
        if (!document) return findUsersWhereTheyLie();
        visitObjects(document->GetFirstObject());
        for (BaseMaterial* each = document->GetFirstMaterial(); each; each = each->GetNext()) visit(each);
        visitRenderData(document->GetFirstRenderData());
        visitGroups();
    }

    // Looks only at the present owners of the shaders.
    void findUsersWhereTheyLie() {
        std::vector<BaseList2D*> present;
        for (BaseShader* shader : shaders)
            if (BaseList2D* owner = getShaderOwner(shader); owner && !isIn(present, owner)) present.push_back(owner);
        for (BaseList2D* owner : present) visit(owner);
        visitGroups();
    }

    Bool isEmpty() const { return shaders.empty(); }
    Bool contains(const BaseList2D* shader) const { return owners.contains(shader); }

    Bool isNeeded(const BaseList2D* shader) const {
        const auto found = owners.find(shader);
        return found != owners.end() && !found->second.empty();
    }

    BaseList2D* findOtherOwner(BaseShader* shader) const { // that needs it
        const auto found = owners.find(shader);
        if (found == owners.end()) return nullptr;
        const auto other = std::ranges::find_if(
            found->second, [present = getShaderOwner(shader)](const BaseList2D* owner) { return owner != present; });
        return other == found->second.end() ? nullptr : *other;
    }

    void need(const BaseList2D* shader, BaseList2D* owner) {
        const auto found = owners.find(shader);
        if (!owner || found == owners.end() || isIn(found->second, owner)) return;
        found->second.push_back(owner);
        forEachShaderBelow(shader, [&](const BaseShader* below) {
            if (below != leaving) need(below, owner);
        });
        forEachTarget(shader, [&](const BaseList2D* input) { need(input, owner); });
    }

    void settle(Bool removeOthers) {
        std::ranges::stable_sort(shaders, {}, getDepth); // what lies below a shader moves with it
        for (BaseShader* shader : shaders) {
            if (!isNeeded(shader)) continue;
            const std::vector<BaseList2D*>& users = owners[shader];
            BaseList2D* present = getShaderOwner(shader);
            const Bool isUser = isIn(users, present);
            if (!isUser || (removeOthers && goesWithAnother(shader))) insertShader(isUser ? present : users[0], shader);
        }
        if (!removeOthers) return;
        for (BaseShader* shader : shaders) {
            if (isNeeded(shader) || goesWithAnother(shader)) continue;
            recordChange(getShaderOwner(shader));
            shader->Remove();
        }
    }

private:
    const BaseList2D* leaving;
    std::vector<BaseShader*> shaders;
    std::unordered_map<const BaseList2D*, std::vector<BaseList2D*>> owners; // that need the shader
    std::vector<BaseList2D*> groups;
    std::unordered_set<const BaseList2D*> usedGroups;

    static Int32 getDepth(const BaseShader* shader) {
        Int32 depth = 0;
        for (const BaseList2D* each = shader; each; each = each->GetOwner()) ++depth;
        return depth;
    }

    Bool goesWithAnother(const BaseShader* shader) const {
        for (const BaseList2D* above = shader->GetOwner(); above; above = above->GetOwner())
            if (contains(above) && !isNeeded(above)) return true;
        return false;
    }

    void visit(BaseList2D* node) {
        if (node->GetType() == pluginId::NodeGraphTexture)
            groups.push_back(node);
        else
            visitTargets(node);
        forEachShaderBelow(node, [&](BaseShader* below) { visit(below); });
    }

    void visitTargets(BaseList2D* node) {
        forEachTarget(node, [&](const BaseList2D* target) {
            if (contains(target) && !contains(node)) need(target, getShaderOwner(node));
            if (target->GetType() == pluginId::NodeGraphTexture) usedGroups.insert(target);
        });
    }

    // A group of boxes in the node editor lists them, and needs them only if it is used as a texture itself: perhaps by
    // another such group.
    void visitGroups() {
        const auto visitUsed = [&](BaseList2D* group) {
            const Bool isUsed = usedGroups.contains(group);
            if (isUsed) visitTargets(group);
            return isUsed;
        };
        while (std::erase_if(groups, visitUsed) > 0) {
        }
        groups.clear();
    }

    void visitObjects(BaseObject* object) {
        for (; object; object = object->GetNext()) {
            visit(object);
            for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) visit(tag);
            visitObjects(object->GetDown());
        }
    }

    void visitRenderData(RenderData* settings) {
        for (; settings; settings = settings->GetNext()) {
            visit(settings);
            for (BaseVideoPost* each = settings->GetFirstVideoPost(); each; each = each->GetNext()) visit(each);
            visitRenderData(settings->GetDown());
        }
    }
};

void putInPlace(BaseList2D* owner, BaseShader* shader) {
    if (isShader(owner)) {
        shader->InsertUnder(owner);
    } else {
        BaseShader* last = owner->GetFirstShader();
        while (last && last->GetNext()) last = last->GetNext();
        owner->InsertShader(shader, last == shader ? last->GetPred() : last);
    }
}

// A shader that comes into use: with a user of another owner, its own may have no use for it.
void settleIn(BaseShader* shader, BaseList2D* user) {
    if (!shader->GetOwner()) return insertShader(user, shader);
    if (getShaderOwner(shader) == getShaderOwner(user) || shader->GetDocument() != user->GetDocument()) return;
    Resettlement moved;
    moved.add(shader, true);
    moved.findUsersWhereTheyLie();
    moved.need(shader, getShaderOwner(user));
    moved.settle(false);
}

void setLink(BaseList2D* user, Int32 linkId, BaseShader* shader, Bool removeFormer) {
    if (!user) return;
    BaseList2D* former = getPrmLink(user, linkId);
    const GeData wanted = BaseLink(shader), &present = user->GetDataInstance()->GetData(linkId);
    if (present.IsEmpty() ? shader != nullptr : !(present == wanted)) {
        recordChange(getShaderOwner(user));
        user->GetDataInstance()->SetLink(linkId, shader);
    }
    if (shader) settleIn(shader, user);
    if (isShader(former) && former != shader) {
        Resettlement left(former);
        left.add(former, true);
        left.findUsers(user->GetDocument());
        left.need(user, getShaderOwner(user)); // it may hang on its own input
        if (removeFormer || left.isNeeded(former)) left.settle(removeFormer);
    }
    user->SetDirty(dirty::dirtyData);
    user->Message(nodeMessage::MSG_UPDATE);
    EventAdd();
}

} // namespace

BaseList2D* getShaderOwner(BaseList2D* node) {
    while (isShader(node)) node = node->GetOwner();
    return node;
}

void insertShader(BaseList2D* owner, BaseShader* shader) {
    if (!owner || !shader || owner == shader) return;
    recordChange(getShaderOwner(shader));
    recordChange(getShaderOwner(owner));
    for (BaseList2D* above = owner->GetOwner(); above; above = above->GetOwner()) {
        if (above != shader) continue; // the owner lies below it and takes its place first
        if (shader->GetOwner())
            owner->InsertBefore(shader);
        else
            owner->Remove();
        break;
    }
    putInPlace(owner, shader);
    owner->Message(nodeMessage::MSG_UPDATE);
}

void connectShader(BaseList2D* user, Int32 linkId, BaseShader* shader) {
    setLink(user, linkId, shader, false);
}

void replaceShader(BaseList2D* user, Int32 linkId, BaseShader* shader) {
    setLink(user, linkId, shader, true);
}

void removeShader(BaseShader* shader) {
    BaseList2D* above = shader ? shader->GetOwner() : nullptr;
    if (!above) return;
    recordChange(getShaderOwner(shader));
    forEachShaderBelow(shader, [&](BaseShader* below) { below->InsertBefore(shader); });
    shader->Remove();
    above->Message(nodeMessage::MSG_UPDATE);
}

void giveUpShader(BaseShader* shader) {
    Resettlement left;
    left.add(shader, false);
    left.findUsers(shader->GetDocument());
    BaseList2D* other = left.findOtherOwner(shader);
    removeShader(shader);
    if (other) insertShader(other, shader);
}

namespace {

void removeShadersOf(std::span<BaseList2D* const> owners, const BaseDocument* document) {
    Resettlement owned;
    for (BaseList2D* owner : owners) {
        forEachShaderBelow(owner, [&](BaseShader* shader) { owned.add(shader, false); });
        recordChange(getShaderOwner(owner));
    }
    if (owned.isEmpty()) return;
    for (BaseList2D* owner : owners)
        forEachLink(*owner->GetDataInstance(), [&](BaseLink& link) {
            if (owned.contains(link.ForceGetLink())) link.Clear();
        });
    owned.findUsers(document);
    owned.settle(true);
}

} // namespace

void removeShaderList(BaseList2D* owner) {
    if (owner) removeShadersOf({{owner}}, owner->GetDocument());
}

void removeShaderLists(std::span<BaseMaterial* const> owners) {
    const std::vector<BaseList2D*> nodes(owners.begin(), owners.end());
    if (!nodes.empty()) removeShadersOf(nodes, nodes[0]->GetDocument());
}

// ---- Copies

namespace {

// Notes what became of a shader and all below it. What had a copy before keeps that one.
void noteCopies(BaseShader* original, BaseShader* copy, ShaderCopies& copies, ShaderCopies& spare) {
    if (const auto [known, isNew] = copies.try_emplace(original, copy); !isNew) spare[copy] = known->second;
    std::vector<BaseShader*> below;
    forEachShaderBelow(copy, [&](BaseShader* each) { below.push_back(each); });
    auto next = below.begin();
    forEachShaderBelow(original, [&](BaseShader* each) {
        if (next != below.end()) noteCopies(each, *next++, copies, spare);
    });
}

} // namespace

BaseShader* copyShader(BaseShader* shader, BaseList2D* owner, ShaderCopies* earlier) {
    if (!shader || !owner) return nullptr;
    ShaderCopies own, spare;
    ShaderCopies& copies = earlier ? *earlier : own;
    std::vector<BaseShader*> made;
    std::vector<BaseList2D*> left{shader};
    while (!left.empty()) {
        BaseList2D* original = left.back();
        left.pop_back();
        if (!isShader(original) || copies.contains(original)) continue;
        auto* copy = static_cast<BaseShader*>(original->GetClone());
        if (!copy) continue;
        made.push_back(copy);
        noteCopies(static_cast<BaseShader*>(original), copy, copies, spare);
        const auto addInputs = [&](const auto& self, const BaseList2D* node) -> void {
            forEachTarget(node, [&](BaseList2D* target) { left.push_back(target); });
            forEachShaderBelow(node, [&](const BaseShader* below) { self(self, below); });
        };
        addInputs(addInputs, original);
    }
    const auto relink = [&](const auto& self, BaseShader* copy) -> void {
        if (BaseContainer* layout = copy->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout))
            for (const Int32 group : {boxLayoutEntry::boxGroup, boxLayoutEntry::oldGroup}) // that holds the original
                layout->RemoveData(group);
        forEachLink(*copy->GetDataInstance(), [&](BaseLink& link) {
            const BaseList2D* target = link.ForceGetLink();
            if (const auto found = copies.find(target); found != copies.end()) link.SetLink(found->second);
            if (const auto found = spare.find(target); found != spare.end()) link.SetLink(found->second);
        });
        forEachShaderBelow(copy, [&](BaseShader* below) { self(self, below); });
    };
    for (BaseShader* copy : made) relink(relink, copy);
    std::vector<BaseShader*> doubled;
    for (const auto& [copy, known] : spare)
        if (!spare.contains(copy->GetOwner()))
            doubled.push_back(const_cast<BaseShader*>(static_cast<const BaseShader*>(copy)));
    for (BaseShader* copy : doubled) BaseShader::Free(copy);
    for (BaseShader* copy : made) insertShader(owner, copy);
    return copies.contains(shader) ? copies[shader] : nullptr;
}

// ---- Materials

namespace {

class NeededMaterials {
public:
    NeededMaterials(BaseList2D* node, std::vector<BaseMaterial*>& list) : list(list), seen{node} { walk(node); }

private:
    std::vector<BaseMaterial*>& list;
    std::vector<const BaseList2D*> seen; // besides the materials in the list

    void walk(const BaseList2D* node) {
        forEachTarget(node, [this](BaseList2D* target) {
            if (isShader(target) || target->IsInstanceOf(baseType::material)) reach(target);
        });
        forEachShaderBelow(node, [this](const BaseShader* below) { walk(below); });
    }

    void reach(BaseList2D* target) {
        BaseList2D* owner = getShaderOwner(target);
        const Bool isMaterial = owner && owner->IsInstanceOf(baseType::material);
        const BaseList2D* reached = isMaterial ? owner : target;
        if (isIn(seen, reached) || isIn(list, reached)) return;
        if (isMaterial)
            list.push_back(static_cast<BaseMaterial*>(owner));
        else
            seen.push_back(target);
        walk(reached);
    }
};

} // namespace

void collectNeededMaterials(BaseList2D* node, std::vector<BaseMaterial*>& list) {
    if (node) NeededMaterials(node, list);
}
