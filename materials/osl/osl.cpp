#include "materials/osl/osl.h"

#include "catalogues/pluginIds.h"
#include "core/engine/engineOwner.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/files/textFile.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/objects/particleNode.h"
#include "core/updates.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <map>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin, Lumora::PinInfo, Lumora::PinType;

std::mutex oslCodeMutex;

namespace {

// ---- The inputs of a compiled script

struct Kind {
    const char* name; // as the records of the inputs have it
    Int32 firstSlot, room;
    Int32 dataType;
    NodeType holder; // of the value, on the engine's side
    Bool isLink = false;
};
// The room ends where another parameter of a node with a script begins.
constexpr Kind kBool{"Bool", oslSlot::bools, 100, dataType::typeBool, NodeType::boolValue},
    kInt{"Int", oslSlot::integers, 100, dataType::typeInt32, NodeType::intValue},
    kEnum{"Enum", oslSlot::integers, 100, dataType::typeInt32, NodeType::enumValue},
    kFloat{"Float", oslSlot::floats, 100, dataType::typeFloat, NodeType::floatValue},
    kFloat3{"Float3", oslSlot::vectors, 100, dataType::typeVector, NodeType::floatValue},
    kString{"String", oslSlot::strings, 100, dataType::typeString, NodeType::stringValue},
    kFile{"File", oslSlot::files, 100, dataType::typeFilename, NodeType::fileValue},
    kTexture{"ShaderLink", oslSlot::textures, 100, dataType::typeLink, NodeType::rgbSpectrum, true},
    kProjection{"Projection", oslSlot::projections, 7, dataType::typeLink, NodeType::boxProjection, true},
    kGeometry{"Geometry", oslSlot::geometries, 100, dataType::typeLink, NodeType::anyType, true};

// Camera tags have their version among the integers.
Int32 getRoom(const Kind& kind, const BaseList2D& node) {
    constexpr Int32 kBeforeVersion = 25;
    return kind.firstSlot == oslSlot::integers && node.IsInstanceOf(pluginId::LumoraCameraTag) ? kBeforeVersion
                                                                                               : kind.room;
}

struct Input {
    Int32 index; // of the engine's pin
    const Kind* kind;
    String name;
    PinInfo info;
    Lumora::ScriptInput script;
};

const Kind* findKind(const ApiNode& node, Int32 index, const PinInfo& info) {
    switch (info.type) {
    case PinType::boolean:
        return &kBool;
    case PinType::integer:
        return &kInt;
    case PinType::choice:
        return &kEnum;
    case PinType::real:
        return info.components == 1 ? &kFloat : info.components == 3 ? &kFloat3 : nullptr;
    case PinType::texture:
        return &kTexture;
    case PinType::projection:
        return &kProjection;
    case PinType::geometry:
        return &kGeometry;
    case PinType::text: {
        const ApiNode* holder = node.connectedNodeIx(index);
        if (!holder) return nullptr;
        if (holder->type() == kFile.holder) return &kFile;
        return holder->type() == kString.holder ? &kString : nullptr;
    }
    default:
        return nullptr;
    }
}

std::vector<Input> readInputs(const ApiNode& node) {
    std::vector<Input> inputs;
    for (Int32 i = 0; i < node.pinCount(); ++i) {
        if (i < node.staticPinCount() && node.pinTypeIx(i) != PinType::geometry) continue;
        PinInfo info = node.pinInfoIx(i);
        Lumora::ScriptInput script = Lumora::scriptInput(node, i);
        if (const Kind* kind = findKind(node, i, info); kind && !script.hidden)
            inputs.push_back({i, kind, String(node.pinNameIx(i)), std::move(info), std::move(script)});
    }
    return inputs;
}

Vector toVector(const double (&numbers)[3]) {
    return {numbers[0], numbers[1], numbers[2]};
}

GeData getDefault(const Input& input) {
    const PinInfo& info = input.info;
    if (input.kind == &kBool) return info.defaultValue[0] != 0;
    if (input.kind == &kInt || input.kind == &kEnum) return Int32(info.defaultValue[0]);
    if (input.kind == &kFloat) return Float(info.defaultValue[0]);
    if (input.kind == &kFloat3) return toVector(info.defaultValue);
    if (input.kind == &kString) return String(info.defaultText);
    if (input.kind == &kFile) return Filename(String(info.defaultText));
    return BaseLink();
}

// Of a texture it is the color that it shows without a link.
GeData getOwnValue(const Input& input) {
    return input.kind == &kTexture ? toVector(input.info.defaultValue) : getDefault(input);
}

// What the description needs to know of the input.
BaseContainer describe(const Input& input) {
    const auto& [index, kind, name, info, script] = input;
    BaseContainer record;
    record.SetString(descKey::kindTag, kind->name);
    record.SetString(descKey::name, script.label.empty() ? name : String(script.label));
    record.SetString(oslInput::scriptName, name);
    record.SetData(oslInput::ownValue, getOwnValue(input));
    String help(script.help);
    if (script.calculated) help += (help.IsEmpty() ? "" : "\n") + String("Follows the surface until it is set");
    if (kind == &kString) // the words that the script knows
        for (const auto& choice : info.choices) help += (help.IsEmpty() ? "" : "\n") + String(choice.label);
    if (!help.IsEmpty()) record.SetString(buttonSetting::toolTip, help);
    if (kind == &kEnum) {
        BaseContainer choices;
        for (const auto& [value, label] : info.choices) choices.SetString(value, label);
        record.SetContainer(descKey::shortName, choices);
    }
    if (kind == &kBool || kind == &kFloat3 || kind == &kString)
        record.SetData(descKey::defaultValue, getDefault(input));
    if (kind == &kFile) record.SetString(descKey::defaultValue, info.defaultText);
    if (kind == &kFloat || kind == &kInt) record.SetFloat(descKey::defaultValue, info.defaultValue[0]);
    if (kind == &kFloat3) {
        record.SetVector(descKey::minimum, Vector(info.minimum));
        record.SetVector(descKey::maximum, Vector(info.maximum));
    } else if (kind == &kFloat || kind == &kInt) {
        record.SetFloat(descKey::minimum, info.minimum);
        record.SetFloat(descKey::maximum, info.maximum);
    }
    if (kind == &kFloat || kind == &kFloat3 || kind == &kInt) {
        record.SetFloat(descKey::step, info.step);
        record.SetFloat(descKey::sliderMinimum, info.sliderMinimum);
        record.SetFloat(descKey::sliderMaximum, info.sliderMaximum);
    }
    return record;
}

// The parameter of the input with this name and kind, or 0. Records of older documents may have no name: their place
// tells whose they are.
Int32 findSlot(const BaseContainer* records, const Input& input, Int32 place = 0) {
    for (Int32 i = 0; records && i < records->GetCount(); ++i) {
        const BaseContainer* record = records->GetIndexData(i)->GetContainer();
        if (!record || record->GetString(descKey::kindTag) != String(input.kind->name)) continue;
        const String name = record->GetString(oslInput::scriptName, record->GetString(descKey::name));
        if (name == input.name || (name.IsEmpty() && records->GetIndexId(i) == place)) return records->GetIndexId(i);
    }
    return 0;
}

// Keys go along with their inputs, from the former places to the new ones, and end with those that are gone.
void moveKeys(BaseList2D& node, const BaseContainer& former, const std::map<Int32, Int32>& places) {
    const Animation* animation = getAnimation(&node);
    if (!animation) return;
    std::vector<AnimationTrack> tracks = animation->tracks;
    std::erase_if(tracks, [&](const AnimationTrack& track) {
        return !former.Has(track.parameter) && !former.Has(track.parameter - oslSlot::toColor);
    });
    for (const AnimationTrack& track : tracks) removeTrack(&node, track.parameter);
    for (AnimationTrack& track : tracks) {
        const auto place = places.find(track.parameter);
        if (place == places.end()) continue;
        track.parameter = place->second;
        animationTrack(&node, track.parameter) = track;
    }
}

// The parameters follow the inputs. One that remains, by name and kind, takes its value, keys and link along to its new
// place. Answers with the names of those that found no room.
String mirrorInputs(BaseList2D& node, const std::vector<Input>& inputs, Bool reset) {
    BaseContainer& values = *node.GetDataInstance();
    const BaseContainer before = values;
    const BaseContainer* former = before.GetContainerInstance(oslSlot::inputs);
    BaseContainer records;
    std::map<Int32, Int32> counts, places;
    String leftOut;
    for (const Input& input : inputs) {
        const Kind& kind = *input.kind;
        Int32& count = counts[kind.firstSlot];
        if (count == getRoom(kind, node)) {
            leftOut += (leftOut.IsEmpty() ? "" : ", ") + input.name;
            continue;
        }
        const Int32 slot = kind.firstSlot + count++;
        records.SetContainer(slot, describe(input));
        // Before the first compile a parameter may have been set by number.
        const Int32 from = former ? findSlot(former, input, slot) : slot;
        const BaseContainer* record = former && from ? former->GetContainerInstance(from) : nullptr;
        // What nobody has changed follows the script.
        const auto keep = [&](Int32 parameter, const GeData& otherwise) -> const GeData& {
            const GeData& value = before.GetData(parameter);
            const GeData& own = record ? record->GetData(oslInput::ownValue) : otherwise;
            const Bool isOwn = value == own || (!former && value == GeData::GetDefault(value.GetType()));
            return from && !value.IsEmpty() && !isOwn ? value : otherwise;
        };
        const GeData own = getOwnValue(input);
        if (kind.isLink) values.SetData(slot, keep(from, BaseLink()));
        if (!kind.isLink || &kind == &kTexture) {
            const Int32 shift = kind.isLink ? Int32(oslSlot::toColor) : 0;
            values.SetData(slot + shift, reset ? own : keep(from + shift, own));
            if (from) places[from + shift] = slot + shift;
        }
    }
    if (former) moveKeys(node, *former, places);
    values.SetContainer(oslSlot::inputs, records);
    return leftOut;
}

// ---- Compiling

enum class Outcome { none, compiled, failed };

Int32 compileText(ApiNode& node, const String& code) {
    setAttribute(node, Attribute::sourceText, code, false);
    node.set(Attribute::compileResult, Lumora::compileResult::requested, false);
    node.evaluate();
    return node.getInt(Attribute::compileResult);
}

Outcome compile(BaseList2D& source, ApiNode& node, const String& code, Bool& reset) {
    BaseContainer& values = *source.GetDataInstance();
    const Bool fromFile = values.GetBool(oslSlot::fileMode);
    const Filename file = fromFile ? findOslFile(source) : Filename();
    reset |= !fromFile && !values.GetFilename(oslSlot::loadedFile).IsEmpty(); // another script altogether
    values.SetFilename(oslSlot::loadedFile, file);

    const Bool isNew = node.getInt(Attribute::compileResult) == Lumora::compileResult::requested;
    const String text = fromFile ? String() : code, lastGood = values.GetString(oslSlot::lastGoodCode);
    Bool changed = setAttribute(node, Attribute::sourceText, text, false);
    changed |= setAttribute(node, Attribute::fileName, file.GetString(), false);
    if (fromFile) changed |= values.GetInt32(oslSlot::compileRequest) != oslRequest::none;
    if (!changed) return Outcome::none;
    if (fromFile) node.set(Attribute::reload, true, false);
    switch (compileText(node, text)) {
    case Lumora::compileResult::compiled:
        values.SetString(oslSlot::status, "COMPILE SUCCES");
        values.SetString(oslSlot::lastGoodCode, text);
        return Outcome::compiled;
    case Lumora::compileResult::failed:
        values.SetString(oslSlot::status, "COMPILE FAILED");
        if (isNew && !fromFile && !lastGood.IsEmpty()) { // a node keeps what it showed before a failure
            compileText(node, lastGood);
            compileText(node, text);
        }
        return Outcome::failed;
    default:
        return Outcome::none;
    }
}

Bool hasScript(const BaseContainer& values, const String& code) {
    return values.GetBool(oslSlot::fileMode) ? !values.GetFilename(oslSlot::file).IsEmpty() : !code.IsEmpty();
}

// Compiles when asked, and brings the parameters in line. False: the script is broken, and all stays as it was.
Bool update(BaseList2D& source, ApiNode& node, const String& code, Bool gate, Bool reset) {
    BaseContainer& values = *source.GetDataInstance();
    const Outcome outcome = gate && hasScript(values, code) ? compile(source, node, code, reset) : Outcome::none;
    String messages = String(node.getString(Attribute::compilerMessages)) + "\n";
    if (const Filename file(node.getString(Attribute::fileName)); !file.IsEmpty()) // there is little room for them
        messages.ReplaceAll(file.GetString(), file.GetFileString());
    if (outcome == Outcome::compiled) messages += "Compilation OK";
    if (outcome == Outcome::failed) messages += "Compilation failed";
    if (outcome == Outcome::compiled || (reset && outcome != Outcome::failed)) {
        const GeData before = values.GetData(oslSlot::inputs);
        const String leftOut = mirrorInputs(source, readInputs(node), reset);
        if (!(values.GetData(oslSlot::inputs) == before)) { // windows that show the inputs follow
            if (!source.IsInstanceOf(baseType::object)) source.SetDirty(dirty::dirtyData); // it would be sent once more
            EventAdd();
        }
        if (!leftOut.IsEmpty()) messages += "\nToo many inputs of one kind; these keep the script's values: " + leftOut;
    }
    for (const Int32 slot : {oslSlot::messages, oslSlot::shownMessages}) values.SetString(slot, messages);
    return outcome != Outcome::failed;
}

// The console hears of it once: with a final frame, since nobody looks at the editor then.
void tellBroken(const BaseList2D& source, const ApiNode& node) {
    const String messages(node.getString(Attribute::compilerMessages));
    const Int32 error = std::max(messages.FindFirst(": error:"), 0), start = messages.Left(error).FindLast("\n") + 1;
    const Int32 end = messages.FindFirst("\n", error);
    const String text = "Broken script: " + messages.SubStr(start, end < 0 ? INT32_MAX : end - start);
    if (getEngineOwner() == EngineOwner::finalFrames)
        warn(&source, text);
    else
        logMsg(LOG_MAT, source.GetName() + ": " + text);
}

// ---- Values on their way to the engine

struct InputSender {
    MatManager& manager;
    MatRecord& record;
    BaseList2D& source;
    ApiNode& node;

    void send(const Input& input, Int32 slot) const {
        const Kind* kind = input.kind;
        if (kind == &kTexture || kind == &kProjection) return sendShader(input, slot);
        if (kind == &kGeometry) return sendGeometry(input, slot);
        const BaseContainer& values = *source.GetDataInstance();
        if (input.script.calculated && values.GetData(slot) == getOwnValue(input))
            return connectNode(node, input.index, nullptr);
        if (kind == &kBool) return sendValue(input, values.GetBool(slot));
        if (kind == &kFloat) return sendValue(input, values.GetFloat(slot));
        if (kind == &kString) return sendValue(input, values.GetString(slot));
        if (kind == &kFile) {
            const Filename file = values.GetFilename(slot);
            const String path = resolveTexturePath(source.GetDocument(), file, {}, true);
            if (!file.IsEmpty() && !GeFExist(path)) record.tellOnce("FILE is not found:" + file.GetString());
            return sendValue(input, path);
        }
        if (kind != &kFloat3) return sendValue(input, values.GetInt32(slot));
        sendValue(input, toEngineAxes(values.GetVector(slot)));
    }

private:
    ApiNode* getHolder(const Input& input) const {
        ApiNode* holder = node.connectedNodeIx(input.index);
        const Bool isOwn = holder && !holder->graphOwned() && holder->type() == input.kind->holder;
        return isOwn ? holder : node.createInternalIx(input.index, input.kind->holder);
    }

    template <class T>
    void sendValue(const Input& input, const T& value) const {
        if (ApiNode* holder = getHolder(input)) setAttribute(*holder, Attribute::value, value);
    }

    void sendShader(const Input& input, Int32 slot) const {
        const Bool isTexture = input.kind == &kTexture;
        BaseShader* linked = getShader(&source, slot);
        if (BaseShader* shader = isTexture ? asTexture(linked, record) : linked) {
            const Pin pin = isTexture ? Pin(input.index - 1000) : Pin::none;
            return connectNode(node, input.index, convertLumoraNodes(manager, nullptr, pin, shader, &record));
        }
        // What the user has unlinked gives way to the color, or to what the script calculates.
        const GeData own = getOwnValue(input), &color = source.GetDataInstance()->GetData(slot + oslSlot::toColor);
        const Bool isOwn = color.IsEmpty() || color == own;
        if (!isTexture || (input.script.calculated && isOwn)) return connectNode(node, input.index, nullptr);
        sendValue(input, isOwn ? own.GetVector() : color.GetVector());
    }

    void sendGeometry(const Input& input, Int32 slot) const {
        const BaseList2D* object = getPrmLinkOfType(&source, slot, baseType::object);
        if (!object) return;
        ApiNode* particles = nullptr;
        const Bool found = findParticleNode(static_cast<const BaseObject*>(object), particles);
        if (!found || particles)
            logPrint("**  inputLink:" + object->GetName() + "  part:" + (particles ? particles->name() : "NULL"));
        if (found) connectNode(node, input.index, particles);
    }
};

} // namespace

Filename findOslFile(const BaseList2D& node) {
    const BaseDocument* document = node.GetDocument();
    const Filename file = getPrmFilename(&node, oslSlot::file, {});
    const String path = resolveTexturePath(document, file, {}, true);
    if (!path.IsEmpty() || file.IsEmpty() || !document) return path;
    return document->GetDocumentPath() + file; // where it is missing; one where the host was started is another script
}

void initOslSlots(BaseContainer& values) {
    constexpr Int32 kInitial = 16;
    for (const Kind* kind : {&kTexture, &kFloat, &kInt, &kFloat3, &kString, &kFile, &kProjection})
        for (Int32 i = 0; i < std::min(kInitial, kind->room); ++i)
            values.SetData(kind->firstSlot + i, GeData::GetDefault(kind->dataType));
}

void compileOslNode(MatManager& manager, MatRecord& record, BaseList2D* node, ApiNode* oslNode, const String& code,
                    Bool gate, Bool force) {
    if (!node || !oslNode) return;
    if (!update(*node, *oslNode, code, gate, force) && !manager.isPreviewManager) tellBroken(*node, *oslNode);
    const InputSender sender{manager, record, *node, *oslNode};
    for (const Input& input : readInputs(*oslNode))
        if (const Int32 slot = findSlot(node->GetDataInstance()->GetContainerInstance(oslSlot::inputs), input))
            sender.send(input, slot);
}

void sendOslScript(MatManager& manager, MatRecord& record, BaseList2D& source, ApiNode& oslNode) {
    const Bool isNew = oslNode.getInt(Attribute::compileResult) == Lumora::compileResult::requested;
    const Bool gate =
        isNew || getPrmBool(&source, oslSlot::autoCompile, true) || getPrmBool(&source, oslSlot::compileRequest, false);
    compileOslNode(manager, record, &source, &oslNode, getPrmString(&source, oslSlot::code), gate,
                   getPrmBool(&source, oslSlot::reset, false));
    if (manager.isPreviewManager) return; // the scene has not seen the script yet
    for (const Int32 request : {oslSlot::reset, oslSlot::compileRequest})
        source.GetDataInstance()->SetBool(request, false);
}

static NodeType getScriptType(const BaseList2D& node) {
    if (node.IsInstanceOf(pluginId::OslTexture)) return NodeType::oslTexture;
    if (node.IsInstanceOf(pluginId::TextureProjection)) return NodeType::oslProjection;
    if (node.IsInstanceOf(pluginId::GeodexObject)) return NodeType::oslGeometry;
    return node.IsInstanceOf(pluginId::LumoraCameraTag) ? NodeType::oslCamera : NodeType::anyType;
}

Bool hasOslScript(const BaseList2D& node) {
    return getScriptType(node) != NodeType::anyType;
}

void learnOslInputs(BaseList2D* node) {
    BaseContainer& values = *node->GetDataInstance();
    const String code = values.GetString(oslSlot::code);
    if (values.GetInt32(oslSlot::compileRequest) != oslRequest::compile || !hasScript(values, code) || !liveController)
        return;
    if (!engineStarted) initLumoraLive();
    if (!engineStarted) return;
    auto* graph = Lumora::ApiNodeGraph::create(Lumora::graphType::standard, Lumora::ApiProjectManager::rootNodeGraph());
    if (!graph) return;
    if (ApiNode* scratch = ApiNode::create(getScriptType(*node), graph, true)) {
        if (update(*node, *scratch, code, true, values.GetBool(oslSlot::reset))) values.SetBool(oslSlot::reset, false);
        values.SetInt32(oslSlot::compileRequest, oslRequest::inputsKnown);
    }
    graph->destroy();
}

void setOslScript(BaseList2D& node, const String& code) {
    BaseContainer* values = node.GetDataInstance();
    values->SetString(oslSlot::code, code);
    values->SetBool(oslSlot::reset, true);
    values->SetBool(oslSlot::compileRequest, true);
}

Bool loadOslScript(BaseList2D* node, const Filename& script) {
    String code;
    if (!node || !readTextFile(script, code)) return false;
    setOslScript(*node, code);
    return true;
}

// ---- The way back

static GeData readValue(const ApiNode& holder, const Input& input) {
    const auto& item = static_cast<const Lumora::ApiItem&>(holder);
    if (input.kind == &kBool) return readEngine<Bool>(item, Attribute::value);
    if (input.kind == &kFloat) return Float(readEngine<Float32>(item, Attribute::value));
    if (input.kind == &kString) return String(holder.getString(Attribute::value));
    if (input.kind == &kFile) return Filename(String(holder.getString(Attribute::value)));
    if (input.kind != &kFloat3) return readEngine<Int32>(item, Attribute::value);
    const Lumora::Float3 vector = holder.getFloat3(Attribute::value);
    return toEngineAxes(Vector(vector.x, vector.y, vector.z));
}

void readOslScript(const ApiNode& oslNode, BaseList2D& node,
                   const std::function<void(Int32 link, const ApiNode* input)>& setLink) {
    BaseContainer& values = *node.GetDataInstance();
    const String file = oslNode.getString(Attribute::fileName);
    values.SetString(oslSlot::code, oslNode.getString(Attribute::sourceText));
    values.SetBool(oslSlot::fileMode, !file.IsEmpty());
    for (const Int32 slot : {oslSlot::file, oslSlot::loadedFile}) values.SetFilename(slot, Filename(file));
    const std::vector<Input> inputs = readInputs(oslNode);
    mirrorInputs(node, inputs, true);
    for (const Input& input : inputs) {
        const Int32 slot = findSlot(values.GetContainerInstance(oslSlot::inputs), input);
        const ApiNode* held = slot ? oslNode.connectedNodeIx(input.index) : nullptr;
        if (!held) continue;
        if (!input.kind->isLink) {
            values.SetData(slot, readValue(*held, input));
            continue;
        }
        const Bool isOwn = !held->graphOwned() && held->type() == input.kind->holder;
        setLink(slot, isOwn ? nullptr : held);
        if (!isOwn || input.kind != &kTexture) continue;
        const Lumora::Float3 color = held->getFloat3(Attribute::value);
        values.SetVector(slot + oslSlot::toColor, Vector(color.x, color.y, color.z));
    }
}

// ---- The OSL texture

static ApiNode* translateOslTexture(const ShaderCall& call) {
    if (call.isDisabled()) return nullptr;
    ApiNode* node = call.manager.getOrCreateNode(call.record, call.shader, 0, NodeType::oslTexture);
    if (node) sendOslScript(call.manager, call.record, *call.shader, *node);
    return node;
}

static constexpr ShaderCase kCases[] = {{pluginId::OslTexture, translateOslTexture}};
constinit const std::span<const ShaderCase> oslCases = kCases;
