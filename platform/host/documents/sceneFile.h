// Scene files: plain text that a person can write. examples/README.md describes the format.
#pragma once

#include "c4d/document.h"

#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>

class SceneWriter {
public:
    using Labels = std::unordered_map<const BaseList2D*, std::string>; // of the nodes that links lead to

    // Without labels a link is written as the target's id, which says the same for the same target.
    explicit SceneWriter(std::string& out, const Labels* labels = nullptr) : out_(out), labels_(labels) {}

    SceneWriter& Line(std::string_view keyword); // what follows stands in the same line
    SceneWriter& Word(std::string_view word);
    SceneWriter& Text(const String& text); // in quotes
    SceneWriter& Number(Int64 value);
    SceneWriter& Number(Float value);
    SceneWriter& Vec(const Vector& value);
    SceneWriter& Place(const Matrix& value);
    SceneWriter& Link(const BaseLink& link);
    SceneWriter& Value(const GeData& value);
    SceneWriter& Bytes(const void* data, Int64 length);
    void Open(); // a block, up to Close
    void Close();

    void Entries(const BaseContainer& container); // without raw pointers
    // A block of numbers, `row` in a line; many are packed.
    template <class T>
    void Array(std::string_view keyword, const T* numbers, Int64 items, Int32 row);
    void Node(const BaseList2D& node); // with all below it
    void Content(const BaseList2D& node);

private:
    std::string& out_;
    const Labels* labels_;
    Int32 depth_ = 0;

    void NewLine();
};

struct SceneError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Where the text is not what it should be, every operation throws a SceneError that names the line.
class PolygonObject;

class SceneReader {
public:
    explicit SceneReader(std::string_view text) : text_(text) {}

    std::string_view Word();          // a word, a number or a sign
    Bool Take(std::string_view word); // reads it when it comes next
    void Expect(std::string_view word);
    Bool AtEnd(); // of the text
    String Text();
    Int32 Integer();
    Float Number();
    Vector Vec();
    Matrix Place();
    GeData Value();
    MemoryBlock Bytes();
    void Entries(BaseContainer& container); // up to the end of the block
    // A count, then so many rows of numbers.
    template <class T, class Item>
    void Array(std::vector<Item>& items);
    void Document(BaseDocument& document);

    [[noreturn]] void Fail(const std::string& reason) const;

private:
    struct Label {
        std::shared_ptr<NodeAnchor> anchor; // stands for the target in links until all nodes are there
        BaseList2D* target = nullptr;
        std::size_t firstUse = 0;
    };

    std::string_view text_;
    std::size_t at_ = 0;
    Int32 depth_ = 0;
    Bool complete_ = true; // nodes hold nothing but what the file says
    std::unordered_map<std::string, Label> labels_;

    char Next(); // behind blanks and comments; 0 at the end
    Label& LabelOf(std::string_view name);
    void Content(BaseList2D& node, Bool isDocument);
    Bool Member(BaseList2D& node, std::string_view keyword);
    Bool ListedNode(BaseList2D& owner, std::string_view keyword);
    void Track(BaseList2D& node);
    void Packed(void* to, Int64 length);
    template <class T>
    void Numbers(T* to, Int64 count);
    Bool IsSound(Float value) const;
    void CheckMesh(const PolygonObject& mesh) const;
    void ResolveLinks(BaseDocument& document);
};
