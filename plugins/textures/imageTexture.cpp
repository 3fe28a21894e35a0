#include "plugins/textures/imageTexture.h"

#include "catalogues/choices.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/updates.h"

using namespace nodes::imageTexture;

namespace {

constexpr ColorSpaceIds kColorSpace{colorSpace, ocioName, ocioLabel, colorSpaceGroup, imageGroup, ocioButton};

void detectSequence(BaseList2D* node, const String& file) {
    if (isMovieFile(file)) return; // a number in its name is no frame
    Int32 first = INT32_MAX, last = INT32_MIN, digits = 0;
    getSequenceRange(file, first, last, digits);
    if (first > last) return;
    changeValues(node, [&](BaseContainer& values) {
        values.SetInt32(firstFrame, first);
        values.SetInt32(lastFrame, last);
    });
}

// ---- Compression: what the engine can store the file's first layer in

constexpr Int32 kMenuBase = 100; // entries are the stored values from here on
constexpr Int32 kAutomatic = 0, kFloat32 = 2, kFloat16 = 3;

Int32 compressionOf(Int32 layerType) {
    switch (layerType) {
    case 9:
        return 4;
    case 10:
        return 5;
    case 13:
    case 14:
        return 9;
    case 15:
        return 10;
    default:
        return -1;
    }
}

BaseContainer makeCompressionMenu(const String& file) {
    BaseContainer menu;
    Lumora::ImageInfo info;
    info.initFromFile(file.ToUtf8().c_str());
    const Lumora::LayerInfo* layer = info.layerInfo(0);
    if (!layer) return menu;

    menu.SetString(kMenuBase + kAutomatic, "Automatic");
    const auto& types = layer->allCompressTypes();
    const auto& names = layer->allCompressInfo();
    Bool isFloat = false;
    for (std::size_t i = 0; i < types.size(); ++i) {
        const Int32 value = compressionOf(types[i]);
        if (value >= 0) menu.SetString(kMenuBase + value, i < names.size() ? names[i] : std::string());
        isFloat |= types[i] == 13 || types[i] == 14;
    }
    if (isFloat) {
        menu.SetString(kMenuBase + kFloat16, "16-bit float");
        menu.SetString(kMenuBase + kFloat32, "32-bit float");
    }
    return menu;
}

void pickCompression(BaseList2D* node, const String& fileName) {
    if (!liveController) return;
    if (!engineStarted) initLumoraLive();
    if (!engineStarted) return;
    const BaseContainer menu = makeCompressionMenu(getImageTexturePath(node->GetDocument(), node));
    const Int32 chosen = ShowPopupMenu(nullptr, mousePosition::MOUSEPOS, mousePosition::MOUSEPOS, menu);
    if (chosen < kMenuBase) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    node->GetDataInstance()->SetInt32(compression, chosen - kMenuBase);
    syncSameFileTextures(node, fileName, chosen - kMenuBase);
}

} // namespace

Bool ImageTexture::Read(BaseList2D* node, HyperFile* file, Int32 level) {
    BaseContainer& values = *node->GetDataInstance();
    if (!values.Has(borderV)) values.SetInt32(borderV, values.GetInt32(borderU, -1)); // both were one setting
    return ImageFileNode::Read(node, file, level);
}

void ImageTexture::press(BaseList2D* node, Int32 button, const String& formerFile) {
    BaseContainer& values = *node->GetDataInstance();
    const auto path = [&] { return Filename(getImageTexturePath(node->GetDocument(), node)); };
    switch (button) {
    case reloadButton:
        values.SetBool(reload, true);
        forgetPath(values);
        node->SetDirty(dirty::dirtyAll);
        break;
    case reloadDone:
        values.SetBool(reload, false);
        break;
    case openFile:
        openImage(path());
        break;
    case openFolder:
        showFolder(path().GetDirectory());
        break;
    case nodes::imageTexture::fitTransform:
        fitTransform(node);
        break;
    case detectFrames:
        detectSequence(node, path().GetString());
        break;
    case compressionButton:
        pickCompression(node, formerFile);
        break;
    case ocioButton:
        pickColorSpace(node, kColorSpace);
        break;
    default:
        break;
    }
}

// Gives the linked transform the picture's proportions.
void ImageTexture::fitTransform(BaseList2D* node) {
    using namespace nodes::transformNode;
    const UndoStep step(node->GetDocument());
    BaseList2D* transform = getPrmLinkOfType(node, transformLink, pluginId::Transform);
    if (!transform) transform = addTransformToLink(node, transformLink, true);
    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    if (transform && picture) {
        picture->Init(getImageTexturePath(node->GetDocument(), node));
        const Int32 width = picture->GetBw(), height = picture->GetBh();
        if (width > 0 && height > 0) {
            recordChange(transform);
            const Float x = getPrmFloat(transform, scaleX, 1), y = getPrmFloat(transform, scaleY, 1) * height / width;
            setPrmFloat(transform, scaleY, y);
            if (y != 0) setPrmFloat(transform, ratioXY, x / y); // what a locked scale keeps
        }
    }
    EventAdd();
}

Bool ImageTexture::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    const Bool result = ImageFileNode::GetDDescription(node, description, flags);
    if (!(flags & parameterFlag::DESCFLAGS_DESC_LOADED)) return false;

    describeColorSpace(node, description, kColorSpace);
    DynamicGui(description, description->GetSingleDescID())
        .addButton(compressionButton, imageGroup,
                   choices::getLabel(choices::kTextureCompressions, getPrmInt(node, compression, 0)),
                   "How the graphics card stores the image. Smaller images take less memory on the graphics card, and "
                   "look a little coarser.");
    describeRange(node, description);
    return result;
}
