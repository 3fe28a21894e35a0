// A picture of a view: the wires of the scene's meshes below what was drawn.
#include "c4d/object.h"
#include "platform/host/bitmaps/bitmapData.h"
#include "platform/host/bitmaps/fonts.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/windows/views.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

// Turns what a document's active view shows into a bitmap by way of cairo. pictureOfView paints a
// background, sends the scene's object tree through ViewPainter for the wires, replays the
// recorded calls over them in their order and copies the cairo surface into the bitmap pixel by
// pixel. Projection does the camera arithmetic for both passes: scene points go through toView,
// while points recorded in view pixels bypass it. Shapes are broken down into lines and dots that
// collect in the cairo path until one stroke or fill paints and clears it.
Projection::Projection(const BaseDraw* view, const BaseDocument* document) {
    const BaseObject* object = view->GetSceneCamera(document);
    if (!object) object = view->GetEditorCamera();
    const ViewFrame frame = view->GetSafeFrame();
    Float lens = 1;
    if (object) {
        const BaseContainer& data = *object->GetDataInstance();
        // Focal length over film width is the zoom: 36 over 36 gives 1, 72 over 36 gives 2. The
        // floor of 0.01 keeps a film width of zero from dividing by zero.
        lens = data.GetFloat(cameraParam::focalLength, 36) / std::max(data.GetFloat(cameraParam::filmWidth, 36), 0.01);
        camera = object->GetMg();
        camera.Normalize();
    }
    inverse = camera.GetInverse();
    // The frame's edges are inclusive, hence the + 1: 0 to 1279 is 1280 pixels wide with its
    // centre at 640. At lens 1, one unit at distance 1 spans the whole width.
    scale = (frame.right - frame.left + 1) * lens;
    centerX = (frame.left + frame.right + 1) / 2.0;
    centerY = (frame.top + frame.bottom + 1) / 2.0;
}

Vector Projection::toView(const Vector& point) const {
    const Vector local = inverse * point;
    // The clamp only protects the division. The z handed back is the unclamped one, so that
    // callers can tell points behind the camera.
    const Float depth = std::max(local.z, 1e-6);
    return {centerX + local.x / depth * scale, centerY - local.y / depth * scale, local.z};
}

Vector Projection::direction(Float x, Float y) const {
    // Reverses toView for a point at depth 1. The 0.5 aims at the middle of the pixel, and y is
    // flipped because pixels count downwards.
    return camera.TransformVector(Vector((x + 0.5 - centerX) / scale, (centerY - y - 0.5) / scale, 1)).GetNormalized();
}

namespace {

class ViewPainter {
public:
    ViewPainter(cairo_t* context, const BaseDraw* view, const BaseDocument* document)
        : context(context), projection(view, document) {}

    void drawWires(const BaseObject* object) {
        const BaseObject* parent = object->GetUp(); // a generator shows its inputs itself
        // Both parent and object must carry the flag. Only the object's own wires are left out;
        // drawTree still goes on to its children.
        if (parent && (parent->GetInfo() & object->GetInfo() & infoFlag::usedByGenerator)) return;
        // The deformed shape wins over the generated one, and either replaces the object's own
        // polygons. A cache can be a whole tree, so it goes back through drawTree.
        if (const BaseObject* cache = object->GetDeformCache() ? object->GetDeformCache() : object->GetCache())
            return drawTree(cache);
        auto* mesh = dynamic_cast<const PolygonObject*>(object);
        if (!mesh) return;
        const Matrix matrix = mesh->GetMg();
        for (Int32 i = 0; i < mesh->GetPolygonCount(); ++i) {
            const Polygon& polygon = mesh->GetPolygons()[i];
            const Int32 corners = polygon.IsTriangle() ? 3 : 4;
            for (Int32 c = 0; c < corners; ++c)
                line(matrix * mesh->GetPoints()[polygon[c]], matrix * mesh->GetPoints()[polygon[(c + 1) % corners]]);
        }
        // The edges of the whole mesh are gathered in one path and painted here at once.
        stroke(Vector(0.45), 0.5);
    }

    void drawTree(const BaseObject* object) {
        for (; object; object = object->GetNext()) {
            drawWires(object);
            drawTree(object->GetDown());
        }
    }

    void draw(const DrawnCall& call) {
        const std::string_view operation = call.operation;
        auto place = [&](const Vector& point) { return call.screen ? point : call.matrix * point; };
        // Must be set before any shape is drawn, as toPixels reads it to decide whether points
        // still need projecting.
        isScreen = call.screen;
        if (operation == "text") {
            cairo_set_source_rgb(context, call.color.x, call.color.y, call.color.z);
            // The first point is taken as a pixel position as it stands, without matrix or
            // projection.
            drawText(context, call.text, call.points[0].x, call.points[0].y);
        } else if (operation == "texture")
            drawBitmap(call);
        else if (operation == "points" || operation == "handle") {
            for (const Vector& point : call.points) dot(place(point), call.size);
            cairo_set_source_rgb(context, call.color.x, call.color.y, call.color.z);
            cairo_fill(context);
        } else {
            if (operation == "box")
                drawBox(call);
            else if (operation == "circle")
                drawRing(call.matrix.off, call.matrix.v1, call.matrix.v2);
            else if (operation == "sphere") {
                // Three rings, one for each pair of the matrix's axes; the lengths of the axes
                // give the radii.
                drawRing(call.matrix.off, call.matrix.v1, call.matrix.v2);
                drawRing(call.matrix.off, call.matrix.v2, call.matrix.v3);
                drawRing(call.matrix.off, call.matrix.v1, call.matrix.v3);
            } else {
                const std::size_t step = operation == "mesh" ? 2 : 1; // edges, or a row of points
                for (std::size_t i = 0; i + 1 < call.points.size(); i += step)
                    line(place(call.points[i]), place(call.points[i + 1]));
            }
            stroke(call.color, 1);
        }
    }

private:
    Bool toPixels(const Vector& point, Vector& pixel) const {
        pixel = isScreen ? point : projection.toView(point);
        // Scene points need to lie more than 0.01 in front of the camera; points in view pixels
        // pass whatever their z.
        return isScreen || pixel.z > 0.01;
    }
    void line(const Vector& from, const Vector& to) {
        Vector a, b;
        // Lines are not clipped: if one end fails, the whole line is left out.
        if (!toPixels(from, a) || !toPixels(to, b)) return;
        cairo_move_to(context, a.x, a.y);
        cairo_line_to(context, b.x, b.y);
    }
    void dot(const Vector& point, Float size) {
        Vector pixel;
        if (toPixels(point, pixel)) cairo_rectangle(context, pixel.x - size / 2, pixel.y - size / 2, size, size);
    }
    void stroke(const Vector& color, Float width) {
        cairo_set_source_rgb(context, color.x, color.y, color.z);
        cairo_set_line_width(context, width);
        cairo_stroke(context);
    }
    void drawRing(const Vector& center, const Vector& a, const Vector& b) {
        constexpr Int32 parts = 32;
        auto at = [&](Int32 i) {
            const Float angle = 2 * M_PI * i / parts;
            return center + a * std::cos(angle) + b * std::sin(angle);
        };
        // The last step asks for at(32), a full turn, which closes the ring at its starting point.
        for (Int32 i = 0; i < parts; ++i) line(at(i), at(i + 1));
    }
    void drawBox(const DrawnCall& call) {
        auto corner = [&](Int32 i) {
            // The bits of i choose the sides: 5 is binary 101 and gives (1, -1, 1). Size is thus
            // half an edge, before the matrix.
            return call.matrix * (Vector(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1) * call.size);
        };
        // Going only from a clear bit to a set one draws each of the 12 edges once: corner 0 leads
        // to 1, 2 and 4, corner 7 to none.
        for (Int32 i = 0; i < 8; ++i)
            for (Int32 axis : {1, 2, 4})
                if (!(i & axis)) line(corner(i), corner(i | axis));
    }
    // Into the rectangle around the points.
    void drawBitmap(const DrawnCall& call) {
        // Starts inside out so that the first point sets both ends. Without points it stays so,
        // and the size check below returns.
        Vector low(1e30), high(-1e30);
        for (const Vector& point : call.points) {
            Vector pixel;
            if (!toPixels(call.screen ? point : call.matrix * point, pixel)) return;
            low = Vector(std::min(low.x, pixel.x), std::min(low.y, pixel.y), 0);
            high = Vector(std::max(high.x, pixel.x), std::max(high.y, pixel.y), 0);
        }
        const BaseBitmap& bitmap = *call.bitmap;
        const Int32 width = bitmap.GetBw(), height = bitmap.GetBh();
        if (!width || high.x <= low.x || high.y <= low.y) return;
        cairo_surface_t* image = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
        UInt8* pixels = cairo_image_surface_get_data(image);
        const BaseBitmap* alpha = bitmap.GetFirstAlpha();
        for (Int32 y = 0; y < height; ++y) {
            auto* row = reinterpret_cast<UInt32*>(pixels + std::size_t(y) * cairo_image_surface_get_stride(image));
            for (Int32 x = 0; x < width; ++x) {
                Int32 r, g, b, a = 255;
                bitmap.GetPixel(x, y, r, g, b);
                if (alpha) bitmap.GetAlphaPixel(alpha, x, y, a);
                // Cairo's ARGB32 wants colours already multiplied by alpha: red 200 at alpha 128
                // is stored as 100.
                row[x] = UInt32(a) << 24 | UInt32(r * a / 255) << 16 | UInt32(g * a / 255) << 8 | UInt32(b * a / 255);
            }
        }
        // Cairo has to be told that the pixels were written behind its back.
        cairo_surface_mark_dirty(image);
        cairo_save(context);
        // Moving before scaling keeps the offset in view pixels. A bitmap 64 wide in a rectangle
        // 128 wide is then scaled by 2.
        cairo_translate(context, low.x, low.y);
        cairo_scale(context, (high.x - low.x) / width, (high.y - low.y) / height);
        cairo_set_source_surface(context, image, 0, 0);
        cairo_paint(context);
        cairo_restore(context);
        cairo_surface_destroy(image);
    }

    cairo_t* context;
    Projection projection;
    Bool isScreen = false;
};

} // namespace

Bool pictureOfView(const BaseDocument* document, BaseBitmap& bitmap) {
    const BaseDraw* view = document->GetActiveBaseDraw();
    if (!view) return false;
    const ViewFrame frame = view->GetFrame();
    // Measured from pixel 0 rather than from the frame's left and top, so projected positions fit
    // the surface unshifted.
    const Int32 width = frame.right + 1, height = frame.bottom + 1;
    if (bitmap.Init(width, height, 24) != imageResult::IMAGERESULT_OK) return false;
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
    cairo_t* context = cairo_create(surface);
    cairo_set_source_rgb(context, 0.22, 0.23, 0.25);
    cairo_paint(context);
    ViewPainter painter(context, view, document);
    // Wires come first, to lie below the calls and because isScreen is still false; a screen call
    // before them would leave their points unprojected.
    painter.drawTree(document->GetFirstObject());
    for (const DrawnCall& call : drawnCalls(document)) painter.draw(call);
    cairo_destroy(context);
    cairo_surface_flush(surface);
    const UInt8* pixels = cairo_image_surface_get_data(surface);
    // Cairo returns no pixels for a surface it could not create. The drawing before had no effect
    // then, the loop is skipped and the result is false.
    for (Int32 y = 0; pixels && y < height; ++y) {
        auto* row = reinterpret_cast<const UInt32*>(pixels + std::size_t(y) * cairo_image_surface_get_stride(surface));
        for (Int32 x = 0; x < width; ++x) bitmap.SetPixel(x, y, row[x] >> 16 & 255, row[x] >> 8 & 255, row[x] & 255);
    }
    cairo_surface_destroy(surface);
    return pixels != nullptr;
}
