#include "materials/toEngine/shaderBaking.h"

#include "catalogues/nodes/boxRows.h"
#include "catalogues/pluginIds.h"
#include "core/bakeSettings.h"
#include "core/elapsedTimer.h"
#include "core/engine/enginePin.h"
#include "core/files/imageSequence.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "materials/toEngine/imageTextures.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <future>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

using Lumora::ApiNode, Lumora::NodeType, Lumora::Pin;

namespace {

constexpr Int32 kRenderFlags = 0x1000000;

Float64 toSeconds(const BaseTime& time) {
    return time.GetDenominator() != 0 ? time.GetNumerator() / time.GetDenominator() : 0;
}

} // namespace

// ---- One shader

ShaderSampler::~ShaderSampler() {
    if (shader) shader->FreeRender();
}

ShaderSampler::Result ShaderSampler::begin(BaseShader* wanted, BaseDocument* document, Float64 time,
                                           const char* error) {
    if (!wanted) return noShader;
    volume->texture = &texture;
    volume->rayObject = &place;
    InitRenderStruct record(document);
    record.time = BaseTime(time);
    record.volumeData = volume.get();
    record.flags = kRenderFlags;
    if (texture.material) record.name = texture.material->GetName();
    if (wanted->InitRender(record) != renderResult::ok) {
        logPrint(error);
        wanted->FreeRender();
        return refused;
    }
    shader = wanted;
    return ready;
}

ShaderSampler::Result ShaderSampler::initChannel(BaseMaterial* material, Int32 channel, BaseDocument* document,
                                                 BaseObject* object, Float64 time) {
    constexpr Int32 kLastChannel = 12;
    if (!material || !document || !volume || channel < 0 || channel > kLastChannel) return badArgument;
    const auto found = material->GetChannel(channel);
    if (!found) return noChannel;
    texture.material = material;
    if (object) {
        place = {object, object->GetMg()};
        texture.uvw = static_cast<UVWTag*>(object->GetTag(tagType::uvw));
        texture.boundToObject = true;
    }
    offset = found->offset;
    return begin(found->shader, document, time, "shader error...");
}

ShaderSampler::Result ShaderSampler::initShader(BaseMaterial* material, BaseShader* wanted, BaseDocument* document,
                                                Float64 time) {
    if (!document || !volume) return badArgument;
    texture.material = material;
    return begin(wanted, document, time, "Shader error.....");
}

ShaderSampler::Result ShaderSampler::initPoints(BaseShader* wanted, BaseDocument* document, Float64 time) {
    if (!document || !volume) return badArgument;
    normal = {0, 0, 1};
    scale = 1;
    return begin(wanted, document, time, "Init render failed...");
}

Vector ShaderSampler::sample(const Vector& point, Float64 time) const {
    if (!shader) return {};
    ChannelData data;
    data.point = point;
    data.normal = normal;
    data.time = time;
    data.textureFlags = 1;
    data.offset = offset;
    data.scale = scale;
    return shader->Sample(data);
}

// ---- Whole pictures

namespace {

// Materials convert side by side, and a shader can be prepared for one picture at a time. Preparing one may bake what
// it is made of.
std::recursive_mutex onePicture;

Int32 countThreads(Int32 rows) {
    constexpr Int32 kFewestRows = 8;
    const Int32 cores =
        pluginPrefs->bakeCpuCores > 1 ? pluginPrefs->bakeCpuCores : Int32(std::thread::hardware_concurrency());
    return std::clamp(rows / kFewestRows, 1, std::max(cores, 1));
}

// Helpers are slow to come on a busy machine, so pictures that take a moment do without.
template <class Work>
void forEachRow(Int32 rows, const Work& work) {
    constexpr Float64 kTrial = 1, kMoment = 15; // milliseconds
    std::atomic<Int32> next = 0;
    const auto run = [&](Float64 until) {
        while (!moduleClosing && GeGetMilliSeconds() < until) {
            const Int32 row = next++;
            if (row >= rows) return;
            work(row);
        }
    };
    const Float64 start = GeGetMilliSeconds();
    run(start + kTrial);
    const Int32 done = next, left = rows - done;
    std::vector<std::future<void>> helpers; // awaited as they go
    if (done > 0 && (GeGetMilliSeconds() - start) / done * left > kMoment) {
        try {
            for (Int32 i = countThreads(left); --i > 0;)
                helpers.push_back(std::async(std::launch::async, run, INFINITY));
        } catch (const std::system_error&) { // no more threads: those that are there do it
        }
    }
    run(INFINITY);
}

template <class Sample>
void fill(const BakeBuffer& buffer, const Sample& sample) {
    const Float stepU = buffer.uvScale / buffer.width, stepV = buffer.uvScale / buffer.height;
    forEachRow(buffer.height, [&](Int32 row) {
        std::size_t place = std::size_t(row) * std::size_t(buffer.width) * 4;
        for (Int32 column = 0; column < buffer.width; ++column, place += 4) {
            const Vector color = TransformColor(sample(Vector((column + 0.5) * stepU, 1 - (row + 0.5) * stepV, 0)),
                                                buffer.colorTransform);
            const Float values[] = {color.x, color.y, color.z, 1};
            for (std::size_t i = 0; i < std::size(values); ++i)
                if (buffer.bytes)
                    buffer.bytes[place + i] = UInt8(std::clamp(values[i], 0.0, 1.0) * 255);
                else
                    buffer.floats[place + i] = Float32(values[i]);
        }
    });
}

} // namespace

Bool shaderToTexture(const MatManager& manager, BaseMaterial* material, BaseShader* shader, const BakeBuffer& buffer) {
    BaseDocument* document = shader ? shader->GetDocument() : nullptr;
    if (!document) return false;
    const std::lock_guard lock(onePicture);
    ElapsedTimer timer;
    timer.restart();
    if (logMask != 0)
        writeLog(LOG_MAT, true,
                 "      render2shader=" + shader->GetName() + " w=" + numberText(buffer.width) +
                     "  h=" + numberText(buffer.height) + "  flag=1");
    const Float64 time = toSeconds(manager.time);
    ShaderSampler sampler;
    if (sampler.initShader(material, shader, document, time) != ShaderSampler::ready) {
        writeLog(LOG_MAT, false, " FAILED\n");
        return false;
    }
    fill(buffer, [&](const Vector& uv) { return sampler.sample(uv, time); });
    const String elapsed = elapsedMsText(timer, true);
    if (logMask != 0)
        writeLog(LOG_MAT, false, "  res=0  tm:" + elapsed + "\n");
    else
        logStatus("Shader to texture:" + shader->GetName() + "  " + elapsed + " " + shader->GetName() +
                  " w:" + numberText(buffer.width));
    return true;
}

Bool shaderToTextureByClone(const MatManager& manager, BaseShader* shader, const BakeBuffer& buffer) {
    BaseDocument* document = shader ? shader->GetDocument() : nullptr;
    if (!document) return false;
    const std::lock_guard lock(onePicture);
    ElapsedTimer timer;
    timer.restart();
    AliasTrans untranslated; // the copy goes on using the document's shaders; its own lie in none
    const AutoFree<BaseList2D> copy(shader->GetClone(copyFlag::copyNode, &untranslated));
    if (!copy) return false;
    const Float64 time = toSeconds(manager.time);
    ShaderSampler sampler;
    if (sampler.initShader(nullptr, static_cast<BaseShader*>(copy.get()), document, time) != ShaderSampler::ready)
        return false;
    fill(buffer, [&](const Vector& uv) { return sampler.sample(uv, time); });
    logStatus("Shader to texture " + elapsedMsText(timer, true) + shader->GetName() + ":" +
              String::PointerToString(shader) + " size:" + numberText(buffer.width) +
              " cores:" + numberText(countThreads(buffer.height)));
    return true;
}

Bool channelToTexture(BaseMaterial* material, BaseDocument* document, Int32 channel, const BakeBuffer& buffer) {
    if (!document) return false;
    const std::lock_guard lock(onePicture);
    ElapsedTimer timer;
    timer.restart();
    const Float64 time = toSeconds(document->GetTime());
    ShaderSampler sampler;
    if (sampler.initChannel(material, channel, document, nullptr, time) != ShaderSampler::ready) return false;
    fill(buffer, [&](const Vector& uv) { return sampler.sample(uv, time); });
    logStatus("Channel to texture:" + numberText(channel) + "  " + elapsedMsText(timer, true) + " " +
              material->GetName() + " w:" + numberText(buffer.width));
    return true;
}

// ---- Shaders without an engine node

UInt64 sumChanges(BaseShader* shader) {
    std::vector<BaseList2D*> parts;
    collectLinkedNodes(parts, shader, 0);
    ChangeSum sum;
    sum.add(shader->GetDirty(dirty::dirtyAll));
    for (const BaseList2D* part : parts) sum.add(part->GetDirty(dirty::dirtyAll));
    return sum;
}

Bool changesWithTime(BaseShader* shader) {
    constexpr Int32 kImageNodes[] = {pluginId::ImageTexture, pluginId::ImageTiles, pluginId::InstanceColor,
                                     shaderType::bitmapShader};
    std::vector<BaseList2D*> parts;
    collectLinkedNodes(parts, shader, 0);
    return std::ranges::any_of(parts, [&](const BaseList2D* part) {
        if (part->GetType() == shaderType::noiseShader) return getPrmFloat(part, noiseShaderParam::speed, 0) != 0;
        return std::ranges::count(kImageNodes, part->GetType()) && isBitmapSequence(part);
    });
}

namespace {

Int32 getEdge(const ShaderCall& call) {
    constexpr Int32 kPreview = 128, kSmallest = 3, kSmallestChoice = 128, kLargest = 16384;
    if (call.manager.isPreviewManager) return kPreview; // quick, whatever the scene needs
    Int32 edge = call.record.bakeSize >= kSmallest ? call.record.bakeSize : shdTextSize.load();
    if (const Int32 chosen = getPrmInt(call.shader, nodeEntry::bakeMode, 0); chosen >= kSmallestChoice) edge = chosen;
    return edge >= 1 && edge <= kLargest ? edge : kPreview;
}

template <class T>
Bool bake(const ShaderCall& call, ApiNode& node, Int32 edge) {
    std::vector<T> pixels(std::size_t(edge) * std::size_t(edge) * 4);
    BakeBuffer buffer{.width = edge,
                      .height = edge,
                      .colorTransform =
                          call.manager.linearWorkflow == 0 ? colorCode::srgbToLinear : colorCode::colorUnchanged};
    if constexpr (std::is_same_v<T, UInt8>)
        buffer.bytes = pixels.data();
    else
        buffer.floats = pixels.data();
    // The host's layers work on copies alone while several threads read them.
    const Bool needsCopy = call.shader->GetType() == shaderType::layerShader && countThreads(edge) > 1;
    if ((needsCopy || !shaderToTexture(call.manager, call.record.material, call.shader, buffer)) &&
        !shaderToTextureByClone(call.manager, call.shader, buffer))
        return false;
    setPin(node, Pin::gamma, 1.0);
    sendPixels(node, pixels, edge, edge);
    return true;
}

// A number for the shader's colours at this time, from few of them.
UInt64 glance(const ShaderCall& call) {
    constexpr Int32 kEdge = 32;
    const std::lock_guard lock(onePicture);
    const Float64 time = toSeconds(call.manager.time);
    ShaderSampler sampler;
    sampler.initShader(call.record.material, call.shader, call.shader->GetDocument(), time);
    std::vector<Vector> colors;
    for (Int32 i = 0; i < kEdge * kEdge; ++i)
        colors.push_back(sampler.sample(Vector(i % kEdge + 0.5, i / kEdge + 0.5, 0) * (1.0 / kEdge), time));
    return sumColors(colors);
}

} // namespace

UInt64 sumColors(const std::vector<Vector>& colors) {
    ChangeSum sum;
    for (const Vector& color : colors) sum.add(color);
    return sum;
}

Bool isHostShader(Int32 type) {
    const nodes::Node* table = nodes::findForBox(type);
    return !table || table->className.empty();
}

UInt64 getHostShaderWay() {
    ChangeSum way;
    for (const Int32 setting : {Int32(rndTexEnable), Int32(rndTexHdr), Int32(rndTexHdrDisp), Int32(shdTextSize)})
        way.add(setting);
    way.add(pluginPrefs->oslHostShaders);
    way.add(pluginPrefs->texturePower);
    way.add(pluginPrefs->luminanceMultiplier);
    return way;
}

ApiNode* bakeUnknownShader(const ShaderCall& call) {
    const Int32 type = call.shader->GetType();
    // The module's own have no picture.
    if (!rndTexEnable || !isHostShader(type) || type == shaderType::vertexMapShader || call.isDisabled())
        return nullptr;

    ApiNode* node = call.manager.getOrCreateNode(call.record, call.shader, 0, NodeType::imageTexture);
    NodeCacheEntry* entry = node ? call.record.findEntryByItem(node) : nullptr;
    if (!entry) return nullptr;
    const Int32 edge = getEdge(call);
    ChangeSum changes;
    changes.add(sumChanges(call.shader));
    changes.add(call.manager.linearWorkflow);
    const Bool inFloats = call.record.running.displaces ? rndTexHdrDisp : rndTexHdr;
    const Int32 depth = 32 * (inFloats ? Int32(sizeof(Float32)) : 1);
    // Water, fire and the like move without an edit.
    call.record.flags |= MatRecord::bakedImage;
    UInt64 look = entry->lastLook;
    if (std::exchange(entry->lastFrame, call.manager.frame) != call.manager.frame && entry->baked) look = glance(call);
    if (entry->baked && entry->bakeWidth == edge && entry->bakeDepth == depth && entry->shaderChanges == changes &&
        entry->lastLook == look)
        return node;

    entry->baked = inFloats ? bake<Float32>(call, *node, edge) : bake<UInt8>(call, *node, edge);
    if (!entry->baked) return nullptr;
    entry->shaderChanges = changes;
    entry->lastLook = look;
    entry->bakeWidth = entry->bakeHeight = edge;
    entry->bakeDepth = depth;
    return node;
}
