// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/registrations.h"
#include "gui/canvas/animManager.h"

#include <array>
#include <memory>

// A custom GUI without gadgets.
struct PlainGui : CustomGuiData {
    explicit PlainGui(Int32 id) : id(id) {}
    Int32 GetId() override { return id; }
    iCustomGui* Alloc(const BaseContainer& settings, CustomGuiPlugin* plugin) override {
        return new iCustomGui(settings, plugin);
    }
    void Free(iCustomGui* gui) override { delete gui; }
    Int32 id;
};
template <Int32 id>
static Bool addGui(const char* name, Int32 info) {
    alignas(16) static std::array<char, kCustomGuiLibrarySize> library{};
    FillCustomGuiLibrary(library.data());
    auto gui = std::make_unique<PlainGui>(id);
    if (!InstallLibrary(id, library.data(), 1000, kCustomGuiLibrarySize) || !RegisterCustomGui(name, info, gui.get()))
        return false;
    return gui.release();
}

// clang-format off
Bool RegisterLumoraFloatSlider() { return addGui<customGui::LumoraFloatSlider>("LumoraFloatSlider", 0); }
Bool RegisterLumoraColorGui() { return addGui<customGui::LumoraColorGui>("LumoraColorGui", pluginFlag::hidden); }
Bool RegisterLumoraFloat3Slider() { return addGui<customGui::LumoraFloat3Slider>("LumoraFloat3Slider", pluginFlag::hidden); }
cAnimManager* animManagerRef = nullptr;

