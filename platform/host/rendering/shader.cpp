// Shaders: those of plug-ins run their class, the host's own give a plain colour.
#include "c4d/shader.h"

#include "c4d/bitmap.h"
#include "c4d/customData.h"
#include "c4d/document.h"
#include "c4d/files.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/rendering/patterns.h"
#include "platform/host/rendering/sequences.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>

// ---- The base class of plug-in shaders

Int32 ShaderData::GetRenderInfo(BaseShader*) {
    return 0;
}
BaseShader* ShaderData::GetSubsurfaceShader(BaseShader*, Float&) {
    return nullptr;
}
Int32 ShaderData::HostQuery(BaseShader*) {
    return 0;
}
// Base behaviour for plug-in shaders: preparing succeeds, Output gives black and there is nothing
// to release.
Int32 ShaderData::InitRender(BaseShader*, const InitRenderStruct&) {
    return renderResult::ok;
}
Vector ShaderData::Output(BaseShader*, ChannelData*) {
    return {};
}
void ShaderData::FreeRender(BaseShader*) {}

void HandleInitialChannel(BaseShader*, Int32, Int32, void*) {}

void HandleShaderMessage(BaseShader*, BaseShader* linked, Int32 message, void* data) {
    // Only the two asset messages travel on to a linked shader, so that its files are collected
    // and renamed too; others stop here.
    if (linked && (message == nodeMessage::collectAssets || message == nodeMessage::renameAsset))
        linked->Message(message, data);
}

// ---- The host's own shaders

namespace {

// What a host shader looks like while it is used, made by the first InitRender and gone with the last FreeRender.
class Look {
public:
    virtual ~Look() = default;
    virtual Vector sample(const ChannelData& data) const = 0;
    // Null unless the look is made from a picture.
    virtual BaseBitmap* bitmap() const { return nullptr; }
};

class PlainLook : public Look {
public:
    explicit PlainLook(const Vector& color) : color(color) {}
    Vector sample(const ChannelData&) const override { return color; }

private:
    Vector color;
};

Float wrap(Float value) {
    // Repeats the texture in both directions: 1.25 and -0.75 both give 0.25.
    return value - std::floor(value);
}

// Pictures and gradients keep their colours as they are displayed; documents with linear workflow compute in linear
// ones.
Vector toWorkingColor(const Vector& color, const InitRenderStruct& record) {
    return record.linearWorkflow == 1 ? TransformColor(color, colorCode::srgbToLinear) : color;
}

// Loads the picture once, at the time of the record; sampling then only reads pixels and looks up
// their tones.
class BitmapLook : public Look {
public:
    BitmapLook(const BaseContainer& data, const InitRenderStruct& record) : image(BaseBitmap::Alloc()) {
        // Converting the 256 possible tones beforehand spares a colour transform for each sample.
        // The input is a grey, so one component of the result is enough.
        for (std::size_t i = 0; i < values.size(); ++i) values[i] = toWorkingColor(Vector(Float(i) / 255), record).x;
        readShownPicture(*image, data, record);
    }
    Vector sample(const ChannelData& data) const override {
        Int32 rgb[3];
        image->GetPixel(Int32(wrap(data.point.x) * image->GetBw()), Int32(wrap(data.point.y) * image->GetBh()), rgb[0],
                        rgb[1], rgb[2]);
        // Clamped so that no stored value can index outside the table.
        const auto value = [&](Int32 stored) { return values[std::size_t(std::clamp(stored, 0, 255))]; };
        return {value(rgb[0]), value(rgb[1]), value(rgb[2])};
    }
    // A picture that could not be read has no width and is reported as none.
    BaseBitmap* bitmap() const override { return image->GetBw() ? image.get() : nullptr; }

private:
    std::array<Float, 256> values; // of the 256 tones
    AutoFree<BaseBitmap> image;
};

// Shaders that shade others: each input is prepared with them and released after.
class Input {
public:
    Input(const BaseContainer& data, Int32 id, const InitRenderStruct& record)
        : Input(static_cast<BaseShader*>(data.GetLink(id, record.document, baseType::shader)), record) {}
    Input(BaseShader* linked, const InitRenderStruct& record) : shader(linked) {
        // A shader that fails to prepare is released at once and forgotten, so the destructor does
        // not release it a second time; from then on it counts as not linked.
        if (shader && shader->InitRender(record) != renderResult::ok) {
            shader->FreeRender();
            shader = nullptr;
        }
    }
    ~Input() {
        if (shader) shader->FreeRender();
    }
    // A copy would call FreeRender twice for one InitRender.
    Input(const Input&) = delete;
    Input& operator=(const Input&) = delete;

    // `missing` is the colour for an absent input, chosen by the caller so that the absence does
    // the least harm: white where it is multiplied, black where it is added.
    Vector sample(const ChannelData& data, const Vector& missing = {}) const {
        return shader ? shader->Sample(data) : missing;
    }

private:
    BaseShader* shader;
};

class PassingLook : public Look {
public:
    PassingLook(BaseShader* linked, const InitRenderStruct& record, const Vector& factor = Vector(1))
        : input(linked, record), factor(factor) {}
    // With no input the result is the factor alone.
    Vector sample(const ChannelData& data) const override { return input.sample(data, Vector(1)) * factor; }

private:
    Input input;
    Vector factor;
};

class FusionLook : public Look {
public:
    FusionLook(const BaseContainer& data, const InitRenderStruct& record)
        : base(data, fusionShaderParam::baseLink, record), blend(data, fusionShaderParam::blendLink, record),
          mask(data, fusionShaderParam::maskLink, record), amount(data.GetFloat(fusionShaderParam::amount, 1)),
          masked(data.GetBool(fusionShaderParam::useMask)), invertMask(data.GetBool(fusionShaderParam::invertMask)),
          invertOutput(data.GetBool(fusionShaderParam::invertOutput)) {}
    Vector sample(const ChannelData& data) const override {
        Float part = amount;
        if (masked) {
            // The mask works by the mean of its three components. With amount 0.8 and grey 0.25
            // the blend gets 0.2 and the base 0.8; inverted, the blend gets 0.6. A missing mask is
            // white and leaves the amount unchanged.
            const Float grey = Dot(mask.sample(data, Vector(1)), Vector(1.0 / 3));
            part *= invertMask ? 1 - grey : grey;
        }
        const Vector mixed = base.sample(data) * (1 - part) + blend.sample(data) * part;
        return invertOutput ? Vector(1) - mixed : mixed;
    }

private:
    Input base, blend, mask;
    Float amount;
    Bool masked, invertMask, invertOutput;
};

// Colours of a gradient, over the texture or by the brightness of an input.
class GradientLook : public Look {
public:
    GradientLook(const BaseContainer& data, Int32 id, BaseShader* linked, const InitRenderStruct& record)
        : input(linked, record), colored(linked != nullptr), pattern(data) {
        // Works on a copy, because the knots are changed below and the shader's own data must keep
        // the displayed colours.
        if (const Gradient* stored = data.GetCustomData<Gradient>(id)) gradient = *stored;
        for (Int32 i = 0; i < gradient.GetKnotCount(); ++i) {
            GradientKnot knot = gradient.GetKnot(i);
            knot.color = toWorkingColor(knot.color, record);
            gradient.SetKnot(i, knot);
        }
        // Comes after the last knot is converted, since it readies the gradient for CalcColor.
        gradient.InitRender();
    }
    Vector sample(const ChannelData& data) const override {
        // An input's position on the gradient is the mean of its components: (0.2, 0.5, 0.8) reads
        // it at 0.5. Otherwise the point on the texture decides, through the pattern.
        return gradient.CalcColor(colored ? Dot(input.sample(data), Vector(1.0 / 3)) : pattern.at(data.point));
    }

private:
    Input input;
    Bool colored;
    GradientPattern pattern;
    Gradient gradient;
};

class NoiseLook : public Look {
public:
    NoiseLook(const BaseContainer& data, const InitRenderStruct& record)
        : low(data.GetVector(noiseShaderParam::color1)), high(data.GetVector(noiseShaderParam::color2, Vector(1))),
          pattern(data, record.time.Get()) {}
    // Pattern value 0 gives the first colour, 1 the second, and values between mix them evenly.
    Vector sample(const ChannelData& data) const override { return low + (high - low) * pattern.at(data.point); }

private:
    Vector low, high;
    NoisePattern pattern;
};

class FresnelLook : public Look {
public:
    Vector sample(const ChannelData& data) const override {
        // Black where the surface faces along z, white where it is edge-on: the normal (0.6, 0,
        // 0.8) gives 0.2. The absolute value treats front and back alike.
        return Vector(1 - std::abs(data.normal.GetNormalized().z));
    }
};

// Chooses the look by shader type. Runs under the lock of InitRender, and making a look with
// inputs calls InitRender for those in turn.
std::unique_ptr<Look> makeLook(const BaseShader& shader, const InitRenderStruct& record) {
    const BaseContainer& data = *shader.GetDataInstance();
    // Asking for the base type shader is what makes the cast valid; a link to nothing gives null,
    // which the looks accept.
    auto link = [&](Int32 id) { return static_cast<BaseShader*>(data.GetLink(id, record.document, baseType::shader)); };
    switch (shader.GetType()) {
    case shaderType::colorShader:
        return std::make_unique<PlainLook>(data.GetVector(colorShaderParam::color, Vector(1)) *
                                           data.GetFloat(colorShaderParam::brightness, 1));
    case shaderType::bitmapShader:
        return std::make_unique<BitmapLook>(data, record);
    case shaderType::gradientShader:
        return std::make_unique<GradientLook>(data, gradientShaderParam::gradient, nullptr, record);
    case shaderType::colorizerShader:
        return std::make_unique<GradientLook>(data, colorizerShaderParam::gradient,
                                              link(colorizerShaderParam::inputLink), record);
    case shaderType::noiseShader:
        return std::make_unique<NoiseLook>(data, record);
    case shaderType::fresnelShader:
        return std::make_unique<FresnelLook>();
    case shaderType::fusionShader:
        return std::make_unique<FusionLook>(data, record);
    case shaderType::filterShader:
        return std::make_unique<PassingLook>(link(filterShaderParam::inputLink), record);
    case shaderType::textureShader1011111:
        return std::make_unique<PassingLook>(link(textureShader1011111Param::inputLink), record);
    case shaderType::moGraphMultiShader:
        // Only the first link is shown.
        return std::make_unique<PassingLook>(link(moGraphMultiShaderParam::firstLink), record);
    case shaderType::colorTimesTextureShader:
        return std::make_unique<PassingLook>(link(colorTimesTextureShaderParam::link), record,
                                             data.GetVector(colorTimesTextureShaderParam::color, Vector(1)));
    case shaderType::subsurfaceShader:
        return std::make_unique<PlainLook>(data.GetVector(subsurfaceShaderParam::color, Vector(1)));
    case shaderType::layerShader: { // the topmost layer with a shader covers the others
        const auto& layered = static_cast<const LayerShader&>(shader);
        BaseShader* top = nullptr;
        // Runs to the end without stopping, so the highest index with a linked shader wins: if
        // layers 0 and 2 have one and layer 1 has none, layer 2 is shown. If no layer has one, the
        // result is white.
        for (Int32 i = 0; i < layered.GetLayerCount(); ++i) {
            GeData value;
            if (layered.GetLayerType(i) == layerShaderParam::shaderLayer &&
                layered.GetLayerParameter(i, layerShaderParam::layerShaderLink, value))
                if (auto* linked = value.GetLink(record.document, baseType::shader))
                    top = static_cast<BaseShader*>(linked);
        }
        return std::make_unique<PassingLook>(top, record);
    }
    default:
        // Types without a look of their own are white, which leaves a colour multiplied by them
        // unchanged.
        return std::make_unique<PlainLook>(Vector(1));
    }
}

} // namespace

struct ShaderLook {
    // InitRender calls not yet matched by FreeRender; the look exists while this is above zero.
    Int32 users = 0;
    Bool making = false; // seen only by a shader that feeds itself
    std::unique_ptr<Look> look;

    // Several threads begin and end using shaders at once, and preparing one prepares its inputs.
    static inline std::recursive_mutex mutex;
};

// The record exists for the shader's whole life, so the methods below test only the look inside
// it.
BaseShader::BaseShader(Int32 type) : NodeOf(type), look(std::make_unique<ShaderLook>()) {}
BaseShader::~BaseShader() = default;

Bool BaseShader::HandleMessage(Int32 type, void* data) {
    // The two messages below carry different records in `data`, so the type must be checked before
    // each cast. Other messages to a bitmap shader also return true if they bring data.
    if (GetType() != shaderType::bitmapShader || !data) return false;
    if (type == nodeMessage::collectAssets) collectPictures(*this, *static_cast<AssetData*>(data));
    if (type == nodeMessage::renameAsset) renamePicture(*this, *static_cast<RenameAssetData*>(data));
    return true;
}

Int32 BaseShader::InitRender(const InitRenderStruct& record) {
    // Plug-in shaders handle preparing, sampling and releasing in their own class, outside this
    // lock and count.
    if (ShaderData* data = GetNodeData<ShaderData>()) return data->InitRender(this, record);
    std::lock_guard lock(ShaderLook::mutex);
    // The lock lets the same thread in again, so a chain such as A feeding B feeding A arrives
    // here while A is still being made. The error makes B drop that input, which ends the loop.
    if (look->making) return renderResult::generalError;
    // Only the first user's record shapes the look. Later users share it, even if their record has
    // another time, until all have called FreeRender.
    if (look->users++ == 0) {
        look->making = true;
        look->look = makeLook(*this, record);
        look->making = false;
    }
    return renderResult::ok;
}

// Takes no lock, so it may be called only between this caller's InitRender and FreeRender; the
// look could otherwise vanish during the call.
Vector BaseShader::Sample(const ChannelData& data) {
    if (ShaderData* own = GetNodeData<ShaderData>()) {
        // Output may write to its channel, so it gets a copy and the caller's data stays as it
        // was.
        ChannelData channel = data;
        return own->Output(this, &channel);
    }
    // A host shader that was not prepared samples as black.
    return look->look ? look->look->sample(data) : Vector();
}

void BaseShader::FreeRender() {
    if (ShaderData* data = GetNodeData<ShaderData>()) return data->FreeRender(this);
    std::lock_guard lock(ShaderLook::mutex);
    // While the look is being made, the call comes from an input whose InitRender was just refused
    // and not counted, so nothing may be subtracted. Surplus calls find zero users and do nothing.
    if (!look->making && look->users > 0 && --look->users == 0) look->look.reset();
}

BaseBitmap* BaseShader::GetBitmap() const {
    // The picture belongs to the look and is gone after the last FreeRender, so the pointer must
    // not be kept beyond it.
    return look->look ? look->look->bitmap() : nullptr;
}

namespace {

// For shader types that bring none: a board of two greys.
BaseBitmap* plainIcon() {
    // Made at the first call, which the language guards against several threads, and shared from
    // then on.
    static BaseBitmap* const icon = [] {
        constexpr Int32 kEdge = 32, kField = 8;
        BaseBitmap* made = BaseBitmap::Alloc();
        made->Init(kEdge, kEdge, 24);
        for (Int32 y = 0; y < kEdge; ++y) {
            for (Int32 x = 0; x < kEdge; ++x) {
                // Fields of 8 pixels alternate: (0, 0) gives 110, (8, 0) gives 170 and (8, 8)
                // gives 110 again.
                const Int32 grey = (x / kField + y / kField) % 2 ? 170 : 110;
                made->SetPixel(x, y, grey, grey, grey);
            }
        }
        return made;
    }();
    return icon;
}

} // namespace

Bool BaseShader::GetIcon(IconData& icon) const {
    icon = {};
    // The registered icon comes first, then the shared board. Either is only lent, so receivers
    // must not free or change it.
    icon.bitmap = const_cast<BaseBitmap*>(findIcon(GetType()));
    if (!icon.bitmap) icon.bitmap = plainIcon();
    icon.width = icon.bitmap->GetBw();
    icon.height = icon.bitmap->GetBh();
    return true;
}

// ---- Layers

namespace {

// Name and type share the container with the parameters, so a parameter stored under -1 or -2
// would overwrite them.
enum LayerEntry : Int32 { layerName = -1, layerType = -2 }; // beside the layer's parameters

// Layers are stored under their index. Null if the shader has no layers yet or none with this
// index, which the readers below turn into an empty answer.
const BaseContainer* findLayer(const BaseContainer& data, Int32 layer) {
    const BaseContainer* layers = data.GetContainerInstance(layerShaderParam::layers);
    return layers ? layers->GetContainerInstance(layer) : nullptr;
}

} // namespace

Int32 LayerShader::GetLayerCount() const {
    const BaseContainer* layers = GetDataInstance()->GetContainerInstance(layerShaderParam::layers);
    return layers ? layers->GetCount() : 0;
}

Int32 LayerShader::GetLayerType(Int32 layer) const {
    const BaseContainer* found = findLayer(*GetDataInstance(), layer);
    // 0 stands for a layer that does not exist.
    return found ? found->GetInt32(layerType) : 0;
}

String LayerShader::GetLayerName(Int32 layer) const {
    const BaseContainer* found = findLayer(*GetDataInstance(), layer);
    return found ? found->GetString(layerName) : String();
}

Bool LayerShader::GetLayerParameter(Int32 layer, Int32 id, GeData& value) const {
    const BaseContainer* found = findLayer(*GetDataInstance(), layer);
    const GeData* stored = found ? found->GetDataPointer(id) : nullptr;
    // `value` is changed only if the parameter is stored, so a caller can fill it with a default
    // beforehand.
    if (stored) value = *stored;
    return stored != nullptr;
}

Bool LayerShader::SetLayerParameter(Int32 layer, Int32 id, const GeData& value) {
    // The cast is sound because the container lies within this shader's own data, which a
    // non-const method may change.
    auto* found = const_cast<BaseContainer*>(findLayer(*GetDataInstance(), layer));
    if (!found) return false;
    found->SetData(id, value);
    SetDirty(dirty::dirtyData);
    return true;
}

Int32 LayerShader::AddLayer(Int32 type, const String& name) {
    // The list is created with the first layer; without this step the pointer used below would be
    // null.
    if (!GetDataInstance()->GetContainerInstance(layerShaderParam::layers))
        GetDataInstance()->SetContainer(layerShaderParam::layers, BaseContainer());
    BaseContainer layer;
    layer.SetInt32(layerType, type);
    layer.SetString(layerName, name);
    // The count before adding is the new layer's index: the first gets 0, the next 1. Layers added
    // later therefore lie above the earlier ones when makeLook picks the topmost.
    const Int32 index = GetLayerCount();
    GetDataInstance()->GetContainerInstance(layerShaderParam::layers)->SetContainer(index, layer);
    // Marks the data as changed; a look already in use stays as it is until it is made again.
    SetDirty(dirty::dirtyData);
    return index;
}
