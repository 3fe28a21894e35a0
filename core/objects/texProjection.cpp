#include "core/objects/texProjection.h"

#include "core/nodes/parameter.h"

TexProjection::TexProjection(TextureTag* tag, const Matrix& projection) : textureTag(tag), matrix(projection) {
    if (!tag) return;
    using namespace textureTagParam;
    seamless = getPrmBool(tag, textureTagParam::seamless, false);
    tiles = {getPrmFloat(tag, tilesX, 1), getPrmFloat(tag, tilesY, 1), 1};
    offsets = {getPrmFloat(tag, offsetX, 0), getPrmFloat(tag, offsetY, 0), 0};
}

TexProjection::TexProjection(TexProjection&& other) noexcept
    : textureTag(other.textureTag), matrix(other.matrix), uvwTag(other.uvwTag),
      generated(std::exchange(other.generated, false)), seamless(other.seamless), tiles(other.tiles),
      offsets(other.offsets) {}

TexProjection::~TexProjection() {
    if (generated) UVWTag::Free(uvwTag);
}

// With several sets of coordinates the texture tag uses the one that follows it.
static UVWTag* findOwnUvw(TextureTag* texture, PolygonObject* mesh) {
    if (texture->GetObject() != mesh) return static_cast<UVWTag*>(mesh->GetTag(tagType::uvw));
    for (BaseTag* tag = texture->GetNext(); tag != texture; tag = tag->GetNext()) {
        if (!tag) tag = mesh->GetFirstTag();
        if (tag == texture) break;
        if (tag->GetType() == tagType::uvw) return static_cast<UVWTag*>(tag);
    }
    return nullptr;
}

UVWTag* TexProjection::getUvwTag(PolygonObject* mesh, const Matrix& objectMatrix) {
    if (!textureTag) return nullptr;
    if (getPrmInt(textureTag, textureTagParam::projection, 0) == textureProjection::uvw) {
        uvwTag = findOwnUvw(textureTag, mesh);
    } else {
        uvwTag = GenerateUVW(mesh, objectMatrix, textureTag, matrix, nullptr);
        generated = uvwTag != nullptr;
    }
    return uvwTag;
}
