#include "render/film/film.h"

#include <cstring>

namespace Lumora::Render {

Film::Film(int width, int height, std::vector<Pass> passes)
    : columns(width), rows(height), tilesAcross((width + kTile - 1) / kTile), requested(std::move(passes)),
      sums(requested.size()), mattes(requested.size()), beautyCounts(std::size_t(width) * height),
      infoCounts(beautyCounts), tileLocks(std::size_t(tilesAcross) * ((height + kTile - 1) / kTile)) {
    for (std::size_t i = 0; i < requested.size(); ++i)
        if (requested[i].kind == Pass::Kind::matte)
            mattes[i].resize(beautyCounts.size());
        else if (requested[i].kind == Pass::Kind::deep)
            things.resize(beautyCounts.size());
        else if (requested[i].collects())
            sums[i].resize(beautyCounts.size() * 4);
}

int Film::indexOf(int pass) const {
    for (std::size_t i = 0; i < requested.size(); ++i)
        if (requested[i].id == pass) return int(i);
    return -1;
}

std::size_t Film::bytes() const {
    std::size_t sum = beautyCounts.size() * 8;
    for (const auto& s : sums) sum += s.size() * sizeof(float);
    for (const auto& m : mattes) sum += m.size() * sizeof(Matte);
    return sum;
}

Film::Area Film::tile(int index) const {
    const int x = index % tilesAcross * kTile, y = index / tilesAcross * kTile;
    return {x, y, std::min(x + kTile, columns), std::min(y + kTile, rows)};
}

template <class F>
void Film::eachTile(F f) const {
    for (int t = 0; t < tileCount(); ++t) {
        const Area a = tile(t);
        const std::lock_guard lock(tileLocks[t]);
        for (int y = a.y0; y < a.y1; ++y)
            for (int x = a.x0; x < a.x1; ++x) f(std::size_t(y) * columns + x);
    }
}

void Film::add(int index, const std::vector<float>& values, const std::vector<std::uint8_t>& taken, bool beauty,
               bool info) {
    const Area a = tile(index);
    const std::lock_guard lock(tileLocks[index]);
    std::size_t in = 0;
    for (int y = a.y0; y < a.y1; ++y)
        for (int x = a.x0; x < a.x1; ++x, ++in) {
            if (!taken[in]) continue;
            const std::size_t pixel = std::size_t(y) * columns + x;
            beautyCounts[pixel] += beauty;
            infoCounts[pixel] += info;
            for (std::size_t p = 0; p < requested.size(); ++p) {
                const float* v = &values[(in * requested.size() + p) * 4];
                if (!requested[p].collects() || !(requested[p].isInfo() ? info : beauty)) continue;
                if (requested[p].kind == Pass::Kind::noise) {
                    const float l = luminance({values[in * requested.size() * 4], values[in * requested.size() * 4 + 1],
                                               values[in * requested.size() * 4 + 2]});
                    sums[p][4 * pixel] += l;
                    sums[p][4 * pixel + 1] += l * l;
                } else if (requested[p].kind == Pass::Kind::deep) {
                    const float* light = &values[in * requested.size() * 4];
                    if (*v > 0) addThing(requested[p], pixel, *v, {light[0], light[1], light[2]}, v[3]);
                } else if (requested[p].kind == Pass::Kind::matte) {
                    std::uint32_t id;
                    std::memcpy(&id, v, sizeof(id));
                    if (!id) continue;
                    Matte& m = mattes[p][pixel];
                    int slot = 0;
                    while (slot < 3 && m.id[slot] != id && m.weight[slot] > 0) ++slot;
                    if (m.id[slot] != id && m.weight[slot] > 0) continue; // more than four things in a pixel
                    m.id[slot] = id;
                    m.weight[slot] += 1;
                } else if (requested[p].empty != 0) {
                    sums[p][4 * pixel] += *v;
                    sums[p][4 * pixel + 1] += *v > 0;
                    sums[p][4 * pixel + 3] += v[3];
                } else {
                    for (int c = 0; c < 4; ++c) sums[p][4 * pixel + c] += v[c];
                }
            }
        }
}

void Film::addThing(const Pass& pass, std::size_t pixel, float distance, Vec3 light, float cover) {
    std::vector<Thing>& list = things[pixel];
    const auto gap = [&](const Thing& t) { return std::max(t.nearest - distance, distance - t.farthest); };
    auto next = std::ranges::min_element(list, {}, gap);
    if (next == list.end() || (gap(*next) > pass.tolerance * distance && list.size() < pass.mostThings))
        next = list.insert(list.end(), {distance, distance});
    next->nearest = std::min(next->nearest, distance);
    next->farthest = std::max(next->farthest, distance);
    next->samples += cover;
    next->light += light;
}

// Laid over each other, the things make the picture again: so each covers a share of what those before it leave.
DeepPicture Film::readDeep() const {
    DeepPicture picture{columns, rows, std::vector<std::vector<DeepSample>>(things.size())};
    eachTile([&](std::size_t pixel) {
        std::vector<Thing> list = things[pixel];
        std::ranges::sort(list, {}, &Thing::nearest);
        auto left = float(beautyCounts[pixel]);
        for (const Thing& t : list) {
            const Vec3 color = t.light / left;
            picture.pixels[pixel].push_back(
                {t.nearest, t.farthest, {color.x, color.y, color.z, std::min(1.F, t.samples / left)}});
            left -= t.samples;
            if (left <= 0) break;
        }
    });
    return picture;
}

bool Film::keepOutside(const Area& area, const Film& old) {
    if (old.columns != columns || old.rows != rows) return false;
    if (!std::ranges::all_of(requested, [&](const Pass& pass) { return old.indexOf(pass.id) >= 0; })) return false;
    for (std::size_t p = 0; p < requested.size(); ++p) {
        const int from = old.indexOf(requested[p].id);
        const bool isDeep = requested[p].kind == Pass::Kind::deep;
        if (sums[p].empty() && mattes[p].empty() && !isDeep) continue;
        old.eachTile([&](std::size_t pixel) {
            const int x = int(pixel) % columns, y = int(pixel) / columns;
            if (has(area, x, y)) return;
            if (!sums[p].empty()) std::copy_n(&old.sums[from][4 * pixel], 4, &sums[p][4 * pixel]);
            if (!mattes[p].empty()) mattes[p][pixel] = old.mattes[from][pixel];
            if (isDeep) things[pixel] = old.things[pixel];
            beautyCounts[pixel] = old.beautyCounts[pixel];
            infoCounts[pixel] = old.infoCounts[pixel];
        });
    }
    return true;
}

std::vector<float> Film::read(int index) const {
    std::vector<float> picture(beautyCounts.size() * 4);
    const std::vector<float>& from = sums[index];
    const auto& samples = counts(index);
    const bool noise = requested[index].kind == Pass::Kind::noise;
    const float empty = requested[index].empty;
    bool gaps = false;
    eachTile([&](std::size_t pixel) {
        const auto n = float(samples[pixel]);
        float* out = &picture[4 * pixel];
        if (n == 0) {
            gaps = true;
            out[3] = -1; // marks the gap
        } else if (noise) {
            // How far the mean may be off.
            const float mean = from[4 * pixel] / n, spread = std::max(0.F, from[4 * pixel + 1] / n - mean * mean);
            out[0] = out[1] = out[2] = n > 1 ? std::sqrt(spread / n) : 0;
            out[3] = 1;
        } else {
            for (int c = 0; c < 4; ++c) out[c] = from[4 * pixel + c] / n;
            if (const float hits = from[4 * pixel + 1]; empty != 0)
                out[0] = out[1] = out[2] = hits > 0 ? from[4 * pixel] / hits : empty;
        }
    });
    if (!gaps) return picture;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            float* out = &picture[4 * (std::size_t(y) * columns + x)];
            if (out[3] >= 0) continue;
            std::fill_n(out, 4, 0.F);
            if (!has(wanted, x, y)) continue;
            for (const int block : {2, 4}) {
                const float* corner = &picture[4 * (std::size_t(y / block * block) * columns + x / block * block)];
                if (corner == out || corner[3] < 0) continue;
                std::copy_n(corner, 4, out);
                break;
            }
        }
    return picture;
}

std::uint32_t matteNumber(std::uint32_t id) {
    const std::uint32_t exponent = id >> 23 & 255;
    return exponent == 0 || exponent == 255 ? id ^ 1U << 23 : id;
}

std::vector<float> Film::readMatte(int index) const {
    std::vector<float> picture(beautyCounts.size() * 4);
    eachTile([&](std::size_t pixel) {
        Matte m = mattes[index][pixel];
        const float n = float(std::max(1U, beautyCounts[pixel]));
        for (int rank = 0; rank < 2; ++rank) {
            const auto most = std::max_element(m.weight, m.weight + 4);
            const std::uint32_t id = matteNumber(m.id[most - m.weight]);
            std::memcpy(&picture[4 * pixel + 2 * rank], &id, sizeof(id));
            picture[4 * pixel + 2 * rank + 1] = *most / n;
            if (*most <= 0) picture[4 * pixel + 2 * rank] = 0;
            *most = 0;
        }
    });
    return picture;
}

} // namespace Lumora::Render
