// Materials and textures, changed without a meaning.
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/commandIds.h"
#include "core/flags.h"
#include "materials/matManager.h"
#include "materials/toHost/matConverter.h"
#include "platform/host/documents/sceneFile.h"
#include "platform/host/testing.h"
#include "tests/endurance/neutralChanges.h"

#include <map>

namespace {

// Makes a list of edits to materials and textures, each meant to leave the rendered picture as it
// was. lookChanges pairs a name with a function that edits the open scene in place and returns
// false when it found nothing to alter. Some edits rewire texture tags to mixes, copies or extra
// layers, one goes through the host's convert command, and the node texts are parsed and set
// between a texture and its owner. Where an edit brings in something of no weight, it is mostly
// pink, so that a leak shows. The lists to work on are gathered before the scene is altered, so
// that new nodes are not edited in turn.
const Vector kPink(1, 0, 1); // of what must not show

// Tags without a material are dropped here, because the callers use GetMaterial() without a test.
// The vector is a snapshot: tags inserted while a caller loops over it are not visited.
std::vector<TextureTag*> materialTags(BaseDocument& document) {
    std::vector<TextureTag*> tags = allOf<TextureTag>(document, {tagType::texture});
    std::erase_if(tags, [](const TextureTag* tag) { return !tag->GetMaterial(); });
    return tags;
}

// The document owns the material from here on. The pointer goes back to the caller to set
// parameters or links, not to free it.
BaseMaterial* addMaterial(BaseDocument& document, Int32 type) {
    BaseMaterial* material = BaseMaterial::Alloc(type);
    document.InsertMaterial(material);
    return material;
}

BaseMaterial* addPink(BaseDocument& document) {
    BaseMaterial* pink = addMaterial(document, pluginId::LumoraMaterial);
    pink->SetParameter(nodes::universalMaterial::albedoColor, kPink);
    return pink;
}

// Everything shows its material through a mix that lets all of it through.
Bool mixMaterials(BaseDocument& document, Bool isFirst) {
    using namespace nodes::mixMaterial;
    // One mix for each original material, so tags that share a material also share its mix: three
    // tags with two materials get two mixes.
    std::map<BaseMaterial*, BaseMaterial*> mixes;
    BaseMaterial* pink = addPink(document);
    for (TextureTag* tag : materialTags(document)) {
        BaseMaterial*& mix = mixes[tag->GetMaterial()];
        if (!mix) {
            mix = addMaterial(document, pluginId::LumoraMixMaterial);
            // The original and the pink swap slots together with the amount: the original is first
            // at 1.0, or second at 0.0. Changing one of these three lines alone would let the pink
            // through.
            mix->SetParameter(first, BaseLink(isFirst ? tag->GetMaterial() : pink));
            mix->SetParameter(second, BaseLink(isFirst ? pink : tag->GetMaterial()));
            mix->SetParameter(amount, isFirst ? 1.0 : 0.0);
        }
        tag->SetMaterial(mix);
    }
    return !mixes.empty();
}

// The host's command works on the active material of the active document, so this document has to
// be the active one. The materials are listed beforehand, and what the command adds is not
// converted again.
Bool convertMaterials(BaseDocument& document, std::initializer_list<Int32> types) {
    Bool any = false;
    for (BaseMaterial* material : listFrom(document.GetFirstMaterial())) {
        if (!isAnyOf(material, types)) continue;
        document.SetActiveMaterial(material);
        CallCommand(commandId::convertMaterials);
        bench::settle();
        any = true;
    }
    return any;
}

// "Material Convert" makes a composite material of a mix.
Bool makeSubMaterials(BaseDocument& document) {
    // The order matters: mixMaterials already edits the document, so the two tests that refuse a
    // scene come first and leave it untouched.
    return !isDisplaced(document) && !has(document, {pluginId::ScatterObject}) && mixMaterials(document, true) &&
           convertMaterials(document, {pluginId::LumoraMixMaterial});
}

// Errs towards clear: a material of another type, or any linked opacity texture, counts as clear
// whatever it shows. Values that are not set are read as 1 or white, which is opaque.
Bool mayBeClear(const BaseMaterial& material) {
    using namespace nodes::universalMaterial;
    const BaseContainer& values = *material.GetDataInstance();
    return material.GetType() != pluginId::LumoraMaterial || values.GetLink(opacityLink, nullptr) ||
           values.GetFloat(opacity, 1) != 1 || values.GetVector(opacityColor, Vector(1)) != Vector(1);
}

// One more material on each object: a clear one above its own, or an opaque one below.
Bool addLayers(BaseDocument& document, Bool above) {
    Bool any = false;
    // Taken before the layers are inserted, otherwise the loop would meet its own clones.
    const std::vector<TextureTag*> tags = materialTags(document);
    BaseMaterial* pink = addPink(document);
    if (above) { // only a texture lets others through
        // Black as opacity makes the pink fully clear. The shader is inserted into the material as
        // well as linked, since a link does not own what it points to.
        BaseShader* black = BaseShader::Alloc(pluginId::RgbSpectrum);
        black->SetParameter(nodes::rgbSpectrum::color, Vector());
        pink->InsertShader(black);
        pink->SetParameter(nodes::universalMaterial::opacityLink, BaseLink(black));
    }
    for (TextureTag* tag : tags) {
        // Under a material that may be clear the pink could show, so such a tag gets no layer.
        if (!above && mayBeClear(*tag->GetMaterial())) continue;
        // A clone keeps the projection and the other settings of the tag, so the layer covers the
        // same part of the object.
        auto* layer = static_cast<TextureTag*>(tag->GetClone());
        layer->SetMaterial(pink);
        // The second argument is the tag to insert after. A layer above follows its tag; one below
        // goes after the tag's predecessor, which is directly before the tag, or to the front when
        // there is none.
        tag->GetObject()->InsertTag(layer, above ? tag : tag->GetPred());
        any = true;
    }
    return any;
}

// Copies by tag and not by material: two tags that shared one material end up with a copy each.
// The originals stay in the document.
Bool copyMaterials(BaseDocument& document) {
    const std::vector<TextureTag*> tags = materialTags(document);
    for (TextureTag* tag : tags) {
        auto* copy = static_cast<BaseMaterial*>(tag->GetMaterial()->GetClone());
        document.InsertMaterial(copy);
        tag->SetMaterial(copy);
    }
    return !tags.empty();
}

// They go to the engine, and come back as new ones.
Bool bringBack(BaseDocument& document) {
    // Comes before the loop, which asks the material manager for the engine's side of each
    // material.
    startLiveRender();
    std::map<BaseMaterial*, BaseMaterial*> made;
    for (TextureTag* tag : materialTags(document)) {
        BaseMaterial* material = tag->GetMaterial();
        // Tests for the key and not for the value, so a material that came back as null is not
        // tried again. Its tags keep the original.
        if (!made.contains(material))
            made[material] = MatConverter().createMaterialFromNode(matMngr->getApiMat(material));
        if (made[material]) tag->SetMaterial(made[material]);
    }
    return !made.empty();
}

// ---- Nodes that leave a texture as it is: a shader @n, in which "X" stands for the texture

// clang-format off
constexpr struct { const char *name, *text; Int32 only = 0; } kNeutralNodes[] = { // `only`: around this type of texture
    {"corrected", "shader 1029512 @n { 1050 = @x }"},
    {"adjusted", "shader 1059770 @n { 1500 = @x 1534 = 0 }"},
    {"jittered", "shader 1060157 @n { 0 = @x }"},
    {"channels mapped", "shader 1056188 @n { 1200 = @x }"},
    {"channels not inverted", "shader 1056191 @n { 1220 = @x }"},
    {"inverted twice", "shader 1029514 @n { 1110 = @o shader 1029514 @o { 1110 = @x } }"},
    {"times one", "shader 1029516 @n { 1140 = @x 1141 = @o shader 1029504 @o { 1200 = (1 1 1) } }"},
    {"plus nothing", "shader 1038877 @n { 1140 = @x 1141 = @o shader 1029504 @o { 1200 = (0 0 0) } }"},
    {"less nothing", "shader 1038878 @n { 1140 = @x 1141 = @o shader 1029504 @o { 1200 = (0 0 0) } }"},
    {"first of textures", "shader 1029505 @n { 1133 = 0.0 1131 = @x 1132 = @o shader 1029504 @o { 1200 = (1 0 1) } }"},
    {"second of textures", "shader 1029505 @n { 1133 = 1.0 1132 = @x 1131 = @o shader 1029504 @o { 1200 = (1 0 1) } }"},
    {"first of cosine", "shader 1029515 @n { 1063 = 0.0 1061 = @x 1062 = @o shader 1029504 @o { 1200 = (1 0 1) } }"},
    {"where less is less", "shader 1038879 @n { 1130 = @a 1131 = @b 1132 = @x 1133 = @o shader 1029506 @a { 1080 = 0.2 } "
                           "shader 1029506 @b { 1080 = 0.6 } shader 1029504 @o { 1200 = (1 0 1) } }"},
    {"untransformed", "shader 1039678 @n { 1264 = @x 1265 = @o shader 1030961 @o { 1264 = 3 } }"},
    {"referenced", "shader 1031605 @n { 1400 = @x }"},
    {"only layer", "shader 1056192 @n { 1900 = 1 1902 = 0 2000 = @o shader 1056545 @o { 2050 = @x } }"},
    {"parted and merged", "shader 1056189 @n { 1230 = @r 1231 = @g 1232 = @b shader 1056190 @r { 1200 = @x } "
                          "shader 1056190 @g { 1200 = @x 1201 = 1 } shader 1056190 @b { 1200 = @x 1201 = 2 } }"},
    {"through a script", "shader 1039813 @n { 1901 = \"shader A(color in = 0, output color out = 0) { out = in; }\" 2000 = @x }"},
    {"through the host's filter", "shader 1011128 @n { 1001 = @x 1007 = 0.0 }"},
    {"through the host's layers", "shader 1011123 @n { 99100 = 2048 1000 = { 0 = { -1 = \"One\" -2 = 2 2002 = @x } } }",
     shaderType::bitmapShader},
    {"baked", "shader 1039681 @n { 1400 = @x }", pluginId::ImageTexture},
};
// clang-format on

struct TextureInput {
    // The node that holds the link and also owns the texture; never an object, as textureInputs
    // skips those.
    BaseList2D* owner;
    // The id of the single input, already counted on within a repeated row.
    Int32 link;
    BaseShader* texture;
};

// Finds the inputs through the node tables, so an owner or a texture without a table is passed
// over.
std::vector<TextureInput> textureInputs(BaseDocument& document) {
    std::vector<TextureInput> found;
    for (BaseList2D* owner : allNodes(document)) {
        const nodes::Node* table = nodes::findForBox(owner->GetType());
        if (!table || dynamic_cast<BaseObject*>(owner)) continue;
        for (const nodes::Row& row : table->rows) {
            // A negative link means that the row has none. The categories must match exactly, so
            // an input that takes textures among other things is left out.
            if (row.link < 0 || nodes::acceptedCategories(row) != kTextureCategories) continue;
            // A repeated row has consecutive ids: link 2000 with a repeat of 3 covers 2000, 2001
            // and 2002.
            for (Int32 link = row.link; link < row.link + row.repeat; ++link) {
                auto* texture = dynamic_cast<BaseShader*>(owner->GetDataInstance()->GetLink(link, &document));
                const nodes::Node* own = texture ? nodes::findForBox(texture->GetType()) : nullptr;
                // The texture must belong to this very owner, because surroundTextures may move it
                // below the new shader.
                if (own && texture->GetOwner() == owner && (nodes::boxCategory(*own) & kTextureCategories))
                    found.push_back({owner, link, texture});
            }
        }
    }
    return found;
}

// The host's images are plain numbers there, but not those that are baked.
Bool hasLayeredReflections(BaseDocument& document) {
    return std::ranges::any_of(listFrom(document.GetFirstMaterial()),
                               [](const BaseMaterial* material) { return material->GetReflectionLayerCount() > 1; });
}

Bool surroundTextures(BaseDocument& document, const char* text, Int32 only) {
    if (only == shaderType::bitmapShader && hasLayeredReflections(document)) return false;
    Bool any = false;
    // The order of the text counts: the surrounding shader comes first and "X" last, which is how
    // they are told apart after reading.
    const std::string scene = std::string("scene 1 material 1029501 { ") + text + " shader 1029504 \"X\" @x { } }";
    for (const auto& [owner, link, texture] : textureInputs(document)) {
        // A sky is large enough to show how coarse a baked image is.
        if (only != 0 && (texture->GetType() != only || dynamic_cast<BaseTag*>(owner))) continue;
        // Read anew for each input, so that each gets shaders of its own. This document is freed
        // at the end of the turn, so the surrounding shader must have moved to the owner by then;
        // its helpers are nested in it and go along.
        const AutoFree<BaseDocument> read(BaseDocument::Alloc());
        SceneReader(scene).Document(*read);
        const std::vector<BaseShader*> made = listFrom(read->GetFirstMaterial()->GetFirstShader());
        BaseShader *around = made.front(), *place = made.back();
        // Replaces every link to "X", as some texts use it more than once: "parted and merged"
        // does so three times.
        for (BaseList2D* node : allNodes(*read))
            NodeAccess::forEachLink(*node, [&, texture = texture](BaseLink& each) {
                if (each.ForceGetLink() == place) each.SetLink(texture);
            });
        // Counted before the input is relinked. If two inputs of an owner share a texture, the
        // first turn counts 2 and leaves it in place; the second counts 1 and moves it below the
        // new shader.
        Int32 uses = 0;
        NodeAccess::forEachLink(
            *owner, [&, texture = texture](const BaseLink& each) { uses += each.ForceGetLink() == texture; });
        owner->InsertShader(around);
        owner->SetParameter(link, BaseLink(around));
        if (uses == 1) around->InsertShader(texture);
        any = true;
    }
    return any;
}

} // namespace

std::vector<NeutralChange> lookChanges() {
    std::vector<NeutralChange> changes{
        {"first of a mix", [](OpenScene& scene) { return mixMaterials(*scene.document, true); }},
        {"second of a mix", [](OpenScene& scene) { return mixMaterials(*scene.document, false); }},
        {"sub-materials", [](OpenScene& scene) { return makeSubMaterials(*scene.document); }},
        {"clear layer above", [](OpenScene& scene) { return addLayers(*scene.document, true); }},
        {"covered layer below", [](OpenScene& scene) { return addLayers(*scene.document, false); }},
        {"back from the engine", [](OpenScene& scene) { return bringBack(*scene.document); }},
        {"copied materials", [](OpenScene& scene) { return copyMaterials(*scene.document); }},
        {"converted", [](OpenScene& scene) {
             return convertMaterials(*scene.document, {materialType::standardMaterial, pluginId::LumoraMixMaterial});
         }}};
    // The captured text is a pointer into the constant table, which outlives the returned
    // functions.
    for (const auto& [name, text, only] : kNeutralNodes)
        changes.push_back({name, [text = text, only = only](OpenScene& scene) {
                               return surroundTextures(*scene.document, text, only);
                           }});
    return changes;
}
