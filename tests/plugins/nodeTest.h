// Materials and shaders as the attribute view shows them.
#pragma once

#include "catalogues/pluginIds.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "tests/support/document.h"

#include <algorithm>

// One message as a test compares it: its id and its first value. Lists of these can be compared
// directly.
struct Posted {
    Int32 id;
    UInt64 first;
    friend bool operator==(const Posted&, const Posted&) = default;
};

// Puts single nodes into a document and reads them as a user would see them. SetUp creates the
// owner material and starts listening; make and link then insert nodes, and the static helpers
// open an attribute view for each question. Since each view is new, an answer reflects the node's
// state at that moment. Changes that wait for the message loop need bench::settle, which press
// already calls.
class NodeTest : public DocumentTest {
protected:
    void SetUp() override {
        DocumentTest::SetUp();
        // The listener writes straight into `posted`, so a test finds the messages there without
        // asking for them.
        ASSERT_TRUE(RegisterMessagePlugin(1, "", 0, new Listener(posted)));
        owner = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        document->InsertMaterial(owner);
        bench::settle();
        // Inserting the owner may itself post messages. They are delivered first and then dropped,
        // so that a test sees only its own.
        posted.clear();
    }

    // Inserted, so that links find their shaders.
    BaseList2D* make(Int32 type) {
        BaseList2D* node = BaseList2D::Alloc(type);
        if (node && node->IsInstanceOf(baseType::material))
            document->InsertMaterial(static_cast<BaseMaterial*>(node));
        else if (node && node->IsInstanceOf(baseType::object))
            document->InsertObject(static_cast<BaseObject*>(node));
        else if (node && node->IsInstanceOf(baseType::tag))
            static_cast<BaseObject*>(make(objectType::camera))->InsertTag(static_cast<BaseTag*>(node));
        else if (node)
            owner->InsertShader(static_cast<BaseShader*>(node));
        return node;
    }

    BaseShader* link(BaseList2D* node, Int32 id, Int32 type = pluginId::FloatTexture) {
        auto* shader = static_cast<BaseShader*>(BaseList2D::Alloc(type));
        // The shader belongs to `node` itself here, not to the owner material as with make.
        node->InsertShader(shader);
        node->SetParameter(DescID(id), BaseLink(shader));
        return shader;
    }

    // What the user sees, with all groups unfolded.
    static Bool shows(BaseList2D* node, Int32 id) {
        AttributeView view({node});
        const Description& description = view.describe();
        const DescriptionElement* element = find(description, id);
        // Climbs from the element to its groups, since a hidden group hides all it contains. It
        // ends at a hidden element, at the top level or at a parent that is not described; the
        // last counts as not shown.
        while (element && !element->settings.GetBool(descKey::hide) && element->parent.GetDepth() > 0 &&
               element->parent.GetId() != 0)
            element = find(description, element->parent.GetId());
        return element && !element->settings.GetBool(descKey::hide);
    }

    static BaseContainer settingsOf(BaseList2D* node, Int32 id) {
        AttributeView view({node});
        const DescriptionElement* element = find(view.describe(), id);
        // Returned as a copy, because the element belongs to the view, which ends with this
        // method. An unknown id gives an empty container.
        return element ? element->settings : BaseContainer();
    }
    static String labelOf(BaseList2D* node, Int32 id, Int32 key = descKey::name) {
        return settingsOf(node, id).GetString(key);
    }

    // The ids come in menu order. An element that is absent or has no choices gives an empty list.
    static std::vector<Int32> choicesOf(BaseList2D* node, Int32 id) {
        AttributeView view({node});
        const DescriptionElement* element = find(view.describe(), id);
        std::vector<Int32> ids;
        const BaseContainer* choices = element ? element->settings.GetContainerInstance(descKey::choices) : nullptr;
        for (Int32 i = 0; choices && i < choices->GetCount(); ++i) ids.push_back(choices->GetIndexId(i));
        return ids;
    }

    static void press(BaseList2D* node, Int32 button) {
        AttributeView({node}).press(DescID(button));
        bench::settle();
    }

    BaseMaterial* owner = nullptr;
    std::vector<Posted> posted; // private messages of the module

private:
    struct Listener : MessageData {
        explicit Listener(std::vector<Posted>& heard) : heard(heard) {}
        Bool CoreMessage(Int32 id, const BaseContainer& values) override {
            // Only ids from 18000 to 18099 are kept; other traffic would make the lists
            // unpredictable.
            if (id >= 18000 && id < 18100) heard.push_back({id, UInt64(values.GetInt64(coreValue::coreValue1))});
            return true;
        }
        std::vector<Posted>& heard;
    };

    static const DescriptionElement* find(const Description& description, Int32 id) {
        const auto& elements = description.GetElements();
        // Compares the id of the element alone, not its parent. The result points into
        // `description` and must not outlive it.
        const auto found = std::ranges::find(elements, id, [](const auto& element) { return element.id.GetId(); });
        return found != elements.end() ? &*found : nullptr;
    }
};
