#include "viewer/infoBar.h"

#include "core/engine/apiUpdate.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineGraph.h"
#include "core/engine/engineOwner.h"
#include "core/engine/network.h"
#include "core/engineLock.h"
#include "core/flags.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "gui/bitmapTools.h"
#include "scene/engineScene.h"
#include "scene/motion/motionProcessor.h"
#include "settings/settings.h"
#include "viewer/exportStatus.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderView.h"

#include <algorithm>

using Lumora::ApiRenderEngine;

namespace {

enum InfoLevel : Int32 { infoOff, infoLine, infoMemory, infoDevices };

constexpr Int32 kMargin = 4, kGap = 14; // beside a text, and between two
constexpr Vector kPanel{0.17, 0.18, 0.2};

String number(Int64 value) {
    return numberText(value);
}
String pair(const String& first, const String& second) {
    return first + "/" + second;
}

struct Figure {
    String label, value;
};

// On any picture, which shines through.
void fillBehind(GeUserArea& view, Int32 y, Int32 width, Int32 height, const Vector& color) {
    constexpr Float kOpacity = 0.75;
    view.SetOpacity(kOpacity);
    view.SetPen(color);
    view.FillRect(0, y, width - 1, y + height - 1);
    view.SetOpacity(1);
}

// Returns where it ends.
Int32 write(GeUserArea& view, Int32 x, Int32 y, const Figure& figure) {
    view.SetTextColor(Vector(1));
    view.DrawText(figure.label, x, y);
    x += view.DrawGetTextWidth(figure.label);
    view.SetTextColor(Vector(122, 255, 222) / 255);
    view.DrawText(figure.value, x, y);
    return x + view.DrawGetTextWidth(figure.value);
}

// Names of devices begin with their maker.
String shortenDeviceName(const String& name) {
    for (const char* maker : {"GeForce ", "Quadro ", "NVIDIA "})
        if (const Int32 at = name.FindFirst(maker); at >= 0) return name.SubStr(at + String(maker).GetLength());
    return name;
}

} // namespace

// ---- The line over the image

Int32 countSentNodes() {
    Int32 nodes = 0;
    readBesideFinalFrames([&] { nodes = countRootGraphItems(); });
    return nodes;
}

String getCheckLine() {
    const Int32 status = exportStatus;
    String text =
        " Check:" + pair(formatDuration(engineScene->othersMs), formatDuration(engineScene->checkTimer.elapsed));
    if (status == exportGeometry) text += " Meshing";
    if (status == exportMaterials) text += " Mats";
    if (status >= exportUpdating) {
        text += " MeshGen:" + formatDuration(engineScene->meshTimer.elapsed);
        text += status == exportUpdating ? " Updating" : " Update";
        if (const String letters = exportFlagsText(exportFlags); !letters.IsEmpty()) text += "[" + letters + "]:";
        text += formatDuration(updateTimer.elapsed);
    }
    const Int32 meshes = engineScene->meshCount;
    if (meshes != 0 && (status == exportGeometry || status >= exportUpdating)) text += " Mesh:" + number(meshes);
    if (status > exportUpdating) text += " Nodes:" + number(Int64(countSentNodes()));
    text += " Movable:" + number(engineScene->linkers[1].count());
    if (const Int32 moving = motionProcessor->usedCount()) text += " Mot:" + number(moving);
    return text;
}

// ---- The line at the lower edge

// Each figure keeps its place while its number grows.
static void drawStatistics(GeUserArea& view, Int32 top, Int32 height, Float progress) {
    constexpr Int32 kBarHeight = 3;
    const RenderStatusText status = getRenderStatusText(Lumora::renderPass::beauty, pluginPrefs->infoBarMode);
    const RenderStats stats = engineContent->renderTarget ? status.stats : RenderStats(); // the engine remembers it
    const struct {
        Figure figure;
        String widest;
    } columns[] = {
        {{"Rendering: ", status.percent}, "99.999%"},
        {{"Ms/sec: ", status.speed}, "99.999"},
        {{"Time: ", status.time}, "00:00:00/00:00:00"},
        {{"Spp/maxspp: ", status.samples}, pair(number(stats.maxSamples), number(stats.maxSamples))},
        {{"Tri: ", pair(formatCount(stats.triangleCount2), formatCount(stats.triangleCount))}, "0/999k"},
        {{"Mesh: ", formatCount(stats.meshCount)}, "999"},
        {{"Hair: ", formatCount(stats.hairCount)}, "999k"},
    };
    const Int32 width = view.GetWidth();
    fillBehind(view, top, width, height, kPanel);
    Int32 x = kMargin;
    for (const auto& [figure, widest] : columns) {
        const Int32 room = std::max(view.DrawGetTextWidth(figure.value), view.DrawGetTextWidth(widest));
        const Int32 end = x + view.DrawGetTextWidth(figure.label) + room;
        if (end > width) break;
        write(view, x, top + (height - kBarHeight - view.GetFontHeight()) / 2, figure);
        x = end + kGap;
    }
    if (progress <= 0) return;
    view.SetPen(Vector(68, 220, 97) / 255);
    view.FillRect(0, top + height - kBarHeight, Int32(width * std::min(progress, 1.0)) - 1, top + height - 1);
}

// ---- The panel above it

namespace {

struct Row {
    std::vector<Figure> figures;
    Vector background = kPanel;
};
using Rows = std::vector<Row>; // the lowest one first

// Red until the other machines have the scene.
void addNetwork(Rows& rows) {
    constexpr Float64 kMega = 1 << 20;
    const Vector kSending{0.5, 0, 0}, kServed{0.2, 0.45, 0}, kWaiting{0.65, 0, 0};
    if (!engineStarted || !Lumora::ApiNetRenderManager::isEnabled()) return;
    const Lumora::NetRenderStatus net = getNetStatus();
    const Bool isSending = net.bytesSent < net.bytesTotal;
    Row& row = rows.emplace_back();
    if (net.slaves > 0) row.background = isSending ? kSending : net.updated > 0 ? kServed : kWaiting;
    row.figures = {{"NetRender: ", pair(number(net.devicesInUse), number(net.devicesTotal))},
                   {"Slaves: ", number(net.slaves)}};
    if (isSending)
        row.figures.push_back(
            {"Data: ", pair(number(Int64(net.bytesSent / kMega)), number(Int64(net.bytesTotal / kMega))) + " Mb"});
    else if (net.slaves > 0)
        row.figures.push_back({"Updated: ", pair(number(net.updated), number(net.updating))});
}

void addMemory(Rows& rows) {
    RenderStats stats;
    getRenderStats(stats, Lumora::renderPass::beauty);
    rows.push_back({{{"Grey8/16: ", pair(number(stats.grey8Textures), number(stats.grey16Textures))},
                     {"Rgb32/64: ", pair(number(stats.rgb32Textures), number(stats.rgb64Textures))}}});
    rows.push_back({{{"Used/free/total vram: ", pair(pair(formatBytes(stats.memUsed), formatBytes(stats.memFree)),
                                                     formatBytes(stats.memTotal))}}});
    if (!ApiRenderEngine::outOfCoreEnabled()) return;
    const Lumora::OutOfCoreMemoryUsage usage = ApiRenderEngine::getOutOfCoreMemoryUsage();
    rows.push_back({{{"Out-of-core used/max:", pair(formatBytes(usage.used), formatBytes(usage.limit))}}});
}

void addDevices(Rows& rows) {
    const EngineGuard guard(engineLock);
    if (!guard) return;
    for (Int32 i = ApiRenderEngine::getDeviceCount() - 1; i >= 0; --i) {
        String text = " [";
        if (ApiRenderEngine::deviceUsesPriority(i)) text += "P";
        if (ApiRenderEngine::isDeviceUsedForDenoising(i)) text += "D";
        if (ApiRenderEngine::isDeviceUsedForTonemapping(i)) text += "T";
        text += "][" + String::FloatToString(ApiRenderEngine::deviceComputeModel(i) / 10.0) + "]";
        if (!ApiRenderEngine::isDeviceUsedForRendering(i)) text = " [off]";
        rows.push_back({{{shortenDeviceName(ApiRenderEngine::getDeviceName(i)), text}}});
    }
}

InfoBar::Panel drawPanel(GeUserArea& view, const Rows& rows, Int32 bottom) {
    constexpr Int32 kRow = 18;
    InfoBar::Panel panel{.top = bottom - kRow * Int32(rows.size())};
    for (const Row& row : rows) {
        Int32 width = 2 * kMargin - kGap;
        for (const Figure& figure : row.figures) width += view.DrawGetTextWidth(figure.label + figure.value) + kGap;
        panel.width = std::max(panel.width, width);
    }
    for (const Row& row : rows) {
        bottom -= kRow;
        fillBehind(view, bottom, panel.width, kRow, row.background);
        Int32 x = kMargin;
        for (const Figure& figure : row.figures)
            x = write(view, x, bottom + (kRow - view.GetFontHeight()) / 2, figure) + kGap;
    }
    return panel;
}

} // namespace

// ---- Passes

void InfoBar::drawPassButtons(GeUserArea& view, Int32 x, Int32 bottom) {
    constexpr Int32 kLeastWidth = 60, kHeight = 20, kTextSize = 12, kTextMargin = 12;
    const std::vector<Lumora::RenderPassStatistics> passes = ApiRenderEngine::getRenderResultStatistics().passes;
    if (passes.size() < 2) return passList.clear();
    if (!std::ranges::equal(passes, passList, {}, &Lumora::RenderPassStatistics::passId, &cButton::command)) {
        passList.clear();
        for (const Lumora::RenderPassStatistics& pass : passes) {
            const Lumora::RenderPassInfo info = Lumora::ApiInfo::renderPassInfo(pass.passId);
            cButton& button = passList.emplace_back(String(info.name), pass.passId, 0, 0, kLeastWidth, kHeight);
            button.toolTip = String(info.description);
            button.sizeFromHeight = false;
            button.textSize = kTextSize;
        }
    }
    const Int32 start = x, shown = shownPass->id;
    Int32 y = bottom - kHeight - 1;
    for (std::size_t i = 0; i < passList.size(); ++i) {
        cButton& button = passList[i];
        const Int32 width = std::max(kLeastWidth, view.DrawGetTextWidth(button.label) + kTextMargin);
        if (x > start && x + width > view.GetWidth()) { // a further row above
            x = start;
            y -= kHeight + 1;
        }
        button.active = button.command == shown;
        button.progress = std::min(passes[i].progress, 1.0F);
        button.x = x, button.y = y, button.w = width;
        x += width + 1;
    }
    const auto present = std::ranges::find(passList, shown, &cButton::command);
    const Float row = (present == passList.end() ? passList.front() : *present).y;
    for (cButton& button : passList) {
        button.visible = allPassesShown || button.y == row;
        if (!allPassesShown) button.y = bottom - kHeight - 1;
        if (button.visible) button.draw(view, 1, 0, 0);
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
        setDisplayPass(pass, entry->legacyPin);
    else
        setDisplayPass(pass >= kFirstOutput ? pass : 0, Lumora::Pin::none);
    liveSettings->applyRenderPasses(true);
    return true;
}

// ---- All of it

void InfoBar::draw(GeUserArea& view, Int32 bottom, Float progress) {
    constexpr Int32 kLineHeight = 24, kLow = 400, kRoomForPass = 100;
    // What lies over the image would hide much of a low one.
    const Int32 level = std::min(pluginPrefs->infoBarMode, Int32(view.GetHeight() < kLow ? infoLine : infoDevices));
    Rows rows;
    if (level != infoOff && pluginPrefs->renderStats) {
        bottom -= kLineHeight;
        drawStatistics(view, bottom, kLineHeight, progress);
        addNetwork(rows);
    }
    lineTop = bottom;
    if (level >= infoMemory && pluginPrefs->textureStats) addMemory(rows);
    if (level >= infoDevices && pluginPrefs->gpuStats) addDevices(rows);
    panel = drawPanel(view, rows, bottom);
    if (!pluginPrefs->textureStats) return passList.clear();
    const Bool areBeside = panel.width + kRoomForPass < view.GetWidth();
    drawPassButtons(view, areBeside && panel.width > 0 ? panel.width + kMargin : 0, areBeside ? bottom : panel.top);
}
