/*
 * Holds one clipboard of node clones for the whole program and carries nodes between it and
 * documents. Copying clones the topmost nodes handed in, plus the materials that tags in them link
 * to; pasting clones those clones again, so one copy can be pasted many times. In each pass a
 * single AliasTrans sees all the clones, and links are translated once the last one exists.
 * Whether the target is the source document decides if pasted nodes use the original materials or
 * fresh clones.
 */
#include "platform/host/documents/clipboard.h"

#include "c4d/material.h"
#include "c4d/messages.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/nodes/nodeTree.h"

namespace {

struct Clipboard {
    BaseLink source;
    std::vector<BaseList2D*> nodes; // clones that lie in no document
    // Those that the nodes use: the original, for its own document, and a clone, for others, to which the nodes link.
    std::vector<std::pair<BaseLink, BaseList2D*>> materials;

    // No document owns the clones, so they are freed here before the vectors that hold them are
    // emptied. The originals in the pairs belong to their document and are left alone.
    void Clear() {
        for (BaseList2D* node : nodes) BaseList2D::Free(node);
        for (auto& [original, copy] : materials) BaseList2D::Free(copy);
        *this = {};
    }
};
Clipboard& clipboard = *new Clipboard;

void tellHooks(BaseDocument* document, Int32 type, AtomArray& nodes) {
    DocumentInfoData info{type, document, nodes.GetIndex(0), &nodes};
    document->FindSceneHook(0); // makes them
    for (BaseList2D* hook : NodeAccess::own(document).sceneHooks) hook->Message(nodeMessage::MSG_DOCUMENTINFO, &info);
}

void insert(BaseDocument* document, BaseList2D* node) {
    document->AddUndo(undo::UNDOTYPE_NEW, node);
    if (node->IsInstanceOf(baseType::material))
        document->InsertMaterial(static_cast<BaseMaterial*>(node));
    else
        document->InsertObject(static_cast<BaseObject*>(node));
}

// In the document that they come from, copies share the materials.
void useOriginals(const AtomArray& nodes) {
    // A paste into the source document makes no material clones, so the pasted links still point
    // at the clipboard's own copies, which the next Clear() frees. Each such link is turned back
    // to the original.
    for (BaseList2D* node : nodes)
        forEachNode(node, [](BaseList2D* below) {
            NodeAccess::forEachLink(*below, [](BaseLink& link) {
                for (const auto& [original, copy] : clipboard.materials)
                    if (link.ForceGetLink() == copy) link = original;
            });
        });
}

} // namespace

void clearClipboard() {
    clipboard.Clear();
}

void copyNodes(BaseDocument* document, const AtomArray& nodes) {
    clearClipboard();
    AtomArray copied;
    for (BaseList2D* node : nodes)
        if (node && (node->IsInstanceOf(baseType::object) || node->IsInstanceOf(baseType::material)) &&
            !isBelowAny(node, nodes))
            copied.Append(node);
    // The clipboard is already empty here, so copying nothing usable makes the next paste return
    // false.
    if (copied.GetCount() == 0) return;
    tellHooks(document, documentInfo::infoCopy, copied);

    clipboard.source.SetLink(document);
    AliasTrans alias;
    AtomArray used;
    for (BaseList2D* node : copied) {
        clipboard.nodes.push_back(node->GetClone(copyFlag::copyForPaste, &alias));
        // Walks the original rather than its clone, because the links are resolved in the source
        // document. Materials that are being copied themselves are skipped, or they would be
        // cloned twice.
        forEachNode(node, [&](BaseList2D* below) {
            if (!below->IsInstanceOf(baseType::tag)) return;
            NodeAccess::forEachLink(*below, [&](const BaseLink& link) {
                BaseList2D* material = link.GetLink(document, baseType::material);
                if (material && !used.Contains(material) && !copied.Contains(material)) used.Append(material);
            });
        });
    }
    for (BaseList2D* material : used)
        clipboard.materials.emplace_back(material, material->GetClone(copyFlag::copyForPaste, &alias));
    // Has to follow the material clones: only then can links in the cloned nodes be led to them.
    alias.TranslateLinks();
}

Bool pasteNodes(BaseDocument* document, AtomArray* pasted) {
    if (!document || clipboard.nodes.empty()) return false;
    AtomArray made;
    AliasTrans alias;
    document->StartUndo();
    const Bool isSource = clipboard.source.ForceGetLink() == document;
    if (!isSource)
        for (const auto& [original, copy] : clipboard.materials) {
            BaseList2D* material = copy->GetClone(copyFlag::copyForPaste, &alias);
            insert(document, material);
            made.Append(material);
        }
    // With A, B, C on the clipboard, C goes in first, then B, then A, which leaves A, B, C in the
    // document. `made` holds them as C, B, A, after any materials.
    for (auto node = clipboard.nodes.rbegin(); node != clipboard.nodes.rend(); ++node) {
        BaseList2D* copy = (*node)->GetClone(copyFlag::copyForPaste, &alias);
        insert(document, copy); // each as the first, so that the order is kept
        made.Append(copy);
    }
    alias.TranslateLinks();
    if (isSource) useOriginals(made);
    tellHooks(document, documentInfo::infoPaste, made); // what they add belongs to the same step
    document->EndUndo();
    EventAdd();
    if (pasted) *pasted = made;
    return true;
}

void deleteNodes(BaseDocument* document, const AtomArray& nodes) {
    document->StartUndo();
    for (BaseList2D* node : nodes) {
        // A node below another one in the list leaves with its ancestor and needs no undo entry of
        // its own.
        if (isBelowAny(node, nodes)) continue;
        // Recorded before Remove(), while the node still has its place in the document.
        document->AddUndo(undo::UNDOTYPE_DELETE, node);
        node->Remove();
    }
    document->EndUndo();
    EventAdd();
}
