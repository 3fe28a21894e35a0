// All render passes of one moment, as layers of one host bitmap: for comparing, for layered files, and for the picture
// viewer's layers. And the engine's own file of all passes.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <functional>
#include <vector>

class RenderBuffer {
public:
    String name, description;
    Int32 number = 0; // of a stored image; no other has it

    struct Request {
        Int32 bufferType = 0; // 0 bytes, else floats
        Lumora::OutputColorSpace colorSpace = Lumora::namedColorSpace::sRgb;
        Int32 alphaType = Lumora::premultipliedAlpha::none;
        Bool beauty = true, denoisedBeauty = true;
        std::vector<Int32> passes = {}; // empty: all that are rendered
        Int32 layerMask = 0;            // the layers' sub-id
        Bool isFinished = false;        // the engine adds nothing more: one pass after the other needs little memory
    };
    // Adds a layer for each pass; there may be none. False: the engine has no image, or there is no memory.
    Bool StoreAllRenderPasses(const Request& request);
    // For files that hold no distances: they become shares of the greatest one that the AOV names, and movements to the
    // left and up are darker than middle grey.
    void fitRanges(const Lumora::ApiNode* renderTarget);
    // What rendered it, for how long and how well: the kernel of the render target, and the present statistics.
    void describe(const Lumora::ApiNode* renderTarget);

    MultipassBitmap* findPassLayer(Int32 passId, Int32 layerMask = 0) const; // null: not stored
    // Into a bitmap or buffer of any size; what both have in common.
    Bool getPass(BaseBitmap* target, Int32 passId, Bool opaque = false, Int32 layerMask = 0) const;
    MultipassBitmap* getBitmap() const { return multipass.get(); } // its first layer is empty; null: nothing is stored

private:
    Bool addLayer(const Lumora::ApiRenderImage& image, const Request& request);

    AutoFree<MultipassBitmap> multipass;
};

// Facts about the surfaces behind all passes of light, each group in its order.
std::vector<Int32> orderPasses(const std::vector<Int32>& passes);
std::vector<Int32> getRenderedPasses(); // in that order

Bool makesDeepImages(const Lumora::ApiNode* renderTarget);       // ready with the end of a render
Bool waitForDeepImage(const std::function<Bool()>& isCalledOff); // a minute at most

// One EXR file with a layer for each rendered pass; a deep one when the kernel makes deep images.
struct PassFile {
    Bool beauty = true, denoisedBeauty = true;
    Bool halfFloats = false;
    Int32 compression = Lumora::exrCompression::zip;
    Lumora::OutputColorSpace colorSpace = Lumora::namedColorSpace::linearSRgb;
};
Bool saveRenderPasses(Lumora::ApiNode* renderTarget, const String& path, const PassFile& options);
