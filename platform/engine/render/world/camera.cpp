#include "render/world/camera.h"

#include <utility>

namespace Lumora::Render {

namespace {

enum Stereo { mono, leftEye, rightEye, sideBySide, anaglyph, overUnder };
enum Fisheye { stereographic = 1, equidistant, equisolid, orthographicFisheye };
enum UniversalMode { thinLens = 1, orthographic, fisheyeMode, equirectangular, cubemap };

// The faces of a cube: +X, -X, +Y, -Y, +Z, -Z, in the axes right, up, forward.
Vec3 onCube(int face, float x, float y) {
    switch (face) {
    case 0:
        return {1, y, -x};
    case 1:
        return {-1, y, x};
    case 2:
        return {x, 1, -y};
    case 3:
        return {x, -1, y};
    case 4:
        return {x, y, 1};
    default:
        return {-x, y, -1};
    }
}

Vec3 moment(const std::vector<Vec3>& values, const std::vector<float>& times, float time) {
    if (values.size() < 2) return values.front();
    std::size_t after = 0;
    while (after < times.size() && times[after] < time) ++after;
    if (after == 0 || after == times.size()) return after ? values.back() : values.front();
    return lerp(values[after - 1], values[after], (time - times[after - 1]) / (times[after] - times[after - 1]));
}

} // namespace

Camera::Camera(const NodeState* node, TextureCompiler& textures, int width, int height, float open, float close)
    : width(float(std::max(1, width))), height(float(std::max(1, height))) {
    static const NodeState kNone;
    const SharedNode n = node ? *node : kNone;

    std::vector<float> positionTimes, targetTimes, upTimes;
    const auto positions = triples(n, Pin::position, positionTimes), targets = triples(n, Pin::target, targetTimes),
               ups = triples(n, Pin::upVector, upTimes);
    const bool moves = open < close && std::max({positions.size(), targets.size(), ups.size()}) > 1;
    for (int i = 0; i <= (moves ? kSteps : 0); ++i) {
        const float time = lerp(open, close, float(i) / kSteps);
        Pose p;
        p.position = moment(positions, positionTimes, time);
        const Vec3 way = moment(targets, targetTimes, time) - p.position, up = moment(ups, upTimes, time);
        p.forward = dot(way, way) > 0 ? normalize(way) : Vec3{0, 0, -1};
        const Vec3 right = cross(p.forward, up);
        p.right = dot(right, right) > 1e-12F ? normalize(right) : Frame(p.forward).x;
        p.up = cross(p.right, p.forward);
        poses.push_back(p);
    }

    const float aspect = this->height / this->width * std::max(0.01F, number(n, Pin::pixelAspectRatio));
    const float angle = std::clamp(number(n, Pin::fieldOfView), 0.01F, 179.F) * kPi / 180;
    halfWidth = std::tan(angle / 2);
    const auto beOrthographic = [&] {
        lens = Lens::orthographic;
        halfWidth = number(n, Pin::fieldOfView) / 2; // here the width of what is seen
    };
    const auto beAngular = [&](Lens kind) {
        lens = kind;
        halfWidth = number(n, Pin::horizontalFieldOfView) * kPi / 360;
        halfHeight = number(n, Pin::verticalFieldOfView) * kPi / 360;
    };
    if (n.type == NodeType::panoramicCamera) {
        const int projection = integer(n, Pin::panoramicProjection);
        beAngular(projection == 0 ? Lens::spherical : projection == 1 ? Lens::cylindrical : Lens::cube);
        if (projection > 2) cubeFace = std::min(projection, 8) - 3;
        if (flag(n, Pin::keepUpright)) standUpright();
    } else if (n.type == NodeType::universalCamera) {
        const int mode = integer(n, Pin::mode);
        if (mode == orthographic) beOrthographic();
        if (mode == equirectangular) beAngular(Lens::spherical);
        if (mode == cubemap) {
            beAngular(Lens::cube);
            constexpr int kColumns[] = {6, 3, 2, 1};
            cubeColumns = kColumns[std::clamp(integer(n, Pin::cubemapLayout), 1, 4) - 1];
            cubeRows = 6 / cubeColumns;
            equalAngles = flag(n, Pin::equiAngularCubemap);
        }
        if (mode >= fisheyeMode && flag(n, Pin::keepUpright)) standUpright();
        if (mode == fisheyeMode) {
            lens = Lens::fisheye;
            halfWidth = number(n, Pin::fisheyeAngle) * kPi / 360;
            fisheye = integer(n, Pin::fisheyeProjection);
            enum { fullFrame = 2 };
            hardVignette = flag(n, Pin::hardVignette);
            if (integer(n, Pin::fisheyeType) == fullFrame) fisheyeSize = std::hypot(1.F, this->height / this->width);
        }
    } else if (flag(n, Pin::orthographic)) {
        beOrthographic();
    }
    if (lens == Lens::perspective || lens == Lens::orthographic) halfHeight = halfWidth * aspect;

    if (n.type == NodeType::bakingCamera || n.type == NodeType::oslBakingCamera) {
        const Vec3 corner = triple(n, Pin::lowestCorner), size = triple(n, Pin::regionSize);
        baking = {integer(n, Pin::bakingGroupId),
                  std::clamp(integer(n, Pin::paddingSize), 0, 16),
                  saturate(number(n, Pin::tolerance)),
                  integer(n, Pin::uvSet),
                  {corner.x, corner.y},
                  {size.x, size.y}};
        frontOnly = flag(n, Pin::backfaceCulling);
        fromPlace = flag(n, Pin::useBakingPosition);
        fromBelow = flag(n, Pin::revertBaking);
    }
    if (n.type == NodeType::oslCamera || n.type == NodeType::oslBakingCamera) script = lensScript(n, textures.time);

    const Vec3 moved = triple(n, Pin::lensShift);
    shift = {2 * moved.x, 2 * moved.y};
    if (lens == Lens::perspective && flag(n, Pin::perspectiveCorrection)) {
        const Vec3 way = forward();
        const float flat = std::hypot(way.x, way.z);
        constexpr float kSteepest = 0.1F; // there is no such film for who looks straight up or down
        if (flat > kSteepest) {
            standUpright();
            shift.y += way.y / flat / halfHeight; // it shows the same
        }
    }
    aperture = Aperture(n, textures);
    diopter = Diopter(n);
    autoFocus = flag(n, Pin::autoFocus);
    focus = std::max(1e-4F, number(n, Pin::focalDepth));
    nearClip = std::max(0.F, number(n, Pin::nearClipDepth));
    farClip = number(n, Pin::farClipDepth);
    if (farClip <= nearClip) farClip = kFar;
    distortion = number(n, Pin::distortion) / 2;
    if (n.type == NodeType::universalCamera) {
        distortion = number(n, Pin::barrelDistortion);
        cornerDistortion = number(n, Pin::barrelCorners);
        roundDistortion = saturate(number(n, Pin::sphericalDistortion));
        if (flag(n, Pin::useDistortionTexture) && n.input(Pin::distortionTexture))
            distortionMap = textures.on(n, Pin::distortionTexture);
    }
    openBothEyes(n);
    axes = poses.front().space();
}

void Camera::openBothEyes(const NodeState& camera) {
    const SharedNode n = camera;
    enum { offAxis = 1 };
    stereo = integer(n, Pin::stereoOutput);
    eyeDistance = number(n, Pin::eyeDistance);
    leftFilter = triple(n, Pin::leftStereoFilter);
    rightFilter = triple(n, Pin::rightStereoFilter);
    converges = n.type == NodeType::thinLensCamera && integer(n, Pin::stereoMode) == offAxis;
    convergesOnFocus = flag(n, Pin::stereoAutoFocus);
    convergence = focus;
    if (n.type != NodeType::panoramicCamera) return;
    converges = convergesOnFocus;
    eyeFalloff = std::max(0.F, number(n, Pin::eyeDistanceFalloff));
    if (const float latitude = number(n, Pin::blackoutLatitude); latitude > 0) blackout = latitude * kPi / 180;
}

void Camera::standUpright() {
    for (Pose& p : poses) {
        p.forward = normalize({p.forward.x, 0, p.forward.z});
        p.up = {0, 1, 0};
        p.right = cross(p.forward, p.up);
    }
}

Camera::Pose Camera::poseAt(float time) const {
    if (poses.size() == 1) return poses.front();
    const float t = saturate(time) * kSteps;
    const int i = std::min(int(t), kSteps - 1);
    const Pose &a = poses[i], &b = poses[i + 1];
    const float f = t - float(i);
    return {lerp(a.position, b.position, f), normalize(lerp(a.right, b.right, f)), normalize(lerp(a.up, b.up, f)),
            normalize(lerp(a.forward, b.forward, f))};
}

// Right, up and forward.
Vec3 Camera::direction(Vec2 film, bool& valid) const {
    switch (lens) {
    case Lens::spherical: {
        const float a = film.x * halfWidth, b = film.y * halfHeight;
        return {std::sin(a) * std::cos(b), std::sin(b), std::cos(a) * std::cos(b)};
    }
    case Lens::cylindrical: {
        const float a = film.x * halfWidth;
        return {std::sin(a), film.y * std::tan(std::min(halfHeight, 1.5F)), std::cos(a)};
    }
    case Lens::cube: {
        const auto spread = [&](float v) { return equalAngles ? std::tan(v * kPi / 4) : v; };
        if (cubeFace >= 0) return onCube(cubeFace, film.x, film.y);
        const float x = (film.x + 1) / 2 * float(cubeColumns), y = (1 - film.y) / 2 * float(cubeRows);
        const int column = std::clamp(int(x), 0, cubeColumns - 1), row = std::clamp(int(y), 0, cubeRows - 1);
        return onCube(row * cubeColumns + column, spread(2 * (x - float(column)) - 1),
                      spread(1 - 2 * (y - float(row))));
    }
    case Lens::fisheye: {
        const float x = film.x / fisheyeSize, y = film.y * height / width / fisheyeSize, r = std::hypot(x, y);
        valid = r <= 1 || !hardVignette;
        float angle = r * halfWidth;
        if (fisheye == stereographic) angle = 2 * std::atan(r * std::tan(std::min(halfWidth, 3.1F) / 2));
        if (fisheye == equisolid) angle = 2 * std::asin(saturate(r * std::sin(halfWidth / 2)));
        if (fisheye == orthographicFisheye) angle = std::asin(saturate(r * std::sin(std::min(halfWidth, kPi / 2))));
        valid = valid && angle <= kPi;
        return r > 0 ? Vec3{x / r * std::sin(angle), y / r * std::sin(angle), std::cos(angle)} : Vec3{0, 0, 1};
    }
    default:
        return {film.x * halfWidth, film.y * halfHeight, 1};
    }
}

Vec2 Camera::distorted(Vec2 film) const {
    if (distortionMap) {
        Point p;
        p.uvw = {film.x / 2 + 0.5F, film.y / 2 + 0.5F, 0};
        const Vec3 place = (*distortionMap)(p);
        film = {2 * place.x - 1, 2 * place.y - 1};
    }
    const float square = film.x * film.x + film.y * film.y;
    float bend = 1 + distortion * square + cornerDistortion * square * square;
    if (roundDistortion > 0 && lens == Lens::perspective) // equal ways on the film become equal angles
        if (const float way = std::hypot(film.x * halfWidth, film.y * halfHeight); way > 0)
            bend *= lerp(1, std::tan(std::min(way, 1.5F)) / way, roundDistortion);
    return {film.x * bend, film.y * bend};
}

void Camera::lookWithEye(int eye, Vec3& origin, Vec3& way, bool& valid) const {
    const float half = float(eye) * eyeDistance / 2;
    Vec3 aside{half, 0, 0};
    const bool round = lens != Lens::perspective && lens != Lens::orthographic;
    if (round) { // both eyes turn together, and come closer above and below
        way = normalize(way);
        const float level = std::hypot(way.x, way.z);
        if (level > 0) aside = Vec3{way.z, 0, -way.x} * (half / level * std::pow(level, eyeFalloff));
        valid = valid && std::abs(std::asin(std::clamp(way.y, -1.F, 1.F))) <= blackout;
    }
    origin += aside;
    if (converges) way = way - aside / convergence;
}

Point Camera::seen(int x, int y, float distance) const {
    Point p;
    p.screen = onScreen(x, y);
    p.film = size();
    p.seenWidth = widthAt(distance);
    p.camera = &space();
    return p;
}

bool Camera::shootByScript(const Pose& pose, Vec2 pixel, float time, Shot& shot) const {
    Point film;
    film.position = pose.position;
    film.direction = pose.forward;
    film.normal = film.geometricNormal = pose.up;
    film.uvw = {pixel.x / width, 1 - pixel.y / height, 0};
    film.screen = {film.uvw.x, film.uvw.y};
    film.film = size();
    const Affine space = pose.space();
    film.camera = &space;
    Script::Shot made;
    if (!script->shoot(film, made)) return false;
    shot.valid = dot(made.direction, made.direction) > 0 && finite(made.direction) && finite(made.position);
    shot.ray = {made.position, normalize(made.direction), nearClip, std::min(made.far, farClip), time};
    return true;
}

Camera::Shot Camera::shoot(Vec2 pixel, Vec2 u, float time) const {
    if (baked) return shootAtSurface(pixel, time);
    Shot shot;
    if (script && shootByScript(poseAt(time), pixel, time, shot)) return shot;
    Vec2 film{2 * pixel.x / width - 1, 1 - 2 * pixel.y / height};
    int eye = stereo == leftEye ? -1 : stereo == rightEye ? 1 : 0;
    if (stereo == sideBySide) {
        eye = film.x < 0 ? -1 : 1;
        film.x = 2 * film.x - float(eye);
    } else if (stereo == overUnder) {
        eye = film.y > 0 ? -1 : 1;
        film.y = 2 * film.y + float(eye);
    } else if (stereo == anaglyph) {
        eye = u.x < 0.5F ? -1 : 1;
        u.x = eye < 0 ? 2 * u.x : 2 * u.x - 1;
        shot.weight = (eye < 0 ? leftFilter : rightFilter) * 2;
    }
    film = {film.x + shift.x, film.y + shift.y};
    if (distortion != 0 || cornerDistortion != 0 || roundDistortion > 0 || distortionMap) film = distorted(film);

    const Pose pose = poseAt(time);
    const auto toWorld = [&](Vec3 v) { return pose.right * v.x + pose.up * v.y + pose.forward * v.z; };
    Vec3 origin{0}, way = direction(film, shot.valid);
    if (lens == Lens::orthographic) {
        origin = {film.x * halfWidth, film.y * halfHeight, 0};
        way = {0, 0, 1};
    }
    if (eye) lookWithEye(eye, origin, way, shot.valid);
    const bool flat = lens == Lens::perspective || lens == Lens::orthographic;
    const Aperture::Passage light = aperture.matters() ? aperture.pass(film, u) : Aperture::Passage{};
    if (light.weight == 0) shot.weight = {};
    if (aperture.radius > 0) {
        if (!flat) way = normalize(way);
        const Vec2 bent = aperture.bend(film, light.point, diopter.focusAt(film, focus));
        const Frame opening = flat ? Frame({0, 0, 1}, {1, 0, 0}) : Frame(way);
        origin += opening.x * light.point.x + opening.y * light.point.y;
        way = way - opening.x * bent.x - opening.y * bent.y;
    }
    shot.weight *= diopter.guide(film);
    const float depth = normalize(way).z; // clips are planes for a flat film, spheres for the others
    const float toPlane = flat && depth > 0 ? 1 / depth : 1;
    shot.ray = {pose.position + toWorld(origin), normalize(toWorld(way)), nearClip * toPlane,
                std::min(kFar, farClip * toPlane), time};
    return shot;
}

Camera::Shot Camera::shootAtSurface(Vec2 pixel, float time) const {
    Shot shot;
    Vec3 at, normal;
    shot.valid = baked->find(pixel, time, at, normal);
    if (!shot.valid) return shot;
    Vec3 way = fromBelow ? -normal : normal;
    if (script && shootByScript({at, {}, way, -way}, pixel, time, shot)) return shot;
    if (fromPlace) {
        way = normalize(poseAt(time).position - at);
        shot.valid = !frontOnly || dot(way, normal) > 0;
    }
    const float above = 1e-4F * std::max({std::abs(at.x), std::abs(at.y), std::abs(at.z), 0.1F});
    shot.ray = {at + way * above, -way, 0, 2 * above, time};
    return shot;
}

bool Camera::project(Vec3 point, float time, Vec2& pixel) const {
    const Pose pose = poseAt(time);
    const Vec3 way = point - pose.position, v{dot(way, pose.right), dot(way, pose.up), dot(way, pose.forward)};
    Vec2 film;
    if (lens == Lens::perspective && v.z > 1e-6F)
        film = {v.x / v.z / halfWidth, v.y / v.z / halfHeight};
    else if (lens == Lens::orthographic)
        film = {v.x / halfWidth, v.y / halfHeight};
    else if (lens == Lens::spherical && dot(v, v) > 0)
        film = {std::atan2(v.x, v.z) / halfWidth, std::asin(normalize(v).y) / halfHeight};
    else
        return false;
    pixel = {(film.x - shift.x + 1) / 2 * width, (1 - film.y + shift.y) / 2 * height};
    return true;
}

void Camera::bake(const World& world) {
    if (baking.group >= 0) baked = std::make_shared<BakingMap>(world, baking, int(width), int(height));
}

void Camera::focusOn(const World& world) {
    const bool forEyes = stereo != mono && convergesOnFocus;
    if ((!autoFocus || aperture.radius <= 0) && !forEyes) return;
    const float open = std::exchange(aperture.radius, 0.F);
    const int eyes = std::exchange(stereo, int(mono));
    const Shot shot = shoot({width / 2, height / 2}, {0.5F, 0.5F}, 0);
    aperture.radius = open;
    stereo = eyes;
    RTCRayHit hit;
    if (!world.intersect(shot.ray, kToCamera, hit)) return;
    const float distance = std::max(1e-4F, hit.ray.tfar * dot(shot.ray.direction, forward()));
    if (autoFocus) focus = distance;
    if (forEyes) convergence = distance;
}

} // namespace Lumora::Render
