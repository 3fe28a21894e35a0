// The translation of host shaders into engine nodes.
#pragma once

#include "materials/matManager.h"
#include "materials/toEngine/nodeTranslation.h"

#include <span>

// The engine node that stands for the shader, made or kept through the record; the caller connects it. With an owner it
// becomes a node inside that node's pin; pins from -1000 to -1 are its inputs from 0 on. None for a missing shader or
// record, and while translations are called off.
Lumora::ApiNode* convertLumoraNodes(MatManager& manager, Lumora::ApiNode* owner, Lumora::Pin pin, BaseShader* shader,
                                    MatRecord* record);

// For inputs that take textures: none for a shader that is none, such as a transform or a medium, with a word to the
// user.
BaseShader* asTexture(BaseShader* shader, MatRecord& record);

// What composite and layered materials are made of: a shader that stands for a material or a layer.
Lumora::ApiNode* convertMaterialPart(MatManager& manager, BaseShader* shader, MatRecord& record);
Lumora::ApiNode* convertMaterialLayer(MatManager& manager, BaseShader* shader, MatRecord& record);
Bool sendMaterialLayer(const NodeTranslation& translation, const nodes::Row& row); // the layer on top of a material
void convertComposite(MatManager& manager, BaseMaterial* material, MatRecord& record);
void convertLayered(MatManager& manager, BaseMaterial* material, MatRecord& record);

// After a walk through the scene, which gives clones their numbers: the colours that materials take from objects.
void updateInstanceColors(MatManager& manager);

// Documents keep the size of baked textures as a power of two.
Int32 getBakeSize(Int32 powerOfTwo);

// What one shader is translated for.
struct ShaderCall {
    MatManager& manager;
    MatRecord& record;
    BaseShader* shader;
    Lumora::ApiNode* owner;
    Lumora::Pin pin;

    Lumora::ApiNode* passOn(BaseShader* other, Lumora::Pin pin) const; // the other one's node, in place of an own one
    Lumora::ApiNode* takeTexture(Int32 link) const;                    // the node of an input that takes textures
    Bool isDisabled() const;
    Lumora::ApiNode* makeNode(const nodes::Node& table, Int32 kind) const;

    // Materials that lie over each other have a copy for each object. The colours of all clones are there once, in the
    // material itself.
    Lumora::ApiNode* findCloneColors(Int32 slot = 0) const;
};

// A shader type that its table does not tell all about.
struct ShaderCase {
    Int32 type;
    Lumora::ApiNode* (*translate)(const ShaderCall& call) = nullptr; // instead of the table
    NodeTranslation::RowHook row = nullptr;                          // for some rows
};
extern const std::span<const ShaderCase> imageCases, tileCases, instanceColorCases, placementCases, gradientCases,
    stackCases, oslCases, specialCases;
extern const std::span<const ShaderCase> hostCases; // of the host itself that have an engine node

Lumora::ApiNode* translateByTable(const ShaderCall& call, const nodes::Node& table, NodeTranslation::RowHook hook);
Lumora::ApiNode* translateEnabled(const ShaderCall& call, const nodes::Node& table, NodeTranslation::RowHook hook);

// The colours of a gradient, each in a node of this type; the first and the last also stand for what lies beyond.
void setGradientKnots(Lumora::ApiNode& node, const Gradient* gradient, Lumora::NodeType valueType);
