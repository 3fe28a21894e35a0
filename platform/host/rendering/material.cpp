// Materials: the standard one's channels and layers, and shading through the class of any other.
#include "c4d/material.h"

#include "c4d/bitmap.h"
#include "c4d/customData.h"
#include "c4d/document.h"
#include "c4d/shader.h"
#include "platform/host/rendering/materialPictures.h"

#include <algorithm>

// ---- The base class of plug-in materials

Int32 MaterialData::GetRenderInfo(BaseMaterial*) {
    return 0;
}
Int32 MaterialData::InitRender(BaseMaterial*, const InitRenderStruct&) {
    return renderResult::ok;
}
void MaterialData::FreeRender(BaseMaterial*) {}
// These bodies stay empty because BaseMaterial returns straight after calling them: for a material
// with a data class, the standard shading is no fallback, and the sample keeps what its caller put
// there.
void MaterialData::CalcSurface(BaseMaterial*, VolumeData*) {}
void MaterialData::CalcTransparency(BaseMaterial*, VolumeData*) {}
Bool MaterialData::InitGLImage(BaseMaterial*, BaseDocument*, BaseThread*, BaseBitmap*, Int32, Bool) {
    // False makes viewportTexture() drop the bitmap it passed in, so a class that doesn't override
    // this has no viewport texture.
    return false;
}
Bool MaterialData::HostQuery() {
    return false;
}

// Answers with a copy of the stored preview settings, or default ones if there are none, after
// putting the caller's change count into it. The container itself stays as it was, and the flag
// tells the caller that the value has been supplied.
Bool GetDParameterPreview(BaseContainer* container, GeData* value, Int32& flags, Int32 id, Int32 changes, BaseList2D*) {
    if (!container || !value) return false;
    const auto* stored = container->GetCustomData<MaterialPreviewData>(id);
    MaterialPreviewData preview = stored ? *stored : MaterialPreviewData();
    preview.changeCounter = changes;
    *value = GeData(preview);
    flags |= parameterFlag::DESCFLAGS_GET_PARAM_GET;
    return true;
}

// A value that holds no MaterialPreviewData is refused before anything is written, so container
// and flags are then unchanged.
Bool SetDParameterPreview(BaseContainer* container, const GeData* value, Int32& flags, Int32 id) {
    if (!container || !value || !value->GetCustomData<MaterialPreviewData>()) return false;
    container->SetData(id, *value);
    flags |= parameterFlag::DESCFLAGS_SET_PARAM_SET;
    return true;
}

Bool AddUserPreviewScene(const Filename&, Int32, const String*) {
    return true;
}

// ---- The standard material

namespace {

// Pairs a channel with the container entry that links its shader.
struct Channel {
    Int32 id, link;
};
constexpr Channel channels[] = {
    {materialChannel::color, standardParam::colorLink},
    {materialChannel::luminance, standardParam::luminanceLink},
    {materialChannel::transparency, standardParam::transparencyLink},
    {materialChannel::bump, standardParam::bumpLink},
    {materialChannel::alpha, standardParam::alphaLink},
    {materialChannel::displacement, standardParam::displacementLink},
};
// The highest id GetChannel accepts. Ids up to it that aren't in the table above still give a
// channel, but only its offset is filled in.
constexpr Int32 lastChannel = 12;

Bool isStandard(const BaseMaterial& material) {
    return material.GetType() == materialType::standardMaterial;
}
// The state a channel has until SetChannelState stores one for it.
Bool isOnAtFirst(Int32 channel) {
    return channel == materialChannel::color || channel == materialChannel::reflectance;
}

// Keys inside the container of one layer. AddReflectionLayer writes by them and
// GetReflectionLayerIndex reads by them, so renumbering them would make layers already stored
// unreadable.
enum ReflectionEntry : Int32 { reflectionId, reflectionName, reflectionFlags };

} // namespace

// The node base is built first, so its type can already be asked for here. Shading repeats these
// values as fallbacks for a container that lacks the entries.
BaseMaterial::BaseMaterial(Int32 type) : NodeOf(type), pictures(std::make_unique<MaterialPictures>()) {
    if (!isStandard(*this)) return;
    GetDataInstance()->SetVector(standardParam::color, Vector(0.8));
    for (const Int32 id : {standardParam::luminance, standardParam::transparency})
        GetDataInstance()->SetVector(id, Vector(1));
}
// Defined where MaterialPictures is a complete type, which deleting it through the smart pointer
// requires.
BaseMaterial::~BaseMaterial() = default;

// False for every material that isn't standard, which is why CalcTransparency needs no type test
// of its own.
Bool BaseMaterial::GetChannelState(Int32 channel) const {
    return isStandard(*this) &&
           GetDataInstance()->GetBool(standardParam::firstChannelState + channel, isOnAtFirst(channel));
}

void BaseMaterial::SetChannelState(Int32 channel, Bool on) {
    // The channel is added to a base id, so a number outside the range would overwrite some
    // unrelated entry.
    if (!isStandard(*this) || channel < 0 || channel > materialChannel::normal) return;
    GetDataInstance()->SetBool(standardParam::firstChannelState + channel, on);
    SetDirty(dirty::dirtyData);
}

std::optional<BaseChannel> BaseMaterial::GetChannel(Int32 channel) const {
    if (!isStandard(*this) || channel < 0 || channel > lastChannel) return {};
    BaseChannel found;
    found.offset = GetDataInstance()->GetFloat(standardParam::channelOffset);
    // The link is resolved in the material's own document. The static cast relies on GetLink being
    // asked for shaders only.
    for (const Channel& one : channels)
        if (one.id == channel)
            found.shader =
                static_cast<BaseShader*>(GetDataInstance()->GetLink(one.link, GetDocument(), baseType::shader));
    return found;
}

Int32 BaseMaterial::GetReflectionLayerCount() const {
    const BaseContainer* layers = GetDataInstance()->GetContainerInstance(standardParam::reflectionLayers);
    // A missing container counts as no layers, so callers needn't tell the two apart.
    return layers && isStandard(*this) ? layers->GetCount() : 0;
}

std::optional<ReflectionLayer> BaseMaterial::GetReflectionLayerIndex(Int32 index) const {
    // This also covers the missing container: the count is then 0 and every index is refused, so
    // the pointer fetched next isn't null.
    if (index < 0 || index >= GetReflectionLayerCount()) return {};
    const BaseContainer* layers = GetDataInstance()->GetContainerInstance(standardParam::reflectionLayers);
    const BaseContainer* stored = layers->GetIndexData(index)->GetContainer();
    if (!stored) return {};
    return ReflectionLayer{stored->GetInt32(reflectionId), stored->GetString(reflectionName),
                           stored->GetInt32(reflectionFlags)};
}

// The id of a new layer is the count before it is added: with two layers stored, the next one gets
// id 2. For a material that isn't standard the layer is returned but not stored.
ReflectionLayer BaseMaterial::AddReflectionLayer(const String& name, Int32 flags) {
    const ReflectionLayer layer{GetReflectionLayerCount(), name, flags};
    if (!isStandard(*this)) return layer;
    BaseContainer stored;
    stored.SetInt32(reflectionId, layer.id);
    stored.SetString(reflectionName, name);
    stored.SetInt32(reflectionFlags, flags);
    // The outer container must be in the data before its instance is fetched, because the layer is
    // written into that instance in place.
    if (!GetDataInstance()->GetContainerInstance(standardParam::reflectionLayers))
        GetDataInstance()->SetContainer(standardParam::reflectionLayers, BaseContainer());
    GetDataInstance()->GetContainerInstance(standardParam::reflectionLayers)->SetContainer(layer.id, stored);
    SetDirty(dirty::dirtyData);
    return layer;
}

// Only marks pictures as old; they are redrawn when next asked for. A false argument doesn't take
// back an earlier request, since only the drawing functions clear the marks.
void BaseMaterial::Update(Bool thumbnail, Bool viewportTexture) {
    pictures->thumbnailOld |= thumbnail;
    pictures->viewportOld |= viewportTexture;
}

// ---- Shading

void BaseMaterial::CalcSurface(VolumeData* sample) {
    if (!sample) return;
    if (MaterialData* data = GetNodeData<MaterialData>()) return data->CalcSurface(this, sample);
    if (!isStandard(*this)) return;
    const BaseContainer& data = *GetDataInstance();
    auto light = [](VolumeData* shaded, SampleLights* lights, void*) {
        lights->diffuse = lights->specular = {};
        for (SampleLight& one : lights->lights) {
            // The cosine between normal and light direction, with lights behind the surface cut to
            // 0: a light 60 degrees off a unit normal counts half.
            const Float factor = std::max(Dot(shaded->normal, one.direction.GetNormalized()), 0.0);
            if (factor <= 0 || one.ExcludesDiffuse(shaded->object)) continue;
            one.diffuseFactor = Vector(factor);
            lights->diffuse += one.color * factor;
        }
    };
    const Vector diffuse = SimpleIlluminance(sample, light, nullptr);
    // Cleared before the channels are added, so a material with both channels off comes out black.
    sample->color = {};
    if (GetChannelState(materialChannel::color))
        sample->color = data.GetVector(standardParam::color, Vector(0.8)) *
                        data.GetFloat(standardParam::colorBrightness, 1) * diffuse;
    // Added without the diffuse light, so this part also shows where no light falls.
    if (GetChannelState(materialChannel::luminance))
        sample->color +=
            data.GetVector(standardParam::luminance, Vector(1)) * data.GetFloat(standardParam::luminanceBrightness, 1);
    sample->alpha = 1;
}

void BaseMaterial::CalcTransparency(VolumeData* sample) {
    if (!sample) return;
    if (MaterialData* data = GetNodeData<MaterialData>()) return data->CalcTransparency(this, sample);
    // With the channel off, the sample keeps the transparency it came with.
    if (!GetChannelState(materialChannel::transparency)) return;
    sample->transparency = GetDataInstance()->GetVector(standardParam::transparency, Vector(1)) *
                           GetDataInstance()->GetFloat(standardParam::transparencyBrightness, 1);
}
