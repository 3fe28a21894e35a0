// Files that are dropped on the viewer's image.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/objects/objectWalk.h"
#include "plugins/materials/materialFactory.h"
#include "plugins/objects/objectFactory.h"
#include "res/description/IvexLoader.h"
#include "res/description/VolumeObject.h"
#include "viewer/picking.h"
#include "viewer/renderView.h"

#include <limits>

void setImageTexture(BaseList2D* owner, Int32 link, const Filename& file) {
    if (BaseList2D* texture = getPrmLinkOfType(owner, link, pluginId::ImageTexture)) {
        recordChange(texture);
        texture->SetParameter(nodes::imageTexture::fileText, GeData(file.GetString()), 0);
        EventAdd();
    } else {
        addImageTextureToLink(owner, link, file.GetString());
    }
}

static void createVolume(const Filename& file, BaseDocument* document) {
    namespace param = volumeObjectParam;
    constexpr Int32 kNone = std::numeric_limits<Int32>::max();
    BaseObject* volume = createObjectByType("vdbvolume", 0, document);
    if (!volume) return;
    Int32 first = kNone, last = -kNone, digits = 0;
    getSequenceRange(file, first, last, digits);
    volume->SetParameter(param::file, GeData(file), 0);
    if (first > last) return; // no numbered file
    setPrmInt(volume, param::firstFile, first);
    setPrmInt(volume, param::lastFile, last);
    setPrmInt(volume, param::digits, digits);
}

void createPackageLoader(const Filename& file, BaseDocument* document) {
    BaseObject* loader = createObjectByType("ivex", 0, document);
    if (!loader) return;
    loader->SetParameter(ivexParam::file, GeData(file), 0);
    loader->SetName(file.GetFileString());
}

void RenderView::createHdrEnvironment(const Filename& file) {
    BaseDocument* document = getRenderedDocument();
    BaseObject* present = findObjectOfType(objectType::sky, document);
    BaseObject* sky = present ? present : createObjectByType("env2", 0, document);
    if (!sky) return;
    const UndoStep step(present ? sky->GetDocument() : nullptr); // a new one goes as a whole
    BaseTag* tag = sky->GetTag(pluginId::LumoraEnvironmentTag);
    if (!tag) {
        tag = sky->MakeTag(pluginId::LumoraEnvironmentTag);
        if (tag) sky->GetDocument()->AddUndo(undo::UNDOTYPE_NEW, tag);
    }
    if (tag) setImageTexture(tag, nodes::environmentTagParam::texture, file);
}

// Where the material takes an image; 0: it is made of others, or of another renderer.
static Int32 getImageLink(const BaseMaterial* material, Bool isOpacity) {
    switch (material ? material->GetType() : 0) {
    case materialType::standardMaterial:
        return isOpacity ? standardParam::alphaLink : standardParam::colorLink;
    case pluginId::LumoraMaterial:
        return isOpacity ? nodes::universalMaterial::opacityLink : nodes::universalMaterial::albedoLink;
    case pluginId::StandardSurface:
        return isOpacity ? nodes::standardSurface::opacityLink : nodes::standardSurface::baseColorLink;
    default:
        return 0;
    }
}

void RenderView::dropImage(const Filename& file, const BLPoint& point, const BLPoint& editorPoint) {
    enum Choice : Int32 { createEnvironment = 900007, createMaterial = 900010, assignDiffuse, assignOpacity };
    BaseMaterial* material = pickMaterial(pickOne, point.x, point.y);
    BaseContainer menu;
    if (getImageLink(material, false) != 0) {
        menu.SetString(assignDiffuse, "Assign To Diffuse");
        menu.SetString(assignOpacity, "Assign To Opacity");
    } else {
        menu.SetString(createMaterial, "Create And Assign Material");
    }
    menu.SetString(createEnvironment, "Create HDR Environment");
    const Int32 choice = ShowPopupMenu(nullptr, mousePosition::MOUSEPOS, mousePosition::MOUSEPOS, menu);
    if (choice == createEnvironment) return createHdrEnvironment(file);
    const UndoStep step(getRenderedDocument());
    if (choice == createMaterial) {
        material = createMaterialByType("diffuse", getRenderedDocument());
        if (!material) return;
        addImageTextureToLink(material, nodes::universalMaterial::albedoLink, file.GetString());
        assignMaterialAtPoint(material, point.x, point.y, editorPoint.x, editorPoint.y);
        material->GetDocument()->SetActiveMaterial(material);
        return EventAdd();
    }
    if (!material || choice == 0) return;
    const Bool isOpacity = choice == assignOpacity;
    if (material->GetType() == materialType::standardMaterial) {
        recordChange(material);
        material->SetChannelState(isOpacity ? materialChannel::alpha : materialChannel::color, true);
    }
    setImageTexture(material, getImageLink(material, isOpacity), file);
}

void RenderView::dropFile(Int32 type, const Filename& file, Int32 x, Int32 y) {
    BaseDocument* document = getRenderedDocument(); // which the image shows
    if (file.CheckSuffix("vdb"))
        createVolume(file, document);
    else if (type == dragType::dragFile && file.CheckSuffix("ivex"))
        createPackageLoader(file, document);
    else if (type == dragType::dragImage)
        dropImage(getNameToStore(document, file), viewToPicked(x, y), viewToEditor(x, y));
    if (!showsActiveDocument()) showObjectsAgain();
}
