// What means nothing to the artist changes no picture. Each scene is rendered as it is and after each change that must
// not show, in processes of their own; the engine's noise is the same in each run, so most pairs are equal to the bit.
//
//   SCENES   random scenes by kind and seed, and files: "plain1-40,mixed7,hosts3-5,room.c4d"
//   CHANGES  names with commas; without any all, but for a part of those beside the live render
//   JOBS     renders side by side
//   SAMPLES  a pixel: more of them show whether a small difference is noise
//   KEEP     a folder in which the scenes and pictures of pairs that differ are left
#include "catalogues/pluginIds.h"
#include "render/aovs/aovList.h"
#include "res/description/VPrenderer.h"
#include "tests/endurance/neutralChanges.h"
#include "tests/support/pictureViewer.h"
#include "tests/support/renderData.h"
#include "viewer/images/imageTransfer.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <iostream>
#include <sstream>
#include <thread>

namespace {

using Lumora::NodeType;

constexpr unsigned kLongest = 600;                       // seconds, on a busy machine too
constexpr std::pair<const char*, NodeType> kPasses[] = { // in the order of the picture's layers
    {"diffuse", NodeType::diffuseAov},
    {"emitters", NodeType::emittersAov},
    {"environment", NodeType::environmentAov},
    {"reflection", NodeType::reflectionAov},
    {"refraction", NodeType::refractionAov},
    {"subsurface scattering", NodeType::subsurfaceScatteringAov},
    {"transmission", NodeType::transmissionAov},
    {"volume", NodeType::volumeAov},
    {"ambient occlusion", NodeType::aoAov},
    {"diffuse filter", NodeType::diffuseFilterInfoAov},
    {"index of refraction", NodeType::indexOfRefractionAov},
    {"normals", NodeType::normalTangentAov},
    {"opacity", NodeType::opacityAov},
    {"reflection filter", NodeType::reflectionFilterInfoAov},
    {"refraction filter", NodeType::refractionFilterInfoAov},
    {"roughness", NodeType::roughnessAov},
    {"transmission filter", NodeType::transmissionFilterInfoAov}};
constexpr std::size_t kImages = 1 + std::size(kPasses);
using Image = std::array<Float32, std::size_t(kWidth) * kHeight * 3>;

int numberFrom(const char* variable, int otherwise) {
    const char* const text = std::getenv(variable);
    return text ? std::atoi(text) : otherwise;
}
const Int32 kSamples = numberFrom("SAMPLES", 8);

// What a process hands back, in memory that it shares with its parent.
struct Outcome {
    enum State : Int32 { crashed, done, nothingToChange, failed };
    State state = crashed;
    char error[1000] = "";
    Bool hasPasses = false;
    std::array<Image, kImages> images;
};

// ---- In a process of its own

void readImage(const BaseBitmap& bitmap, Image& image) {
    for (Int32 y = 0; y < kHeight; ++y)
        bitmap.GetPixelCnt(0, y, kWidth, &image[std::size_t(y) * kWidth * 3], 3 * sizeof(Float32), colorMode::RGBFloat);
}

// All below each other.
void writeImages(const std::array<Image, kImages>& images, const std::string& path) {
    const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    bitmap->Init(kWidth, kHeight * Int32(kImages));
    for (Int32 y = 0; y < kHeight * Int32(kImages); ++y)
        bitmap->SetPixelCnt(0, y, kWidth, &images[std::size_t(y / kHeight)][std::size_t(y % kHeight) * kWidth * 3],
                            3 * sizeof(Float32), colorMode::RGBFloat);
    bitmap->Save(Filename(path), fileFormat::FILTER_PNG, nullptr, 0);
}

void setSamples(BaseDocument& document, Int32 samples) {
    enum : Int32 { directLighting = 3003, pathTracing = 3063, directNoiseStays = 3016, pathNoiseStays = 3073 };
    for (const Int32 id : {directLighting, pathTracing}) setRenderSetting(&document, id, samples);
    for (const Int32 id : {directNoiseStays, pathNoiseStays}) setRenderSetting(&document, id, 1); // at other times too
}

void renderFinal(BaseDocument& document, Int32 samples, Outcome& result) {
    RenderData* data = document.GetActiveRenderData();
    if (!data) data = addRenderData(&document);
    data->GetDataInstance()->SetFloat(renderDataParam::width, kWidth);
    data->GetDataInstance()->SetFloat(renderDataParam::height, kHeight);
    data->GetDataInstance()->SetInt32(renderDataParam::frameMode, frameMode::current);
    BaseVideoPost* videoPost = data->GetFirstVideoPost();
    if (!videoPost) {
        videoPost = BaseVideoPost::Alloc(pluginId::VPrenderer);
        data->InsertVideoPost(videoPost);
        for (const auto& [name, type] : kPasses) addRenderAov(videoPost, type);
        videoPost->GetDataInstance()->SetInt32(videoPostParam::infoSamples, samples);
        videoPost->GetDataInstance()->SetBool(videoPostParam::passesOn, true);
        videoPost->GetDataInstance()->SetBool(videoPostParam::passesToLayers, true);
    }
    if (renderFrames(&document) != renderResult::ok) throw std::runtime_error(viewerStatus().text.ToUtf8());
    const std::vector<ViewerPicture> pictures = viewerPictures();
    if (pictures.empty() || pictures.back().byHost) throw std::runtime_error("no picture");
    const MultipassBitmap& picture = *pictures.back().image;
    readImage(picture, result.images[0]);
    result.hasPasses = picture.GetLayerCount() == Int32(kImages);
    for (std::size_t i = 1; result.hasPasses && i < kImages; ++i)
        readImage(*picture.GetLayerNum(Int32(i)), result.images[i]);
}

void renderLive(Outcome& result, Bool isRunning) {
    if (!isRunning) startLiveRender();
    followEdits();
    Lumora::ApiChangeManager::update(); // which would come in a moment
    using Engine = Lumora::ApiRenderEngine;
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    if (!bench::waitUntil([&] {
            return Engine::getRenderImageChangeLevel() >= Engine::getCurrentChangeLevel() &&
                   Engine::getRenderResultStatistics().state == Lumora::resultState::finished &&
                   copyRenderToBitmap(image.get()) && image->GetBw() == kWidth;
        }))
        throw std::runtime_error("the live render does not end");
    readImage(*image, result.images[0]);
}

struct Task {
    std::string scene;
    const NeutralChange* change = nullptr; // none: the scene as it is
    Int32 samples = kSamples;

    // Where scene and picture are left; empty: nowhere.
    std::string file() const {
        const char* const folder = std::getenv("KEEP");
        if (!folder) return {};
        std::string name = std::filesystem::path(scene).stem().string() + (samples == kSamples ? "" : ", finer");
        if (change) name += ", " + change->name;
        return std::string(folder) + "/" + name;
    }
};

void run(const Task& task, Outcome& result) {
    const TestHome home;
    Session session({Filename(home.path)});
    String error;
    if (!session.LoadPlugin(Filename(kPlugins + "c4dLumora-R27"), error)) throw std::runtime_error(error.ToUtf8());
    RandomScene random(task.scene);
    OpenScene scene{.folder = home.path + "/scene", .random = random};
    random.open(scene.folder);
    scene.document = GetActiveDocument();
    setSamples(*scene.document, task.samples);
    if (task.change && !task.change->make(scene)) {
        result.state = Outcome::nothingToChange;
        return;
    }
    if (scene.picture != OpenScene::finalFrame && hasRenderer(*scene.document)) { // which may want other colours
        result.state = Outcome::nothingToChange;
        return;
    }
    bench::settle();
    const std::string kept = task.file();
    if (!kept.empty()) SaveDocument(scene.document, Filename(kept + ".c4d"));
    if (scene.picture == OpenScene::finalFrame)
        renderFinal(*scene.document, task.samples, result);
    else
        renderLive(result, scene.picture == OpenScene::runningLiveRender);
    if (!kept.empty()) writeImages(result.images, kept + ".png");
    result.state = Outcome::done;
}

// ---- The parent

class Process {
public:
    explicit Process(const Task& task)
        : result(new (mmap(nullptr, sizeof(Outcome), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0))
                     Outcome) {
        std::cout.flush();
        id = fork();
        if (id != 0) return;
        alarm(kLongest);
        try {
            run(task, *result);
        } catch (const std::exception& caught) {
            std::snprintf(result->error, sizeof result->error, "%s", caught.what());
            result->state = Outcome::failed;
        }
        _exit(0);
    }
    ~Process() {
        wait();
        munmap(result, sizeof(Outcome));
    }
    Process(const Process&) = delete;

    Bool hasEnded() {
        if (id > 0 && waitpid(id, nullptr, WNOHANG) == id) id = 0;
        return id == 0;
    }
    const Outcome& wait() {
        if (id > 0) waitpid(std::exchange(id, 0), nullptr, 0);
        return *result;
    }

private:
    Outcome* result;
    pid_t id = 0;
};

// ---- What counts as different

constexpr Int32 kBlock = 5, kColumns = kWidth / kBlock, kRows = kHeight / kBlock;
using Blocks = std::array<Float, std::size_t(kColumns) * kRows>;

// The mean of something over each block of pixels.
Blocks blocksOf(const std::function<Float(std::size_t)>& valueAt) {
    Blocks blocks{};
    for (Int32 y = 0; y < kRows * kBlock; ++y)
        for (Int32 x = 0; x < kColumns * kBlock; ++x)
            blocks[std::size_t(y / kBlock) * kColumns + std::size_t(x / kBlock)] +=
                valueAt((std::size_t(y) * kWidth + std::size_t(x)) * 3) / (kBlock * kBlock);
    return blocks;
}

struct Difference {
    Float most = 0;  // in grey levels of 255
    Float share = 0; // of the picture
};

// Blocks differ when it is more than noise; a render with twice the samples tells how much of that there is.
Difference compare(const Image& plain, const Image& finer, const Image& changed) {
    constexpr Float kLevels = 255, kLeast = 2, kCertain = 4;
    Difference difference;
    std::array<Bool, std::tuple_size_v<Blocks>> differs{};
    for (std::size_t color = 0; color < 3; ++color) {
        const Blocks noise = blocksOf([&](std::size_t i) { return std::pow(plain[i + color] - finer[i + color], 2); });
        const Blocks change = blocksOf([&](std::size_t i) { return changed[i + color] - plain[i + color]; });
        for (Int32 y = 0; y < kRows; ++y)
            for (Int32 x = 0; x < kColumns; ++x) {
                Float most = 0; // of the neighbours too
                for (Int32 v = std::max(y - 1, 0); v <= std::min(y + 1, kRows - 1); ++v)
                    for (Int32 u = std::max(x - 1, 0); u <= std::min(x + 1, kColumns - 1); ++u)
                        most = std::max(most, noise[std::size_t(v * kColumns + u)]);
                const auto block = std::size_t(y * kColumns + x);
                const Float beyond = kLevels * (std::abs(change[block]) - kCertain * 2 * std::sqrt(most) / kBlock);
                difference.most = std::max(difference.most, beyond);
                if (beyond > kLeast) differs[block] = true;
            }
    }
    difference.share = Float(std::ranges::count(differs, true)) / Float(differs.size());
    return difference;
}

// Empty: they look the same.
std::string describe(const Outcome& plain, const Outcome& finer, const Outcome& changed) {
    if (changed.state == Outcome::nothingToChange) return {};
    if (changed.state != Outcome::done)
        return std::string(" ") + (*changed.error ? changed.error : "it crashed, or did not end");
    std::ostringstream text;
    for (std::size_t i = 0; i < (changed.hasPasses ? kImages : 1); ++i) {
        const auto [most, share] = compare(plain.images[i], finer.images[i], changed.images[i]);
        if (share > 0)
            text << ' ' << (i == 0 ? "picture" : kPasses[i - 1].first) << " by " << std::lround(most) << " of 255 in "
                 << std::lround(std::ceil(share * 100)) << " %;";
    }
    return text.str();
}

// ---- What is asked for

std::vector<std::string> split(const char* text) {
    std::vector<std::string> words;
    std::istringstream stream(text);
    for (std::string word; std::getline(stream, word, ',');) words.push_back(word);
    return words;
}

std::vector<std::string> wantedScenes() {
    const char* text = std::getenv("SCENES");
    std::vector<std::string> scenes;
    for (const std::string& word : split(text ? text : "plain1,mixed1,hosts1")) {
        const std::size_t line = word.rfind('-'), number = word.find_last_not_of("0123456789", line - 1) + 1;
        if (line == std::string::npos || number >= line) {
            scenes.push_back(word);
            continue;
        }
        for (int seed = std::stoi(word.substr(number)); seed <= std::stoi(word.substr(line + 1)); ++seed)
            scenes.push_back(word.substr(0, number) + std::to_string(seed));
    }
    return scenes;
}

std::vector<NeutralChange> wantedChanges() {
    std::vector<NeutralChange> changes = objectChanges();
    for (const auto& more : {lookChanges(), hostChanges()}) changes.insert(changes.end(), more.begin(), more.end());
    if (const char* text = std::getenv("CHANGES")) {
        const std::vector<std::string> names = split(text);
        std::string known;
        std::erase_if(changes, [&](const NeutralChange& each) {
            known += "\n" + each.name;
            return std::ranges::count(names, each.name) == 0;
        });
        EXPECT_EQ(changes.size(), names.size()) << "There are:" << known;
    }
    return changes;
}

// A scene as it is, and after each change.
class Trial {
public:
    explicit Trial(const std::string& scene) : scene(scene) {
        start(nullptr);
        start(nullptr, 2 * kSamples);
    }
    void start(const NeutralChange* change, Int32 samples = kSamples) {
        static const auto jobs = std::size_t(numberFrom("JOBS", 3));
        static std::vector<std::shared_ptr<Process>> running; // of all trials
        while (running.size() >= jobs) {
            std::erase_if(running, [](const auto& process) { return process->hasEnded(); });
            if (running.size() >= jobs) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        tasks.push_back({scene, change, samples});
        renders.push_back(running.emplace_back(std::make_shared<Process>(tasks.back())));
    }
    void report() const {
        const Outcome &plain = renders[0]->wait(), &finer = renders[1]->wait();
        if (plain.state != Outcome::done || finer.state != Outcome::done) {
            ADD_FAILURE() << scene << " has no picture: " << plain.error;
            return;
        }
        for (std::size_t i = 2; i < tasks.size(); ++i) {
            const std::string difference = describe(plain, finer, renders[i]->wait());
            if (!difference.empty())
                ADD_FAILURE() << scene << ", " << tasks[i].change->name << ":" << difference;
            else if (const std::string kept = tasks[i].file(); !kept.empty())
                for (const char* ending : {".c4d", ".png"}) std::filesystem::remove(kept + ending);
        }
    }

private:
    std::string scene;
    std::vector<Task> tasks;
    std::vector<std::shared_ptr<Process>> renders;
};

} // namespace

TEST(SameLook, StaysWithoutReasonToChange) {
    const std::vector<NeutralChange> changes = wantedChanges();
    const std::vector<std::string> scenes = wantedScenes();
    // Without a choice each scene has some of the changes, and another one the others.
    const auto shareOf = [](const NeutralChange& change) -> std::size_t {
        constexpr std::size_t kOfTests = 12, kOfEdits = 4;
        if (std::getenv("CHANGES")) return 1;
        return !std::getenv("SCENES") ? kOfTests : change.name.starts_with("live: ") ? kOfEdits : 1;
    };
    std::unique_ptr<Trial> last; // is looked at while the next one renders
    for (std::size_t i = 0; i < scenes.size(); ++i) {
        auto next = std::make_unique<Trial>(scenes[i]);
        for (std::size_t k = 0; k < changes.size(); ++k)
            if (k % shareOf(changes[k]) == i % shareOf(changes[k])) next->start(&changes[k]);
        if (last) last->report();
        last = std::move(next);
    }
    if (last) last->report();
}
