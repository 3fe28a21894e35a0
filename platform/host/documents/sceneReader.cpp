#include "c4d/customData.h"
#include "c4d/files.h"
#include "c4d/nodeData.h"
#include "c4d/object.h"
#include "c4d/tag.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/documents/sceneFile.h"
#include "platform/host/documents/sceneWords.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/values/containerText.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <numbers>

namespace {

constexpr Int32 kMaxDepth = 1000; // of blocks in blocks

constexpr Bool isBlank(char c) {
    return c == ' ' || c == '\n' || c == '\t' || c == '\r';
}

constexpr Bool isSign(char c) {
    return c == '{' || c == '}' || c == '(' || c == ')' || c == '=' || c == '"';
}

constexpr auto kDigitValues = [] {
    std::array<UInt8, 256> values{};
    values.fill(255);
    for (UInt8 i = 0; i < 26; ++i) {
        values['A' + i] = i;
        values['a' + i] = UInt8(26 + i);
    }
    for (UInt8 i = 0; i < 10; ++i) values['0' + i] = UInt8(52 + i);
    values['+'] = 62;
    values['/'] = 63;
    return values;
}();

template <class T>
Bool parse(std::string_view word, T& value) {
    const auto result = std::from_chars(word.data(), word.data() + word.size(), value);
    return result.ec == std::errc() && result.ptr == word.data() + word.size();
}

} // namespace

// ---- Words

void SceneReader::Fail(const std::string& reason) const {
    const auto line = 1 + std::count(text_.begin(), text_.begin() + Int64(std::min(at_, text_.size())), '\n');
    throw SceneError(std::to_string(line) + ": " + reason);
}

char SceneReader::Next() {
    while (at_ < text_.size()) {
        if (text_[at_] == '#')
            at_ = std::min(text_.find('\n', at_), text_.size());
        else if (isBlank(text_[at_]))
            ++at_;
        else
            return text_[at_] ? text_[at_] : '?';
    }
    return 0;
}

Bool SceneReader::AtEnd() {
    return Next() == 0;
}

std::string_view SceneReader::Word() {
    const char first = Next();
    if (!first) Fail("the file ends too early");
    const std::size_t start = at_++;
    if (!isSign(first))
        while (at_ < text_.size() && !isBlank(text_[at_]) && !isSign(text_[at_]) && text_[at_] != '#') ++at_;
    return text_.substr(start, at_ - start);
}

Bool SceneReader::Take(std::string_view word) {
    if (!Next()) return false;
    const std::size_t start = at_;
    if (Word() == word) return true;
    at_ = start;
    return false;
}

void SceneReader::Expect(std::string_view word) {
    Next();
    const std::size_t start = at_;
    if (const std::string_view found = Word(); found != word) {
        at_ = start;
        Fail("\"" + std::string(word) + "\" expected, not \"" + std::string(found.substr(0, 40)) + "\"");
    }
}

String SceneReader::Text() {
    if (Next() != '"') Fail("a text in quotes expected");
    std::string text;
    for (++at_; at_ < text_.size() && text_[at_] != '"'; ++at_) {
        if (text_[at_] != '\\') {
            text += text_[at_];
            continue;
        }
        const char code = ++at_ < text_.size() ? text_[at_] : '"';
        text += code == 'n' ? '\n' : code == 't' ? '\t' : code == 'r' ? '\r' : code == '0' ? '\0' : code;
    }
    if (at_ >= text_.size()) Fail("a text without its closing quote");
    ++at_;
    return text;
}

// ---- Numbers

// What the host has saved comes back whatever it is; somebody who writes "nan" has made a mistake.
Bool SceneReader::IsSound(Float value) const {
    return complete_ || std::isfinite(value);
}

Int32 SceneReader::Integer() {
    Int32 value;
    if (!parse(Word(), value)) Fail("a whole number expected");
    return value;
}

Float SceneReader::Number() {
    Float value;
    if (!parse(Word(), value) || !IsSound(value)) Fail("a number expected");
    return value;
}

Vector SceneReader::Vec() {
    Vector value;
    Expect("(");
    for (Int32 i = 0; i < 3; ++i) value[i] = Number();
    Expect(")");
    return value;
}

Matrix SceneReader::Place() {
    const Vector off = Vec(), v1 = Vec(), v2 = Vec(), v3 = Vec();
    return {off, v1, v2, v3};
}

void SceneReader::Packed(void* to, Int64 length) {
    auto* out = static_cast<UInt8*>(to);
    const char *from = text_.data() + at_, *const end = text_.data() + text_.size();
    UInt32 bits = 0;
    Int32 digits = 0;
    const auto digit = [&]() -> UInt32 {
        while (from != end && isBlank(*from)) ++from;
        const UInt8 value = from == end ? 255 : kDigitValues[UInt8(*from)];
        if (value == 255) {
            at_ = std::size_t(from - text_.data());
            Fail("the packed numbers are damaged");
        }
        ++from;
        return value;
    };
    Int64 i = 0;
    while (length - i >= 3) {
        UInt32 four[4];
        Bool plain = end - from >= 4;
        for (Int32 k = 0; plain && k < 4; ++k) plain = (four[k] = kDigitValues[UInt8(from[k])]) != 255;
        if (plain)
            from += 4;
        else
            for (UInt32& each : four) each = digit();
        bits = four[0] << 18 | four[1] << 12 | four[2] << 6 | four[3];
        out[i++] = UInt8(bits >> 16);
        out[i++] = UInt8(bits >> 8);
        out[i++] = UInt8(bits);
    }
    for (bits = 0, digits = 0; i < length;) {
        bits = bits << 6 | digit();
        if (++digits > 1) out[i++] = UInt8(bits >> (digits == 2 ? 4 : 2));
    }
    for (; digits > 0 && digits < 4 && from != end && *from == '='; ++from) ++digits;
    at_ = std::size_t(from - text_.data());
}

template <class T>
void SceneReader::Numbers(T* to, Int64 count) {
    Expect("{");
    for (Int64 i = 0; i < count; ++i)
        if (!parse(Word(), to[i]) || !IsSound(Float(to[i]))) Fail("a number expected");
    Expect("}");
}

template <class T, class Item>
void SceneReader::Array(std::vector<Item>& items) {
    static_assert(sizeof(Item) % sizeof(T) == 0);
    constexpr Int64 kRow = sizeof(Item) / sizeof(T);
    const Int64 count = Integer(), left = Int64(text_.size() - at_);
    const Bool packed = Take("packed");
    // Before memory is taken: a number needs two characters, three packed bytes need four.
    if (count < 0 || (packed ? count * Int64(sizeof(Item)) > left : count * kRow * 2 > left))
        Fail("more numbers announced than the file holds");
    items.resize(count);
    if (packed)
        Packed(items.data(), count * Int64(sizeof(Item)));
    else
        Numbers(reinterpret_cast<T*>(items.data()), count * kRow);
}
template void SceneReader::Array<Float>(std::vector<Vector>&);
template void SceneReader::Array<Float>(std::vector<UVWStruct>&);
template void SceneReader::Array<Float32>(std::vector<VertexColor>&);
template void SceneReader::Array<Float32>(std::vector<Float32>&);
template void SceneReader::Array<Float>(std::vector<std::array<Float, 8>>&);
template void SceneReader::Array<Float>(std::vector<std::array<Float, 6>>&);
template void SceneReader::Array<Float>(std::vector<Float>&);
template void SceneReader::Array<Float>(std::vector<Matrix>&);
template void SceneReader::Array<Int32>(std::vector<Int32>&);
template void SceneReader::Array<Int32>(std::vector<Polygon>&);
template void SceneReader::Array<Int32>(std::vector<std::pair<Int32, Int32>>&);

MemoryBlock SceneReader::Bytes() {
    const Int64 length = Integer();
    if (length < 0 || length > Int64(text_.size() - at_)) Fail("more bytes announced than the file holds");
    MemoryBlock block(AllocMem(length), length);
    Packed(block.GetData(), length);
    return block;
}

// ---- Values

SceneReader::Label& SceneReader::LabelOf(std::string_view name) {
    Label& label = labels_[std::string(name)];
    if (!label.anchor) label.anchor = std::make_shared<NodeAnchor>(nullptr);
    return label;
}

GeData SceneReader::Value() {
    const char first = Next();
    if (first == '"') return Text();
    if (first == '(') return Vec();
    if (first == '{') {
        BaseContainer container;
        Word();
        Entries(container);
        return container;
    }
    const std::size_t start = at_;
    const std::string_view word = Word();
    if (Int32 whole; parse(word, whole)) return whole;
    if (Float real; parse(word, real)) return real;
    if (word == "@") { // a node of another run
        Word();
        return BaseLink();
    }
    if (word[0] == '@') {
        Label& label = LabelOf(word.substr(1));
        if (!label.firstUse) label.firstUse = start;
        BaseLink link;
        NodeAccess::anchor(link) = label.anchor;
        return link;
    }
    if (word == "nothing") return BaseLink();
    if (word == "empty") return {};
    if (word == "file") return Filename(Text());
    if (word == "matrix") return Place();
    if (word == "bytes") return Bytes();
    if (word == "long") {
        Int64 value;
        if (!parse(Word(), value)) Fail("a whole number expected");
        return value;
    }
    if (word == "time") {
        const Float numerator = Number();
        return BaseTime(numerator, Number());
    }
    if (word == "container") {
        BaseContainer container(Integer());
        Expect("{");
        Entries(container);
        return container;
    }
    if (word == "data") {
        const Int32 type = Integer();
        const std::unique_ptr<CustomData> custom = CustomData::Make(type);
        if (!custom) Fail("there is no data type " + std::to_string(type));
        BaseContainer content;
        Expect("{");
        Entries(content);
        custom->SetContent(content);
        return *custom;
    }
    at_ = start;
    Fail("\"" + std::string(word.substr(0, 40)) + "\" is no value");
}

void SceneReader::Entries(BaseContainer& container) {
    if (++depth_ > kMaxDepth) Fail("too many blocks in blocks");
    while (!Take("}")) {
        const Int32 id = Integer();
        Expect("=");
        container.InsData(id, Value());
    }
    --depth_;
}

// ---- Nodes

void SceneReader::Content(BaseList2D& node, Bool isDocument) {
    if (++depth_ > kMaxDepth) Fail("too many blocks in blocks");
    while (isDocument ? !AtEnd() : !Take("}")) {
        Next();
        const std::size_t start = at_;
        const std::string_view word = Word();
        if (Int32 id; parse(word, id)) {
            Expect("=");
            node.GetDataInstance()->SetData(id, Value());
        } else if (!Member(node, word) && !ListedNode(node, word) && !NodeAccess::read(&node, *this, word)) {
            at_ = start;
            Fail("\"" + std::string(word.substr(0, 40)) + "\" means nothing here");
        }
    }
    --depth_;
}

Bool SceneReader::Member(BaseList2D& node, std::string_view keyword) {
    if (keyword == "on") {
        const GeData layer = Value();
        if (const BaseLink* link = layer.GetBaseLink())
            NodeAccess::setLayer(&node, *link);
        else
            Fail("a layer expected");
    } else if (keyword == "bit") {
        node.ChangeNBit(Integer(), 1);
    } else if (keyword == "owned") {
        const Int32 application = Integer();
        Expect("bytes");
        const MemoryBlock block = Bytes();
        node.AddUniqueID(application, block.GetData(), block.GetLength());
    } else if (keyword == "animate")
        Track(node);
    else
        return false;
    return true;
}

void SceneReader::Track(BaseList2D& node) {
    const std::string_view word = Word();
    Int32 parameter;
    if (!parse(word, parameter)) {
        const auto member = std::find_if(std::begin(kMemberWords), std::end(kMemberWords),
                                         [&](const auto& each) { return word == each.first; });
        if (member == std::end(kMemberWords)) Fail("a parameter expected");
        parameter = member->second;
    }
    AnimationTrack& track = animationTrack(&node, parameter);
    track.steps = Take("steps");
    Expect("{");
    while (!Take("}")) {
        Expect("at");
        const Float numerator = Number(), denominator = Number();
        Expect("=");
        track.SetKey(BaseTime(numerator, denominator), Value());
    }
}

// Points, polygons and tags may come in any order, so this waits for the whole object.
void SceneReader::CheckMesh(const PolygonObject& mesh) const {
    const Int32 points = mesh.GetPointCount();
    const Polygon* polygons = mesh.GetPolygons();
    for (Int32 i = 0; i < mesh.GetPolygonCount(); ++i)
        for (Int32 corner = 0; corner < 4; ++corner)
            if (polygons[i][corner] < 0 || polygons[i][corner] >= points)
                Fail("a polygon has the point " + std::to_string(polygons[i][corner]) + " of " +
                     std::to_string(points));
    const auto* uvw = dynamic_cast<const UVWTag*>(mesh.GetTag(tagType::uvw));
    if (!complete_ && uvw && uvw->GetDataCount() != mesh.GetPolygonCount())
        Fail("the UV tag has " + std::to_string(uvw->GetDataCount()) + " polygons, the object " +
             std::to_string(mesh.GetPolygonCount()));
}

Bool SceneReader::ListedNode(BaseList2D& owner, std::string_view keyword) {
    const ListWord* word = std::find_if(std::begin(kListWords), std::end(kListWords),
                                        [&](const ListWord& each) { return keyword == each.word; });
    if (word == std::end(kListWords)) return false;
    NodeList* list = NodeAccess::firstList(&owner);
    const auto holds = [&] {
        return list->GetKind() == word->kind ||
               (list->GetKind() == listChildren && word->kind == listObjects && owner.IsInstanceOf(baseType::object));
    };
    while (list && !holds()) list = NodeAccess::nextList(list);
    if (!list) return false;

    const NodeClass* nodeClass = findNodeClass(word->onlyType);
    if (!word->onlyType) {
        const std::string name = Next() == '"' ? Text().ToUtf8() : std::string(Word());
        Int32 type;
        nodeClass = parse(name, type) ? findNodeClass(type) : findClassByName(name, word->base);
        if (!nodeClass)
            Fail("there is no " + std::string(keyword) + " of type \"" + name + "\"; is its plug-in loaded?");
    }
    BaseList2D* node = NodeAccess::make(*nodeClass);
    if (!node) Fail("\"" + nodeClass->name.ToUtf8() + "\" could not be made");
    list->Append(node); // owned from here on, whatever follows
    if (word->base && !node->IsInstanceOf(word->base))
        Fail("\"" + nodeClass->name.ToUtf8() + "\" is no " + std::string(keyword));
    if (complete_) {
        node->GetDataInstance()->Clear();
        for (NodeList* each = NodeAccess::firstList(node); each; each = NodeAccess::nextList(each)) each->Clear();
    }
    if (Next() == '"') node->SetName(Text());
    if (Next() == '@') {
        Label& label = LabelOf(Word().substr(1));
        if (label.target) Fail("two nodes have the same label");
        label.target = node;
    }
    if (Take("{")) Content(*node, false);
    if (const auto* mesh = dynamic_cast<const PolygonObject*>(node)) CheckMesh(*mesh);
    return true;
}

void SceneReader::ResolveLinks(BaseDocument& document) {
    std::unordered_map<const NodeAnchor*, BaseList2D*> targets;
    for (const auto& [name, label] : labels_) {
        if (!label.target) {
            at_ = label.firstUse;
            Fail("no node has the label @" + name);
        }
        targets[label.anchor.get()] = label.target;
    }
    forEachNode(&document, [&](BaseList2D* node) {
        NodeAccess::forEachLink(*node, [&](BaseLink& link) {
            const auto found = targets.find(NodeAccess::anchor(link).get());
            if (found != targets.end()) link.SetLink(found->second);
        });
    });
}

void SceneReader::Document(BaseDocument& document) {
    if (text_.starts_with("\xEF\xBB\xBF")) at_ = 3; // some editors begin a file with it
    Expect("scene");
    if (Integer() != 1) Fail("a newer form of scene file");
    complete_ = Take("complete");
    if (complete_) document.GetDataInstance()->Clear();
    LabelOf("document").target = &document;
    Content(document, true);
    ResolveLinks(document);
    HyperFile nothing; // classes keep all they save in the container
    forEachNode(&document, [&](BaseList2D* node) {
        if (NodeData* data = node->GetNodeData(); data && !data->Read(node, &nothing, 0))
            Fail("\"" + node->GetName().ToUtf8() + "\" was refused by its class");
    });
}

Bool readContainer(std::string_view text, BaseContainer& container) {
    try {
        BaseContainer read(container.GetId());
        const std::string block = std::string(text) + "\n}";
        SceneReader reader(block);
        reader.Entries(read);
        if (!reader.AtEnd()) return false;
        container = std::move(read);
        return true;
    } catch (const SceneError&) {
        return false;
    }
}
