// Cameras: from a place on the film to a ray.
#pragma once

#include "render/shading/script.h"
#include "render/world/aperture.h"
#include "render/world/baking.h"

#include <optional>

namespace Lumora::Render {

class Camera {
public:
    Camera(const NodeState* node, TextureCompiler& textures, int width, int height, float shutterOpen,
           float shutterClose);

    struct Shot {
        Ray ray;
        Vec3 weight{1};
        bool valid = true; // false: the film sees nothing there
    };
    // `pixel` counts from the upper left corner; `lens` is random, `time` goes from 0 to 1 over the shutter.
    Shot shoot(Vec2 pixel, Vec2 lens, float time) const;
    // Where on the film a point appears; false when it cannot.
    bool project(Vec3 point, float time, Vec2& pixel) const;
    void focusOn(const World& world); // what is in the middle, when the camera says so
    void bake(const World& world);    // shows its surfaces spread out, when the camera says so
    const BakingMap* bakingMap() const { return baked.get(); }
    Vec3 forward() const { return poses.front().forward; }
    const Affine& space() const { return axes; } // as the shutter opens
    Vec2 size() const { return {width, height}; }
    float widthAt(float distance) const { // of what the film shows
        return lens == Lens::orthographic  ? 2 * halfWidth
               : lens == Lens::perspective ? 2 * halfWidth * distance
                                           : distance;
    }
    Vec2 onScreen(int x, int y) const { return {(float(x) + 0.5F) / width, 1 - (float(y) + 0.5F) / height}; }
    Point seen(int x, int y, float distance) const; // what textures may ask of the camera

private:
    enum class Lens { perspective, orthographic, spherical, cylindrical, cube, fisheye };
    struct Pose {
        Vec3 position, right, up, forward;
        Affine space() const { return {right, up, forward, position}; }
    };
    void standUpright();
    void openBothEyes(const NodeState& node);
    Pose poseAt(float time) const;
    Shot shootAtSurface(Vec2 pixel, float time) const;
    bool shootByScript(const Pose& pose, Vec2 pixel, float time, Shot& shot) const;
    Vec3 direction(Vec2 film, bool& valid) const; // in the camera's axes; film from -1 to 1, y up
    Vec2 distorted(Vec2 film) const;
    // Moves the start of a ray to one of two eyes, in the camera's axes.
    void lookWithEye(int eye, Vec3& origin, Vec3& way, bool& valid) const;

    static constexpr int kSteps = 8;
    std::vector<Pose> poses; // one, or over the shutter
    Affine axes;
    Lens lens = Lens::perspective;
    float width, height;
    float halfWidth = 1, halfHeight = 1; // of the film at distance 1; of the picture's angle in radians
    Vec2 shift;
    Aperture aperture;
    Diopter diopter;
    float focus = 1;
    float nearClip = 0, farClip = kFar;
    float distortion = 0, cornerDistortion = 0, roundDistortion = 0;
    std::optional<Texture> distortionMap; // where each place of the film looks
    bool autoFocus = false;
    int cubeFace = -1, cubeColumns = 6, cubeRows = 1;
    int fisheye = 2;
    float fisheyeSize = 1; // of the round picture, half the film's width
    bool hardVignette = true, equalAngles = false;
    int stereo = 0;
    float eyeDistance = 0, eyeFalloff = 0, blackout = kPi / 2;
    bool converges = false, convergesOnFocus = false; // both eyes look at one point
    float convergence = 1;
    // A baking camera looks at surfaces from right above them, from below, or from where it stands.
    BakingOptions baking;
    bool fromBelow = false, fromPlace = false, frontOnly = true;
    std::shared_ptr<const BakingMap> baked;
    std::shared_ptr<const Script> script; // that sends the rays; null for a camera of another kind
    Vec3 leftFilter{1, 0, 0}, rightFilter{0, 1, 1};
};

} // namespace Lumora::Render
