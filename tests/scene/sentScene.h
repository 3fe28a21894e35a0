// A document that is sent to the engine, and what the engine then shows of it.
#pragma once

#include "catalogues/pluginIds.h"
#include "platform/engine/testing.h"
#include "scene/mainGroup.h"
#include "tests/support/engine.h"
#include "tests/support/sentDocument.h"

#include <algorithm>
#include <cmath>

class SentScene : public EngineTest, public SentDocument {
protected:
    void SetUp() override {
        EngineTest::SetUp();
        open();
    }

    BaseObject* add(BaseObject* object, BaseObject* parent = nullptr, const char* name = "") {
        object->SetName(name);
        document->InsertObject(object, parent);
        return object;
    }
    PolygonObject* addQuad(BaseObject* parent = nullptr, const char* name = "quad") {
        PolygonObject* quad = PolygonObject::Alloc(4, 1);
        const Vector corners[] = {{0, 0, 1}, {3, 0, 1}, {3, 2, 1}, {0, 2, 1}};
        std::copy(std::begin(corners), std::end(corners), quad->GetPointsW());
        quad->GetPolygonsW()[0] = {0, 1, 2, 3};
        add(quad, parent, name);
        return quad;
    }
    BaseObject* addInstance(BaseObject* of, const Vector& at = {}) {
        BaseObject* instance = add(BaseObject::Alloc(objectType::instance), nullptr, "instance");
        instance->SetParameter(instanceParam::reference, GeData(BaseLink(of)), 0);
        instance->SetRelPos(at);
        return instance;
    }
    BaseTag* addObjectTag(BaseObject* object, Int32 parameter, const GeData& value) {
        BaseTag* tag = object->MakeTag(pluginId::LumoraObjectTag);
        tag->SetName("Lumora ObjectTag");
        tag->GetDataInstance()->SetData(parameter, value);
        return tag;
    }

    // Every corner of every mesh that the engine shows, in the host's world, sorted.
    using Points = std::vector<std::array<Int32, 3>>;
    static Points shownPoints() {
        Points points;
        if (const Lumora::ApiNode* group = getMainGroup()) collect(group, Lumora::Matrix(), points);
        std::ranges::sort(points);
        return points;
    }
    static Points pointsOf(std::initializer_list<const PolygonObject*> meshes, const Matrix& place = {}) {
        Points points;
        for (const PolygonObject* mesh : meshes)
            for (Int32 i = 0; i < mesh->GetPointCount(); ++i)
                points.push_back(rounded(place * (mesh->GetMg() * mesh->GetPoints()[i])));
        std::ranges::sort(points);
        return points;
    }

    static Lumora::ApiNodeArray nodesOf(Lumora::NodeType type) {
        Lumora::ApiNodeArray nodes;
        Lumora::ApiProjectManager::rootNodeGraph()->findNodes(type, nodes, true);
        return nodes;
    }
    static Lumora::ApiNode* meshNamed(const char* name) {
        for (Lumora::ApiNode* mesh : nodesOf(Lumora::NodeType::mesh))
            if (mesh->name() == name) return mesh;
        return nullptr;
    }

private:
    static std::array<Int32, 3> rounded(const Vector& v) {
        const auto round = [](Float value) { return Int32(std::lround(value * 100)); };
        return {round(v.x), round(v.y), round(v.z)};
    }
    static Lumora::Float3 apply(const Lumora::Matrix& m, const Lumora::Float3& p) {
        const auto row = [&](int r) { return m[r] * p.x + m[r + 1] * p.y + m[r + 2] * p.z + m[r + 3]; };
        return {row(0), row(4), row(8)};
    }
    static Lumora::Matrix combine(const Lumora::Matrix& a, const Lumora::Matrix& b) {
        Lumora::Matrix product;
        const Lumora::Float3 origin = apply(a, {b[3], b[7], b[11]});
        for (int column = 0; column < 3; ++column)
            for (int row = 0; row < 12; row += 4)
                product[row + column] = a[row] * b[column] + a[row + 1] * b[4 + column] + a[row + 2] * b[8 + column];
        product[3] = origin.x, product[7] = origin.y, product[11] = origin.z;
        return product;
    }
    static void collect(const Lumora::ApiNode* node, const Lumora::Matrix& place, Points& points) {
        if (!node) return;
        switch (node->type()) {
        case Lumora::NodeType::geometryGroup:
            for (Int32 i = 0; i < node->pinCount(); ++i) collect(node->connectedNodeIx(i), place, points);
            break;
        case Lumora::NodeType::placement:
            for (const Lumora::Matrix& m : node->getMatrixArray(Lumora::Attribute::transforms))
                collect(node->connectedNode(Lumora::Pin::geometry), combine(place, m), points);
            break;
        case Lumora::NodeType::objectLayerMap:
            collect(node->connectedNode(Lumora::Pin::geometry), place, points);
            break;
        case Lumora::NodeType::geometryOutput:
            collect(node->connectedNode(Lumora::Pin::input), place, points);
            break;
        case Lumora::NodeType::mesh:
            for (const Lumora::Float3& point : node->getFloat3Array(Lumora::Attribute::points)) {
                const Lumora::Float3 p = apply(place, point);
                points.push_back(rounded(Vector(p.x, p.y, -p.z) * (1 / kScale)));
            }
            break;
        default:
            break;
        }
    }
};
