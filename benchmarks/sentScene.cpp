#include "benchmarks/sentScene.h"

#include "benchmarks/figures.h"
#include "core/updates.h"
#include "tests/support/home.h"

#include <cmath>

static std::unique_ptr<Session> session;

SentDocument& sentScene(Bool empty) {
    static TestHome home;
    static SentDocument sent;
    if (!session) {
        session = std::make_unique<Session>(SessionOptions{.home = Filename(home.path)});
        String error;
        if (!session->LoadPlugin(Filename(kPlugins + "c4dLumora-R27"), error)) std::abort();
        sent.open();
    }
    while (BaseObject* object = empty ? sent.document->GetFirstObject() : nullptr) BaseObject::Free(object);
    return sent;
}

void closeHost() {
    session = nullptr;
}

PolygonObject* makeGrid(Int32 side) {
    PolygonObject* grid = PolygonObject::Alloc((side + 1) * (side + 1), side * side);
    Vector* points = grid->GetPointsW();
    for (Int32 y = 0; y <= side; ++y)
        for (Int32 x = 0; x <= side; ++x) *points++ = Vector(x, std::sin(x * 0.1) * std::cos(y * 0.1), y);
    auto* uvws = UVWTag::Alloc(side * side);
    Polygon* polygons = grid->GetPolygonsW();
    for (Int32 i = 0; i < side * side; ++i) {
        const Int32 x = i % side, y = i / side, first = y * (side + 1) + x;
        polygons[i] = {first, first + 1, first + side + 2, first + side + 1};
        const Float u = Float(x) / side, v = Float(y) / side, step = 1.0 / side;
        uvws->Set(i, {{u, v, 0}, {u + step, v, 0}, {u + step, v + step, 0}, {u, v + step, 0}});
    }
    grid->InsertTag(uvws);
    grid->SetPhong(true, true, 0.7);
    return grid;
}

Float64 timeOfSending(SentDocument& sent) {
    return timeOf([&] {
        Lumora::ApiRenderEngine::setRenderTargetNode(nullptr); // it would go on rendering meanwhile
        sent.send();
    });
}

void addGrids(SentDocument& sent, Int32 count) {
    for (Int32 i = 0; i < count; ++i) {
        PolygonObject* object = makeGrid(10);
        object->SetRelPos(Vector(i % 100, 0, i / 100) * 12);
        sent.document->InsertObject(object);
    }
}

Following timeOfFollowing(SentDocument& sent, BaseObject& moved) {
    liveController->setRenderState(stateRendering); // only then the viewer follows
    Following best{INFINITY, INFINITY};
    for (Int32 moves = 0; moves < 50;) {
        moved.SetRelPos(moved.GetRelPos() + Vector(0, 1, 0));
        const Float64 evaluation = timeOf([&] { sent.evaluate(); }, 1);
        Bool followed = false;
        const Float64 time = timeOf([&] { followed = RequestUpdate(updateOfScene, true); }, 1);
        if (!followed) { // the engine still takes in the move before
            GeSleep(1);
            continue;
        }
        ++moves;
        best = {std::min(best.module, time), std::min(best.all, evaluation + time)};
    }
    return best;
}
