#include "c4d/view.h"

#include "c4d/messages.h"
#include "c4d/nodeData.h"
#include "c4d/plugins.h"
#include "c4d/render.h"
#include "c4d/thread.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/documents/undo.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/windows/views.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <optional>

// ---- The view of a document

BaseDraw::BaseDraw(const BaseDocument* document) : BaseList2D(baseType::view), state(new ViewState{document}) {
    GetDataInstance()->SetFloat(viewParam::borderTint, 0.4);
    BaseObject* camera = BaseObject::Alloc(objectType::camera);
    state->editorCamera.reset(camera);
    if (!camera) return;
    const Vector position(600, 450, -900), forward = (-position).GetNormalized();
    const Vector side = Cross(Vector(0, 1, 0), forward).GetNormalized();
    camera->SetMl(Matrix(position, side, Cross(forward, side), forward));
}
BaseDraw::~BaseDraw() = default;

std::shared_ptr<BaseDraw> ViewAccess::make(const BaseDocument* document) {
    return std::shared_ptr<BaseDraw>(new BaseDraw(document), [](BaseDraw* view) { delete view; });
}

BaseDraw* BaseDocument::GetActiveBaseDraw() const {
    static std::recursive_mutex mutex; // documents are read from every thread, and a view holds a camera
    std::lock_guard lock(mutex);
    DocumentData& own = NodeAccess::own(this);
    if (!own.view && !own.withoutView) own.view = ViewAccess::make(this);
    return own.view.get();
}
BaseDraw* BaseDocument::GetRenderBaseDraw() const {
    return GetActiveBaseDraw();
}

ViewFrame BaseDraw::GetFrame() const {
    return state->frame;
}

ViewFrame BaseDraw::GetSafeFrame() const {
    ViewFrame safe = state->frame;
    const Int32 width = safe.right - safe.left + 1, height = safe.bottom - safe.top + 1;
    const RenderData* renderData = state->document->GetActiveRenderData();
    const BaseContainer& settings = renderData ? *renderData->GetDataInstance() : BaseContainer::kEmpty;
    const Float shape = settings.GetFloat(renderDataParam::width, width) /
                        std::max(settings.GetFloat(renderDataParam::height, height), 1.0);
    const Int32 innerWidth = std::clamp(Int32(std::lround(height * shape)), 1, width);
    const Int32 innerHeight = std::clamp(Int32(std::lround(width / std::max(shape, 1e-6))), 1, height);
    safe.left += (width - innerWidth) / 2;
    safe.right = safe.left + innerWidth - 1;
    safe.top += (height - innerHeight) / 2;
    safe.bottom = safe.top + innerHeight - 1;
    return safe;
}

BaseObject* BaseDraw::GetSceneCamera(const BaseDocument* document) const {
    if (!document) document = state->document;
    BaseList2D* camera = document->GetDataInstance()->GetLink(viewParam::sceneCamera, document, objectType::camera);
    return static_cast<BaseObject*>(camera);
}
BaseObject* BaseDraw::GetEditorCamera() const {
    return state->editorCamera.get();
}

// ---- Drawing

namespace {

DrawnCall& note(ViewState& state, const BaseDraw* view, const char* operation, std::vector<Vector> points) {
    DrawnCall call;
    call.operation = operation;
    call.view = view;
    call.node = state.node;
    call.pass = state.pass;
    call.color = state.pen;
    call.matrix = state.matrix;
    call.screen = state.screen;
    call.size = state.pointSize;
    call.points = std::move(points);
    return state.calls.emplace_back(std::move(call));
}

} // namespace

void BaseDraw::SetMatrix_Matrix(const BaseObject*, const Matrix& matrix) {
    state->matrix = matrix;
    state->screen = false;
}
void BaseDraw::SetScreenMatrix() {
    state->matrix = Matrix();
    state->screen = true;
}
void BaseDraw::SetPen(const Vector& color) {
    state->pen = color;
}
void BaseDraw::SetPointSize(Float size) {
    state->pointSize = size;
}

Vector BaseDraw::GetViewColor(Int32 index) const {
    switch (index) {
    case viewColor::handleColor:
        return {1, 0.72, 0.1};
    case viewColor::highlightHandleColor:
        return {1, 0.95, 0.6};
    default:
        return Vector(0.8);
    }
}

Vector BaseDraw::GetObjectColor(const BaseDrawHelp*, const BaseObject* object, Bool, Bool) const {
    const Vector plain(0.55, 0.65, 0.75);
    if (!object) return plain;
    const BaseContainer& data = *object->GetDataInstance();
    return data.GetInt32(objectParam::colorMode) > 0 ? data.GetVector(objectParam::color, plain) : plain;
}

void BaseDraw::DrawLine(const Vector& from, const Vector& to, Int32) {
    note(*state, this, "line", {from, to});
}

void BaseDraw::DrawCircle(const Matrix& matrix) {
    DrawnCall& call = note(*state, this, "circle", {});
    call.matrix = state->matrix * matrix;
}

void BaseDraw::DrawArc(const Vector& center, Float radius, Float startAngle, Float endAngle, Int32 segments) {
    segments = std::clamp(segments, 1, 1000);
    std::vector<Vector> points;
    for (Int32 i = 0; i <= segments; ++i) {
        const Float angle = startAngle + (endAngle - startAngle) * i / segments;
        points.push_back(center + Vector(std::cos(angle), std::sin(angle), 0) * radius);
    }
    note(*state, this, "arc", std::move(points)).size = radius;
}

void BaseDraw::DrawBox(const Matrix& matrix, Float size, const Vector& color, Bool) {
    DrawnCall& call = note(*state, this, "box", {});
    call.matrix = state->matrix * matrix;
    call.size = size;
    call.color = color;
}

void BaseDraw::DrawSphere(const Vector& center, const Vector& size, const Vector& color, Int32) {
    DrawnCall& call = note(*state, this, "sphere", {});
    call.matrix = state->matrix * Matrix(center, Vector(size.x, 0, 0), Vector(0, size.y, 0), Vector(0, 0, size.z));
    call.color = color;
}

void BaseDraw::DrawHandle(const Vector& position, Int32 size, Int32) {
    note(*state, this, "handle", {position}).size = size;
}

void BaseDraw::DrawPointArray(Int32 count, const Float32* points, const Float32* colors, const Float32*) {
    std::vector<Vector> copied;
    for (Int32 i = 0; points && i < count; ++i)
        copied.emplace_back(points[3 * i], points[3 * i + 1], points[3 * i + 2]);
    DrawnCall& call = note(*state, this, "points", std::move(copied));
    if (colors && count > 0) call.color = Vector(colors[0], colors[1], colors[2]);
}

Int32 BaseDraw::DrawPolygonObject(BaseDrawHelp* help, PolygonObject* mesh, Int32, Int32, BaseObject*,
                                  const Vector& color) {
    if (!mesh) return drawResult::skip;
    std::vector<Vector> points; // edges, two by two
    for (Int32 i = 0; i < mesh->GetPolygonCount(); ++i) {
        const Polygon& polygon = mesh->GetPolygons()[i];
        const Int32 corners = polygon.IsTriangle() ? 3 : 4;
        for (Int32 c = 0; c < corners; ++c) {
            points.push_back(mesh->GetPoints()[polygon[c]]);
            points.push_back(mesh->GetPoints()[polygon[(c + 1) % corners]]);
        }
    }
    DrawnCall& call = note(*state, this, "mesh", std::move(points));
    if (help) call.matrix = help->GetMg() * mesh->GetMl();
    call.color = color;
    return drawResult::done;
}

void BaseDraw::DrawTexture(const BaseBitmap* bitmap, const Vector* points, const Vector*, Int32 count, const Vector*,
                           const Vector*, Int32, Int32) {
    if (!bitmap || !points) return;
    AutoFree<BaseBitmap> copy(BaseBitmap::Alloc());
    bitmap->CopyTo(copy.get());
    auto free = [](BaseBitmap* one) { BaseBitmap::Free(one); };
    note(*state, this, "texture", {points, points + count}).bitmap = std::shared_ptr<BaseBitmap>(copy.release(), free);
}

void BaseDraw::DrawHudText(Int32 x, Int32 y, const String& text) {
    DrawnCall& call = note(*state, this, "text", {Vector(x, y, 0)});
    call.text = text;
    call.screen = true;
}

// ---- Redraw

namespace {

Bool drawing = false;
std::optional<Int32> again; // draw flags of a redraw that was asked for while drawing

void begin(ViewState& state, const BaseList2D* node, Int32 pass) {
    state.node = node;
    state.pass = pass;
    state.pen = Vector(1);
    state.pointSize = 1;
    state.matrix = Matrix();
    state.screen = false;
}

void drawObjects(BaseDocument* document, BaseDraw* view, ViewState& state) {
    forEachNode(document, [&](BaseList2D* node) {
        auto* data = node->GetNodeData<ObjectData>();
        if (!data) return;
        auto* object = static_cast<BaseObject*>(node);
        BaseDrawHelp help;
        ViewAccess::setMatrix(help, object->GetMg());
        for (Int32 pass : {objectPass::objectPass, objectPass::handlePass, objectPass::highlightPass}) {
            begin(state, object, pass);
            HostCall call;
            data->Draw(object, pass, view, &help);
        }
    });
}

void drawHooks(BaseDocument* document, BaseDraw* view, ViewState& state, Int32 pass) {
    for (const NodeClass* hookClass : nodeClasses(0)) {
        BaseList2D* node = document->FindSceneHook(hookClass->type);
        auto* data = node ? node->GetNodeData<SceneHookData>() : nullptr;
        if (!data) continue;
        BaseDrawHelp help;
        begin(state, node, pass);
        HostCall call;
        data->Draw(node, document, view, &help, GetCurrentThread(), pass);
    }
}

void drawView(BaseDocument* document, Int32 flags) {
    BaseDraw* view = document ? document->GetActiveBaseDraw() : nullptr;
    if (!view) return;
    if (flags != drawFlag::redrawInDrag && document->IsDirty(dirty::dirtyAll))
        evaluateEdits(document, GetCurrentThread(), buildFlag::livePasses);
    ViewState& state = ViewAccess::state(view);
    state.calls.clear();
    ++state.redraws;
    for (Int32 pass : {hookPass::passImage, hookPass::passHighlight, hookPass::passInvertedHighlight})
        drawHooks(document, view, state, pass);
    drawObjects(document, view, state);
}

} // namespace

Bool DrawViews(Int32 flags, BaseDraw*) {
    if (drawing) {
        again = flags;
        return true;
    }
    drawing = true;
    drawView(GetActiveDocument(), flags);
    if (again) drawView(GetActiveDocument(), *std::exchange(again, {}));
    again.reset(); // a view that asks at every redraw gets one more, not an endless row
    drawing = false;
    return true;
}

Bool ViewportRefreshDue(Int32) {
    return true;
}

// ---- Pointer and handles

class EditorWindow {}; // what scene hooks get as the window below the pointer

namespace {

std::optional<std::vector<BaseObject*>> pickAnswer;
std::map<const BaseObject*, Int32> highlighted;

// The distance at which a ray enters a box around `middle`, none when it passes by.
std::optional<Float> enterBox(const Vector& from, const Vector& direction, const Vector& middle, const Vector& radius) {
    Float near = 0, far = 1e30;
    for (Int32 axis = 0; axis < 3; ++axis) {
        const Float low = middle[axis] - radius[axis] - from[axis], high = middle[axis] + radius[axis] - from[axis];
        if (std::abs(direction[axis]) < 1e-12) {
            if (low > 0 || high < 0) return {};
            continue;
        }
        const Float a = low / direction[axis], b = high / direction[axis];
        near = std::max(near, std::min(a, b));
        far = std::min(far, std::max(a, b));
    }
    return near <= far ? std::optional(near) : std::nullopt;
}

// Where a ray first meets the polygons that an object shows.
class SurfaceSearch {
public:
    SurfaceSearch(const Vector& from, const Vector& direction) : from(from), direction(direction) {}

    void add(const BaseObject* object) {
        if (const BaseObject* cache = object->GetDeformCache() ? object->GetDeformCache() : object->GetCache())
            return addTree(cache);
        const auto* mesh = dynamic_cast<const PolygonObject*>(object);
        if (!mesh) return;
        hasPolygons |= mesh->GetPolygonCount() > 0;
        const Matrix inverse = mesh->GetMg().GetInverse();
        const Vector eye = inverse * from, way = inverse.TransformVector(direction), *points = mesh->GetPoints();
        for (Int32 i = 0; i < mesh->GetPolygonCount(); ++i) {
            const Polygon& polygon = mesh->GetPolygons()[i];
            for (const Int32 second : {1, 2})
                meet(eye, way, points[polygon[0]], points[polygon[second]], points[polygon[second + 1]]);
        }
    }

    Bool hasPolygons = false;
    std::optional<Float> distance;

private:
    void addTree(const BaseObject* object) {
        for (; object; object = object->GetNext()) {
            add(object);
            addTree(object->GetDown());
        }
    }

    void meet(const Vector& eye, const Vector& way, const Vector& a, const Vector& b, const Vector& c) {
        const Vector ab = b - a, ac = c - a, side = Cross(way, ac), offset = eye - a, across = Cross(offset, ab);
        const Float volume = Dot(ab, side);
        if (volume == 0) return;
        const Float u = Dot(offset, side) / volume, v = Dot(way, across) / volume, at = Dot(ac, across) / volume;
        if (u >= 0 && v >= 0 && u + v <= 1 && at >= 0) distance = std::min(at, distance.value_or(at));
    }

    Vector from, direction;
};

} // namespace

std::vector<BaseObject*> PickObjects(BaseDocument* document, BaseDraw* view, Int32 x, Int32 y, Int32 radius, Int32) {
    if (pickAnswer) return *pickAnswer;
    std::vector<BaseObject*> objects;
    if (!document || !view) return objects;
    const Projection projection(view, document);
    const ViewFrame frame = view->GetFrame();
    std::vector<std::pair<Float, BaseObject*>> found;
    forEachNode(document, [&](BaseList2D* node) {
        if (!node->IsInstanceOf(baseType::object)) return;
        auto* object = static_cast<BaseObject*>(node);
        const BaseObject* parent = object->GetUp(); // a generator shows its inputs itself
        if (parent && (parent->GetInfo() & object->GetInfo() & infoFlag::usedByGenerator)) return;
        const Vector size = object->GetRad(), middle = object->GetMp();
        if (size == Vector()) return;
        const Matrix inverse = object->GetMg().GetInverse();
        for (Int32 dx : {0, -radius, radius}) {
            const Vector direction = projection.direction(frame.left + x + dx, frame.top + y);
            std::optional<Float> distance =
                enterBox(inverse * projection.eye(), inverse.TransformVector(direction), middle, size);
            if (!distance) continue;
            SurfaceSearch surface(projection.eye(), direction);
            surface.add(object);
            if (surface.hasPolygons) distance = surface.distance; // others are as large as their box
            if (!distance) continue;
            found.emplace_back(*distance, object);
            break;
        }
    });
    std::stable_sort(found.begin(), found.end(), [](auto& a, auto& b) { return a.first < b.first; });
    for (auto& [distance, object] : found) objects.push_back(object);
    return objects;
}

Int32 BaseObject::GetHighlightHandle(BaseDraw*) const {
    auto found = highlighted.find(this);
    return found == highlighted.end() ? -1 : found->second;
}

void setHighlightHandle(const BaseObject* object, Int32 index) {
    highlighted[object] = index;
}

Bool dragHandle(BaseObject* object, Int32 index, const Vector& point) {
    ObjectData* data = object->GetObjectData();
    if (!data || index < 0 || index >= data->GetHandleCount(object)) return false;
    {
        HostCall call;
        HandleInfo info;
        data->GetHandle(object, index, info);
        data->SetHandle(object, index, point, info);
        object->SetDirty(dirty::dirtyData); // the class may have written into the container
    }
    EventAdd();
    DrawViews(0);
    return true;
}

Bool sendViewInput(BaseDocument* document, ViewInput kind, const BaseContainer& input) {
    static EditorWindow window;
    BaseDraw* view = document->GetActiveBaseDraw();
    for (const NodeClass* hookClass : nodeClasses(0)) {
        BaseList2D* node = document->FindSceneHook(hookClass->type);
        auto* data = node ? node->GetNodeData<SceneHookData>() : nullptr;
        if (!data) continue;
        HostCall call;
        BaseContainer answer;
        const Float x = input.GetFloat(inputEntry::BFM_INPUT_X), y = input.GetFloat(inputEntry::BFM_INPUT_Y);
        const Bool taken = kind == ViewInput::mouse      ? data->MouseInput(node, document, view, &window, input)
                           : kind == ViewInput::keyboard ? data->KeyboardInput(node, document, view, &window, input)
                                                         : data->GetCursorInfo(node, document, view, x, y, answer);
        if (taken) return true;
    }
    return false;
}

void answerPick(std::vector<BaseObject*> objects) {
    pickAnswer = std::move(objects);
}
void forgetPickAnswer() {
    pickAnswer.reset();
}

// ---- The record, and what the user sets

const std::deque<DrawnCall>& drawnCalls(const BaseDocument* document) {
    static const std::deque<DrawnCall> none;
    const BaseDraw* view = document->GetActiveBaseDraw();
    return view ? ViewAccess::state(view).calls : none;
}

Int32 redrawCount(const BaseDocument* document) {
    const BaseDraw* view = document->GetActiveBaseDraw();
    return view ? ViewAccess::state(view).redraws : 0;
}

void setViewSize(BaseDocument* document, Int32 width, Int32 height) {
    if (const BaseDraw* view = document->GetActiveBaseDraw())
        ViewAccess::state(view).frame = {0, 0, std::max(width, 1) - 1, std::max(height, 1) - 1};
}

void setSceneCamera(BaseDocument* document, BaseObject* camera) {
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
}

void removeView(BaseDocument* document) {
    NodeAccess::own(document).withoutView = true;
    NodeAccess::own(document).view.reset();
}

void copyView(const BaseDocument* source, BaseDocument* target) {
    const BaseDraw* from = NodeAccess::own(source).view.get();
    BaseDraw* to = from ? target->GetActiveBaseDraw() : nullptr;
    if (!to) return;
    to->SetData(*from->GetDataInstance(), false);
    ViewState &copy = ViewAccess::state(to), &original = ViewAccess::state(from);
    copy.frame = original.frame;
    if (copy.editorCamera && original.editorCamera) original.editorCamera->CopyTo(copy.editorCamera.get());
}
