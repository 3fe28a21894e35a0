// Small random scenes: six things in two rows, each with a material of its own, under one kind of light.
#pragma once

#include "c4d.h"

#include <random>
#include <string>
#include <vector>

// The name says what it is made of, and ends with its seed: "plain" materials that are known to show much, "mixed" ones
// of all nodes that the module has, or those of the "hosts". Any other name is that of a scene file.
class RandomScene {
public:
    explicit RandomScene(const std::string& name);
    // Reads it from a new folder, which has its images in "tex"; it becomes the active document.
    void open(const std::string& folder);

    // ---- What it is dealt with
    std::size_t pick(std::size_t count) { return random() % count; }
    Float between(Float low, Float high) { return low + (high - low) * Float(random() % 10000) / 10000; }
    Bool chance(Float share) { return between(0, 1) < share; }
    template <class T>
    const T& one(const std::vector<T>& list) {
        return list[pick(list.size())];
    }
    // Another value for some of what the attribute view shows of a node; of these parameters alone, if there are any.
    void dealValues(BaseList2D& node, Float share, const std::vector<Int32>& only = {});
    // A new shader of the owner, with what feeds it, that an input for these categories takes. None: there is none.
    BaseShader* dealShader(BaseList2D& owner, UInt32 categories, Int32 depth);
    // Fills some of the owner's inputs.
    void dealInputs(BaseList2D& owner, Float share, Int32 depth);

private:
    std::string writeText();
    std::string writeMotion(Int32 x, Int32 y, Int32 z);
    void dealHostMaterial(BaseMaterial& material);
    void dealHostShader(BaseList2D& owner, Int32 link, Int32 depth);
    const char* dealImage();
    GeData dealValue(const DescriptionElement& element, const GeData& old);
    Vector dealColor() { return {between(0.05, 0.95), between(0.05, 0.95), between(0.05, 0.95)}; }
    std::string fill(std::string text, const std::string& place, Int32 number, const std::string& tag = {});

    enum Kind { file, plain, mixed, hosts } kind = file;
    std::string name;
    std::mt19937 random;
    Bool instances = true; // some textures count them
};
