#include "gui/nodeChoice.h"

#include "catalogues/pluginIds.h"
#include "core/log.h"

namespace {

// clang-format off
constexpr struct {
    Int32 id;
    const char* file;
} kIcons[] = {
    {iconId::material, "glsmat.png"}, {iconId::script, "script1.png"}, {iconId::emission, "emis.png"},
    {iconId::medium, "medium.png"}, {iconId::displacement, "disp.png"}, {iconId::texture, "texture.png"},
    {iconId::image, "image.png"}, {iconId::operation, "op.png"}, {iconId::transform, "trans.png"},
    {iconId::utility, "util.png"}, {iconId::renderAov, "rndaov.png"}, {iconId::value, "values.png"},
};
// clang-format on

void registerIconFromFile(Int32 id, const String& file) {
    const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    if (bitmap->Init(file) != imageResult::IMAGERESULT_OK) logPrint("Failed to load image:" + file);
    RegisterIcon(id, bitmap.get());
}

} // namespace

Kept<std::vector<NodeCatalogEntry>> nodeCatalog;

void buildNodeCatalog(std::span<const String> scripts, std::span<const String> folders) {
    const String folder = GeGetPluginPath().GetString() + "/res/32x/";
    for (const auto& [id, file] : kIcons) registerIconFromFile(id, folder + file);
    *nodeCatalog = makeNodeCatalog(scripts, folders);
}
