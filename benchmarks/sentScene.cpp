#include "benchmarks/sentScene.h"

#include "benchmarks/figures.h"
#include "tests/support/home.h"

#include <cmath>

SentDocument& sentScene(Bool empty) {
    static TestHome home;
    static std::unique_ptr<Session> session = std::make_unique<Session>(SessionOptions{.home = Filename(home.path)});
    static SentDocument sent;
    if (!sent.document) {
        String error;
        if (!session->LoadPlugin(Filename(kPlugins + "c4dLumora-R27"), error)) std::abort();
        sent.open();
        std::atexit([] { session = nullptr; }); // before what the host keeps
    }
    while (BaseObject* object = empty ? sent.document->GetFirstObject() : nullptr) BaseObject::Free(object);
    return sent;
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
