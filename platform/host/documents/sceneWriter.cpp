/*
 * Turns nodes and containers into indented scene text, appended piece by piece to one string. Node
 * writes a heading and lets Content fill its block, and Content calls Node again for the members
 * of the lists, so the text nests as the scene does. Value picks a form for each data type and
 * goes through Entries for containers inside containers. The pieces share out_ and depth_, so each
 * Open needs its Close, or the lines after it are indented wrongly.
 */
#include "c4d/animation.h"
#include "c4d/customData.h"
#include "platform/host/documents/sceneFile.h"
#include "platform/host/documents/sceneWords.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/values/containerText.h"

#include <charconv>

namespace {

constexpr Int64 kPackedFrom = 3000; // numbers; below that a person may want to read them
constexpr Int32 kPackedLine = 120;

template <class T>
void append(std::string& out, T value) {
    char text[64];
    out.append(text, std::to_chars(text, std::end(text), value).ptr);
}

// Writes Base64: three bytes become four digits, and = fills up the last group. The two bytes 0x4D
// 0x61 give 0x4D6100, which splits into 19, 22 and 4 and comes out as TWE=. The first line goes on
// where the text stands; only later ones are broken and indented here.
void appendPacked(std::string& out, const void* data, Int64 length, Int32 indent) {
    static constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    const auto* bytes = static_cast<const UInt8*>(data);
    out.reserve(out.size() + std::size_t(length * 3 / 2));
    Int32 column = 0;
    for (Int64 i = 0; i < length; i += 3, column += 4) {
        if (column >= kPackedLine) {
            out.append(1, '\n').append(indent, ' ');
            column = 0;
        }
        const Int64 left = length - i;
        const UInt32 three =
            UInt32(bytes[i]) << 16 | (left > 1 ? UInt32(bytes[i + 1]) << 8 : 0) | (left > 2 ? bytes[i + 2] : 0);
        const char four[] = {kDigits[three >> 18], kDigits[three >> 12 & 63], left > 1 ? kDigits[three >> 6 & 63] : '=',
                             left > 2 ? kDigits[three & 63] : '='};
        out.append(four, 4);
    }
}

// The class's name where it is one word that leads back to it, else its number.
std::string typeWord(const NodeClass& nodeClass, const ListWord& list) {
    if (nodeClass.description.IsEmpty()) { // plug-ins may change their texts
        const std::string name = nodeClass.name.ToLower().ToUtf8();
        // Of two classes with the same name under one base, only the one that the lookup returns
        // can get its name; the other is written as its number.
        if (isWord(name) && findClassByName(name, list.base) == &nodeClass) return name;
    }
    return std::to_string(nodeClass.type);
}

} // namespace

void SceneWriter::NewLine() {
    // Text already in the string gets a line break first, while an empty string starts without a
    // blank line.
    if (!out_.empty()) out_ += '\n';
    out_.append(2 * depth_, ' ');
}

SceneWriter& SceneWriter::Line(std::string_view keyword) {
    NewLine();
    out_ += keyword;
    return *this;
}

SceneWriter& SceneWriter::Word(std::string_view word) {
    out_.append(1, ' ').append(word);
    return *this;
}

SceneWriter& SceneWriter::Text(const String& text) {
    out_ += " \"";
    for (const char c : text.ToUtf8()) {
        if (c == '"' || c == '\\')
            out_.append(1, '\\').append(1, c);
        else if (c == '\n')
            out_ += "\\n";
        else if (c == '\t')
            out_ += "\\t";
        else if (c == '\r')
            out_ += "\\r";
        else if (c == 0)
            out_ += "\\0";
        else
            out_ += c;
    }
    out_ += '"';
    return *this;
}

SceneWriter& SceneWriter::Number(Int64 value) {
    out_ += ' ';
    append(out_, value);
    return *this;
}

SceneWriter& SceneWriter::Number(Float value) {
    out_ += ' ';
    const std::size_t start = out_.size();
    append(out_, value);
    // 2.0 comes out of to_chars as 2 and gets .0 added; 1e+30 has a letter and stays as it is, as
    // do inf and nan.
    if (out_.find_first_not_of("-0123456789", start) == out_.npos) out_ += ".0"; // else it would be a whole number
    return *this;
}

SceneWriter& SceneWriter::Vec(const Vector& value) {
    out_ += " (";
    append(out_, value.x);
    append(out_ += ' ', value.y);
    append(out_ += ' ', value.z);
    out_ += ')';
    return *this;
}

SceneWriter& SceneWriter::Place(const Matrix& value) {
    return Vec(value.off).Vec(value.v1).Vec(value.v2).Vec(value.v3);
}

// A target that has no label is written as nothing, like an empty link. Without a label table the
// GUID stands in, set apart from the @ by a space.
SceneWriter& SceneWriter::Link(const BaseLink& link) {
    const BaseList2D* target = link.ForceGetLink();
    if (!target) return Word("nothing");
    if (!labels_) return Word("@").Number(Int64(target->GetGUID()));
    const auto label = labels_->find(target);
    return Word(label == labels_->end() ? "nothing" : "@" + label->second);
}

SceneWriter& SceneWriter::Bytes(const void* data, Int64 length) {
    Word("bytes").Number(length);
    out_ += ' ';
    appendPacked(out_, data, length, 2 * depth_ + 2);
    return *this;
}

SceneWriter& SceneWriter::Value(const GeData& value) {
    switch (value.GetType()) {
    case dataType::typeNone:
        return Word("empty");
    case dataType::typeInt32:
        return Number(Int64(value.GetInt32()));
    case dataType::typeInt64:
        // Marks the value as 64 bits wide, since a bare whole number stands for an Int32.
        return Word("long").Number(value.GetInt64());
    case dataType::typeFloat:
        return Number(value.GetFloat());
    case dataType::typeVector:
        return Vec(value.GetVector());
    case dataType::typeMatrix:
        return Word("matrix").Place(value.GetMatrix());
    case dataType::typeString:
        return Text(value.GetString());
    case dataType::typeFilename:
        return Word("file").Text(value.GetFilename().GetString());
    case dataType::typeTime:
        return Word("time").Number(value.GetTime().GetNumerator()).Number(value.GetTime().GetDenominator());
    case dataType::typeLink:
        return Link(*value.GetBaseLink());
    case dataType::typeMemory:
        return Bytes(value.GetMemory()->GetData(), value.GetMemory()->GetLength());
    case dataType::DA_CONTAINER: {
        const BaseContainer& container = *value.GetContainer();
        if (container.GetId()) Word("container").Number(Int64(container.GetId()));
        Open();
        Entries(container);
        Close();
        return *this;
    }
    default:
        Word("data").Number(Int64(value.GetType()));
        Open();
        if (const CustomData* custom = value.GetCustomData()) Entries(custom->GetContent());
        Close();
        return *this;
    }
}

void SceneWriter::Open() {
    out_ += " {";
    ++depth_;
}

void SceneWriter::Close() {
    --depth_;
    // A brace at the end means that nothing was written since Open, so the block closes on the
    // same line as {}.
    if (out_.back() == '{')
        out_ += '}';
    else
        Line("}");
}

void SceneWriter::Entries(const BaseContainer& container) {
    for (Int32 i = 0; i < container.GetCount(); ++i) {
        const GeData& value = *container.GetIndexData(i);
        if (value.GetType() == dataType::typePointer) continue; // an address means nothing in another run
        NewLine();
        append(out_, container.GetIndexId(i));
        out_ += " =";
        Value(value);
    }
}

template <class T>
void SceneWriter::Array(std::string_view keyword, const T* numbers, Int64 items, Int32 row) {
    Line(keyword).Number(items);
    const Int64 count = items * row;
    // The limit counts single numbers, not items: 1000 items in rows of 3 are packed, 999 make
    // 2997 and stay readable. Packed numbers go out as they lie in memory, so the machine's byte
    // order and the size of T shape the text.
    if (count >= kPackedFrom) {
        Word("packed");
        ++depth_;
        NewLine();
        appendPacked(out_, numbers, count * Int64(sizeof(T)), 2 * depth_);
        --depth_;
        return;
    }
    Open();
    for (Int64 i = 0; i < count; ++i) {
        if (i % row == 0)
            NewLine();
        else
            out_ += ' ';
        append(out_, numbers[i]);
    }
    Close();
}
// The template's body is visible only here, so other sources can use Array just with the types
// instantiated below.
template void SceneWriter::Array(std::string_view, const Float*, Int64, Int32);
template void SceneWriter::Array(std::string_view, const Float32*, Int64, Int32);
template void SceneWriter::Array(std::string_view, const Int32*, Int64, Int32);

// Needs a node in a list of a kind that kListWords names, and a label table, which Link can do
// without. Lists with a single type leave the type word out.
void SceneWriter::Node(const BaseList2D& node) {
    const ListWord& list = *wordOf(node);
    Line(list.word);
    if (!list.onlyType) Word(typeWord(*NodeAccess::classOf(&node), list));
    Text(node.GetName());
    if (const auto label = labels_->find(&node); label != labels_->end()) Word("@" + label->second);
    Open();
    Content(node);
    Close();
}

void SceneWriter::Content(const BaseList2D& constNode) {
    auto& node = const_cast<BaseList2D&>(constNode); // read only
    if (const BaseLink& layer = NodeAccess::layer(&node); layer.ForceGetLink()) Line("on").Link(layer);
    const auto& bits = NodeAccess::nBits(&node);
    for (std::size_t i = 0; bits.any() && i < bits.size(); ++i)
        if (bits[i]) Line("bit").Number(Int64(i));
    NodeAccess::write(&node, *this);
    if (node.GetType() == baseType::document) {
        // A copy, so taking the folder out leaves the document itself unchanged.
        BaseContainer data = node.GetData();
        data.RemoveData(documentParam::folder); // known when the file is read
        Entries(data);
    } else
        Entries(*node.GetDataInstance());
    if (const auto& ids = NodeAccess::uniqueIds(&node))
        for (const auto& [application, block] : ids->blocks)
            Line("owned").Number(Int64(application)).Bytes(block.GetData(), block.GetLength());
    if (const auto& animation = NodeAccess::animation(&node))
        for (const AnimationTrack& track : animation->tracks) {
            Line("animate").Word(trackWord(track.parameter));
            if (track.steps) Word("steps");
            Open();
            // A key at 1/30 with the value 2.5 reads: at 1 30 = 2.5. Writing the fraction avoids
            // rounding the time.
            for (const AnimationKey& key : track.keys)
                Line("at").Number(key.time.GetNumerator()).Number(key.time.GetDenominator()).Word("=").Value(key.value);
            Close();
        }
    // Cache lists are left out together with everything below them. Members go out in list order,
    // and nothing else in the text records that order.
    for (NodeList* list = NodeAccess::firstList(&node); list; list = NodeAccess::nextList(list))
        if (!isCache(list->GetKind()))
            for (const BaseList2D* each = list->GetFirst(); each; each = each->GetNext()) Node(*each);
}

// Appends only the entries, without braces around them.
void writeContainer(const BaseContainer& container, std::string& text) {
    SceneWriter(text).Entries(container);
}
