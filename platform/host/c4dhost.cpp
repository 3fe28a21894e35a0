// The host as a program: loads a plug-in folder and a scene, lists them, or renders a picture as a user would.
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <map>
#include <optional>
#include <set>
#include <unistd.h>

#include "platform/host/program/resources.h"
#include "platform/host/steps.h"
#include "platform/host/testing.h"

namespace {

// Written by hand beside readOptions, which knows the same names: an option added or renamed there
// has to be changed here too.
constexpr const char* kUsage =
    "c4dhost [--plugin DIR] [--host 2023|26|25] [--home DIR] [--live PNG] [--render PNG] [--frame N] [--size WxH]\n"
    "        [--samples N] [--list] [SCENE] [-- MODULE ARGUMENTS]\n"
    "In their order, as often as wanted, before anything is rendered:\n"
    "        [--ratio N] [--command ID] [--step \"WHAT THE USER DOES\"] [--window SUBID PNG] [--screen PNG]\n"
    "        [--attributes NODE] [--save SCENE] [--materials FOLDER]\n"
    "A NODE is named as in the scene. Where several share a name, its kind stands before it: \"material Oak\".\n"
    "platform/host/README.md lists what the user can do.\n";

struct HostVersion {
    const char* name;
    Int32 number;
    const char* plugin; // folder of the build
};
// The first entry is the default, as Options::version starts out pointing at the beginning of this
// array. The name must match the value of --host exactly.
constexpr HostVersion kVersions[] = {
    {"2023", 2023100, "c4dLumora-R27"}, {"26", 26100, "c4dLumora-R26"}, {"25", 25100, "c4dLumora-R25"}};

// What is done with the open scene before anything is rendered.
struct Action {
    // A window action is a screen action with a window opened first; runNext lets the one fall
    // through into the other.
    enum Kind { ratio, command, step, attributes, window, screen, save, materials };
    Kind kind;
    std::string text; // a step, or the path of what is written
    // The ratio, the command's id or the window's sub id, depending on the kind. It stays 0 for a
    // screen, and savePicture gets that 0.
    Int32 number = 0;
};

// What the command line asks for. An empty text means that the option was not given, and run
// decides by that what to do.
struct Options {
    std::string plugin, home, live, render, scene;
    const HostVersion* version = kVersions;
    // Without a value the scene keeps its own setting. Width and height come only together, from
    // --size, and prepare relies on it: it tests the width and then reads both.
    std::optional<Int32> frame, samples, width, height;
    Bool list = false;
    std::vector<Action> actions;
    std::vector<std::string> moduleArguments;
};

// A status of its own for a missing renderer lets a calling script tell that case from a render
// that went wrong.
constexpr int kFailed = 1, kNoRenderer = 3; // exit status

// Thrown wherever the run cannot go on; main prints the text and returns the status. Failure{text}
// alone gives status 1.
struct Failure {
    std::string text;
    int status = kFailed;
};

// The whole text must be a number: with "12x" strtol stops at the x, so *end is not zero and the
// text is refused. Empty text needs its own test, because strtol makes 0 of it, which --frame
// would accept. Both limits are allowed values.
Int32 wholeNumber(const std::string& option, const std::string& text, Int32 least, Int32 most = 1000000) {
    char* end = nullptr;
    const long value = std::strtol(text.c_str(), &end, 10);
    if (text.empty() || *end || value < least || value > most)
        throw Failure{option + " takes a number from " + std::to_string(least) + " to " + std::to_string(most) +
                      ", not \"" + text + "\"."};
    return Int32(value);
}

Options readOptions(int count, char** texts) {
    const auto help = [] {
        std::cout << kUsage;
        std::exit(0);
    };
    if (count == 1) help();
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string option = texts[i];
        // Each call moves i on, so the loop does not see the value as an option. Whatever comes
        // next is taken, even if it begins with a dash.
        const auto value = [&]() -> std::string {
            if (i + 1 >= count) throw Failure{option + " needs a value."};
            return texts[++i];
        };
        // The suffix is compared in lower case, so "A.PNG" passes, and so does a path without a
        // suffix. Other suffixes are refused because save writes PNG whatever the name says.
        const auto picture = [&] {
            const std::string path = value();
            const std::string suffix = Filename(path).GetSuffix().ToLower().ToUtf8();
            if (!suffix.empty() && suffix != "png") throw Failure{option + " takes a PNG file, not \"" + path + "\"."};
            return path;
        };
        if (option == "--help" || option == "-h") help();
        if (option == "--") {
            // All that follows goes to the module unread, even words that look like options of
            // this program.
            options.moduleArguments.assign(texts + i + 1, texts + count);
            break;
        }
        if (option == "--plugin")
            options.plugin = value();
        else if (option == "--home")
            options.home = value();
        else if (option == "--live")
            options.live = picture();
        else if (option == "--render")
            options.render = picture();
        else if (option == "--frame")
            options.frame = wholeNumber(option, value(), -1000000);
        else if (option == "--samples")
            options.samples = wholeNumber(option, value(), 1);
        else if (option == "--list")
            options.list = true;
        else if (option == "--ratio")
            options.actions.push_back({Action::ratio, {}, wholeNumber(option, value(), 1)});
        else if (option == "--command")
            options.actions.push_back({Action::command, {}, wholeNumber(option, value(), 1, INT32_MAX)});
        else if (option == "--step")
            options.actions.push_back({Action::step, value()});
        else if (option == "--attributes")
            options.actions.push_back({Action::attributes, value()});
        else if (option == "--window") {
            // Read in a statement of its own, because the order counts. Within the braces below,
            // the picture stands before the number and would be evaluated first, and so would take
            // the sub id for its path.
            const Int32 subId = wholeNumber(option, value(), 0);
            options.actions.push_back({Action::window, picture(), subId});
        } else if (option == "--screen")
            options.actions.push_back({Action::screen, picture()});
        else if (option == "--save")
            options.actions.push_back({Action::save, value()});
        else if (option == "--materials")
            options.actions.push_back({Action::materials, value()});
        else if (option == "--size") {
            const std::string size = value();
            // "640x480" is cut at 3 into "640" and "480". In "640x480x2" the second part is
            // "480x2", which wholeNumber refuses.
            const std::size_t cross = size.find('x');
            if (cross == std::string::npos) throw Failure{"--size takes WIDTHxHEIGHT, not \"" + size + "\"."};
            options.width = wholeNumber(option, size.substr(0, cross), 1);
            options.height = wholeNumber(option, size.substr(cross + 1), 1);
        } else if (option == "--host") {
            const std::string name = value();
            const auto found = std::find_if(std::begin(kVersions), std::end(kVersions),
                                            [&](const HostVersion& each) { return name == each.name; });
            if (found == std::end(kVersions)) throw Failure{"--host takes 2023, 26 or 25, not \"" + name + "\"."};
            options.version = found;
        } else if (option.rfind("-", 0) == 0) {
            // A scene whose name begins with a dash ends up here too; written as "./-name" it is
            // taken for a scene.
            throw Failure{"Unknown option " + option + "."};
        } else if (!options.scene.empty()) {
            throw Failure{"One scene at a time: " + options.scene + ", " + option + "."};
        } else {
            options.scene = option;
        }
    }
    // Only the command line counts here: a scene that one of the actions would open does not help.
    if (options.scene.empty() && (!options.live.empty() || !options.render.empty()))
        throw Failure{"There is no scene to render."};
    return options;
}

// The folder of one run, gone with it unless somebody named one.
class Home {
public:
    explicit Home(const std::string& named) : path(named), ownFolder(named.empty()) {
        if (ownFolder) {
            // mkdtemp replaces the six X in the text itself, so the pattern must be writable and
            // holds the real path afterwards.
            std::string pattern = (std::filesystem::temp_directory_path() / "c4dhost-XXXXXX").string();
            if (!mkdtemp(pattern.data())) throw Failure{"No folder can be made in " + pattern + "."};
            path = pattern;
        }
        std::error_code error;
        // A folder that exists already is no error, so a named home can be used again and the one
        // just made passes as well.
        std::filesystem::create_directories(path, error);
        if (error) throw Failure{"The folder " + path.string() + " cannot be made."};
        // Made absolute so that the path still holds if the working directory changes.
        path = std::filesystem::absolute(path);
        // Whoever reads this variable must be loaded later; run therefore makes the Home before it
        // loads the plug-in. The 1 replaces a value that was set outside.
        setenv("LUMORA_HOME", path.c_str(), 1);
    }
    ~Home() {
        std::error_code error;
        // The form with an error code does not throw for files that cannot be removed; an
        // exception from a destructor would end the program.
        if (ownFolder) std::filesystem::remove_all(path, error);
    }

    std::filesystem::path path;

private:
    Bool ownFolder;
};

// ---- Listing

void listPlugins() {
    for (const Registration& each : registrations()) {
        if (each.name.IsEmpty() && findCustomGui(each.id)) continue; // the library of a custom GUI is part of it
        std::cout << each.kind << "  " << each.id << "  " << each.name.ToUtf8() << "\n";
    }
}

// Goes along the siblings in a loop and calls itself only for children, so the calls nest as deep
// as the tree, however many objects stand side by side. At depth 2 a line is indented by four
// spaces.
void listObjects(const BaseObject* object, Int32 depth) {
    for (; object; object = object->GetNext()) {
        std::cout << std::string(2 * depth, ' ') << object->GetTypeName().ToUtf8() << " \""
                  << object->GetName().ToUtf8() << "\"";
        // The first tag opens the bracket and each further one puts a comma before itself, as in "
        // [A, B]". An object without tags gets no brackets.
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
            std::cout << (tag == object->GetFirstTag() ? "  [" : ", ") << tag->GetTypeName().ToUtf8();
        std::cout << (object->GetFirstTag() ? "]\n" : "\n");
        listObjects(object->GetDown(), depth + 1);
    }
}

void listScene(const BaseDocument& document) {
    std::cout << document.GetName().ToUtf8() << "\n";
    listObjects(document.GetFirstObject(), 1);
    for (BaseMaterial* material = document.GetFirstMaterial(); material; material = material->GetNext())
        std::cout << "  material " << material->GetTypeName().ToUtf8() << " \"" << material->GetName().ToUtf8()
                  << "\"\n";
}

// ---- The scene as the options want it

constexpr Int32 kRenderer = 1029525; // the module's video post
// Where the module keeps the number of samples of each of its kernels.
constexpr Int32 kMaxSamples[] = {3003, 3024, 3063, 3086, 3904};

// Sets the number for all kernels, so it need not be known which of them the settings choose.
void setSamples(BaseContainer& settings, Int32 samples) {
    for (Int32 id : kMaxSamples) settings.SetInt32(id, samples);
}

void setSamples(BaseDocument& document, Int32 samples) {
    // This is a copy: the changes reach the document only when SetContainer puts it back below.
    BaseContainer settings = document.GetDataInstance()->GetContainer(documentParam::renderSettings);
    setSamples(settings, samples);
    document.GetDataInstance()->SetContainer(documentParam::renderSettings, settings);
}

// Never comes back empty-handed: a document without active render settings gets new ones, inserted
// and made active. Calling this can therefore change the document.
RenderData& renderDataOf(BaseDocument& document) {
    RenderData* data = document.GetActiveRenderData();
    if (data) return *data;
    data = RenderData::Alloc();
    document.InsertRenderData(data);
    document.SetActiveRenderData(data);
    return *data;
}

// Looks for the module's entry in the render settings and adds one if there is none. When Alloc
// yields nothing, the module cannot render for the picture viewer, and the run ends with the
// status for that.
BaseVideoPost& videoPostOf(RenderData& data) {
    for (BaseVideoPost* each = data.GetFirstVideoPost(); each; each = each->GetNext()) {
        if (each->GetType() == kRenderer) return *each;
    }
    BaseVideoPost* made = BaseVideoPost::Alloc(kRenderer);
    if (!made) throw Failure{"The module brings no renderer for the picture viewer.", kNoRenderer};
    data.InsertVideoPost(made);
    return *made;
}

// Puts size and frame into the document before it is used. run calls this a second time if the
// actions have brought another document to the front.
void prepare(BaseDocument& document, const Options& options) {
    RenderData& data = renderDataOf(document);
    BaseContainer& settings = *data.GetDataInstance();
    if (options.width) {
        settings.SetFloat(renderDataParam::width, *options.width);
        settings.SetFloat(renderDataParam::height, *options.height);
    }
    if (options.frame) {
        // A frame number means a time only together with a frame rate: frame 50 at 25 frames a
        // second is two seconds.
        document.SetTime(BaseTime(*options.frame, document.GetFps()));
        // Without this the frames named in the settings would be rendered, not the one asked for.
        settings.SetInt32(renderDataParam::frameMode, frameMode::current);
    }
    EventAdd();
    bench::settle();
}

void save(const BaseBitmap& image, const std::string& path) {
    if (image.Save(Filename(path), fileFormat::FILTER_PNG, nullptr, saveFlag::SAVEBIT_ALPHA) !=
        imageResult::IMAGERESULT_OK)
        throw Failure{"The picture cannot be written to " + path + "."};
}

// Before hours of rendering, not after them.
void needPlace(const std::string& path) {
    // The path is made absolute first because a plain "out.png" has an empty parent path. A file
    // that is there already is no obstacle, but a folder of that name is.
    if (access(std::filesystem::absolute(path).parent_path().c_str(), W_OK) != 0 || std::filesystem::is_directory(path))
        throw Failure{"The picture cannot be written to " + path + "."};
}

// Ctrl-C stops a render, and what is done is kept. Pressed again, it ends the program at once.
class StopKey {
public:
    StopKey() : before(std::signal(SIGINT, press)) {
        // If Ctrl-C was ignored when the program started, as for a job in the background, it stays
        // ignored.
        if (before == SIG_IGN) std::signal(SIGINT, SIG_IGN);
    }
    // From here on Ctrl-C does again what it did before the render.
    ~StopKey() { std::signal(SIGINT, before); }
    Bool isPressed() const { return pressed; }
    // A signal handler must not throw, so it only leaves a mark and the waiting loops ask here.
    // They save what they have first, because this call leaves the loop.
    void check() const {
        if (pressed) throw Failure{"The render was stopped."};
    }

private:
    static void press(int) {
        pressed = 1;
        // Back to the default action, so that the next press ends the program even if the loop
        // hangs and no longer asks.
        std::signal(SIGINT, SIG_DFL);
    }
    // Static because a signal handler is a plain function without an object, and of the type that
    // a handler may write. It is never set back.
    static inline volatile std::sig_atomic_t pressed = 0;
    void (*const before)(int);
};

// One line that changes in place; where nobody looks on, a new one now and then.
class Progress {
public:
    ~Progress() { clear(); }
    void show(const String& text) {
        constexpr Float64 kPause = 10000; // milliseconds
        const Float64 now = GeGetMilliSeconds();
        // On a terminal each new text is shown at once. Elsewhere the first one is, and then at
        // most one in ten seconds: after a line at 0 s, a new text at 4 s is dropped and one at 10
        // s gets through. A dropped text does not become the last one.
        if (text.IsEmpty() || text == last || (!inPlace && !last.IsEmpty() && now - shown < kPause)) return;
        last = text;
        shown = now;
        // Return and the erase sequence clear the line on a terminal. Progress goes to the error
        // output, so the standard output carries the names of the files.
        std::cerr << (inPlace ? "\r\33[K" : "") << text.ToUtf8() << (inPlace ? "" : "\n") << std::flush;
    }
    void tell(const std::string& file) { // what is done
        // Both outputs may share one terminal; without this the file name would be written into
        // the progress line.
        clear();
        std::cout << file << std::endl;
    }

private:
    void clear() {
        if (inPlace && !last.IsEmpty()) std::cerr << "\r\33[K" << std::flush;
    }

    const Bool inPlace = isatty(STDERR_FILENO);
    String last;
    Float64 shown = 0;
};

// ---- Picture viewer

// Those of a film have their frame in their names.
std::string nameOf(const ViewerPicture& picture, const std::filesystem::path& path) {
    if (!picture.ofFilm) return path.string();
    char number[16];
    // "shot.png" becomes "shot0007.png" for frame 7. Four digits are the least, not the most:
    // frame 12345 keeps all five. The buffer holds the longest Int32 with its sign.
    std::snprintf(number, sizeof number, "%04d", picture.frame);
    std::filesystem::path file = path;
    return file.replace_filename(path.stem().string() + number + path.extension().string()).string();
}

// Each picture when it is done: a long render may end early, and make more of them than fit into memory. False: none
// came.
Bool saveNewPictures(const std::string& path, Progress& progress) {
    const std::vector<ViewerPicture> pictures = viewerPictures();
    for (const ViewerPicture& picture : pictures) {
        // A picture that the host rendered by itself shows that the module was not used, so it is
        // not saved as a result.
        if (picture.byHost) throw Failure{"The module does not render into the picture viewer.", kNoRenderer};
        const std::string file = nameOf(picture, path);
        save(*picture.image, file);
        progress.tell(file);
    }
    // Only as many are forgotten as were saved above; one that arrives in the meantime is left for
    // the next call.
    forgetViewerPictures(pictures.size());
    return !pictures.empty();
}

// What plug-ins said has failed, from this line of the console on, each once: a film may lack files of many frames.
// Empty: nothing.
std::string findFailures(std::size_t first = 0) {
    const std::vector<String> lines = consoleLines();
    std::set<std::string> told;
    std::string failures;
    for (std::size_t i = first; i < lines.size(); ++i)
        if (const std::string line = lines[i].ToUtf8(); lines[i].Contains("(failed)") && told.insert(line).second)
            failures += (failures.empty() ? "" : "\n") + line;
    return failures;
}

void renderFrames(BaseDocument& document, const Options& options) {
    needPlace(options.render);
    // Adds the renderer to the settings if the scene lacks it, so this has to happen before the
    // render starts.
    BaseVideoPost& videoPost = videoPostOf(renderDataOf(document));
    if (options.samples) { // the renderer has settings of its own, or follows those of the document
        setSamples(*videoPost.GetDataInstance(), *options.samples);
        setSamples(document, *options.samples);
    }
    // Pictures left from the actions must not be saved as results of this render.
    forgetViewerPictures(viewerPictures().size());
    // Remembers where the console stands, so that failures from before the render are not given as
    // its reason.
    const std::size_t said = consoleLines().size();
    String error;
    if (!startPictureViewerRender(&document, &error)) throw Failure{"The render did not start: " + error.ToUtf8()};
    Bool any = false;
    {
        Progress progress;
        const StopKey stop;
        bench::waitUntil(
            [&] {
                // Asked before the pictures are fetched. The other way round, a picture finished
                // between the two calls would be missed, as the loop ends when this was false.
                const Bool busy = pictureViewerBusy();
                progress.show(viewerStatus().text);
                any |= saveNewPictures(options.render, progress);
                stop.check();
                return !busy;
            },
            1e12);
    }
    const ViewerStatus status = viewerStatus();
    // Both are needed: a render can end well without a picture when its settings name no frames.
    if (status.result == renderResult::ok && any) return;
    // The most telling reason wins: first what plug-ins reported during this render, then the case
    // of no frames, then the viewer's own text, and a general phrase last.
    std::string reason = findFailures(said);
    if (reason.empty() && status.result == renderResult::ok) reason = "the render settings name no frames.";
    if (reason.empty()) reason = status.text.IsEmpty() ? "the render failed." : status.text.ToUtf8();
    throw Failure{(any ? "The render ended early: " : "No picture came: ") + reason};
}

// ---- Live viewer, driven through the module's broadcast messages

namespace live {

enum : Int32 { command = 11, first = 12, second = 13 }; // entries of the message
enum : Int32 { setResolution = 100, start = 101, closeViewer = 107, takeImages = 104, reportState = 108 };
// The order of the values counts: renderLive compares with < and takes all below ready for a
// viewer that cannot render.
enum : Int32 { ready = 2, exporting = 4, rendering = 5, finished = 6 };
enum : Int32 { openViewer = 1029499, startRender = 1031193 }; // commands of the host's menu

// Only the newest image is kept. It lives outside the functions because answer is called as a
// plain function and has no object to store it in.
AutoFree<BaseBitmap> image;
Int32 images = 0, state = 0;

// What the module calls back with: a new image, or its state.
void answer(Int32 type, BaseContainer* data) {
    // Entry 1 holds the state for type 2 and a bitmap for type 1; other types change nothing.
    if (type == 2) state = data->GetInt32(1);
    const auto* shown = type == 1 ? static_cast<const MultipassBitmap*>(data->GetPointer(1)) : nullptr;
    if (!shown) return;
    image.reset(BaseBitmap::Alloc());
    // The image is copied because the bitmap belongs to the module, while this one is still saved
    // after the call.
    shown->CopyTo(image.get());
    ++images;
}

// The entry `first` has two uses: it carries the callback if there is one, and otherwise the
// width.
void send(Int32 number, const void* callback = nullptr, Int32 width = 0, Int32 height = 0) {
    BaseContainer message;
    message.SetInt32(command, number);
    if (callback)
        message.SetPointer(first, callback);
    else
        message.SetInt32(first, width);
    message.SetInt32(second, height);
    BroadcastPluginMessage(pluginMessage::moduleBroadcast, &message);
}

Int32 askState() {
    // Cleared before asking, so that no answer reads as 0 and not as the state of the last time.
    // This counts on the module calling back before the broadcast returns.
    state = 0;
    send(reportState, reinterpret_cast<const void*>(&answer));
    return state;
}

} // namespace live

void renderLive(BaseDocument& document, const Options& options) {
    needPlace(options.live);
    CallCommand(live::startRender);
    CallCommand(live::openViewer);
    bench::settle();
    if (live::askState() < live::ready) throw Failure{"The module has no live viewer that renders.", kNoRenderer};
    if (options.samples) setSamples(document, *options.samples); // the module has given it settings by now
    const BaseContainer& size = *renderDataOf(document).GetDataInstance();
    live::send(live::setResolution, nullptr, Int32(size.GetFloat(renderDataParam::width)),
               Int32(size.GetFloat(renderDataParam::height)));
    // The callback is handed over before the start, so that the first image already finds
    // somewhere to go.
    live::send(live::takeImages, reinterpret_cast<const void*>(&live::answer));
    live::send(live::start);

    constexpr Float64 kStartTime = 20000; // milliseconds
    // The test asks for the state once and then looks at the stored answer, so a render that is
    // already finished counts as started. After 20 seconds a scene still being exported counts
    // too, since a large one may take longer.
    const Bool started =
        bench::waitUntil([] { return live::askState() == live::rendering || live::state == live::finished; },
                         kStartTime) ||
        live::state == live::exporting;
    if (!started) throw Failure{"The live render did not start."};
    // The picture grows on the disk too.
    constexpr Float64 kSavePause = 5000;
    const Float64 start = GeGetMilliSeconds();
    // Starts at the beginning of the render, so the first save comes after more than five seconds.
    Float64 saved = start;
    {
        Progress progress;
        const StopKey stop;
        bench::waitUntil(
            [&] {
                const Int32 state = live::askState();
                const Float64 now = GeGetMilliSeconds();
                progress.show(state == live::exporting
                                  ? String("Sending the scene")
                                  : "Rendering, " + String::IntToString(Int32((now - start) / 1000)) + " s");
                // A pressed Ctrl-C saves at once, whatever the pause, because the check below then
                // leaves the loop with an exception.
                if (live::image && (now - saved > kSavePause || stop.isPressed())) {
                    save(*live::image, options.live);
                    saved = now;
                }
                stop.check();
                // Any other state ends the wait, also an unexpected one or no answer; whether it
                // went well is judged after the loop.
                return state != live::exporting && state != live::rendering;
            },
            1e12);
    }
    if (live::state == live::finished)
        live::send(live::takeImages, reinterpret_cast<const void*>(&live::answer)); // the last
    bench::settle();
    // Sent before the result is judged, so the viewer is closed also when no picture came.
    live::send(live::closeViewer);
    if (live::state != live::finished || !live::image) throw Failure{"No picture came from the live viewer."};
    save(*live::image, options.live);
    std::cout << options.live << "\n";
    // Freed here while the host still runs; as a global it would otherwise last until after the
    // session in run has ended.
    live::image.reset();
}

// ---- Windows and commands

// From a saved layout, as the user finds it after a start; there is no telling to which command it belongs.
void openWindow(Int32 subId) {
    // Tries the registered commands one after the other until the window is there. The look at the
    // top of the loop checks what the previous command did, and the one after the loop checks the
    // last.
    for (const Registration& each : registrations()) {
        if (bench::findWindow(subId)) return;
        if (findCommand(each.id)) bench::restoreWindow(each.id, {subId});
        bench::settle();
    }
    if (!bench::findWindow(subId)) throw Failure{"No command opens a window " + std::to_string(subId) + "."};
}

// The thumbnails that the material manager shows. Classes may take their time.
void saveThumbnails(BaseDocument& document, const std::filesystem::path& folder) {
    // Sixty letters are at most 240 bytes, which leaves room for a number and ".png" within the
    // 255 bytes that common file systems allow for a name.
    constexpr Int32 kLongestName = 60; // letters, of which each may take four bytes
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) throw Failure{"The folder " + folder.string() + " cannot be made."};
    std::map<std::string, int> taken;
    for (BaseMaterial* material = document.GetFirstMaterial(); material; material = material->GetNext()) {
        const BaseBitmap* thumbnail = nullptr;
        // Each material gets up to ten seconds; after that the pointer is still null and the run
        // fails below.
        bench::waitUntil([&] { return (thumbnail = materialThumbnail(material)) != nullptr; }, 10000);
        std::string name = material->GetName().Left(kLongestName).ToUtf8();
        // A slash would be read as a folder.
        std::replace(name.begin(), name.end(), '/', '-');
        if (name.empty()) name = "unnamed";
        // The first "Oak" keeps its name, as the count before it is 0; the next becomes "Oak (2)".
        // Counting comes after cutting and replacing, so names that only become equal there are
        // told apart as well.
        if (const int before = taken[name]++) name += " (" + std::to_string(before + 1) + ")";
        if (!thumbnail) throw Failure{"The material " + name + " has no thumbnail."};
        save(*thumbnail, (folder / (name + ".png")).string());
        std::cout << (folder / (name + ".png")).string() << "\n";
    }
}

// The attribute view of one node.
class AttributeWindow : public GeDialog {
public:
    // The node is not owned and must outlive the window.
    explicit AttributeWindow(BaseList2D* node) : node(node) {}
    Bool CreateLayout() override {
        constexpr Int32 kView = 1000, kWidth = 420, kHeight = 700;
        SetTitle(node->GetName());
        GroupBegin(0, layoutFlag::fillBoth, 1);
        auto* view = static_cast<DescriptionGui*>(
            AddCustomGui(kView, customGui::CUSTOMGUI_DESCRIPTION, {}, layoutFlag::fillBoth, kWidth, kHeight, {}));
        GroupEnd();
        view->ShowNode(node, GetActiveDocument());
        return true;
    }

private:
    BaseList2D* node;
};

class Actions {
public:
    // An action that opens a modal window does not return until it is closed, so the loop in run
    // is stuck. The handler set here carries on from the same position in the list meanwhile. The
    // list is only referred to and must outlive this object.
    explicit Actions(const std::vector<Action>& all) : all(all) {
        // A modal window gets what comes next, until it is closed.
        answerModal([this](GeDialog& dialog) {
            try {
                while (dialog.IsOpen() && hasNext()) runNext();
            } catch (const Failure& caught) { // it must not pass through the module
                // Kept for run, which throws it once the modal window has returned. Moving to the
                // end of the list stops both loops.
                failure = caught;
                // Plain `all` would name the constructor's parameter here, which the lambda does
                // not capture.
                next = this->all.size();
            }
        });
    }
    // The handler holds a pointer to this object and must not be left behind.
    ~Actions() { answerModal(nullptr); }

    void run() {
        while (hasNext()) runNext();
        if (failure) throw *failure;
    }

private:
    Bool hasNext() const { return next < all.size() && !quitAsked(); }
    void runNext() {
        // Counted on before the action runs: if it opens a modal window, the handler goes on with
        // the action after it and does not repeat this one.
        const Action& action = all[next++];
        std::string error;
        switch (action.kind) {
        case Action::ratio:
            setScreenRatio(action.number);
            break;
        case Action::command:
            CallCommand(action.number);
            break;
        case Action::step:
            if (!user.act(action.text, error)) throw Failure{error};
            break;
        case Action::attributes:
            showAttributes(action.text);
            break;
        case Action::window:
            openWindow(action.number);
            [[fallthrough]];
        case Action::screen:
            if (!user.savePicture(action.number, action.text))
                throw Failure{"The picture cannot be written to " + action.text + "."};
            std::cout << action.text << "\n";
            break;
        case Action::materials:
            saveThumbnails(*GetActiveDocument(), action.text);
            break;
        case Action::save:
            if (!SaveDocument(GetActiveDocument(), Filename(action.text)))
                throw Failure{"The scene cannot be written to " + action.text + "."};
            std::cout << action.text << "\n";
            break;
        }
        // After each action, so that the next one meets a host that has dealt with this one.
        bench::settle();
    }

    void showAttributes(const std::string& name) {
        BaseDocument* document = GetActiveDocument();
        // Asking for the renderer by its number adds it to the render settings first, so that
        // findNode can find it.
        if (name == std::to_string(kRenderer)) videoPostOf(renderDataOf(*document)); // few scenes bring it
        BaseList2D* node = bench::findNode(document, name, bench::NodeChoice::all);
        if (!node) throw Failure{"The scene has no node \"" + name + "\"."};
        // The windows stay open until the Actions object goes, so later steps and pictures can use
        // them.
        views.push_back(std::make_unique<AttributeWindow>(node));
        views.back()->Open(dialogType::DLG_TYPE_ASYNC, 0);
    }

    const std::vector<Action>& all;
    std::size_t next = 0;
    std::optional<Failure> failure;
    bench::User user;
    std::vector<std::unique_ptr<AttributeWindow>> views;
};

// What plug-ins warned of, each once, also when the run fails.
class Warnings {
public:
    // Collected at the end of the run. As run declares this before the session, it is destroyed
    // after it and sees lines printed while the host closes.
    ~Warnings() {
        std::set<std::string> told;
        for (const String& each : consoleLines()) {
            const std::string line = each.ToUtf8();
            if (line.find("(warning") != std::string::npos && told.insert(line).second) std::cerr << line << "\n";
        }
    }
};

// The order of the first three objects counts: they go in reverse, so the session ends first, then
// the warnings are printed, and the folder is removed last.
void run(const Options& options) {
    const Home home(options.home);
    const Warnings warnings;
    Session session({Filename(home.path.string()), options.version->number, true, options.moduleArguments});
    const std::filesystem::path build = std::filesystem::path(libraryFolder()).parent_path();
    const std::string plugin =
        options.plugin.empty() ? (build / "plugins" / options.version->plugin).string() : options.plugin;
    String error;
    if (!session.LoadPlugin(Filename(plugin), error)) throw Failure{error.ToUtf8()};
    if (options.list) listPlugins();
    // Loading the plug-in, and listing it if wanted, was then the whole task.
    if (options.scene.empty() && options.actions.empty()) return;

    // Actions without a scene get an empty document to work on.
    if (options.scene.empty())
        InsertDocument(BaseDocument::Alloc());
    else if (!LoadFile(Filename(std::filesystem::absolute(options.scene).string()), &error))
        throw Failure{error.ToUtf8()};
    // Kept only to compare addresses; the actions may have closed this document, so it must not be
    // read through later.
    const BaseDocument* const first = GetActiveDocument();
    prepare(*GetActiveDocument(), options);
    // A temporary object: its windows and the handler for modal windows are gone before any
    // rendering starts.
    Actions(options.actions).run();
    if (!quitAsked()) {
        BaseDocument& document = *GetActiveDocument();
        if (&document != first) prepare(document, options); // which took its place
        // The listing is what happens when a scene is given and nothing else is asked for.
        if (options.live.empty() && options.render.empty() && options.actions.empty()) listScene(document);
        if (!options.live.empty()) renderLive(document, options);
        if (!options.render.empty()) renderFrames(document, options);
    }
    // Looks through the whole console, so a failure reported at any time gives a bad exit status
    // even when all pictures were written.
    if (const std::string failures = findFailures(); !failures.empty()) throw Failure{failures};
}

} // namespace

int main(int count, char** texts) {
    try {
        // Reading the options stands inside the try as well, so a wrong option is reported like
        // any other failure.
        run(readOptions(count, texts));
        return 0;
    } catch (const Failure& failure) {
        std::cerr << "c4dhost: " << failure.text << "\n";
        return failure.status;
    }
}
