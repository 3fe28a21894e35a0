#include "render/lightGuide.h"

#include <bit>

namespace Lumora::Render {

const LightChoice& LightGuide::at(const Vec3& position, const Vec3& normal) const {
    return choices.empty() ? world.lampChoice : choices[choiceOf[cellOf(position, normal)]];
}

void LightGuide::learn(const std::vector<Notes>& notes) {
    if (std::all_of(notes.begin(), notes.end(), [](const Notes& n) { return n.empty(); })) return;
    if (lessons++ == 0) measure(notes);
    const std::size_t lights = world.lights.size();
    for (const Notes& some : notes)
        for (const Note& note : some)
            for (Heard* h : {&overall[note.light], &heard[cellOf(note.position, note.normal) * lights + note.light]}) {
                h->count += 1;
                h->squares += note.strength * note.strength;
            }
    if (!std::has_single_bit(unsigned(lessons))) return;
    choices.assign(1, choiceFor(overall.data()));
    for (std::size_t cell = 0; cell < choiceOf.size(); ++cell) {
        const Heard* own = &heard[cell * lights];
        if (std::none_of(own, own + lights, [](const Heard& h) { return h.count > 0; })) continue;
        choiceOf[cell] = std::uint32_t(choices.size());
        choices.push_back(choiceFor(own));
    }
}

// The grid lies where most paths go: a floor without end would leave the rest of the scene in one cell.
void LightGuide::measure(const std::vector<Notes>& notes) {
    constexpr int kMostEdge = 16;
    constexpr std::size_t kOutside = 50; // one in so many at each end
    const std::size_t lights = world.lights.size();
    edge = std::clamp(int(std::cbrt(float(kMostFigures / (kSides * lights)))), 1, kMostEdge);
    std::vector<float> along;
    for (float Vec3::*axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
        along.clear();
        for (const Notes& some : notes)
            for (const Note& note : some)
                if (std::isfinite(note.position.*axis)) along.push_back(note.position.*axis);
        if (along.empty()) along.push_back(0);
        std::sort(along.begin(), along.end());
        const std::size_t out = along.size() / kOutside;
        low.*axis = along[out];
        scale.*axis = float(edge) / std::max(1e-6F, along[along.size() - 1 - out] - along[out]);
    }
    overall.resize(lights);
    choiceOf.resize(std::size_t(edge) * edge * edge * kSides);
    heard.resize(choiceOf.size() * lights);
}

std::size_t LightGuide::cellOf(const Vec3& position, const Vec3& normal) const {
    const Vec3 p = (position - low) * scale;
    const auto step = [&](float v) { return v > 0 ? std::size_t(std::min(v, float(edge) - 0.5F)) : 0; };
    const float x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
    const std::size_t side = x > y && x > z ? normal.x > 0 : y > z ? 2 + (normal.y > 0) : 4 + (normal.z > 0);
    return ((step(p.z) * edge + step(p.y)) * edge + step(p.x)) * kSides + side;
}

// The noise is least when a light is asked as often as the root of its mean square says.
LightChoice LightGuide::choiceFor(const Heard* own) const {
    constexpr float kByPower = 0.05F; // for what was not seen yet
    std::vector<float> weights;
    float sum = 0;
    for (std::size_t i = 0; i < world.lights.size(); ++i) {
        // As if each light had been asked once more, with the result that it has elsewhere.
        weights.push_back(std::sqrt((own[i].squares + overall[i].mean()) / (own[i].count + 1)));
        sum += weights.back();
    }
    for (std::size_t i = 0; i < weights.size(); ++i) {
        const float byPower = world.lampChoice.probability(int(i));
        weights[i] = sum > 0 ? lerp(weights[i] / sum, byPower, kByPower) : byPower;
    }
    LightChoice choice;
    choice.build(std::move(weights));
    return choice;
}

} // namespace Lumora::Render
