// The host's own renderer, a stand-in: a ball of the first material under one light.
#include "c4d/document.h"
#include "c4d/render.h"
#include "c4d/thread.h"
#include "platform/host/rendering/previews.h"

#include <algorithm>
#include <cmath>

namespace {

// Materials in use: those they link to are marked by their class, and prepared as well.
class PreparedMaterials {
public:
    // The order matters: the first material is marked, its class then marks those it links to, and
    // only then are the marked ones collected and prepared.
    PreparedMaterials(BaseMaterial* first, BaseDocument* document) : record(document) {
        record.volumeData = sample.get();
        BaseContainer none;
        first->SetBit(bitField::used);
        first->Message(nodeMessage::markMaterials, &none);
        for (BaseMaterial* one = document ? document->GetFirstMaterial() : first; one; one = one->GetNext())
            if (one->GetBit(bitField::used)) materials.push_back(one);
        // The material may not belong to the document, but it is the one to be drawn and so must
        // be prepared.
        if (std::find(materials.begin(), materials.end(), first) == materials.end()) materials.push_back(first);
        for (BaseMaterial* one : materials)
            if (auto* data = one->GetNodeData<MaterialData>()) data->InitRender(one, record);
    }
    // Undoes the preparation and takes the marks away, so that the next render does not collect
    // these materials again.
    ~PreparedMaterials() {
        for (BaseMaterial* one : materials) {
            if (auto* data = one->GetNodeData<MaterialData>()) data->FreeRender(one);
            one->DelBit(bitField::used);
        }
    }

private:
    AutoFree<VolumeData> sample{VolumeData::Alloc()};
    InitRenderStruct record;
    std::vector<BaseMaterial*> materials;
};

void setColor(BaseBitmap& bitmap, Int32 x, Int32 y, const Vector& color) {
    const Vector shown = TransformColor(color, colorCode::linearToSrgb) * 255.0;
    bitmap.SetPixel(x, y, Int32(std::lround(shown.x)), Int32(std::lround(shown.y)), Int32(std::lround(shown.z)));
}

} // namespace

void renderMaterialBall(BaseMaterial* material, BaseDocument* document, BaseBitmap& bitmap) {
    PreparedMaterials prepared(material, document);
    AutoFree<VolumeData> sample(VolumeData::Alloc());
    SampleLights lights;
    lights.lights.push_back({nullptr, Vector(-0.5, 0.7, -0.8).GetNormalized(), Vector(1)});
    sample->lights = &lights;
    // The ball takes 90 percent of the shorter side: a picture of 100 by 80 gives a radius of 36.
    const Float width = bitmap.GetBw(), height = bitmap.GetBh(), radius = std::min(width, height) * 0.45;
    for (Int32 y = 0; y < bitmap.GetBh(); ++y) {
        for (Int32 x = 0; x < bitmap.GetBw(); ++x) {
            // Measured at the pixel's centre in units of the radius, with v growing upwards while
            // y grows downwards.
            const Float u = (x + 0.5 - width / 2) / radius, v = (height / 2 - y - 0.5) / radius;
            // The square of the ball's depth at this pixel; zero or less means that the pixel lies
            // on or beyond the edge.
            const Float depth = 1 - u * u - v * v;
            const Vector background(0.1);
            if (depth <= 0) {
                setColor(bitmap, x, y, background);
                continue;
            }
            // Has length 1 already, since the three squares add up to 1. The negative z turns it
            // towards the viewer.
            sample->normal = Vector(u, v, -std::sqrt(depth));
            // asin reaches at most about 1.571, so dividing by 3.2 keeps both coordinates between
            // about 0.009 and 0.991.
            sample->point = Vector(0.5 + std::asin(u) / 3.2, 0.5 + std::asin(v) / 3.2, 0);
            sample->color = Vector(0.5);
            // The sample is used again for each pixel, so what the last one left must be reset.
            sample->transparency = {};
            material->CalcSurface(sample.get());
            material->CalcTransparency(sample.get());
            // Classes of plug-ins answer white for opaque materials too.
            const Vector clear = material->GetNodeData() ? Vector() : sample->transparency;
            // A transparency of 0.25 gives three quarters of the surface and one quarter of the
            // background.
            setColor(bitmap, x, y, sample->color * (Vector(1) - clear) + background * clear);
        }
    }
}

Int32 RenderDocument(BaseDocument* document, const BaseContainer&, void*, void*, BaseBitmap* bitmap, Int32,
                     BaseThread* thread) {
    if (!document || !bitmap || !bitmap->GetBw()) return renderResult::outOfMemory;
    // Asked once, before drawing; the ball itself is not interrupted.
    if (thread && thread->TestBreak()) return renderResult::userBreak;
    if (BaseMaterial* material = document->GetFirstMaterial())
        renderMaterialBall(material, document, *bitmap);
    else
        bitmap->Clear(26, 26, 26);
    return renderResult::ok;
}
