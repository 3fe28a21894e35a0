// The engine's standard surface: one material of layers from base to film.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/pluginPrefs.h"
#include "core/registrations.h"
#include "plugins/materials/materialElements.h"
#include "plugins/materials/shadedMaterial.h"

#include <cmath>

namespace {

namespace param = nodes::standardSurface;

class StandardSurface : public ShadedMaterial {
public:
    StandardSurface()
        : ShadedMaterial(pluginId::StandardSurface, {param::preview, param::editorButton, param::previewGroup}) {}

    Bool GetDEnabling(BaseList2D*, const DescID&, const GeData&, Int32, const BaseContainer*) override { return true; }

protected:
    void readLayers(BaseMaterial* material) override {
        surface = {getPrmVector(material, param::baseColor, {}) * getPrmFloat(material, param::baseWeight, 0)};
        opacity = {};
    }

    Bool needsEngineForTexture() const override { return pluginPrefs->useEngineGlPreviews; }

    // Without the engine the views show the base colour.
    Texture renderViewportTexture(BaseMaterial* material, BaseBitmap* bitmap) override {
        if (pluginPrefs->useEngineGlPreviews) return ShadedMaterial::renderViewportTexture(material, bitmap);
        readLayers(material);
        // Views that work in sRGB take the colour as it is, as they take the engine's textures.
        const Bool isSrgb =
            GetWorldPreferences()->GetPointer(worldPreference::workingProfile) == ColorProfile::GetDefaultSRGB();
        const Vector color =
            TransformColor(surface.color, isSrgb ? colorCode::colorUnchanged : colorCode::linearToSrgb) * 255;
        bitmap->Clear(Int32(color.x), Int32(color.y), Int32(color.z));
        keepImage(bitmap);
        return Texture::fresh;
    }
};

} // namespace

Bool RegisterStandardSurface() {
    return registerMaterial(pluginId::StandardSurface, viewportTextureFlags() | pluginFlag::materialFlag32,
                            makeNode<StandardSurface>);
}
