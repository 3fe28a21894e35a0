// Compiled shaders, and what runs them: steps that read and write a row of words.
//
// A value has an address in that row. Constants lie below zero, what a shader sees of its surroundings begins at
// `kSurroundings`, then come parameters and variables, each at a place of its own: a step needs no stack.
#pragma once

#include "osl/matrix.h"
#include "osl/types.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace Lumora::Osl {

using Word = std::uint32_t;

struct Text {
    std::int32_t id;
    bool operator==(const Text&) const = default;
};

// Where a shader is looked up: its global variables. `Ci` is the color of one that has no output.
struct Globals {
    Vec3 P, I{0, 0, 1}, N{0, 0, 1}, Ng{0, 0, 1}, dPdu{1, 0, 0}, dPdv{0, 1, 0}, Ps, dPdtime, Ci;
    float u = 0, v = 0, time = 0, dtime = 0;
};

class Run;
struct Code;
using Step = const Code* (*)(Run&, const Code*); // the code to go on with; null at the end

struct Code {
    Step step = nullptr;
    std::int32_t to = 0;
    std::int32_t from[4] = {};
    std::int32_t number = 0; // a count, or the way to another step
};

// What a shader can ask for while it runs.
class Surroundings {
public:
    virtual ~Surroundings() = default;
    // Numbers behind a name such as "camera:resolution"; false when there are none.
    virtual bool attribute(std::string_view name, float* numbers, int count) const = 0;
    struct Texel {
        Vec3 color;
        float alpha = 1;
    };
    enum class Wrap { black, clamp, periodic, mirror };
    virtual Texel texture(std::string_view file, float u, float v, Wrap wrap) const = 0;
    virtual bool textureSize(std::string_view file, int& width, int& height) const = 0;
    // Whether the ray that came here is of a kind ("camera", "shadow" …), or met the back ("backfacing").
    virtual bool holds(std::string_view /*fact*/) const { return false; }
    virtual bool isConnected(int /*input*/) const { return false; } // by its address
    // From a named space to that of `P`.
    virtual std::optional<Matrix> space(std::string_view name) const = 0;
    // Where the point lies in a space of the picture ("NDC", "screen", "raster").
    virtual std::optional<Vec3> onPicture(std::string_view /*space*/) const { return {}; }
};

struct Parameter {
    std::string name;
    Type type;
    int at = 0;
    int given = 0; // of an input that the shader can calculate: the address of whether the outside has set it
};

struct Program {
    std::vector<Code> code;
    std::vector<Word> constants;    // the last one lies at -1
    std::vector<std::string> texts; // that constants name
    std::size_t words = 0;          // above zero
    std::size_t body = 0;           // where to begin when the inputs have values; else at 0
    std::size_t ready = 0;          // where all inputs have values, also the calculated ones
    std::vector<Parameter> inputs, outputs;
    std::vector<std::shared_ptr<const Structure>> structures; // that types point to
    std::uint64_t id = 0;                                     // no other program had or will have it
    std::string name;                                         // of the shader
    bool displaces = false;                                   // its result is where it moves P to
    bool followsTime = false;                                 // asks for the time
    bool compares = false;                                    // asks how values change towards neighbouring points
    mutable std::atomic<int> overruns = 0;                    // how often a picture ran into the limit
    const Parameter* output(Type::Base type) const;           // the first one of the type, or null
};

// One run of a program, in memory that its thread keeps.
class Run {
public:
    explicit Run(const Program& program, const Surroundings* around = nullptr,
                 const std::vector<std::string>* inputTexts = nullptr);
    // For single steps while a program is made: texts go into the list.
    Run(Word* words, std::vector<std::string>& texts) : words(words), known(&texts), made(&texts) {}
    ~Run();
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

    // False when it went on for too long; then its results are what they were at that moment.
    bool run(std::size_t from);

    template <class T>
    T get(int at) const {
        T value{};
        std::memcpy(static_cast<void*>(&value), words + at, sizeof value);
        return value;
    }
    template <class T>
    void put(int at, const T& value) {
        std::memcpy(words + at, &value, sizeof value);
    }
    Word* at(int address) { return words + address; }

    const std::string& text(Text text) const;
    Text add(std::string text);

    static constexpr int kMostLoops = 100'000; // turns of all loops together
    int turnsLeft = kMostLoops;
    int stoppedAt = 0;       // the line of the loop that took the last turn
    std::vector<Word> aside; // of functions that call themselves
    const Code* code = nullptr;
    const Surroundings* around = nullptr;

    // Values whose change is asked for, in their order. Runs at two neighbouring points note theirs beforehand.
    struct Asked {
        const Code* code;
        Vec3 value;
    };
    std::vector<Asked>* noted = nullptr;
    std::span<const Asked> neighbours[2]; // what is still to come of their values

private:
    Word* words;
    const std::vector<std::string>*known, *inputs = nullptr;
    std::vector<std::string> own, *made = &own;
    std::size_t textBytes = 0;
    bool framed = false;
};

constexpr int kSurroundings = 1;

} // namespace Lumora::Osl
