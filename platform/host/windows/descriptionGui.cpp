// The attribute view in a window: gadgets made from the description of the shown nodes.
#include <algorithm>
#include <numbers>

#include "c4d/bitmap.h"
#include "c4d/customData.h"
#include "c4d/customGui.h"
#include "platform/host/nodes/attributes.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/windows/gadget.h"
#include "platform/host/windows/windows.h"

namespace {

AttributeView viewOf(const AtomArray& nodes) {
    return AttributeView({nodes.begin(), nodes.end()});
}

// How much larger a number is in its field than in the node.
Float getFieldScale(const BaseContainer& settings) {
    return settings.GetInt32(descKey::unit) == unit::unitAngle ? 180 / std::numbers::pi : 1;
}

class Builder {
public:
    Builder(DescriptionGui& dialog, AttributeView& view)
        : dialog(dialog), view(view), description(view.describe()),
          folds(dialog.GetSettings().GetBool(descriptionGuiSetting::DESCRIPTION_ALLOWFOLDING, true)) {}

    void addMembers(Int32 group) {
        for (const DescriptionElement* element : description.GetMembers(group)) {
            if (!isHidden(element)) add(*element);
        }
    }

private:
    static Bool isHidden(const DescriptionElement* element) { return element->settings.GetBool(descKey::hide); }

    void add(const DescriptionElement& element) {
        const BaseContainer& settings = element.settings;
        const Int32 id = element.id.GetId(), type = element.id[0].dtype;
        const String name = settings.GetString(descKey::shortName, settings.GetString(descKey::name));
        if (type == dataType::typeGroup) {
            if (std::ranges::all_of(description.GetMembers(id), isHidden)) return;
            dialog.GroupBegin(id, layoutFlag::fillWidth, std::max(settings.GetInt32(descKey::columns, 1), 1), 0, name);
            dialog.GroupBorder(groupBorder::groupBorder6);
            Gadget& group = *DialogAccess::state(dialog).layout->open.back();
            const auto& chosen = DialogAccess::state(dialog).openGroups;
            const auto known = chosen.find(id);
            group.foldable = folds && !name.IsEmpty();
            group.folded = group.foldable && !(known == chosen.end() ? settings.GetBool(descKey::open) : known->second);
            addMembers(id);
            dialog.GroupEnd();
            return;
        }
        if (type == dataType::typeMaterialPreview) return; // the list of materials shows it
        if (type == dataType::typeSeparator) {
            dialog.AddSeparator(0);
            return;
        }
        const Bool ownLabel = type == dataType::typeButton || type == dataType::typeBool ||
                              type == dataType::typeStaticText || type == dataType::CUSTOMDATATYPE_BITMAPBUTTON;
        if (!ownLabel) {
            dialog.GroupBegin(0, layoutFlag::fillWidth, 2);
            dialog.AddStaticText(0, layoutFlag::alignLeft, kLabelWidth, 0, name);
        }
        addGadget(element, id, type, name);
        if (!ownLabel) dialog.GroupEnd();
        dialog.Enable(id, view.isEnabled(element));
        if (Gadget* gadget = findGadget(dialog, id)) {
            gadget->toolTip = settings.GetString(buttonSetting::toolTip);
            gadget->hasSeveral = view.hasSeveral(element.id);
        }
    }

    void addGadget(const DescriptionElement& element, Int32 id, Int32 type, const String& name) {
        constexpr Int32 fill = layoutFlag::fillWidth;
        const BaseContainer& settings = element.settings;
        const GeData value = view.read(element.id);
        if (const Int32 guiId = settings.GetInt32(descKey::customGui); findCustomGui(guiId)) {
            if (BaseCustomGui* gui = dialog.AddCustomGui(id, guiId, name, fill, 0, 0, settings)) gui->SetData(value);
            return;
        }
        const Float minimum = settings.GetFloat(descKey::minimum, -SubDialog::kNoLimit);
        const Float maximum = settings.GetFloat(descKey::maximum, SubDialog::kNoLimit);
        const Float step = settings.GetFloat(descKey::step, 1), scale = getFieldScale(settings);
        const Int32 unit = settings.GetInt32(descKey::unit, unit::unitPlain);
        switch (settings.GetInt32(descKey::customGui) == customGui::vector ? dataType::typeVector : type) {
        case dataType::typeButton:
            dialog.AddButton(id, layoutFlag::alignLeft, 0, 0, name);
            break;
        case dataType::typeBool:
            dialog.AddCheckBox(id, layoutFlag::alignLeft, 0, 0, name);
            dialog.SetBool(id, value.GetBool());
            break;
        case dataType::typeInt32:
            if (const BaseContainer* choices = settings.GetContainerInstance(descKey::choices)) {
                dialog.AddComboBox(id, fill);
                for (Int32 i = 0; i < choices->GetCount(); ++i)
                    dialog.AddChild(id, choices->GetIndexId(i), choices->GetIndexData(i)->GetString());
                dialog.SetInt32(id, value.GetInt32());
            } else {
                dialog.AddNumberField(id, fill);
                dialog.SetInt32(id, value.GetInt32(), Int32(std::max(minimum, -2147483648.0)),
                                Int32(std::min(maximum, 2147483647.0)), Int32(step));
            }
            break;
        case dataType::typeTime: // as a frame
            dialog.AddNumberField(id, fill);
            dialog.SetInt32(id, value.GetTime().GetFrame(GetActiveDocument()->GetFps()));
            break;
        case dataType::typeFloat:
            dialog.AddNumberField(id, fill);
            dialog.SetFloat(id, value.GetFloat() * scale, minimum * scale, maximum * scale, step * scale, unit);
            break;
        case dataType::typeVector:
            if (Gadget* field = dialog.AddNumberField(id, fill, 0, 0, false)) {
                field->value = value.GetVector() * scale;
                field->format = unit;
            }
            break;
        case dataType::typeColor:
            dialog.AddColorField(id, fill);
            dialog.SetColor(id, value.GetVector());
            break;
        case dataType::typeString:
        case dataType::typeFilename:
            dialog.AddEditText(id, fill);
            dialog.SetString(id, type == dataType::typeString ? value.GetString() : value.GetFilename().GetString());
            break;
        case dataType::typeStaticText:
            dialog.AddStaticText(id, layoutFlag::alignLeft, 0, 0, value.GetString(name));
            break;
        case dataType::typeLink:
            if (BaseCustomGui* gui = dialog.AddCustomGui(id, customGui::guiLinkBox, name, fill, 0, 0, settings))
                gui->SetData(value);
            break;
        case dataType::typeInExclude:
            if (BaseCustomGui* gui = dialog.AddCustomGui(id, customGui::guiInExclude, name, fill, 0, 0, settings))
                gui->SetData(value);
            break;
        case dataType::CUSTOMDATATYPE_BITMAPBUTTON: {
            BaseCustomGui* gui =
                dialog.AddCustomGui(id, customGui::CUSTOMGUI_BITMAPBUTTON, name, layoutFlag::alignLeft, 0, 0, settings);
            if (gui) static_cast<BitmapButtonGui*>(gui)->SetImage(view.picture(element.id).get());
            break;
        }
        case dataType::typeGradient:
            addGradient(value);
            break;
        default:
            if (const CustomData* data = value.GetCustomData())
                dialog.AddStaticText(id, layoutFlag::alignLeft, 0, 0, data->GetText().Left(40));
        }
    }

    // Only to look at: a button without an id.
    void addGradient(const GeData& value) {
        constexpr Int32 kWidth = 160, kHeight = 14;
        const auto* shown = value.GetCustomData<Gradient>();
        BaseCustomGui* gui =
            dialog.AddCustomGui(0, customGui::CUSTOMGUI_BITMAPBUTTON, {}, layoutFlag::alignLeft, 0, 0, {});
        if (!shown || !gui) return;
        Gradient gradient = *shown;
        gradient.InitRender();
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        picture->Init(kWidth, kHeight);
        const auto toByte = [](Float part) { return Int32(std::clamp(part, 0.0, 1.0) * 255 + 0.5); };
        for (Int32 x = 0; x < kWidth; ++x) {
            const Vector color = gradient.CalcColor((x + 0.5) / kWidth);
            for (Int32 y = 0; y < kHeight; ++y)
                picture->SetPixel(x, y, toByte(color.x), toByte(color.y), toByte(color.z));
        }
        static_cast<BitmapButtonGui*>(gui)->SetImage(picture.get());
    }

    static constexpr Int32 kLabelWidth = 130;
    DescriptionGui& dialog;
    AttributeView& view;
    const Description& description;
    const Bool folds;
};

} // namespace

void DescriptionGui::ShowNode(BaseList2D* node, BaseDocument*) {
    AtomArray nodes;
    if (node) nodes.Append(node);
    ShowNodes(nodes);
}

void DescriptionGui::ShowNodes(const AtomArray& nodes) {
    shown.clear();
    for (BaseList2D* node : nodes) {
        if (node) shown.emplace_back(node);
    }
    Rebuild();
}

void DescriptionGui::ShowNone() {
    ShowNodes(AtomArray());
}

void DescriptionGui::GetShown(AtomArray& nodes) const {
    nodes.Flush();
    for (const BaseLink& link : shown) {
        if (BaseList2D* node = link.ForceGetLink()) nodes.Append(node);
    }
}

void DescriptionGui::Rebuild() {
    DialogAccess::State& own = DialogAccess::state(*this);
    if (!own.layout) return;
    own.layout->owner = nullptr;
    own.layout = std::make_shared<Layout>(this);
    CreateLayout();
    Window* window = windowOf(*this);
    if (window && window->ready) layOut(*window);
}

Bool DescriptionGui::CreateLayout() {
    AtomArray nodes;
    GetShown(nodes);
    if (nodes.GetCount() == 0) return true;
    AttributeView view = viewOf(nodes);
    Builder(*this, view).addMembers(0);
    return true;
}

// The description is asked for again, since its elements may have changed with an earlier edit.
Bool DescriptionGui::Command(Int32 id, const BaseContainer& message) {
    AtomArray nodes;
    GetShown(nodes);
    AttributeView view = viewOf(nodes);
    for (const DescriptionElement& element : view.describe().GetElements()) {
        if (element.id.GetId() != id) continue;
        const Int32 type = element.id[0].dtype;
        const DescID full = element.id;
        if (type == dataType::typeButton || type == dataType::CUSTOMDATATYPE_BITMAPBUTTON)
            view.press(full);
        else if (const GeData& value = message.GetData(actionEntry::BFM_ACTION_VALUE); type == dataType::typeFilename)
            view.edit(full, Filename(value.GetString()));
        else if (type == dataType::typeTime)
            view.edit(full, BaseTime(value.GetInt32(), GetActiveDocument()->GetFps()));
        else if (const Float scale = getFieldScale(element.settings); scale != 1)
            view.edit(full, type == dataType::typeVector ? GeData(value.GetVector() * (1 / scale))
                                                         : GeData(value.GetFloat() / scale));
        else
            view.edit(full, value);
        return true;
    }
    return false;
}

Bool DescriptionGui::CoreMessage(Int32 id, const BaseContainer&) {
    if (id == coreMessage::EVMSG_CHANGE && !shown.empty()) Rebuild();
    return true;
}

// ---- The host's own attribute view

namespace {
BaseLink managedNode;
}

void ShowInAttributeManager(BaseList2D* node) {
    managedNode.SetLink(node);
}
BaseList2D* shownInAttributeManager() {
    return managedNode.ForceGetLink();
}
