// Renders the pictures of the manual: the result of each task, and a small one of each type of material and texture.
// Those are balls in one frame, which is then cut.
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "manual/pages.h"
#include "platform/host/testing.h"
#include "res/description/VPrenderer.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <iostream>
#include <set>
#include <stdexcept>

using namespace manual;
using nodes::Node, nodes::Row, nodes::Start;

namespace {

constexpr Int32 kEdge = 128; // pixels of a picture
constexpr Float kCell = 100, kRadius = 44, kFilmWidth = 36, kFocalLength = 1000;

using Values = std::initializer_list<Start>;

// ---- What makes a type recognisable

struct Look {
    Int32 type, kind;
    Values values;
};

namespace param = nodes::universalMaterial;
using namespace pluginId;
using namespace nodes::materialKind;
constexpr Vector kRed(0.55, 0.08, 0.05), kBlue(0.05, 0.16, 0.42), kClay(0.6, 0.33, 0.2);

constexpr Int32 kLitFromCamera = 2592; // of toon materials

const Look kMaterials[] = {
    {LumoraMaterial, diffuse, {{param::albedoColor, kClay}}},
    {LumoraMaterial, glossy, {{param::albedoColor, kRed}, {param::roughness, 0.05}}},
    {LumoraMaterial, specular, {{param::transmission, 1.0}, {param::dielectricIor, 1.5}}},
    {LumoraMaterial, metallic, {{param::specularColor, Vector(0.95, 0.64, 0.38)}, {param::roughness, 0.15}}},
    {LumoraMaterial, toon, {{param::albedoColor, kBlue}, {kLitFromCamera, 1}}},
    {LumoraMaterial, universal, {{param::albedoColor, kBlue}, {param::roughness, 0.4}, {param::coating, 1.0}}},
    {StandardSurface, 0, {{nodes::standardSurface::baseColor, kClay}}},
};

// What changes a material shows within one.
const struct {
    Int32 type, material, link;
    Values values, materialValues;
} kParts[] = {
    {AbsorptionMedium,
     specular,
     param::mediumLink,
     {{nodes::absorptionMedium::density, 4.0}},
     {{param::transmission, 1.0}, {param::dielectricIor, 1.5}}},
    {ScatteringMedium,
     specular,
     param::mediumLink,
     {{nodes::scatteringMedium::density, 8.0}},
     {{param::transmission, 1.0}, {param::dielectricIor, 1.3}}},
    {RandomWalkMedium, diffuse, param::mediumLink, {}, {{param::transmission, 1.0}}},
    {BlackBodyEmission,
     diffuse,
     param::emissionLink,
     {{nodes::blackBody::temperature, 2700.0},
      {nodes::blackBody::power, 1.0},
      {nodes::blackBody::surfaceBrightness, true}},
     {}},
    {TextureEmission,
     diffuse,
     param::emissionLink,
     {{nodes::textureEmission::power, 1.0}, {nodes::textureEmission::surfaceBrightness, true}},
     {}},
};

// Patterns that are too large for a ball at first: by the space of the object, or by texture coordinates.
const struct {
    Int32 type, placement;
    Float scale;
    Values values;
} kPatterns[] = {
    {MarbleTexture, TextureProjection, 0.14, {}},
    {TurbulenceTexture, TextureProjection, 0.1, {}},
    {RidgedFractal, TextureProjection, 0.1, {}},
    {NoiseTexture, TextureProjection, 0.07, {}},
    {C4DNoiseTexture, TextureProjection, 0.6, {}},
    {ChecksMixTexture, Transform, 0.25, {}},
    {SineWaveTexture, Transform, 0.125, {}},
    {ColorCorrectionTexture, 0, 0, {{nodes::colorCorrection::hue, 0.4}}},
    {RgbSpectrum, 0, 0, {{nodes::rgbSpectrum::color, kBlue}}},
};

// They show nothing on a ball alone: they read copies, hair, lamps, files or other objects, or pass on what they get.
constexpr Int32 kWithoutPicture[] = {
    InstanceColor,
    InstanceRange,
    InstanceHighlight,
    RandomColor,
    AttributeTex,
    WCoordinate,
    PolygonSide,
    ObjectLayerColor,
    CurvatureTexture,
    DirtTexture,
    ImageTexture,
    ImageTiles,
    RaySwitch,
    FloatTexture,
    SpotlightDistribution,
    NodeGraphTexture,
    RefShader,
    UvwTransform,
    BakingTexture,
    ImageAdjustment,
    ColorSpaceConv,
    JitteredColorCorrection,
    ColorKey,
    ChannelMap,
    ChannelInvert,
    ClampTexture,
    CompareTexture,
    CompositeTexture,
    CustomValue,
    CustomNode,
    OslTexture,
};

// ---- Nodes

GeData link(BaseList2D* node) {
    return GeData(BaseLink(node));
}

void set(BaseList2D& node, Values values) {
    for (const Start& each : values) node.SetParameter(each.id, toData(each.value));
}

BaseShader& addShader(BaseList2D& owner, Int32 parameter, Int32 type) {
    BaseShader* shader = BaseShader::Alloc(type);
    if (!shader) throw std::runtime_error("no shader " + std::to_string(type));
    owner.InsertShader(shader);
    owner.SetParameter(parameter, link(shader));
    return *shader;
}

// ---- Textures

// What a texture is to work on: a checker in two colours, then a plain one.
void addSample(BaseShader& shader, Int32 parameter, Bool first) {
    if (!first) {
        set(addShader(shader, parameter, RgbSpectrum), {{nodes::rgbSpectrum::color, kBlue}});
        return;
    }
    using namespace nodes::textureMix;
    BaseShader& mix = addShader(shader, parameter, MixTexture);
    addShader(mix, amountLink, ChecksMixTexture);
    set(addShader(mix, nodes::textureMix::first, RgbSpectrum), {{nodes::rgbSpectrum::color, Vector(0.8, 0.45, 0.1)}});
    set(addShader(mix, second, RgbSpectrum), {{nodes::rgbSpectrum::color, Vector(0.1, 0.35, 0.4)}});
}

void fillInputs(BaseShader& shader, const Node& table, Int32 kind) {
    Bool first = !(table.category & (NODECAT_MEDIUM | NODECAT_EMISSION)); // those have one colour
    for (const Row& row : table.rows)
        if (row.kind == nodes::Kind::link && row.when.described.has(kind) &&
            nodes::acceptedCategories(row) == kTextureCategories)
            addSample(shader, row.link, std::exchange(first, false));
}

void placePattern(BaseShader& shader, const Node& table, Int32 placement, Float scale) {
    const nodes::Kind kind = placement == Transform ? nodes::Kind::transform : nodes::Kind::projection;
    const auto row = std::ranges::find(table.rows, kind, &Row::kind);
    if (row == table.rows.end()) return;
    BaseShader& place = addShader(shader, row->link, placement);
    using namespace nodes;
    if (placement == Transform)
        set(place, {{transformNode::scaleX, scale}, {transformNode::scaleY, scale}, {transformNode::scaleZ, scale}});
    else
        set(place, {{projectionNode::kind, projectionKind::xyzToUvw},
                    {projectionNode::space, 1},
                    {projectionNode::scaleX, scale},
                    {projectionNode::scaleY, scale},
                    {projectionNode::scaleZ, scale}});
}

BaseMaterial& addTextured(BaseDocument& document, const Node& table, Int32 kind) {
    BaseMaterial* material = BaseMaterial::Alloc(LumoraMaterial);
    document.InsertMaterial(material);
    material->SetParameter(param::kind, Int32(diffuse));
    BaseShader& shader = addShader(*material, param::albedoLink, table.host);
    if (const Row* selector = nodes::findSelector(table)) shader.SetParameter(selector->value, kind);
    fillInputs(shader, table, kind);
    const auto pattern = std::ranges::find(kPatterns, table.host, [](const auto& each) { return each.type; });
    if (pattern == std::end(kPatterns)) return *material;
    set(shader, pattern->values);
    if (pattern->placement) placePattern(shader, table, pattern->placement, pattern->scale);
    return *material;
}

BaseMaterial& addMaterial(BaseDocument& document, const Look& look) {
    BaseMaterial* material = BaseMaterial::Alloc(look.type);
    document.InsertMaterial(material);
    if (look.kind) material->SetParameter(param::kind, look.kind);
    set(*material, look.values);
    return *material;
}

BaseMaterial& addPart(BaseDocument& document, const auto& part) {
    BaseMaterial& material = addMaterial(document, {LumoraMaterial, part.material, part.materialValues});
    BaseShader& shader = addShader(material, part.link, part.type);
    fillInputs(shader, *nodes::findByHost(part.type), 0);
    set(shader, part.values);
    return material;
}

// Two of the others, parted by a checker.
BaseMaterial& addMix(BaseDocument& document, BaseMaterial& first, BaseMaterial& second) {
    BaseMaterial& mix = addMaterial(document, {LumoraMixMaterial, 0, {}});
    mix.SetParameter(nodes::mixMaterial::first, link(&first));
    mix.SetParameter(nodes::mixMaterial::second, link(&second));
    BaseShader& amount = addShader(mix, nodes::mixMaterial::amountLink, ChecksMixTexture);
    placePattern(amount, *nodes::findByHost(ChecksMixTexture), Transform, 0.25);
    return mix;
}

// ---- The frame

struct Ball {
    std::string file;
    BaseMaterial* material;
};

Bool isDrawn(const Node& table) {
    return std::ranges::find(kWithoutPicture, table.host) == std::end(kWithoutPicture) &&
           table.category & (NODECAT_TEXTURE | NODECAT_GENERATOR | NODECAT_MAPPING | NODECAT_UTILITY);
}

std::vector<Ball> addLooks(BaseDocument& document) {
    std::vector<Ball> balls;
    for (const Look& look : kMaterials)
        balls.push_back({pictureOf(look.type, look.kind), &addMaterial(document, look)});
    balls.push_back({pictureOf(LumoraMixMaterial, 0), &addMix(document, *balls[1].material, *balls[3].material)});
    for (const auto& part : kParts) balls.push_back({pictureOf(part.type, 0), &addPart(document, part)});
    std::set<Int32> known;
    for (const Section& section : sections())
        for (const Page& page : section.pages) {
            const Node* table = page.type ? nodes::findByHost(page.type) : nullptr;
            if (!table || !isDrawn(*table) || !known.insert(page.type).second) continue;
            const Row* selector = nodes::findSelector(*table);
            if (!selector || selector->choices.empty())
                balls.push_back({pictureOf(page.type, 0), &addTextured(document, *table, 0)});
            else
                for (const table::Choice& kind : selector->choices)
                    balls.push_back({pictureOf(page.type, kind.id), &addTextured(document, *table, kind.id)});
        }
    return balls;
}

void place(BaseDocument& document, const std::vector<Ball>& balls, Int32 columns, Int32 rows) {
    for (std::size_t i = 0; i < balls.size(); ++i) {
        BaseObject* ball = BaseObject::Alloc(objectType::sphere);
        document.InsertObject(ball);
        ball->SetParameter(primitiveParam::sphereRadius, kRadius);
        ball->SetParameter(primitiveParam::sphereSegments, 48);
        ball->MakeTag(tagType::phong);
        ball->MakeTag(tagType::texture)->SetParameter(textureTagParam::material, link(balls[i].material));
        Matrix where;
        where.off = {(Float(Int32(i) % columns) - (columns - 1) / 2.0) * kCell,
                     ((rows - 1) / 2.0 - Float(Int32(i) / columns)) * kCell, 0};
        ball->SetMl(where);
    }
    for (BaseObject* each = document.GetFirstObject(); each; each = each->GetNext()) {
        if (each->GetType() != objectType::camera) continue;
        Matrix where;
        where.off.z = -columns * kCell * kFocalLength / kFilmWidth;
        each->SetMl(where);
    }
}

BaseDocument& open(const std::filesystem::path& scene) {
    String error;
    if (!LoadFile(Filename(scene.string()), &error)) throw std::runtime_error(error.ToUtf8());
    return *GetActiveDocument();
}

void setSize(BaseDocument& document, Int32 width, Int32 height) {
    RenderData* data = RenderData::Alloc();
    document.InsertRenderData(data);
    document.SetActiveRenderData(data);
    data->GetDataInstance()->SetFloat(renderDataParam::width, width);
    data->GetDataInstance()->SetFloat(renderDataParam::height, height);
    data->InsertVideoPost(BaseVideoPost::Alloc(VPrenderer));
}

const MultipassBitmap& render(BaseDocument& document) {
    document.GetActiveRenderData()->GetDataInstance()->SetInt32(renderDataParam::frameMode, frameMode::current);
    EventAdd();
    bench::settle();
    String error;
    if (!startPictureViewerRender(&document, &error)) throw std::runtime_error(error.ToUtf8());
    bench::waitUntil([] { return !pictureViewerBusy(); }, 1e9);
    if (viewerStatus().result != renderResult::ok || viewerPictures().empty())
        throw std::runtime_error(viewerStatus().text.ToUtf8());
    return *viewerPictures().back().image;
}

void save(const BaseBitmap& picture, const std::filesystem::path& file) {
    if (picture.Save(Filename(file.string()), fileFormat::FILTER_JPG, nullptr, 0) != imageResult::IMAGERESULT_OK)
        throw std::runtime_error("cannot write " + file.string());
}

void cut(const BaseBitmap& frame, const std::vector<Ball>& balls, Int32 columns, const std::filesystem::path& folder) {
    constexpr Int32 kDark = 6, kReach = kEdge * 3 / 8; // within the ball
    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    picture->Init(kEdge, kEdge, 24);
    for (std::size_t i = 0; i < balls.size(); ++i) {
        Int32 brightest = 0; // of the ball
        const Int32 left = Int32(i) % columns * kEdge, top = Int32(i) / columns * kEdge;
        for (Int32 y = 0; y < kEdge; ++y)
            for (Int32 x = 0; x < kEdge; ++x) {
                Int32 r = 0, g = 0, b = 0;
                frame.GetPixel(left + x, top + y, r, g, b);
                picture->SetPixel(x, y, r, g, b);
                const Int32 dx = x - kEdge / 2, dy = y - kEdge / 2;
                if (dx * dx + dy * dy < kReach * kReach) brightest = std::max(brightest, r + g + b);
            }
        if (brightest < kDark) continue; // a kind that needs more than a ball
        save(*picture, folder / balls[i].file);
    }
}

// ---- Tasks

// Linear colours as a screen shows them.
void copyForScreen(const BaseBitmap& from, BaseBitmap& to, Int32 left, Int32 top) {
    std::vector<Float32> row(std::size_t(from.GetBw()) * 3);
    for (Int32 y = 0; y < from.GetBh(); ++y) {
        from.GetPixelCnt(0, y, from.GetBw(), row.data(), 3 * sizeof(Float32), colorMode::RGBFloat);
        for (Float32& value : row) value = std::pow(std::clamp(value, 0.F, 1.F), 1 / 2.2F);
        to.SetPixelCnt(left, top + y, from.GetBw(), row.data(), 3 * sizeof(Float32), colorMode::RGBFloat);
    }
}

Bool isBlack(const BaseBitmap& picture) {
    std::vector<Float32> row(std::size_t(picture.GetBw()) * 3);
    for (Int32 y = 0; y < picture.GetBh(); ++y) {
        picture.GetPixelCnt(0, y, picture.GetBw(), row.data(), 3 * sizeof(Float32), colorMode::RGBFloat);
        if (std::ranges::any_of(row, [](Float32 value) { return value > 0; })) return false;
    }
    return true;
}

// The picture above those of its passes that have light in this scene.
void savePasses(const MultipassBitmap& frame, const std::filesystem::path& file) {
    constexpr Int32 kColumns = 4;
    std::vector<const BaseBitmap*> passes;
    for (Int32 i = 1; i < frame.GetLayerCount(); ++i)
        if (const BaseBitmap* pass = frame.GetLayerNum(i); !isBlack(*pass)) passes.push_back(pass);

    const Int32 width = frame.GetBw(), height = frame.GetBh(), count = Int32(passes.size());
    const AutoFree<BaseBitmap> sheet(BaseBitmap::Alloc()), small(BaseBitmap::Alloc());
    sheet->Init(width, height + (count + kColumns - 1) / kColumns * (height / kColumns), 24);
    small->Init(width / kColumns, height / kColumns, 96);
    copyForScreen(frame, *sheet, 0, 0);
    for (Int32 i = 0; i < count; ++i) {
        passes[std::size_t(i)]->ScaleIt(small.get());
        copyForScreen(*small, *sheet, i % kColumns * small->GetBw(), height + i / kColumns * small->GetBh());
    }
    save(*sheet, file);
}

} // namespace

int main(int count, char** texts) {
    if (count != 5) {
        std::cerr << "writePictures PLUGIN HOME SOURCES FOLDER\n";
        return 2;
    }
    const std::filesystem::path sources = texts[3], folder = texts[4];
    try {
        std::filesystem::create_directories(texts[2]);
        Session session({Filename(texts[2])});
        String error;
        if (!session.LoadPlugin(Filename(texts[1]), error)) throw std::runtime_error(error.ToUtf8());
        BaseDocument& document = open(sources / "studio.c4d");
        const std::vector<Ball> balls = addLooks(document);
        const Int32 columns = Int32(std::ceil(std::sqrt(Float(balls.size())))),
                    rows = (Int32(balls.size()) + columns - 1) / columns;
        place(document, balls, columns, rows);
        setSize(document, columns * kEdge, rows * kEdge);
        const MultipassBitmap& frame = render(document);
        std::filesystem::remove_all(folder / "pictures"); // some types may have none any more
        std::filesystem::create_directories(folder / "pictures");
        cut(frame, balls, columns, folder);
        for (const Page& task : tasks()) {
            const std::filesystem::path file = folder / pictureOf(task.scene);
            if (std::filesystem::exists(file)) continue; // two tasks may lead to one scene
            BaseDocument& scene = open(sceneOf(task, sources));
            const Bool hasPasses =
                getPrmBool(scene.GetActiveRenderData()->GetFirstVideoPost(), videoPostParam::passesOn, false);
            const MultipassBitmap& result = render(scene);
            hasPasses ? savePasses(result, file) : save(result, file);
        }
        return 0;
    } catch (const std::exception& problem) {
        std::cerr << "writePictures: " << problem.what() << "\n";
        return 1;
    }
}
