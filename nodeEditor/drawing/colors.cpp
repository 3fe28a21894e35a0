#include "nodeEditor/drawing/colors.h"

#include "core/pluginPrefs.h"

WidgetColors getWidgetColors() {
    const Vector& text = pluginPrefs->nodeTextColor;
    return {toByte(pluginPrefs->nodeFillColor * 0.8), text * 200, text * 235, text * 255};
}

Vector getNameColor(const BoxPin& row) {
    const Bool isOpen = row.kind == BoxPin::section && !row.collapsed;
    const Vector color = row.isConnected() ? Vector(248, 169, 0)
                         : isOpen          ? Vector(200, 255, 200)
                                           : pluginPrefs->nodeTextColor * 220;
    return color * (row.hover ? 1.0 : 0.8);
}

Vector getCategoryColor(UInt32 category) {
    struct CategoryColor {
        UInt32 categories;
        Vector PluginPrefs::*color;
    };
    static constexpr CategoryColor kColors[] = {
        {NODECAT_MATERIAL | NODECAT_SUBMATERIAL, &PluginPrefs::materialsColor},
        {NODECAT_MATERIALLAYER, &PluginPrefs::materialLayerColor},
        {NODECAT_GENERATOR, &PluginPrefs::generatorsColor},
        {NODECAT_TEXTURE, &PluginPrefs::texturesColor},
        {NODECAT_OSL, &PluginPrefs::spareNodeColor},
        {NODECAT_MAPPING, &PluginPrefs::mappingsColor},
        {NODECAT_TRANSFORM | NODECAT_PROJECTION, &PluginPrefs::transProjColor},
        {NODECAT_NODEGRAPH, &PluginPrefs::groupsColor},
        {NODECAT_EMISSION, &PluginPrefs::emissionsColor},
        {NODECAT_MEDIUM, &PluginPrefs::mediumsColor},
        {NODECAT_VOLUMERAMP, &PluginPrefs::volumeRampColor},
        {NODECAT_DISPLACEMENT, &PluginPrefs::displacementsColor},
        {NODECAT_TAG, &PluginPrefs::tagsColor},
        {NODECAT_OBJECT, &PluginPrefs::objectsColor},
        {NODECAT_HOSTSHADER, &PluginPrefs::hostTexturesColor},
        {NODECAT_AOV | NODECAT_RENDERAOV, &PluginPrefs::aovColor},
        {NODECAT_UTILITY, &PluginPrefs::utilityColor},
        {NODECAT_VALUE, &PluginPrefs::valuesColor},
    };
    for (const CategoryColor& each : kColors)
        if (category & each.categories) return (*pluginPrefs).*each.color;
    return pluginPrefs->othersColor;
}
