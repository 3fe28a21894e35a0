#include "viewer/infoBar.h"

#include "core/lumoraLive.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "gui/bitmapTools.h"
#include "scene/engineScene.h"
#include "scene/motion/motionProcessor.h"
#include "settings/settings.h"
#include "viewer/renderView.h"

#include <algorithm>
#include <cmath>

using Lumora::ApiRenderEngine;

namespace {

enum InfoLevel : Int32 { infoOff, infoLine, infoMemory, infoDevices };

String number(Int64 value) {
    return String::IntToString(value);
}
String pair(const String& first, const String& second) {
    return first + "/" + second;
}
Int32 scaled(Int32 length, Float scale) {
    return Int32(std::lround(length * scale));
}

// One background with texts on it.
class Strip {
public:
    explicit Strip(const BaseBitmap& background, Int32 fontSize, Int32 room = INT32_MAX) : room(room) {
        BaseContainer font;
        GeClipMap::GetDefaultFont(font);
        background.CopyTo(bitmap.get());
        map->Init(bitmap.get());
        map->SetFont(&font, fontSize);
        map->SetDrawMode(1, 255);
        map->BeginDraw();
    }
    Int32 write(Int32 x, Int32 y, const String& label, const String& value) {
        return drawInfoTexts(map.get(), x, y, label, value, {});
    }
    // Behind what was added before, unless the view ends before it does.
    void add(const char* label, const String& value, Int32 y) {
        constexpr Int32 kGap = 40, kGrid = 32;
        const Int32 end = next + map->GetTextWidth(label) + map->GetTextWidth(value);
        if (end <= room) write(next, y, label, value);
        next = (end + kGap) / kGrid * kGrid;
    }
    GeClipMap& operator*() { return *map; }
    void show(GeUserArea& view, Int32 y, Float scale) {
        constexpr Int32 kMode = blit::blitScaled | blit::blitAlpha | blit::blit512;
        map->EndDraw();
        const Int32 width = bitmap->GetBw(), height = bitmap->GetBh();
        view.DrawBitmap(bitmap.get(), 0, y, scaled(width, scale), scaled(height, scale), 0, 0, width, height, kMode);
    }

private:
    AutoFree<BaseBitmap> bitmap{BaseBitmap::Alloc()};
    AutoFree<GeClipMap> map{GeClipMap::Alloc()};
    const Int32 room; // pixels of the background that show
    Int32 next = 0;
};

// Names of devices begin with their maker.
String shortenDeviceName(const String& name) {
    for (const char* maker : {"GeForce ", "Quadro ", "NVIDIA "})
        if (const Int32 at = name.FindFirst(maker); at >= 0) return name.SubStr(at + String(maker).GetLength());
    return name;
}

} // namespace

// ---- The line over the image

String getCheckLine() {
    const lumoraLive& live = *liveController;
    const Int32 status = live.exportStatus;
    String text = " Check:" + pair(formatDuration(live.checkOthersMs), formatDuration(engineScene->checkTimer.elapsed));
    if (status == exportGeometry) text += " Meshing";
    if (status == exportMaterials) text += " Mats";
    if (status >= exportUpdating) {
        text += " MeshGen:" + formatDuration(engineScene->meshTimer.elapsed);
        text += status == exportUpdating ? " Updating" : " Update";
        text += " " + exportFlagsText(live.exportFlags) + formatDuration(live.updateTimer.elapsed);
    }
    if (const Int32 meshes = engineScene->meshCount) text += " Mesh:" + number(meshes);
    if (status > exportUpdating) text += " Nodes:" + number(Int64(live.rootItems.size()));
    text += " Movable:" + number(engineScene->linkers[1].count());
    if (const Int32 moving = live.motionProcessor->usedCount()) text += " Mot:" + number(moving);
    return text;
}

// ---- The strips

struct InfoBar::Frame {
    GeUserArea& view;
    Int32 fontSize;
    Float scale;
    Int32 top; // of what is drawn so far
    Int32 right = 0;

    void stack(Strip& strip, const BaseBitmap& background) {
        top -= scaled(background.GetBh(), scale);
        right = std::max(right, scaled(background.GetBw(), scale));
        strip.show(view, top, scale);
    }
};

const BaseBitmap* InfoBar::load(AutoFree<BaseBitmap>& background, const char* name) {
    if (!background) background.reset(LoadIcon(name));
    return background && background->GetBw() > 0 ? background.get() : nullptr;
}

void InfoBar::drawStatistics(Frame& frame, Float progress) {
    constexpr Int32 kTextTop = 5, kBarTop = 41, kBarHeight = 10;
    const RenderStatusText status = getRenderStatusText(Lumora::renderPass::beauty, pluginPrefs->infoBarMode);
    const RenderStats& stats = status.stats;
    Strip strip(*line, frame.fontSize, Int32(frame.view.GetWidth() / frame.scale));
    const auto add = [&](const char* label, const String& value) { strip.add(label, value, kTextTop); };
    add("Rendering: ", status.percent);
    add("Ms/sec: ", status.speed);
    add("Time: ", status.time);
    add("Spp/maxspp: ", status.samples);
    add("Tri: ", pair(formatCount(stats.triangleCount2), formatCount(stats.triangleCount)));
    add("Mesh: ", formatCount(stats.meshCount));
    add("Hair: ", formatCount(stats.hairCount));
    frame.stack(strip, *line);
    const Int32 end = std::exchange(frame.right, 0), width = frame.view.GetWidth(); // it lies below the pass buttons
    if (end < width) // goes on to the edge of a wide view
        frame.view.DrawBitmap(line.get(), end, frame.top, width - end, scaled(line->GetBh(), frame.scale), 0, 0,
                              line->GetBw(), line->GetBh(), blit::blitScaled);
    if (progress <= 0) return;
    frame.view.SetPen(Vector(68, 220, 97) / 255);
    const Int32 y = Int32(kBarTop * frame.scale + frame.top);
    frame.view.FillRect(1, y, Int32(width * std::min(progress, 1.0)) - 1, y + Int32(kBarHeight * frame.scale));
}

// Red until the other machines have the scene.
void InfoBar::drawNetwork(Frame& frame) {
    constexpr Float64 kMega = 1 << 20;
    const BaseBitmap* background = load(device, "info-bar-gpu.png");
    if (!background || !liveController->engineStarted || !Lumora::ApiNetRenderManager::isEnabled()) return;
    const std::lock_guard guard(liveController->netLock);
    const Lumora::NetRenderStatus& net = liveController->netStatus;
    const Bool isSending = net.bytesSent < net.bytesTotal;
    Strip strip(*background, frame.fontSize);
    if (net.slaves > 0) {
        isSending         ? (*strip).SetColor(127, 0, 0, 77)
        : net.updated > 0 ? (*strip).SetColor(127, 222, 0, 77)
                          : (*strip).SetColor(222, 0, 0, 77);
        (*strip).FillRect(0, 0, background->GetBw() - 1, background->GetBh() - 1);
    }
    strip.add("NetRender: ", pair(number(net.devicesInUse), number(net.devicesTotal)), 0);
    strip.add("Slaves: ", number(net.slaves), 0);
    if (isSending)
        strip.add("Data: ", pair(number(Int64(net.bytesSent / kMega)), number(Int64(net.bytesTotal / kMega))) + " Mb",
                  0);
    else if (net.slaves > 0)
        strip.add("Updated: ", pair(number(net.updated), number(net.updating)), 0);
    frame.stack(strip, *background);
}

void InfoBar::drawMemory(Frame& frame) {
    constexpr Int32 kLeft = 4, kRow = 26, kSecondColumn = 246;
    const BaseBitmap* background = load(memory, "info-bar-memory.png");
    if (!background) return;
    RenderStats stats;
    getRenderStats(stats, Lumora::renderPass::beauty);
    Strip strip(*background, frame.fontSize);
    strip.write(kLeft, 0, "Used/free/total vram: ",
                pair(pair(formatBytes(stats.memUsed), formatBytes(stats.memFree)), formatBytes(stats.memTotal)));
    strip.write(kLeft, kRow, "Grey8/16: ", pair(number(stats.grey8Textures), number(stats.grey16Textures)));
    strip.write(kSecondColumn, kRow, "Rgb32/64: ", pair(number(stats.rgb32Textures), number(stats.rgb64Textures)));
    frame.stack(strip, *background);
    const BaseBitmap* oneRow = load(device, "info-bar-gpu.png");
    if (!oneRow || !ApiRenderEngine::outOfCoreEnabled()) return;
    const Lumora::OutOfCoreMemoryUsage usage = ApiRenderEngine::getOutOfCoreMemoryUsage();
    Strip outOfCore(*oneRow, frame.fontSize);
    outOfCore.write(kLeft, 0, "Out-of-core used/max:", pair(formatBytes(usage.used), formatBytes(usage.limit)));
    frame.stack(outOfCore, *oneRow);
}

void InfoBar::drawDevices(Frame& frame) {
    constexpr Int32 kLeft = 4;
    constexpr Float kNameWidth = 0.6;
    const BaseBitmap* background = load(device, "info-bar-gpu.png");
    const EngineGuard guard(liveController->engineLock);
    if (!background || !guard) return;
    for (Int32 i = ApiRenderEngine::getDeviceCount() - 1; i >= 0; --i) {
        Strip strip(*background, frame.fontSize);
        ApiRenderEngine::isDeviceUsedForRendering(i) ? (*strip).SetColor(222, 255, 255)
                                                     : (*strip).SetColor(122, 122, 122);
        String text = fitTextWidth(&*strip, Int32(kNameWidth * background->GetBw()),
                                   shortenDeviceName(ApiRenderEngine::getDeviceName(i))) +
                      " [";
        if (ApiRenderEngine::deviceUsesPriority(i)) text += "P";
        if (ApiRenderEngine::isDeviceUsedForDenoising(i)) text += "D";
        if (ApiRenderEngine::isDeviceUsedForTonemapping(i)) text += "T";
        text += "][" + String::FloatToString(ApiRenderEngine::deviceComputeModel(i) / 10.0) + "]";
        (*strip).TextAt(kLeft, 0, text);
        frame.stack(strip, *background);
    }
}

// ---- Passes

void InfoBar::buildPassButtons(GeUserArea& view, Float x, Float y, Float scale) {
    constexpr Float kWidth = 38, kHeight = 13, kTextSize = 11, kTextMargin = 4;
    const std::vector<Lumora::RenderPassStatistics> passes = ApiRenderEngine::getRenderResultStatistics().passes;
    if (passes.size() < 2) return passList.clear();
    const Float leastWidth = std::trunc(kWidth * scale), height = std::trunc(kHeight * scale);
    if (!std::ranges::equal(passes, passList, {}, &Lumora::RenderPassStatistics::passId, &cButton::command)) {
        passList.clear();
        for (const Lumora::RenderPassStatistics& pass : passes) {
            const Lumora::RenderPassInfo info = Lumora::ApiInfo::renderPassInfo(pass.passId);
            cButton& button = passList.emplace_back(String(info.name), pass.passId, x, y, leastWidth, height);
            button.toolTip = String(info.description);
            button.sizeFromHeight = false;
            button.textSize = kTextSize;
        }
    }
    const Float start = x;
    const Int32 shown = liveController->displayPassId;
    for (std::size_t i = 0; i < passList.size(); ++i) {
        cButton& button = passList[i];
        const Float width = std::max(leastWidth, view.DrawGetTextWidth(button.label) + kTextMargin);
        if (x > start && x + width > view.GetWidth()) { // a further row above
            x = start;
            y -= height + 1;
        }
        button.active = button.command == shown;
        button.progress = std::min(passes[i].progress, 1.0F);
        button.x = x, button.y = y, button.w = width, button.h = height;
        button.draw(view, 1, 0, 0);
        x += width + 1;
    }
}

cButton* InfoBar::findPassButton(const MouseState& mouse) {
    const auto found = std::ranges::find_if(passList, [&](cButton& pass) { return pass.hitTest(mouse, 0); });
    return found == passList.end() ? nullptr : &*found;
}

Bool InfoBar::selectPassButton(const MouseState& mouse) {
    constexpr Int32 kFirstOutput = Lumora::renderPass::aovOutput0;
    const cButton* chosen = findPassButton(mouse);
    if (!chosen) return false;
    const Int32 pass = chosen->command;
    if (const RenderPassEntry* entry = liveSettings->findPass(pass))
        liveController->setDisplayPass(pass, entry->legacyPin);
    else
        liveController->setDisplayPass(pass >= kFirstOutput ? pass : 0, Lumora::Pin::none);
    liveSettings->applyRenderPasses(true);
    return true;
}

// ---- All of it

void InfoBar::draw(GeUserArea& view, Int32 left, Int32 right, Int32 bottom, Float progress) {
    constexpr Int32 kLineHeight = 24, kFontSize = 19, kNarrow = 800, kWide = 1200, kGap = 2, kButtonHeight = 16,
                    kMargin = 8, kLow = 400;
    constexpr Float kButtonScale = 2.2;
    const BaseBitmap* background = load(line, "info-bar-line.png");
    if (!background) return;
    const Float scale = std::clamp(right - left, kNarrow, kWide) / Float(background->GetBw());
    // What lies over the image would hide much of a low one.
    const Int32 level = std::min(pluginPrefs->infoBarMode, Int32(view.GetHeight() < kLow ? infoLine : infoDevices));
    Frame frame{view, kFontSize, scale, bottom};
    Int32 buttonsTop = bottom - kLineHeight;
    if (level != infoOff && pluginPrefs->renderStats) {
        drawStatistics(frame, progress);
        buttonsTop = Int32(frame.top - kButtonHeight * kButtonScale * scale - kGap);
        frame.top -= kGap;
        drawNetwork(frame);
    }
    if (level >= infoMemory && pluginPrefs->textureStats) drawMemory(frame);
    const Int32 buttonsLeft = frame.right > 0 ? frame.right + kMargin : 4;
    if (level >= infoDevices && pluginPrefs->gpuStats) drawDevices(frame);
    if (pluginPrefs->textureStats) buildPassButtons(view, buttonsLeft, buttonsTop, kButtonScale * scale);
}
