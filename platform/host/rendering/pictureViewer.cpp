/*
 * Renders a copy of a document frame by frame on a thread and keeps the finished frames for
 * display. startPictureViewerRender clones the document and starts a PictureRender; its Main calls
 * render, which takes each frame through renderFrame to show. Video posts are opened and closed
 * around the whole render and around each frame. Render threads and GUI share one Viewer, whose
 * mutex guards pictures and status but not the list of renders. Bitmaps from ShowBitmap join the
 * same pictures, while the clipboard holds a bitmap of its own.
 */
#include "platform/host/rendering/pictureViewer.h"

#include "c4d/document.h"
#include "c4d/files.h"
#include "c4d/render.h"
#include "c4d/thread.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/rendering/renderBuffers.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <mutex>

namespace {

// ShowBitmap fills in only the first three members and relies on the defaults of the others.
struct StoredPicture {
    String name;
    Int32 frame;
    AutoFree<MultipassBitmap> image;
    Bool byHost = false, ofFilm = false;
};

struct Viewer {
    std::mutex mutex; // pictures and status are written by render threads
    std::vector<StoredPicture> pictures;
    ViewerStatus status;
    std::vector<std::unique_ptr<C4DThread>> renders; // GUI thread only
};

Viewer& viewer() {
    // Built at first use, which the language makes safe even if several threads arrive at once.
    static Viewer viewer;
    return viewer;
}

Int32 formatOf(const Filename& file) {
    struct Suffix {
        const char* name;
        Int32 format;
    };
    for (const Suffix& one : {Suffix{"tif", fileFormat::FILTER_TIF}, Suffix{"tga", fileFormat::FILTER_TGA},
                              Suffix{"jpg", fileFormat::FILTER_JPG}, Suffix{"exr", fileFormat::FILTER_EXR},
                              Suffix{"psd", fileFormat::FILTER_PSD}, Suffix{"psb", fileFormat::FILTER_PSB}})
        if (file.CheckSuffix(one.name)) return one.format;
    // Also the answer for a file without a suffix, in line with the "png" that save() adds to such
    // names.
    return fileFormat::FILTER_PNG;
}

class PictureRender : public C4DThread {
public:
    // The settings are read from the copy after it has moved into the member, so document must
    // stay declared before settings.
    PictureRender(BaseDocument* source, AutoFree<BaseDocument> copy)
        : name(source->GetName()), document(std::move(copy)), settings(document->GetActiveRenderData()->GetData()) {}
    // The thread has to stop while the members it works with still exist; the base class's
    // destructor would run too late for that.
    ~PictureRender() override { End(); }

    const char* GetThreadName() override { return "Picture viewer"; }

    void Main() override {
        const Int32 result = render();
        // The participants point at nodes of the document, so they go before it does.
        videoPosts.clear();
        document.reset();
        std::lock_guard lock(viewer().mutex);
        viewer().status.result = result;
    }

private:
    // A video post takes part with one record for the whole render, whose address it may keep.
    struct Participant {
        BaseVideoPost* node;
        VideoPostData* data;
        VideoPostStruct call;
    };

    // Openings that were answered with success are closed again in reverse order, whatever happens between.
    class Stage {
    public:
        Stage(PictureRender& render, Int32 type) : render(render), type(type) {
            // Stops at the first video post that refuses and keeps its answer in result. That one
            // isn't noted as opened: if the second of three refuses, only the first is closed
            // again.
            for (Participant& one : render.videoPosts) {
                if ((result = render.execute(one, type, true)) != renderResult::ok) return;
                opened.push_back(&one);
            }
        }
        ~Stage() { close(); }
        // Closes all that were opened even if one of them fails, and returns the last failure met.
        // The list is empty afterwards, so the destructor does nothing after an explicit call; it
        // serves the early returns, where the closing result isn't needed.
        Int32 close() {
            Int32 closing = renderResult::ok;
            while (!opened.empty()) {
                const Int32 answer = render.execute(*opened.back(), type, false);
                if (answer != renderResult::ok) closing = answer;
                opened.pop_back();
            }
            return closing;
        }
        Int32 result = renderResult::ok;

    private:
        PictureRender& render;
        Int32 type;
        std::vector<Participant*> opened;
    };

    Int32 render() {
        const Int32 width = Int32(settings.GetFloat(renderDataParam::width, 800));
        const Int32 height = Int32(settings.GetFloat(renderDataParam::height, 600));
        volumeData.reset(VolumeData::Alloc());
        // Through this pointer video posts can set text and bar, or skip the host's own rendering.
        volumeData->progress = &progress;
        buffers = std::make_unique<RenderAccess>(width, height);
        RenderData* renderData = document->GetActiveRenderData();
        // The list is completed before any video post is called, because a later push_back could
        // move the records whose addresses they may keep.
        for (BaseVideoPost* node = renderData->GetFirstVideoPost(); node; node = node->GetNext())
            if (auto* data = node->GetNodeData<VideoPostData>()) videoPosts.push_back({node, data, {}});
        for (Participant& one : videoPosts) one.data->AllocateBuffers(one.node, &buffers->render, document.get());
        if (!buffers->rgba()) return renderResult::outOfMemory;

        Stage sequence(*this, videoPostCall::frameSequence);
        if (sequence.result != renderResult::ok) return sequence.result;
        // At least 1, since a rate below 1 would be cut to 0 and frames couldn't be turned into
        // times.
        const Int32 fps = std::max(Int32(settings.GetFloat(renderDataParam::frameRate, document->GetFps())), 1);
        Int32 first = document->GetTime().GetFrame(fps), last = first;
        // Both ends are rendered, so 0 to 2 makes three frames. A range whose start lies after its
        // end renders none and still closes the sequence.
        switch (settings.GetInt32(renderDataParam::frameMode, frameMode::current)) {
        case frameMode::fromTo:
            first = settings.GetTime(renderDataParam::from, document->GetMinTime()).GetFrame(fps);
            last = settings.GetTime(renderDataParam::to, document->GetMaxTime()).GetFrame(fps);
            break;
        case frameMode::all:
            first = document->GetMinTime().GetFrame(fps);
            last = document->GetMaxTime().GetFrame(fps);
            break;
        default:
            break;
        }
        // A range of a single frame counts as a still: it isn't numbered and is evaluated like the
        // current frame.
        for (Int32 frame = first; frame <= last; ++frame)
            if (Int32 result = renderFrame(frame, fps, first != last); result != renderResult::ok) return result;
        return sequence.close();
    }

    Int32 renderFrame(Int32 frame, Int32 fps, Bool numbered) {
        if (TestBreak()) return renderResult::userBreak;
        if (!(document->GetTime() == BaseTime(frame, fps))) document->SetTime(BaseTime(frame, fps));
        if (numbered) // in a film the keys decide, also at the frame at which somebody has tried something
            document->ExecutePasses(this, true, true, true, buildFlag::copyPasses);
        else
            evaluateEdits(document.get(), this, buildFlag::copyPasses);
        // Reset before the openings, as a video post may call skip() during either of them and
        // that holds for this frame only.
        progress.skipped = false;
        Stage whole(*this, videoPostCall::frame);
        if (whole.result != renderResult::ok) return whole.result;
        // Declared after the outer stage so that an early return closes the inner one first.
        Stage inner(*this, videoPostCall::inner);
        if (inner.result != renderResult::ok) return inner.result;
        if (!progress.skipped) {
            const Int32 result = RenderDocument(document.get(), settings, nullptr, nullptr, buffers->rgba(), 0, this);
            if (result != renderResult::ok) return result;
        }
        // Closed by hand so that a failure is reported, and before show(), so that what video
        // posts write into the buffers on closing is still in the picture.
        if (Int32 result = inner.close(); result != renderResult::ok) return result;
        if (Int32 result = whole.close(); result != renderResult::ok) return result;
        // Asked once more so that a frame the user stopped is neither saved nor shown.
        if (TestBreak()) return renderResult::userBreak;
        return show(frame, numbered);
    }

    // Refills the same record for each call, since the time changes from frame to frame while the
    // address must not.
    Int32 execute(Participant& one, Int32 type, Bool open) {
        VideoPostStruct& call = one.call;
        call.type = type;
        call.open = open;
        call.document = document.get();
        call.render = &buffers->render;
        call.thread = this;
        call.volumeData = volumeData.get();
        call.numerator = document->GetTime().GetNumerator();
        call.denominator = document->GetTime().GetDenominator();
        call.frameRate = std::max(Int32(settings.GetFloat(renderDataParam::frameRate, document->GetFps())), 1);
        return one.data->Execute(one.node, &call);
    }

    // Keeps the frame, and saves it where the render settings say so.
    Int32 show(Int32 frame, Bool numbered) {
        // A copy, because the next frame is rendered into the same buffers.
        AutoFree<MultipassBitmap> image = buffers->copy();
        if (!image) return renderResult::outOfMemory;
        Int32 result = renderResult::ok;
        Filename file = settings.GetFilename(renderDataParam::outputPath);
        // Must happen before the lock below: when saving fails, save() calls setText(), which
        // takes the same mutex, and a std::mutex can't be locked twice by one thread.
        if (settings.GetBool(renderDataParam::saveImage) && !file.IsEmpty())
            result = save(*image, file, frame, numbered);
        std::lock_guard lock(viewer().mutex);
        // The picture is kept even if it could not be saved; the failure then ends the render
        // through the result.
        viewer().pictures.push_back({name, frame, std::move(image), !progress.skipped, numbered});
        ++viewer().status.frames;
        return result;
    }

    Int32 save(const MultipassBitmap& image, const Filename& path, Int32 frame, Bool numbered) {
        PathTokens tokens;
        tokens.document = document.get();
        tokens.renderData = document->GetActiveRenderData();
        tokens.settings = &settings;
        tokens.take = document->GetTakeData() ? document->GetTakeData()->GetCurrentTake() : nullptr;
        tokens.frame = frame;
        Filename file = ReplacePathTokens(path, tokens);
        // The number is added only if no token changed the path, so a path with its own frame
        // token isn't numbered twice. Frame 7 of "shot.tif" becomes "shot0007.tif", for which the
        // suffix has to come off first.
        if (file == path && numbered) {
            char number[16];
            std::snprintf(number, sizeof number, "%04d", frame);
            const String suffix = file.GetSuffix();
            file.ClearSuffix();
            file = Filename(file.GetString() + number);
            if (!suffix.IsEmpty()) file.SetSuffix(suffix);
        }
        if (file.GetSuffix().IsEmpty()) file.SetSuffix("png");
        // Tested after the tokens are replaced, since they may decide whether the path is
        // relative. Relative paths start at the document's folder.
        if (std::filesystem::path(file.GetString().ToUtf8()).is_relative()) file = document->GetDocumentPath() + file;
        GeFCreateDirRec(file.GetDirectory());
        if (image.Save(file, formatOf(file), nullptr, saveFlag::SAVEBIT_ALPHA) == imageResult::IMAGERESULT_OK)
            return renderResult::ok;
        progress.setText(String("Cannot save ") + file.GetString());
        return renderResult::assetMissing;
    }

    String name;
    AutoFree<BaseDocument> document;
    BaseContainer settings;
    AutoFree<VolumeData> volumeData;
    RenderProgress progress;
    std::unique_ptr<RenderAccess> buffers;
    std::vector<Participant> videoPosts;
};

} // namespace

void RenderProgress::setText(const String& text) {
    std::lock_guard lock(viewer().mutex);
    // Only the latest text is kept here, while the list collects all of them since the status was
    // last reset.
    viewer().status.text = text;
    viewer().status.texts.push_back(text);
}

void RenderProgress::setBar(Float part) {
    std::lock_guard lock(viewer().mutex);
    viewer().status.bar = part;
}

Bool startPictureViewerRender(BaseDocument* document, String* error) {
    auto refuse = [&](const char* reason) {
        if (error) *error = reason;
        return false;
    };
    if (!document) return refuse("there is no document");
    if (!document->GetActiveRenderData()) return refuse("the document has no render settings");
    // Cloned on the calling thread before the render starts, so later edits to the document don't
    // reach the frames.
    AutoFree<BaseDocument> copy(dynamic_cast<BaseDocument*>(document->GetClone(copyFlag::copyDocument)));
    if (!copy || !copy->GetActiveRenderData()) return refuse("the document cannot be copied");
    // Only finished renders are dropped. Destroying a running one would end it, so an earlier
    // render goes on beside the new one, and both write to the same status.
    std::erase_if(viewer().renders, [](const auto& render) { return !render->IsRunning(); });
    {
        // Reset before the thread starts, or its first reports could be wiped out. Pictures of
        // earlier renders stay.
        std::lock_guard lock(viewer().mutex);
        viewer().status = {};
    }
    viewer().renders.push_back(std::make_unique<PictureRender>(document, std::move(copy)));
    return viewer().renders.back()->Start(threadMode::asynchronous, threadPriority::lowestPriority);
}

Bool pictureViewerBusy() {
    const auto& renders = viewer().renders;
    return std::any_of(renders.begin(), renders.end(), [](const auto& render) { return render->IsRunning(); });
}

void breakPictureViewerRender() {
    // Doesn't wait. The render notices at its next TestBreak() and its object stays listed until
    // the next start or clearing.
    for (const auto& render : viewer().renders) render->End(false);
}

void clearPictureViewer() {
    // Must come before the lock: destroying a render waits for its thread, and that thread needs
    // the mutex to store its result. Holding it here would block both.
    viewer().renders.clear();
    std::lock_guard lock(viewer().mutex);
    viewer().pictures.clear();
    viewer().status = {};
}

// The images still belong to the viewer, so a pointer in the answer lasts until its picture is
// forgotten or the viewer is cleared.
std::vector<ViewerPicture> viewerPictures() {
    std::lock_guard lock(viewer().mutex);
    std::vector<ViewerPicture> pictures;
    for (const StoredPicture& one : viewer().pictures)
        pictures.push_back({one.name, one.frame, one.image.get(), one.byHost, one.ofFilm});
    return pictures;
}

void forgetViewerPictures(std::size_t count) {
    std::lock_guard lock(viewer().mutex);
    auto& pictures = viewer().pictures;
    // A count beyond the end removes everything. Render threads only append, so the first pictures
    // are the same ones the caller counted.
    pictures.erase(pictures.begin(), pictures.begin() + std::ptrdiff_t(std::min(count, pictures.size())));
}

ViewerStatus viewerStatus() {
    std::lock_guard lock(viewer().mutex);
    return viewer().status;
}

void ShowBitmap(const BaseBitmap* bitmap) {
    if (!bitmap || !bitmap->GetBw()) return;
    // Copied before the lock is taken, so render threads wait only for the moment of adding it,
    // and the caller may go on using its own bitmap.
    AutoFree<MultipassBitmap> copy(MultipassBitmap::Alloc(bitmap->GetBw(), bitmap->GetBh(), colorMode::RGB8));
    if (!copy || !bitmap->CopyTo(copy.get())) return;
    std::lock_guard lock(viewer().mutex);
    viewer().pictures.push_back({"Bitmap", 0, std::move(copy)});
}

namespace {

AutoFree<BaseBitmap>& clipboard() {
    static AutoFree<BaseBitmap> clipboard;
    return clipboard;
}

} // namespace

Bool CopyToClipboard(const BaseBitmap* bitmap) {
    if (!bitmap) return false;
    // Replaces the earlier bitmap, so pointers that clipboardBitmap() gave out before no longer
    // hold.
    clipboard().reset(BaseBitmap::Alloc());
    return bitmap->CopyTo(clipboard().get());
}

const BaseBitmap* clipboardBitmap() {
    return clipboard().get();
}
