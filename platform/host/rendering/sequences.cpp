/*
 * Works out which frame of a film or of numbered files a bitmap shader shows at a given time, and
 * loads it. The path runs from the shader's parameters and the render record through countFrames,
 * which turns time into a running count, and findFrame, which folds that count into the frame
 * range, to readShownPicture, which opens the file. Collecting assets builds file names with the
 * same setFrame, so its names follow the same pattern as those being loaded. Nothing is kept
 * between calls.
 */
#include "platform/host/rendering/sequences.h"

#include "c4d/customData.h"
#include "c4d/document.h"
#include "c4d/files.h"
#include "c4d/messages.h"
#include "c4d/shader.h"

#include <algorithm>
#include <cmath>

using namespace bitmapShaderParam;

namespace {

enum Timing : Int32 { everyFrame, ownRate, overRange };
enum Mode : Int32 { once, loop, pingPong };

// Frames since the start, as if the sequence went on forever.
Int64 countFrames(const BaseContainer& parameters, const InitRenderStruct& record, Int64 length) {
    // The count is not yet limited to the range; findFrame does that according to the mode.
    switch (parameters.GetInt32(timing)) {
    case everyFrame:
        return record.time.GetFrame(record.frameRate);
    case ownRate:
        return record.time.GetFrame(parameters.GetFloat(frameRate, record.frameRate));
    case overRange: {
        const Float start = parameters.GetTime(rangeStart).Get(), end = parameters.GetTime(rangeEnd).Get();
        // The range is filled by one pass plus the extra ones: length 10 with 2 extra passes
        // counts up to 30.
        const Float now = record.time.Get(), run = Float(length) * (Float(parameters.GetInt32(extraPasses)) + 1);
        if (now <= start) return 0;
        // The small addend keeps a product that rounding left just under a whole number from
        // losing a frame. The division is by more than zero, since start < now < end here.
        if (now < end) return Int64((now - start) / (end - start) * run + 1e-6);
        // After the range the sequence stands still. Going back and forth, an even number of
        // passes ends on the first frame and an odd one on the last; the other modes hold the
        // last.
        return parameters.GetInt32(mode) == pingPong ? Int64(run) : length;
    }
    default:
        return 0;
    }
}

Int32 findFrame(const BaseContainer& parameters, const InitRenderStruct& record) {
    const Int64 first = parameters.GetInt32(firstFrame), length = parameters.GetInt32(lastFrame) - first;
    // A reversed range shows its first frame, and the modulo below never meets a period of zero.
    if (length <= 0) return Int32(std::max<Int64>(first, 0));
    Int64 frame = countFrames(parameters, record, length);
    // Also right for negative counts, where % alone gives a negative rest: -1 in a period of 5
    // becomes 4.
    const auto within = [&](Int64 period) { return (frame % period + period) % period; };
    switch (parameters.GetInt32(mode)) {
    case loop:
        frame = within(length + 1);
        break;
    case pingPong:
        // A triangle wave: with length 4 the counts 0 to 8 give 0 1 2 3 4 3 2 1 0, so the end
        // frames are not shown twice in a row.
        frame = length - std::abs(length - within(2 * length));
        break;
    default:
        frame = std::clamp<Int64>(frame, 0, length);
    }
    return Int32(std::clamp<Int64>(first + frame, 0, INT32_MAX));
}

// Puts the frame in the place of the last number.
void setFrame(Filename& file, Int32 frame) {
    constexpr const char* kDigits = "0123456789";
    std::string name = file.GetFileString().ToUtf8(), number = std::to_string(frame);
    // The search starts at the last dot, so digits in the suffix are not taken for the frame
    // number.
    const std::size_t last = name.find_last_of(kDigits, name.rfind('.'));
    if (last == std::string::npos) return;
    // If the name begins with the digits, the search finds nothing and adding 1 wraps to 0, the
    // right start.
    const std::size_t start = name.find_last_not_of(kDigits, last) + 1, width = last + 1 - start;
    // Keeps the width of the old number: "shot_0098.png" with frame 7 becomes "shot_0007.png",
    // while a longer number simply makes the name longer.
    if (number.size() < width) number.insert(0, width - number.size(), '0');
    file.SetFile(name.replace(start, width, number));
}

Bool isSequence(const BaseContainer& parameters) {
    return parameters.GetInt32(firstFrame) != parameters.GetInt32(lastFrame);
}

Bool isFilm(const Filename& name) {
    return name.CheckSuffix("avi") || name.CheckSuffix("mov") || name.CheckSuffix("mp4");
}

} // namespace

Int32 readShownPicture(BaseBitmap& target, const BaseContainer& parameters, const InitRenderStruct& record) {
    Filename name = parameters.GetFilename(file), found;
    Int32 frame = -1;
    if (isSequence(parameters)) {
        frame = findFrame(parameters, record);
        // A film keeps its name and gets its frame through Init; for files the number goes into
        // the name as well.
        if (!isFilm(name)) setFrame(name, frame);
    }
    if (SearchTexture(record.documentPath, name, Filename(), found))
        name = found;
    else if (name.GetDirectory().IsEmpty())
        return imageResult::failed; // one of that name where the host was started is another picture
    return target.Init(name, frame);
}

void collectPictures(BaseShader& shader, AssetData& assets) {
    const BaseContainer& parameters = *shader.GetDataInstance();
    const Filename name = parameters.GetFilename(file);
    if (name.IsEmpty()) return;
    const std::size_t before = assets.GetAssets().size();
    if (isSequence(parameters) && !isFilm(name)) {
        constexpr Int64 kMostFrames = 100'000;
        const BaseDocument* document = shader.GetDocument();
        const Filename folder = document ? document->GetDocumentPath() : Filename();
        const Int64 first = parameters.GetInt32(firstFrame), last = parameters.GetInt32(lastFrame);
        // The limit keeps a huge range from causing as many file searches. Counting in 64 bits
        // lets the loop end even if the last frame is the largest Int32.
        for (Int64 frame = first; frame <= std::min(last, first + kMostFrames); ++frame) {
            Filename each = name, found;
            setFrame(each, Int32(frame));
            if (GeFExist(each) || SearchTexture(folder, each, Filename(), found)) assets.Add(each, &shader, file);
        }
    }
    // Films, single pictures and sequences without a file found are listed under the name as it is
    // stored, so a missing picture still turns up among the assets.
    if (assets.GetAssets().size() == before) assets.Add(name, &shader, file);
}

void renamePicture(BaseShader& shader, RenameAssetData& request) {
    BaseContainer& parameters = *shader.GetDataInstance();
    // Only an exact match is renamed; `changes` tells the sender how many places were altered.
    if (parameters.GetFilename(file) != request.oldName) return;
    parameters.SetFilename(file, request.newName);
    ++request.changes;
    shader.SetDirty(dirty::dirtyData);
}
