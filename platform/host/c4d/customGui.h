// Gadgets with an object behind them: those of plug-ins, and those that the host brings.
#pragma once

#include "c4d/container.h"
#include "c4d/dialog.h"

class BaseDocument;
struct CustomGuiPlugin; // a registered custom GUI

class BaseCustomGui {
public:
    BaseCustomGui(Int32 guiId, const BaseContainer& settings);
    virtual ~BaseCustomGui();

    virtual Bool SetData(const GeData& value);
    virtual GeData GetData();

    Int32 GetGuiId() const { return guiId; }
    Int32 GetId() const { return gadgetId; } // the gadget's id in the window around
    const BaseContainer& GetSettings() const { return settings; }

private:
    friend struct DialogAccess;
    Int32 guiId, gadgetId = 0;
    BaseContainer settings;
};

// A custom GUI of a plug-in: a sub-dialog that shows one value.
class iCustomGui : public SubDialog, public BaseCustomGui {
public:
    iCustomGui(const BaseContainer& settings, CustomGuiPlugin* plugin);
    void SendParentMessage(const BaseContainer& message); // an action of the GUI, to the dialog around
};

struct CustomProperty { // what a resource may set; a table ends with an entry without a name
    Int32 type;         // a dataType
    Int32 id;
    const char* name;
};

class CustomGuiData {
public:
    virtual ~CustomGuiData() = default;
    virtual Int32 GetId() = 0;
    virtual iCustomGui* Alloc(const BaseContainer& settings, CustomGuiPlugin* plugin) = 0;
    virtual void Free(iCustomGui* gui) = 0;
    virtual const char* GetResourceSym();
    virtual const CustomProperty* GetProperties();
    virtual Int32 GetResourceDataType(const Int32*& types); // the number of data types that it can show
};

// ---- GUIs of the host, made with SubDialog::AddCustomGui

class BitmapButtonGui : public BaseCustomGui {
public:
    using BaseCustomGui::BaseCustomGui;
    ~BitmapButtonGui() override;
    Bool SetData(const GeData& value) override; // the toggle state
    GeData GetData() override;

    void SetImage(BaseBitmap* bitmap, Bool secondState = false); // keeps a copy
    void SetImage(const Filename& file, Bool secondState = false);
    void SetToggle(Bool on) { toggled = on; }
    Bool GetToggle() const { return toggled; }

private:
    friend struct DialogAccess;
    BaseBitmap* images[2] = {};
    Bool toggled = false;
};

// The attribute view. An edit goes to every shown node.
class DescriptionGui : public SubDialog, public BaseCustomGui {
public:
    using BaseCustomGui::BaseCustomGui;
    void ShowNode(BaseList2D* node, BaseDocument* document);
    void ShowNodes(const AtomArray& nodes);
    void ShowNone();
    void GetShown(AtomArray& nodes) const;

    Bool CreateLayout() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;

private:
    std::vector<BaseLink> shown;
    void Rebuild();
};

class LinkBoxGui : public BaseCustomGui {
public:
    using BaseCustomGui::BaseCustomGui;
    Bool SetData(const GeData& value) override;
    GeData GetData() override;
    BaseList2D* GetLink(BaseDocument* document) const;
    void SetLink(BaseList2D* node);

private:
    GeData link;
};

// A list of nodes, read and written as a whole: its value is an InExcludeData.
class InExcludeGui : public BaseCustomGui {
public:
    using BaseCustomGui::BaseCustomGui;
    Bool SetData(const GeData& value) override;
    GeData GetData() override;

private:
    GeData nodes;
};

class HtmlViewGui : public BaseCustomGui {
public:
    using BaseCustomGui::BaseCustomGui;
    using LinkCallback = void(void* userData, const String& address);
    void SetUrl(const String& address, Int32 mode);
    void SetLinkCallback(LinkCallback* callback, void* userData);
    void DoAction(Int32 action, Int32 value);

private:
    friend struct DialogAccess;
    String url;
    Int32 urlMode = 0;
    LinkCallback* linkCallback = nullptr;
    void* linkData = nullptr;
};

void ShowInAttributeManager(BaseList2D* node); // the host's own attribute view
