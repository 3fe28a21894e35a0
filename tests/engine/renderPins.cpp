// The renderer reads only pins that a node has: what it saw in place of others, nobody could change.
#include "platform/engine/testing.h"
#include "renderScene.h"

#include <gtest/gtest.h>

namespace Lumora::Render {
namespace {

struct Small : Scene {
    Small() {
        width = height = 4;
        samples = 1;
        surroundings = Vec3{0.5F};
        objects = {wall(9, 9, material(NodeType::diffuseMaterial, Vec3{0.5F}))};
    }
};

TEST(Pins, AreReadWhereTheyAre) {
    using enum NodeType;
    const auto look = [](const NodeRef& material) {
        Small scene;
        scene.objects = {wall(9, 9, material), ball(0.5F, material)};
        scene.picture();
    };
    for (const NodeType type : {glossyMaterial, diffuseMaterial, specularMaterial, mixMaterial, portalMaterial,
                                metallicMaterial, toonMaterial, universalMaterial, compositeMaterial, layeredMaterial,
                                shadowCatcherMaterial, hairMaterial, clippingMaterial, standardSurface})
        look(Node(type));
    for (const NodeType type : {specularLayer, diffuseLayer, metallicLayer, sheenLayer, layerGroup})
        look(Node(diffuseMaterial).set(Pin::materialLayer, Node(type)));
    for (const NodeType type : {blackBodyEmission, textureEmission})
        look(Node(diffuseMaterial).set(Pin::emission, Node(type)));
    for (const NodeType type : {absorptionMedium, scatteringMedium, volumeMedium, randomWalkMedium, standardVolume})
        look(Node(specularMaterial).set(Pin::transmission, 1.F).set(Pin::medium, Node(type).set(Pin::scale, 1.F)));
    for (const NodeType type : {textureDisplacement, vertexDisplacement, displacementMixer})
        look(Node(diffuseMaterial).set(Pin::displacement, Node(type)));
    for (const NodeType type :
         {cylindricalProjection, xyzToUvwProjection, perspectiveProjection, sphericalProjection, meshUvProjection,
          boxProjection, triplanarProjection, colorToUvwProjection, instancePositionProjection,
          samplePositionToUvProjection, distortedMeshUvProjection, matcapProjection})
        look(Node(diffuseMaterial).set(Pin::diffuse, Node(checksMixTexture).set(Pin::projection, Node(type))));
    for (const NodeType type : {transform3d, scaleTransform, rotationTransform, transform2d, transformValue})
        look(Node(diffuseMaterial).set(Pin::diffuse, Node(checksMixTexture).set(Pin::transform, Node(type))));

    for (const NodeType type :
         {thinLensCamera, panoramicCamera, universalCamera, bakingCamera, oslCamera, oslBakingCamera}) {
        Small scene;
        scene.more = {{Pin::camera, Node(type)}};
        scene.picture();
    }
    for (const NodeType type :
         {pmcKernel, directLightingKernel, pathTracingKernel, infoChannelKernel, photonTracingKernel}) {
        Small scene;
        scene.more = {{Pin::kernel, Node(type).set(Pin::maxSamples, 1.F)}};
        scene.picture();
    }
    for (const NodeType type : {daylightEnvironment, textureEnvironment, planetaryEnvironment}) {
        Small scene;
        scene.more = {{Pin::environment, Node(type)}};
        scene.picture();
    }
    for (const NodeType type :
         {omniLight,   directionalLight, quadLight,   sphereLight, spotLight,   floorPlane,    volume,  sdfVolume,
          sdfBox,      sdfCapsule,       sdfCylinder, sdfPrism,    sdfSphere,   sdfTorus,      sdfTube, sdfUnion,
          sdfSubtract, sdfIntersect,     sdfClip,     sdfOffset,   oslGeometry, objectLayerMap}) {
        Small scene;
        scene.objects.push_back(placed(Node(type), at({})));
        scene.picture();
    }

    Small passes;
    constexpr int kHighestType = 1000;
    for (int number = 1; number < kHighestType; ++number)
        if (renderPassOf(NodeType(number), 1) >= 0) passes.passes.add(Node(NodeType(number)));
    const Node picture(renderAovOutput);
    passes.more = {{Pin::aovOutputGroup, Node(aovOutputGroup)
                                             .add(Node(aovColorCorrection).set(Pin::input, picture))
                                             .add(Node(compositeAovOutput).add(picture))}};
    passes.picture(renderPass::aovOutput0);
    EXPECT_EQ(Testing::wrongReads(), std::vector<std::string>{});
}

} // namespace
} // namespace Lumora::Render
