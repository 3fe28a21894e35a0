#include "render/aovs/aov.h"

#include "catalogues/nodes/ids.h"

#include <array>
#include <span>

using Lumora::NodeType;
namespace param = nodes::renderAovParam;

namespace {

// Where a type keeps its index, and up to three options.
struct Option {
    Int32 id = 0; // 0: none
    Bool isSwitch = false;
    Float missing = 0;
};
struct Options {
    NodeType type;
    Int32 index = 0;
    std::array<Option, 3> options = {};
};

constexpr Options kOptions[] = {
    {NodeType::aoAov, 0, {{{param::aoDistance}, {param::alphaShadows, true}}}},
    {NodeType::cryptomatteAov, param::cryptomatteType},
    {NodeType::customAov, param::index},
    {NodeType::globalTextureAov, param::index},
    {NodeType::lightAov, param::lightId},
    {NodeType::lightDirectAov, param::lightId},
    {NodeType::lightIndirectAov, param::lightId},
    {NodeType::postProcessingAov, 0, {{{param::includeEnvironment, true}}}},
    {NodeType::uvCoordinatesAov, 0, {{{param::uvMax}}}},
    {NodeType::wireframeAov, 0, {{{param::enableShading, true}, {param::bump, true}, {param::backfaces, true}}}},
    {NodeType::zDepthAov, 0, {{{param::zDepthMax}, {param::environmentDepth, false, 5}}}},
};
constexpr std::array<Float AovInfo::*, 3> kValues = {&AovInfo::option1, &AovInfo::option2, &AovInfo::option3};

const Options& optionsOf(NodeType type) {
    static constexpr Options kNone = {NodeType::anyType};
    for (const Options& options : kOptions)
        if (options.type == type) return options;
    return kNone;
}

} // namespace

void AovInfo::fromContainer(const String& newName, const BaseContainer& container) {
    name = newName;
    aovType = NodeType(container.GetInt32(param::type));
    category = container.GetInt32(param::category);
    showOptions = container.GetBool(param::showOptions);
    const Options& options = optionsOf(aovType);
    subValue = options.index ? container.GetInt32(options.index) : 0;
    for (std::size_t i = 0; i < kValues.size(); ++i)
        if (const Option option = options.options[i]; option.id)
            this->*kValues[i] =
                option.isSwitch ? container.GetBool(option.id) : container.GetFloat(option.id, option.missing);
    count = 0;
    maxCount = 1;
}

void AovInfo::writeOptions(BaseContainer& container) const {
    const Options& options = optionsOf(aovType);
    if (options.index) container.SetInt32(options.index, subValue);
    for (std::size_t i = 0; i < kValues.size(); ++i) {
        const Option option = options.options[i];
        if (option.isSwitch)
            container.SetBool(option.id, this->*kValues[i] != 0);
        else if (option.id)
            container.SetFloat(option.id, this->*kValues[i]);
    }
}

void AovInfo::toContainer(BaseContainer& container) const {
    container.SetString(param::name, name);
    container.SetInt32(param::type, Int32(aovType));
    container.SetInt32(param::category, category);
    container.SetInt32(param::lightId, subValue); // whatever the type
    container.SetBool(param::showOptions, showOptions);
    writeOptions(container);
}

// ---- Presets

namespace {
enum PresetEntry : Int32 { presetName, presetIsUsers, firstAov = 1000 };
}

void AovPreset::fromContainer(const BaseContainer& container) {
    infos.clear();
    name = container.GetString(presetName);
    userPreset = container.GetBool(presetIsUsers);
    for (Int32 i = 0; i < container.GetCount(); ++i) {
        const BaseContainer* stored = container.GetIndexData(i)->GetContainer();
        if (container.GetIndexId(i) >= firstAov && stored)
            infos.emplace_back().fromContainer(stored->GetString(param::name), *stored);
    }
}

BaseContainer AovPreset::toContainer() const {
    BaseContainer container;
    container.SetString(presetName, name);
    container.SetBool(presetIsUsers, userPreset);
    for (std::size_t i = 0; i < infos.size(); ++i) {
        BaseContainer stored;
        infos[i].toContainer(stored);
        container.SetContainer(firstAov + Int32(i), stored);
    }
    return container;
}
