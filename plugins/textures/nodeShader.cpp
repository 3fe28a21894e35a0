#include "plugins/textures/nodeShader.h"

#include "catalogues/nodes/boxRows.h"
#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "plugins/nodeParameters.h"

#include <algorithm>

using nodes::Node;

namespace {

constexpr char kHelpIcon[] = "helpWCmd.png";
constexpr Int32 kPictureSize = 32;

// Something that a formula spreads over the texture's coordinates: only the engine computes it.
Bool isPattern(const Node& table) {
    return table.category == NODECAT_GENERATOR && table.preview &&
           std::ranges::count(table.rows, nodes::Kind::projection, &nodes::Row::kind);
}

} // namespace

const NodeHooks* findNodeHooks(Int32 type) {
    for (const auto* hooks : {&previewHooks, &transformHooks, &mediumHooks, &emissionHooks, &textureHooks, &partHooks,
                              &gradientHooks, &stackHooks, &renderPassAovHooks, &outputAovHooks})
        if (const auto found = std::ranges::find(*hooks, type, &NodeHooks::type); found != hooks->end()) return &*found;
    return nullptr;
}

Vector PreviewInputs::sample(Int32 input, const Vector& fallback) const {
    return inputs[input] ? inputs[input]->Sample(data) : fallback;
}

Vector PreviewInputs::sample(Int32 input, Int32 valueId) const {
    return inputs[input] ? inputs[input]->Sample(data) : Vector(getPrmFloat(shader, valueId, 0));
}

Bool NodeShader::Init(BaseList2D* node) {
    if (!node) return false;
    table = nodes::findForBox(node->GetType());
    hooks = findNodeHooks(node->GetType());
    if (!table) return false;
    setDefaults(*table, node);
    if (hooks && hooks->init) hooks->init(node);
    return true;
}

Bool NodeShader::Message(BaseList2D* node, Int32 type, void* data) {
    if (!node || (!data && table->needsData)) return false;
    if (table->channelLink >= 0) {
        auto* shader = static_cast<BaseShader*>(node);
        HandleInitialChannel(shader, table->channelLink, type, data);
        HandleShaderMessage(shader, getShader(node, table->channelLink), type, data);
    }
    if (hooks && hooks->files && data) hooks->files(node, type, data);
    if (type == nodeMessage::MSG_DESCRIPTION_COMMAND && data) {
        const Int32 button = getDescCommandId(data);
        if (button == table->helpButton) {
            openHelp(*table);
        } else {
            const Press answer = pressButton(*table, node, button);
            if (answer == Press::cancelled) return false;
            if (answer == Press::unknown && hooks && hooks->press && !hooks->press(node, button)) return false;
        }
    } else if (type == nodeMessage::MSG_DESCRIPTION_GETBITMAP && data) {
        if (table->helpButton >= 0) setDescriptionBitmap(table->helpButton, kHelpIcon, type, data);
        if (hooks)
            for (const auto& [button, file, switchId, onFile] : hooks->pictures)
                setDescriptionBitmap(button, onFile && getPrmBool(node, switchId, false) ? onFile : file, type, data);
    } else if (type == nodeMessage::parameterSet && data && hooks && hooks->changed) {
        hooks->changed(node, static_cast<const DescriptionCommand*>(data)->id.GetId());
    }
    return ShaderData::Message(node, type, data);
}

Bool NodeShader::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    if (!node || !description->LoadDescription(node->GetType())) return false;
    const DescID* singleId = description->GetSingleDescID();
    if ((table->wholeOnly && singleId) || !isComplete(*table, node)) return false;
    addElements(*table, node, description, singleId);
    if (hooks) {
        for (const auto& picture : hooks->pictures) addDescBitmapButton(picture.button, description, kPictureSize);
        if (hooks->describe) hooks->describe(node, description, singleId);
    }
    flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
    return ShaderData::GetDDescription(node, description, flags);
}

Bool NodeShader::GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) {
    const auto isPicture = [&](const NodeHooks::Picture& picture) { return picture.button == id.GetId(); };
    if (isHelpButton(*table, id) || (hooks && std::ranges::any_of(hooks->pictures, isPicture)))
        getButtonValue(node, id, value, flags);
    else
        getMissingValue(*table, node, id, value, flags);
    return ShaderData::GetDParameter(node, id, value, flags);
}

Bool NodeShader::SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) {
    if (isHelpButton(*table, id)) flags |= parameterFlag::DESCFLAGS_SET_PARAM_SET;
    return ShaderData::SetDParameter(node, id, value, flags);
}

Int32 NodeShader::InitRender(BaseShader* shader, const InitRenderStruct& record) {
    if (hooks && hooks->preview) {
        for (std::size_t i = 0; i < inputs.size(); ++i) {
            inputs[i] = hooks->previewLinks[i] >= 0 ? getShader(shader, hooks->previewLinks[i]) : nullptr;
            if (inputs[i]) inputs[i]->InitRender(record);
        }
    }
    if (isPattern(*table) || (hooks && hooks->drawn)) picture.draw(shader);
    return renderResult::ok;
}

Vector NodeShader::Output(BaseShader* shader, ChannelData* data) {
    if (hooks && hooks->preview) return hooks->preview({shader, inputs, *data});
    return picture.at(data->point, table->preview.number);
}

void NodeShader::FreeRender(BaseShader*) {
    for (BaseShader*& input : inputs)
        if (BaseShader* shader = std::exchange(input, nullptr)) shader->FreeRender();
}
