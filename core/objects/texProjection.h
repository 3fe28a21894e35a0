// Where the texture coordinates of a texture tag come from.
#pragma once

#include "c4d.h"

class TexProjection {
public:
    TexProjection(TextureTag* tag, const Matrix& projection);
    ~TexProjection();
    TexProjection(TexProjection&& other) noexcept;
    TexProjection(const TexProjection&) = delete;
    TexProjection& operator=(const TexProjection&) = delete;

    // The mesh's own coordinates for UVW mapping, else new ones for the tag's projection. Good while this object lives.
    UVWTag* getUvwTag(PolygonObject* mesh, const Matrix& objectMatrix);

    TextureTag* textureTag;
    Matrix matrix;
    UVWTag* uvwTag = nullptr;
    Bool generated = false; // uvwTag belongs to this object
    Bool seamless = false;
    Vector tiles{1, 1, 1}, offsets;
};
