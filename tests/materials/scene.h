// A document with one material, its shaders, and the engine to send them to.
#pragma once

#include "catalogues/pluginIds.h"
#include "materials/toEngine/shaderTranslation.h"
#include "platform/engine/testing.h"
#include "tests/support/engine.h"

#include <algorithm>

class MaterialTest : public EngineTest {
protected:
    void SetUp() override {
        EngineTest::SetUp();
        document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
        manager.setDocument(document);
        material = addMaterial();
    }

    BaseMaterial* addMaterial(Int32 type = pluginId::LumoraMaterial) {
        auto* made = BaseMaterial::Alloc(type);
        document->InsertMaterial(made);
        return made;
    }
    BaseShader* addShader(Int32 type, BaseList2D* owner = nullptr) {
        BaseShader* shader = BaseShader::Alloc(type);
        if (shader) (owner ? owner : material)->InsertShader(shader);
        return shader;
    }
    // What the record has made of a shader.
    static Lumora::ApiItem* nodeOf(const MatRecord& record, const BaseList2D* shader) {
        const auto found = std::ranges::find(record.nodes, shader, &NodeCacheEntry::shader);
        return found == record.nodes.end() ? nullptr : found->item;
    }
    // A plain number as a shader, linked into the node.
    BaseShader* linkNumber(BaseList2D* node, Int32 link, Float value = 0.25) {
        BaseShader* number = addShader(pluginId::FloatTexture);
        set(number, 1080, value);
        set(node, link, number);
        return number;
    }
    template <class T>
    static void set(BaseList2D* node, Int32 id, const T& value) {
        if constexpr (std::is_convertible_v<T, const BaseList2D*>)
            node->SetParameter(DescID(id), GeData(BaseLink(value)));
        else
            node->SetParameter(DescID(id), GeData(value));
    }

    Lumora::ApiNode* translate(BaseShader* shader) {
        record.resetUsed();
        Lumora::ApiNode* node = convertLumoraNodes(manager, nullptr, Lumora::Pin::none, shader, &record);
        record.purgeUnused();
        return node;
    }
    // What the engine got that it did not have before.
    template <class Run>
    static std::size_t countChanges(const Run& run) {
        Lumora::Testing::recordWrites(true);
        run();
        Lumora::Testing::recordWrites(false);
        const auto writes = Lumora::Testing::recordedWrites();
        return std::size_t(std::ranges::count(writes, true, &Lumora::Testing::Write::changed));
    }

    BaseDocument* document = nullptr;
    BaseMaterial* material = nullptr;
    MatManager manager;
    MatRecord record;
};
