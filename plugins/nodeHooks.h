// What a shader type does beside its table. Each subject has its own unit; the list that finds them is short.
#pragma once

#include "c4d.h"

#include <array>
#include <span>

// What a preview colour is made from: the node's parameters, and the shaders linked into it at the point in question.
class PreviewInputs {
public:
    PreviewInputs(const BaseShader* shader, std::span<BaseShader* const> inputs, const ChannelData& data)
        : shader(shader), inputs(inputs), data(data) {}

    Vector sample(Int32 input, const Vector& fallback) const;
    Vector sample(Int32 input, Int32 valueId) const; // without a shader the number of this parameter
    const BaseShader* getShader() const { return shader; }

private:
    const BaseShader* shader;
    std::span<BaseShader* const> inputs;
    const ChannelData& data;
};

struct NodeHooks {
    Int32 type;

    void (*init)(BaseList2D* node) = nullptr; // after the table's defaults

    // The colour of the host's previews, from up to three links.
    Vector (*preview)(const PreviewInputs& inputs) = nullptr;
    std::array<Int32, 3> previewLinks = {-1, -1, -1};
    Bool drawn = false; // by the engine, since the host cannot compute it

    // After the table's elements.
    void (*describe)(BaseList2D* node, Description* description, const DescID* singleId) = nullptr;
    // A button that the table does not serve. False: it is none of the node's, or the user closed its menu.
    Bool (*press)(BaseList2D* node, Int32 button) = nullptr;
    // After the user has changed a parameter.
    void (*changed)(BaseList2D* node, Int32 parameter) = nullptr;
    // The host's messages about files.
    void (*files)(BaseList2D* node, Int32 message, void* data) = nullptr;
    // Buttons with a picture beside the help button.
    struct Picture {
        Int32 button;
        const char* file;
        Int32 switchId = 0; // with the other file while this parameter is on
        const char* onFile = nullptr;
    };
    std::span<const Picture> pictures;
};

const NodeHooks* findNodeHooks(Int32 type); // null: the table says it all

extern const std::span<const NodeHooks> previewHooks, transformHooks, mediumHooks, emissionHooks, textureHooks,
    partHooks, gradientHooks, stackHooks, renderPassAovHooks, outputAovHooks;
