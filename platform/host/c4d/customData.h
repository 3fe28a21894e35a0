// Values that are records of their own: gradients, lists of nodes, priorities, buttons, previews. Fetched from a node's
// container they are live.
#pragma once

#include "c4d/container.h"

#include <functional>

// The content of every kind is a container: comparing, saving and the text form follow from it.
class CustomData {
public:
    virtual ~CustomData() = default;

    virtual Int32 GetType() const = 0;
    virtual std::unique_ptr<CustomData> Clone() const = 0;
    virtual BaseContainer GetContent() const = 0;
    virtual void SetContent(const BaseContainer& content) = 0;
    virtual void ForEachLink(const std::function<void(BaseLink&)>&) {}

    String GetText() const; // the same for the same content
    friend Bool operator==(const CustomData& a, const CustomData& b);

    // Start values of a type, null for an unknown one.
    static std::unique_ptr<CustomData> Make(Int32 type);
};

template <class T, Int32 type>
class CustomDataOf : public CustomData {
public:
    static constexpr Int32 kType = type;

    static T* Alloc() { return new T; }
    static void Free(T*& data) { delete std::exchange(data, nullptr); }
    Int32 GetType() const override { return type; }
    std::unique_ptr<CustomData> Clone() const override; // compiled once, for the kinds below
};

struct GradientKnot {
    Vector color;
    Float brightness = 1;
    Float position = 0;
    Float bias = 0.5;
    Int32 index = 0;
    Int32 interpolation = knot::knotDefault;
};

class Gradient : public CustomDataOf<Gradient, dataType::typeGradient> {
public:
    Gradient(); // from black to white

    Int32 GetKnotCount() const { return Int32(knots_.size()); }
    GradientKnot GetKnot(Int32 index) const; // in the order of insertion
    void SetKnot(Int32 index, const GradientKnot& knot);
    Int32 InsertKnot(const GradientKnot& knot); // its place in the list
    void RemoveKnot(Int32 index);
    void FlushKnots() { knots_.clear(); }

    GeData GetData(Int32 id) const; // of gradientEntry
    void SetData(Int32 id, const GeData& value);

    // For rendering: colours may be asked from several threads between the two calls.
    Bool InitRender();
    Vector CalcColor(Float position) const;
    void FreeRender() { sorted_.clear(); }

    BaseContainer GetContent() const override;
    void SetContent(const BaseContainer& content) override;

private:
    std::vector<GradientKnot> knots_;
    std::vector<GradientKnot> sorted_;
    Int32 interpolation_ = 0;
};

class InExcludeData : public CustomDataOf<InExcludeData, dataType::typeInExclude> {
public:
    Int32 GetObjectCount() const { return Int32(entries_.size()); }
    BaseList2D* ObjectFromIndex(const BaseDocument* document, Int32 index) const;
    Int32 GetFlags(Int32 index) const; // 0: switched off
    void SetFlags(Int32 index, Int32 flags);
    void InsertObject(const BaseList2D* node, Int32 flags = 1);
    Bool DeleteObject(Int32 index);

    BaseContainer GetContent() const override;
    void SetContent(const BaseContainer& content) override;
    void ForEachLink(const std::function<void(BaseLink&)>& visit) override;

private:
    struct Entry {
        BaseLink link;
        Int32 flags;
    };
    std::vector<Entry> entries_;
};

// Answer of a class for one of its bitmap buttons: the picture is asked for again when the count has changed.
class BitmapButtonStruct : public CustomDataOf<BitmapButtonStruct, dataType::CUSTOMDATATYPE_BITMAPBUTTON> {
public:
    BitmapButtonStruct() = default;
    BitmapButtonStruct(const BaseList2D* node, const DescID& id, Int32 dirty) : node(node), id(id), dirty(dirty) {}

    BaseLink node;
    DescID id;
    Int32 dirty = 0;

    BaseContainer GetContent() const override;
    void SetContent(const BaseContainer& content) override;
    void ForEachLink(const std::function<void(BaseLink&)>& visit) override { visit(node); }
};

// When a tag runs during an evaluation.
class PriorityData : public CustomDataOf<PriorityData, dataType::typePriority> {
public:
    static constexpr Int32 kPriority = 1; // lower numbers run first; the other value is cameraDependent

    GeData GetPriorityValue(Int32 id) const { return values_.GetData(id); }
    Bool SetPriorityValue(Int32 id, const GeData& value);

    BaseContainer GetContent() const override { return values_; }
    void SetContent(const BaseContainer& content) override { values_ = content; }

private:
    BaseContainer values_;
};

class MaterialPreviewData : public CustomDataOf<MaterialPreviewData, dataType::typeMaterialPreview> {
public:
    BaseContainer settings;
    Int32 changeCounter = 0; // another value redraws the preview

    BaseContainer GetContent() const override;
    void SetContent(const BaseContainer& content) override;
};

// The layer of an image file that a bitmap shader shows.
class LayerSelection : public CustomDataOf<LayerSelection, dataType::typeLayerSelection> {
public:
    Int32 kind = 0; // layerSelection
    String name;

    BaseContainer GetContent() const override;
    void SetContent(const BaseContainer& content) override;
};

// The length of one unit of a document.
class UnitScaleData : public CustomDataOf<UnitScaleData, dataType::typeUnitScale> {
public:
    Float metres = 0.01;

    Float GetFactor(Float against = 1) const { return metres / against; } // against a length in metres

    BaseContainer GetContent() const override;
    void SetContent(const BaseContainer& content) override;
};

// Collects the files that a document uses; the data of `nodeMessage::collectAssets`.
class AssetData {
public:
    struct Asset {
        Filename file;
        BaseList2D* owner;
        Int32 parameter; // -1: none
        Bool onDemand;
        Int32 channel;
        String nodePath, nodeSpace;
    };

    void Add(const Filename& file, BaseList2D* owner, Int32 parameter = -1, Bool onDemand = false, Int32 channel = -1,
             const String& nodePath = {}, const String& nodeSpace = {});
    const std::vector<Asset>& GetAssets() const { return assets_; }

    Bool currentFrameOnly = false; // asked for: of an image sequence, the frame that is shown now

private:
    std::vector<Asset> assets_;
};
