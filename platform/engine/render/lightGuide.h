// Learns from the first samples of an image which lights reach which places, so that later ones ask those more often.
// Every light keeps a share everywhere: the picture is the same, with less noise.
#pragma once

#include "render/world/world.h"

namespace Lumora::Render {

class LightGuide {
public:
    // What a place got from the light that was chosen for it.
    struct Note {
        Vec3 position, normal;
        int light = -1;
        float strength = 0; // before it is divided by the probability of the choice
    };
    using Notes = std::vector<Note>;

    explicit LightGuide(const World& world) : world(world) {}

    const LightChoice& at(const Vec3& position, const Vec3& normal) const;
    bool learns() const {
        return lessons < kLessons && world.lampChoice.count() > 1 && world.lights.size() <= kMostLights;
    }
    void learn(const std::vector<Notes>& notes); // of one more sample; nobody may read meanwhile

private:
    static constexpr int kLessons = 16, kSides = 6;
    static constexpr std::size_t kMostLights = 1024, kMostFigures = 1 << 20;

    struct Heard {
        float count = 0, squares = 0; // of the strengths
        float mean() const { return count > 0 ? squares / count : 0; }
    };
    void measure(const std::vector<Notes>& notes);
    std::size_t cellOf(const Vec3& position, const Vec3& normal) const;
    LightChoice choiceFor(const Heard* heard) const;

    const World& world;
    int lessons = 0, edge = 0;         // cells along each axis
    Vec3 low, scale;                   // of the space where light is asked for
    std::vector<Heard> overall, heard; // by light; by cell and light
    std::vector<LightChoice> choices;  // by cell, after one for those that nobody has been to
    std::vector<std::uint32_t> choiceOf;
};

} // namespace Lumora::Render
