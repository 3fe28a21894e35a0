// What the engine shows of a scene, as text that can be compared.
#pragma once

#include "lumora.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <sstream>

// The order within groups is no matter.
class EngineDescription {
    using ApiNode = Lumora::ApiNode;
    using Attribute = Lumora::Attribute;
    using NodeType = Lumora::NodeType;

public:
    const std::string& of(const ApiNode* node) {
        static const std::string nothing = "-";
        if (!node) return nothing;
        const auto [entry, isNew] = known.try_emplace(node);
        if (isNew) entry->second = write(*node);
        return entry->second;
    }

private:
    // What rounding leaves of nothing is nothing.
    template <class Number>
    static Number flat(Number number) {
        return std::abs(Float64(number)) < 1e-6 ? 0 : number;
    }
    std::string write(const ApiNode& node) {
        // Its values arrive when it is switched on.
        if (node.type() == NodeType::postProcessing && !node.getPinBool(Lumora::Pin::postProcessingEnabled)) return "-";
        // Nothing is blurred, wherever the shutter would stand.
        if (node.type() == NodeType::animationSettings && node.getPinFloat(Lumora::Pin::shutterTime) == 0) return "-";
        std::vector<std::string> inputs;
        for (Int32 i = 0; i < node.pinCount(); ++i) inputs.push_back(of(node.connectedNodeIx(i)));
        if (node.type() == NodeType::geometryGroup) {
            std::erase(inputs, "-");
            std::ranges::sort(inputs);
            if (inputs.empty()) return "-";
        }
        std::ostringstream text;
        text.precision(4);
        text << '\n' << Int32(node.type()) << node.getString(Attribute::fileName);
        const auto list = [&](const auto& numbers) {
            for (const auto number : numbers) text << ' ' << flat(number);
            text << ';';
        };
        for (const Attribute id : {Attribute::materialIndices, Attribute::instanceIds, Attribute::strandPointCounts})
            list(node.getIntArray(id));
        for (const Attribute id : {Attribute::hairWidths, Attribute::gridValues, Attribute::cloneUvs})
            list(node.getFloatArray(id));
        for (const Attribute id : {Attribute::points, Attribute::hairPoints, Attribute::gridResolution})
            for (const Lumora::Float3& v : node.getFloat3Array(id)) list(std::array{v.x, v.y, v.z});
        for (const Lumora::Matrix& place : node.getMatrixArray(Attribute::transforms))
            for (int i = 0; i < 12; ++i) text << ' ' << std::round(place[i] * 1000) + 0.0;
        list(std::array{node.getInt2(Attribute::pixelSize).x, node.getInt(Attribute::meshInt161)});
        if (node.type() != NodeType::mesh) writeValues(node, text);
        for (const std::string& input : inputs) text << '(' << input << ')';
        return text.str();
    }
    static void writeValues(const ApiNode& node, std::ostream& text) {
        enum class Content { bytes, integers, reals, texts, any };
        constexpr std::pair<Attribute, Content> kAttributes[] = {
#define ATTRIBUTE(number, name, content, ...) {Attribute::name, Content::content},
#include "platform/engine/lumora/attributes.def"
#undef ATTRIBUTE
        };
        for (const auto& [id, content] : kAttributes) {
            std::ostringstream value;
            value.precision(4);
            const Lumora::Float3 v = node.getFloat3(id);
            if (id != Attribute::transforms && content != Content::bytes && (v.x != 0 || v.y != 0 || v.z != 0))
                value << flat(v.x) << ' ' << flat(v.y) << ' ' << flat(v.z);
            if (content == Content::integers)
                for (const Int32 each : node.getIntArray(id)) value << ' ' << each;
            if (content == Content::reals)
                for (const Float32 each : node.getFloatArray(id)) value << ' ' << each + 0;
            value << node.getString(id);
            if (!value.str().empty()) text << ' ' << Int32(id) << '=' << value.str();
        }
    }
    std::map<const ApiNode*, std::string> known;
};
