#include "render/world/displacement.h"

#include <unordered_set>

namespace Lumora::Render {

namespace {

constexpr int kMaxDepth = 32;

// How often a texture repeats in the unit square, as far as its transforms tell.
float tilesOf(const NodeState* texture, int depth = 0) {
    if (!texture || depth > kMaxDepth) return 1;
    float most = 1;
    if (const NodeState* place = SharedNode(*texture).input(Pin::transform); place && !isValueNode(texture->type))
        if (const Affine m = transformOf(place); m.determinant() != 0)
            most = std::max(1.F, 1 / std::max(1e-3F, std::min(length(m.x), length(m.y))));
    for (std::size_t i = 0; i < texture->inputs.size(); ++i)
        most = std::max(most, tilesOf(texture->inputAt(i), depth + 1));
    return most;
}

// The mean around a point, `size` wide in texture coordinates.
Texture filtered(const Texture& map, float size, bool soft) {
    constexpr int kReach = 2; // to each side
    return Texture::Function([=](const Point& p) {
        Vec3 sum;
        float weights = 0;
        for (int j = -kReach; j <= kReach; ++j)
            for (int i = -kReach; i <= kReach; ++i) {
                const float u = size * float(i) / (2 * kReach), v = size * float(j) / (2 * kReach),
                            weight = soft ? std::exp(-0.5F * float(i * i + j * j)) : 1;
                Point beside = p;
                beside.uvw += Vec3{u, v, 0};
                beside.object += p.tangentU * u + p.tangentV * v;
                beside.position = beside.object;
                sum += map(beside) * weight;
                weights += weight;
            }
        return sum / weights;
    });
}

Displacement byTexture(TextureCompiler& textures, const NodeState& n) {
    enum { noFilter, box, gaussian };
    enum { vertexNormal = 1, faceNormal, meanNormal };
    constexpr int kUsualDetail = 8;
    const int detail = integer(n, Pin::levelOfDetail), filter = integer(n, Pin::filterType),
              direction = integer(n, Pin::displacementDirection);
    const float texels =
                    std::exp2(float(detail > 0 ? std::min(detail, 13) : kUsualDetail)) * tilesOf(n.input(Pin::texture)),
                size = float(std::max(0, integer(n, Pin::filterSize)));
    Texture map = textures.on(n, Pin::texture);
    if (filter != noFilter && size > 0 && !map.constant()) map = filtered(map, 2 * size / texels, filter == gaussian);
    return {[=, amount = number(n, Pin::amount), middle = number(n, Pin::midLevel)](const Point& p) {
                const Vec3 along = direction == vertexNormal ? p.smoothNormal
                                   : direction == faceNormal ? p.geometricNormal
                                                             : p.normal;
                return along * ((luminance(map(p)) - middle) * amount);
            },
            map.constant() ? 0 : texels};
}

Displacement byVertex(TextureCompiler& textures, const NodeState& n) {
    enum { height = 1, vector };
    enum { objectSpace, tangentSpace };
    const bool isVector = integer(n, Pin::mapType) == vector, isTangent = integer(n, Pin::vectorSpace) == tangentSpace;
    return {[=, map = textures.on(n, Pin::texture), amount = number(n, Pin::amount),
             middle = number(n, Pin::midLevel)](const Point& p) {
                const Vec3 v = (map(p) - Vec3{middle}) * amount;
                if (!isVector) return p.normal * luminance(v);
                return isTangent ? Frame(p.normal, p.tangentU).toWorld(v) : v;
            },
            0, std::clamp(integer(n, Pin::subdivisionLevels), 0, 10), flag(n, Pin::bump)};
}

Displacement mixed(TextureCompiler& textures, const NodeState& n) {
    Displacement sum;
    std::vector<std::pair<std::function<Vec3(const Point&)>, Texture>> parts;
    for (std::size_t i = n.staticInputs(); i + 1 < n.inputs.size(); i += 2) {
        Displacement part = compileDisplacement(textures, n.inputAt(i));
        if (!part.way) continue;
        parts.emplace_back(std::move(part.way), textures.onInput(n, i + 1));
        sum.texels = std::max(sum.texels, part.texels);
        sum.levels = std::max(sum.levels, part.levels);
        sum.bump = sum.bump || part.bump;
    }
    if (!parts.empty())
        sum.way = [parts](const Point& p) {
            Vec3 way;
            for (const auto& [move, weight] : parts) way += move(p) * weight(p);
            return way;
        };
    return sum;
}

// ---- Materials made of others

const NodeState* ownDisplacement(const NodeState& material) {
    return isValueNode(material.type) ? nullptr : SharedNode(material).input(Pin::displacement);
}

struct Part {
    const NodeState* material;
    Texture share; // of what the parts above leave
};

// The uppermost first.
std::vector<Part> partsOf(TextureCompiler& textures, const NodeState& n) {
    std::vector<Part> parts;
    if (n.type == NodeType::mixMaterial)
        parts = {{n.input(Pin::material), textures.on(n, Pin::amount)}, {n.input(Pin::secondMaterial), 1.F}};
    if (n.type == NodeType::layeredMaterial) parts = {{n.input(Pin::material), 1.F}};
    if (n.type == NodeType::compositeMaterial)
        for (std::size_t i = n.inputs.size(); i >= n.staticInputs() + 2; i -= 2)
            if (n.inputAt(i - 2)) parts.push_back({n.inputAt(i - 2), textures.onInput(n, i - 1)});
    return parts;
}

bool isMadeOfOthers(NodeType type) {
    return type == NodeType::mixMaterial || type == NodeType::compositeMaterial || type == NodeType::layeredMaterial;
}

bool isDisplaced(const NodeState* material, std::unordered_set<const NodeState*>& seen) {
    if (!material || !seen.insert(material).second) return false;
    if (ownDisplacement(*material)) return true;
    for (std::size_t i = 0; isMadeOfOthers(material->type) && i < material->inputs.size(); ++i)
        if (isDisplaced(material->inputAt(i), seen)) return true;
    return false;
}

// Each part moves the surface as far as it shows.
class PartsDisplacement {
public:
    explicit PartsDisplacement(TextureCompiler& textures) : textures(textures) {}

    Displacement compile(const NodeState& material) {
        add(material, [](const Point&) { return 1.F; });
        if (!moving.empty())
            sum.way = [moving = std::move(moving)](const Point& p) {
                Vec3 way;
                for (const auto& [move, share] : moving)
                    if (const float s = share(p); s > 0) way += move(p) * s;
                return way;
            };
        return std::move(sum);
    }

private:
    using Share = std::function<float(const Point&)>;

    void add(const NodeState& material, const Share& share) {
        if (++ways > kMostWays) return;
        if (const NodeState* own = ownDisplacement(material)) {
            Displacement part = compileDisplacement(textures, own);
            if (!part.way) return;
            sum.texels = std::max(sum.texels, part.texels);
            sum.levels = std::max(sum.levels, part.levels);
            sum.bump = sum.bump || part.bump;
            moving.emplace_back(std::move(part.way), share);
            return;
        }
        const std::vector<Part> parts = partsOf(textures, material);
        Share left = share;
        for (const Part& part : parts) {
            const auto covered = [amount = part.share](const Point& p) { return saturate(maximum(amount(p))); };
            const Share own = &part == &parts.back() ? left : [=](const Point& p) { return left(p) * covered(p); };
            std::unordered_set<const NodeState*> seen;
            if (isDisplaced(part.material, seen)) add(*part.material, own);
            left = [=](const Point& p) { return left(p) * (1 - covered(p)); };
        }
    }

    static constexpr int kMostWays = 1000; // to parts; what would make more is left out
    TextureCompiler& textures;
    Displacement sum;
    std::vector<std::pair<std::function<Vec3(const Point&)>, Share>> moving;
    int ways = 0;
};

} // namespace

const NodeState* displacementOf(const NodeState* material) {
    if (!material) return nullptr;
    if (const NodeState* own = ownDisplacement(*material)) return own;
    std::unordered_set<const NodeState*> seen;
    return isDisplaced(material, seen) ? material : nullptr;
}

Displacement compileDisplacement(TextureCompiler& textures, const NodeState* node) {
    if (!node) return {};
    switch (node->type) {
    case NodeType::textureDisplacement:
        return byTexture(textures, *node);
    case NodeType::vertexDisplacement:
        return byVertex(textures, *node);
    case NodeType::displacementMixer:
        return mixed(textures, *node);
    case NodeType::mixMaterial:
    case NodeType::compositeMaterial:
    case NodeType::layeredMaterial:
        return PartsDisplacement(textures).compile(*node);
    default:
        return {};
    }
}

} // namespace Lumora::Render
