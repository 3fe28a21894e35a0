/*
 * Builds each popup menu from the live tables at the moment it is opened and turns the chosen
 * entry back into a node type, an output kind or a render pass. The entry ids carry the answer
 * themselves: an AOV entry has its node type as id, an output entry its kind, and a render pass
 * its id plus a fixed offset. Both menus with categories get their sub-menus from the same list of
 * sections, so titles and order agree.
 */
#include "render/aovs/aovMenus.h"

#include "gui/popupMenu.h"
#include "render/aovs/aovTable.h"
#include "render/aovs/outputAov.h"
#include "settings/settings.h"

namespace {

constexpr struct {
    AovCategory category;
    const char* title;
} kSections[] = {
    {aovAuxiliary, "Auxiliary"},
    {aovBeautySurfaces, "Beauty - surfaces"},
    {aovBeautyVolumes, "Beauty - volumes"},
    {aovCustom, "Custom"},
    {aovDenoised, "Denoised"},
    {aovInfo, "Info"},
    {aovLight, "Light"},
    {aovRenderLayer, "Render layer"},
};

// A sub-menu for each section: `add` gives it the entries of its category.
template <class Add>
void addSections(BaseContainer& menu, Int32 firstId, const Add& add) {
    // The sub-menus take consecutive ids: eight sections from 2 occupy 2 to 9, from 12 they occupy
    // 12 to 19. Entries whose category has no row in kSections appear in no sub-menu.
    for (const auto& [category, title] : kSections) {
        BaseContainer section;
        section.SetString(popup::popupTitle, title);
        add(section, category);
        menu.SetContainer(firstId++, section);
    }
}

} // namespace

Lumora::NodeType showAovMenu() {
    BaseContainer menu;
    addSections(menu, 2, [&](BaseContainer& section, Int32 category) {
        for (const AovInfo& aov : aovTables->infos)
            if (aov.category == category) section.SetString(Int32(aov.aovType), aov.name + " AOV");
    });
    return Lumora::NodeType(showMenuAtMouse(menu));
}

Int32 showOutputKindMenu() {
    using namespace aovOutput;
    BaseContainer menu;
    for (const Int32 kind : {composite, compositeLayer, image, renderPass, color, outputGroup})
        menu.SetString(kind, getOutputName(kind));
    return showMenuAtMouse(menu);
}

std::optional<ChosenOutput> showOutputMenu(Bool passesOnly, Bool withLayer) {
    using namespace aovOutput;
    // Adding kFirstPass keeps pass ids apart from output kinds in one menu: pass 7 is shown as
    // 900017 and comes back as 7. "Beauty" stands for pass 0. This holds as long as output kinds
    // stay below kFirstPass.
    constexpr Int32 kFirstPass = 900010, kFirstSection = 12, kPasses = 4;
    BaseContainer passes;
    passes.SetString(popup::popupTitle, "Render output AOV");
    passes.SetString(kFirstPass, "Beauty");
    addSections(passes, kFirstSection, [](BaseContainer& section, Int32 category) {
        for (const RenderPassEntry& pass : liveSettings->passes)
            if (pass.category == category) section.SetString(kFirstPass + pass.renderPassId, pass.name);
    });

    BaseContainer menu;
    for (const Int32 kind : {outputGroup, composite, compositeLayer, image, color, lightMixer})
        if (kind != compositeLayer || withLayer) menu.SetString(kind, getOutputName(kind));
    menu.SetContainer(kPasses, passes);

    const Int32 chosen = showMenuAtMouse(passesOnly ? passes : menu);
    // 0 means that nothing was picked, so it has to be sorted out before the id is read as an
    // output kind.
    if (chosen == 0) return {};
    return chosen >= kFirstPass ? ChosenOutput{renderPass, chosen - kFirstPass} : ChosenOutput{chosen};
}
