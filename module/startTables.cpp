#include "catalogues/nodeCatalog.h"
#include "core/log.h"
#include "core/lumoraLive.h"

namespace {

// clang-format off
constexpr struct {
    Int32 id;
    const char* file;
} kIcons[] = {
    {iconId::icon1055061, "glsmat.png"}, {iconId::icon1055062, "script1.png"}, {iconId::icon1055064, "emis.png"},
    {iconId::icon1055063, "medium.png"}, {iconId::icon1055065, "disp.png"}, {iconId::icon1055066, "texture.png"},
    {iconId::icon1055071, "image.png"}, {iconId::icon1055075, "op.png"}, {iconId::icon1056201, "trans.png"},
    {iconId::icon1056200, "util.png"}, {iconId::icon1057008, "rndaov.png"}, {iconId::icon1059760, "values.png"},
};
// clang-format on

void registerIconFromFile(Int32 id, const String& file) {
    const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    if (bitmap->Init(file) != imageResult::IMAGERESULT_OK) logPrint("Failed to load image:" + file);
    RegisterIcon(id, bitmap.get());
}

} // namespace

void lumoraLive::buildNodeCatalog() {
    const String folder = GeGetPluginPath().GetString() + "/res/32x/";
    for (const auto& [id, file] : kIcons) registerIconFromFile(id, folder + file);
    nodeCatalog = makeNodeCatalog(oslScripts, oslScriptCategories);
}
