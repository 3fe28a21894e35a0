#include "plugins/objects/geodex.h"

#include "catalogues/pluginIds.h"
#include "core/files/texturePath.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/objects/document.h"
#include "core/registrations.h"
#include "materials/osl/glsl.h"
#include "materials/osl/osl.h"
#include "plugins/objects/sceneObject.h"
#include "plugins/scriptLists.h"
#include "res/description/Geodex.h"
#include "res/description/GeodexOp.h"

#include <algorithm>
#include <numbers>

using namespace geodexParam;
using Lumora::Pin;

// clang-format off
const std::array<GeodexDimension, 10> geodexDimensions{{
    //                                                           box    capsule cylinder prism sphere torus tube
    {sides,     "Sides",      5,   Pin::sides,       false, {false, false,  false,   true,  false, false, false}},
    {radius,    "Radius",     50,  Pin::radius,      true,  {false, false,  true,    true,  true,  false, false}},
    {radius1,   "Radius1",    50,  Pin::radius1,     true,  {false, true,   false,   false, false, true,  false}},
    {radius2,   "Radius2",    25,  Pin::radius2,     true,  {false, true,   false,   false, false, true,  false}},
    {width,     "Width",      100, Pin::width,       true,  {true,  false,  false,   false, false, false, true}},
    {height,    "Height",     100, Pin::height,      true,  {true,  true,   true,    true,  false, false, true}},
    {depth,     "Depth",      100, Pin::depth,       true,  {true,  false,  false,   false, false, false, true}},
    {roundBase, "Round base", 0,   Pin::roundBase,   true,  {true,  false,  false,   true,  false, false, true}},
    {roundness, "Round",      0,   Pin::roundRadius, true,  {true,  false,  true,    true,  false, false, true}},
    {fill,      "Fill",       100, Pin::fill,        false, {true,  true,   true,    true,  true,  true,  true}},
}};
// clang-format on

Bool hasDimension(Int32 shape, const GeodexDimension& dimension) {
    return shape >= geodexShape::box && shape <= geodexShape::tube &&
           dimension.shapes[std::size_t(shape - geodexShape::box)];
}

namespace {

constexpr char kSphere[] = "#include <lumora-oslintrin.h> \n    shader Geodex(\n   float radius = 1 [[float min = 0, "
                           "float slidermax = 1e4, float sliderexponent = 4]],\n   vector translate = 0,\n   output "
                           "_sdf out = _SDFDEF)\n{\n   out.dist = distance(P, translate) - radius;\n}\n";
const Vector kHighlight(1, 1, 0.3);

// Now that the document is known, and with it the unit, the bounds of a new object are ten metres. Stored ones stay,
// even when they are 0.
void fillBounds(BaseObject& object, Int32 id) {
    constexpr Float kMetres = 10;
    if (!object.GetDataInstance()->Has(id))
        object.GetDataInstance()->SetVector(id, Vector(kMetres / getDocUnitScale(object.GetDocument())));
}

void drawWireBox(BaseDraw& view, const Vector& size, const Vector& color) {
    view.DrawBox(MatrixScale(size * 0.5), 1, color, true);
}

class GeodexObject : public WithScriptLists<SceneObject, category, script> {
public:
    GeodexObject() : WithScriptLists({{helpButton, kHelp, kLarge}, {editorButton, kNodeEditor, kLarge}}, bounds) {}

    Bool Init(BaseList2D* node) override {
        if (!node || !node->GetDataInstance()) return false;
        BaseContainer& values = *node->GetDataInstance();
        initOslSlots(values);
        values.SetInt32(shape, geodexShape::script);
        values.SetString(oslSlot::code, kSphere);
        values.SetInt32(oslSlot::compileRequest, oslRequest::compile);
        for (const GeodexDimension& dimension : geodexDimensions) values.SetFloat(dimension.value, dimension.preset);
        return true;
    }

    Bool Read(BaseList2D* node, HyperFile*, Int32) override {
        node->GetDataInstance()->SetFilename(oslSlot::loadedFile, {});
        return true;
    }

    // The inputs of another script begin with its own values.
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override {
        BaseContainer& values = *node->GetDataInstance();
        if ((id.GetId() == oslSlot::fileMode || id.GetId() == oslSlot::file) && !(values.GetData(id.GetId()) == value))
            values.SetBool(oslSlot::reset, true);
        return WithScriptLists::SetDParameter(node, id, value, flags);
    }

    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        if (!node || !description || !description->LoadDescription(node->GetType())) return false;
        const DescID* singleId = description->GetSingleDescID();
        DynamicGui gui(description, singleId);
        pictures.describe(description);
        const Int32 kind = getPrmInt(node, shape, 0);
        if (kind == geodexShape::script) {
            gui.addFloat3(bounds, shapeGroup, "Bounds", unit::unitLength, 0.01);
            scripts.describe(node, listGroup, description, singleId);
            learnOslInputs(node);
            Int32 line = firstMessageLine;
            for (const String& text : splitString(getPrmString(node, oslSlot::messages), "\n"))
                if (!text.IsEmpty()) gui.addText(line++, messageGroup, text);
            showInOslEditor(node);
            addScriptInputs(node, inputGroup, description, singleId);
            const Bool isFile = getPrmBool(node, oslSlot::fileMode, false);
            hideDescElement(description, singleId, oslSlot::file, !isFile);
            for (const Int32 id : {Int32(listGroup), Int32(editCode)})
                hideDescElement(description, singleId, id, isFile);
        } else {
            for (const Int32 group : {scriptGroup, inputGroup, listGroup})
                hideDescElement(description, singleId, group, true);
            for (const GeodexDimension& dimension : geodexDimensions) {
                if (!hasDimension(kind, dimension) && dimension.value != fill) continue;
                const Bool isCount = dimension.value == sides;
                const Float step = isCount ? 1 : 0.001;
                gui.addRealSlider(dimension.value, shapeGroup, dimension.label, false,
                                  dimension.isLength ? unit::unitLength : unit::unitPlain, isCount ? 1 : 0,
                                  isCount ? 8 : 100000, step, step, isCount ? 8 : 100, pluginId::LumoraFloatSlider);
            }
        }
        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
        return true;
    }

    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override { // makes none
        fillBounds(*object, bounds);
        return nullptr;
    }

    // ---- In the view

    Int32 Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp* help) override {
        if (!getPrmBool(object, objectParam::enabled, true)) return drawResult::skip;
        view->SetMatrix_Matrix(object, help->GetMg());
        if (pass == objectPass::handlePass) drawHandles(*object, *view);
        if (pass != objectPass::objectPass && pass != objectPass::highlightPass) return drawResult::done;
        const Bool isChosen = pass == objectPass::highlightPass;
        drawShape(*object, *view, help->GetMg(), isChosen ? kHighlight : view->GetObjectColor(help, object));
        return drawResult::done;
    }

    Int32 GetHandleCount(BaseObject* object) override { return Int32(handlesOf(object).size()); }
    void GetHandle(BaseObject* object, Int32 index, HandleInfo& info) override {
        const std::vector<Handle> handles = handlesOf(object);
        if (index < 0 || index >= Int32(handles.size())) return;
        info.position = handles[std::size_t(index)].position;
        info.direction = handles[std::size_t(index)].direction;
        info.type = constraint::linear;
    }
    void SetHandle(BaseObject* object, Int32 index, const Vector& point, const HandleInfo& info) override {
        if (getPrmInt(object, shape, 0) == geodexShape::script)
            return SceneObject::SetHandle(object, index, point, info);
        const std::vector<Handle> handles = handlesOf(object);
        if (index < 0 || index >= Int32(handles.size())) return;
        const Handle& handle = handles[std::size_t(index)];
        const Float most = handle.value == roundness ? valueOf(object, radius) : 1e20;
        const Float moved = Dot(point - handle.position, handle.direction) * handle.factor;
        object->GetDataInstance()->SetFloat(handle.value, std::clamp(valueOf(object, handle.value) + moved, 0.0, most));
        object->SetDirty(dirty::dirtyData);
    }

protected:
    Bool press(BaseObject& object, Int32 button) override {
        BaseContainer& values = *object.GetDataInstance();
        switch (button) {
        case compile:
        case compileAndReset:
            values.SetInt32(oslSlot::compileRequest, oslRequest::compile);
            values.SetBool(oslSlot::reset, button == compileAndReset);
            object.SetDirty(dirty::dirtyAll);
            break;
        case editCode:
            editOslCode(&object);
            break;
        case convertGlsl:
            convertCode(object);
            break;
        default:
            return SceneObject::press(object, button);
        }
        return true;
    }

private:
    struct Handle {
        Vector position, direction;
        Int32 value;
        Float factor; // half a size moves when the whole one changes
    };

    static Float valueOf(const BaseObject* object, Int32 id) { return getPrmFloat(object, id, 0); }

    std::vector<Handle> handlesOf(BaseObject* object) {
        const Vector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
        const auto value = [&](Int32 id) { return valueOf(object, id); };
        const Handle top{y * (value(height) / 2), y, height, 2};
        switch (getPrmInt(object, shape, 0)) {
        case geodexShape::script: {
            std::vector<Handle> sidesOfBox;
            for (Int32 i = 0; i < SceneObject::GetHandleCount(object); ++i) {
                HandleInfo info;
                SceneObject::GetHandle(object, i, info);
                sidesOfBox.push_back({info.position, info.direction, bounds, 2});
            }
            return sidesOfBox;
        }
        case geodexShape::box:
        case geodexShape::tube:
            return {{x * (value(width) / 2), x, width, 2}, top, {z * (value(depth) / 2), z, depth, 2}};
        case geodexShape::capsule:
            return {{{value(radius1), value(height) / 2 - value(radius1), 0}, x, radius1, 1},
                    top,
                    {{value(radius2), value(radius2) - value(height) / 2, 0}, x, radius2, 1}};
        case geodexShape::cylinder:
        case geodexShape::prism:
            return {{x * value(radius), x, radius, 1}, top, {x * (value(radius) + value(roundness)), x, roundness, 1}};
        case geodexShape::sphere:
            return {{y * value(radius), y, radius, 1}};
        case geodexShape::torus:
            return {{x * value(radius1), x, radius1, 1}, {{value(radius1), value(radius2), 0}, y, radius2, 1}};
        default:
            return {};
        }
    }

    // Round shapes stand on the y axis.
    static void drawShape(const BaseObject& object, BaseDraw& view, const Matrix& place, const Vector& color) {
        constexpr Float kPi = std::numbers::pi;
        const auto value = [&](Int32 id) { return valueOf(&object, id); };
        const Float half = value(height) / 2;
        const auto ring = [&](Float at, Float size) {
            view.DrawCircle(MatrixMove({0, at, 0}) * MatrixRotX(kPi / 2) * MatrixScale(Vector(size)));
        };
        const auto drawAxis = [&] { view.DrawLine({0, -half, 0}, {0, half, 0}); };
        view.SetPen(color);
        switch (getPrmInt(&object, shape, 0)) {
        case geodexShape::script:
            return drawWireBox(view, getPrmVector(&object, bounds, {}), kHighlight);
        case geodexShape::box:
        case geodexShape::tube:
            return drawWireBox(view, {value(width), half * 2, value(depth)}, color);
        case geodexShape::capsule:
            for (const Float side : {1.0, -1.0}) {
                const Float size = value(side > 0 ? radius1 : radius2), middle = side * (half - size);
                ring(middle, size);
                view.DrawArc({0, middle, 0}, size, 0, side * kPi, 32);
            }
            return drawAxis();
        case geodexShape::cylinder:
            for (const Float at : {-half, 0.0, half}) ring(at, value(radius));
            return drawAxis();
        case geodexShape::prism:
            drawAxis();
            view.SetMatrix_Matrix(&object, place * MatrixRotX(kPi / 2));
            for (const Float at : {-half, half})
                view.DrawArc({0, 0, at}, value(radius), 0, 2 * kPi, std::max(3, Int32(value(sides))));
            return;
        case geodexShape::sphere:
            ring(0, value(radius));
            view.DrawCircle(MatrixScale(Vector(value(radius))));
            view.DrawCircle(MatrixRotY(kPi / 2) * MatrixScale(Vector(value(radius))));
            view.DrawLine({}, {value(radius), 0, 0});
            return view.DrawSphere({}, Vector(value(radius)), color);
        case geodexShape::torus:
            for (const Float size : {value(radius1) - value(radius2), value(radius1) + value(radius2)}) ring(0, size);
            for (const Float angle : {0.0, kPi / 2, kPi, 3 * kPi / 2})
                view.DrawCircle(MatrixRotY(angle) * MatrixMove({value(radius1), 0, 0}) *
                                MatrixScale(Vector(value(radius2))));
            return;
        default:
            return;
        }
    }

    static void convertCode(BaseObject& object) {
        String code = getPrmString(&object, oslSlot::code);
        code.ReplaceAll("\t", "    ");
        if (!code.Contains("float DE(") && !code.Contains("shader OslGeometry("))
            return MessageDialog("The code needs a function \"float DE(vec3 p)\", the distance of a point from the "
                                 "shape.");
        {
            const UndoStep step(object.GetDocument());
            recordChange(&object);
            BaseContainer& values = *object.GetDataInstance();
            values.SetString(oslSlot::code, convertGlslToOsl(code, true));
            for (const Int32 slot : {oslSlot::messages, oslSlot::shownMessages}) values.SetString(slot, {}); // outdated
            object.SetDirty(dirty::dirtyAll);
        }
        EventAdd();
    }
};

class GeodexOp : public ObjectData {
public:
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override {
        fillBounds(*object, geodexOpParam::bounds);
        return nullptr;
    }
    Int32 Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp*) override {
        if (!getPrmBool(object, objectParam::enabled, true)) return drawResult::skip;
        if (pass != objectPass::objectPass && pass != objectPass::highlightPass) return drawResult::done;
        view->SetMatrix_Matrix(object, object->GetMg());
        drawWireBox(*view, getPrmVector(object, geodexOpParam::bounds, {}), kHighlight);
        return drawResult::done;
    }
};

template <class Data>
Bool registerShape(Int32 id, const char* name, const char* description) {
    return RegisterObjectPlugin(
        id, name, pluginFlag::generator, []() -> NodeData* { return new Data; }, description,
        AutoFree(LoadIcon("geodex.png")).get(), 0);
}

} // namespace

Bool RegisterGeodexObject() {
    return registerShape<GeodexObject>(pluginId::GeodexObject, "Geodex®", "Geodex");
}
Bool RegisterGeodexOp() {
    return registerShape<GeodexOp>(pluginId::GeodexOp, "GeodexOp", "GeodexOp");
}
