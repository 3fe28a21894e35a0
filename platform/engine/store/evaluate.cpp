#include "store/evaluate.h"

#include "files/volume.h"
#include "osl/compiler.h"
#include "platform/regularFile.h"
#include "store/values.h"

#include <optional>
#include <sstream>
#include <utility>

namespace Lumora {
namespace {

const AttributeData* dataOf(const NodeRecord& node, Attribute attribute) {
    const AttributeRef* found = node.find(attribute);
    return found ? found->get() : nullptr;
}

// ---- OSL

struct Compile {
    OslSource source;

    static bool wanted(const NodeRecord& node) {
        return storageOf(Attribute::sourceText, node.type->type) != Storage::none &&
               readInt(dataOf(node, Attribute::compileResult), 0, 0) == compileResult::requested;
    }

    Compile(const Store& store, const NodeRecord& node) {
        source.text = readText(dataOf(node, Attribute::sourceText));
        source.path = readText(dataOf(node, Attribute::fileName));
        if (!store.preferences) return;
        const AttributeData* folders = dataOf(*store.preferences, Attribute::oslIncludeDirectories);
        if (const auto* list = folders ? std::get_if<std::vector<std::string>>(&folders->values) : nullptr)
            source.includeFolders = *list;
    }

    void run(ApiItem* item) {
        if (source.text.empty() && source.path.empty()) return;
        OslResult result;
        if (source.text.empty() && !readSource(source)) {
            result.messages = source.path + ": error: cannot read the file";
        } else {
            result = compileOsl(source);
        }
        Lock lock;
        NodeRecord* node = Store::node(item);
        if (!node) return;
        const std::int32_t code = result.ok ? compileResult::compiled : compileResult::failed;
        lock->assign(*node, Attribute::compileResult, makeNumbers(std::vector<std::int32_t>{code}));
        lock->assign(*node, Attribute::compilerMessages, makeTexts({result.messages}));
        if (result.ok) { // after a failure the old inputs stay
            lock->setScript(*node, result.script);
            lock->configure(*node);
        }
        lock->apply(*node);
        node->unread = false;
    }
};

// ---- volumes

struct LoadVolume {
    VolumeSource source;

    static bool wanted(const NodeRecord& node) {
        return storageOf(Attribute::importUnit, node.type->type) != Storage::none;
    }

    explicit LoadVolume(const NodeRecord& node) {
        source.path = readText(dataOf(node, Attribute::fileName));
        source.gridNames = {readText(dataOf(node, Attribute::absorptionGridName)),
                            readText(dataOf(node, Attribute::scatterGridName)),
                            readText(dataOf(node, Attribute::emissionGridName))};
        const AttributeData* moves = dataOf(node, Attribute::velocityGridsOn);
        for (const Attribute name :
             {Attribute::velocityXGridName, Attribute::velocityYGridName, Attribute::velocityZGridName})
            source.gridNames.push_back(moves && readInt(moves, 0, 0) ? readText(dataOf(node, name)) : "");
        if (const AttributeData* others = dataOf(node, Attribute::gridNames))
            if (const auto* names = std::get_if<std::vector<std::string>>(&others->values))
                source.gridNames.insert(source.gridNames.end(), names->begin(), names->end());
        if (std::ranges::all_of(source.gridNames, &std::string::empty)) // a texture asks for none by name
            source.gridNames = {"density", "density", "temperature", "", "", ""};
        const AttributeData* unit = dataOf(node, Attribute::importUnit);
        source.unit = lengthOfUnit(unit ? std::int32_t(readInt(unit, 0, 0)) : 4);
    }

    void run(ApiItem* item) {
        auto loaded = loadVolume(source);
        Lock lock;
        NodeRecord* node = Store::node(item);
        if (!node || (loaded.empty() && node->loaded.empty())) return;
        node->loaded = std::move(loaded);
        lock->touch(*node);
    }
};

} // namespace

bool readSource(OslSource& source) {
    std::ifstream file = openRegular(source.path, kLargestText);
    if (!file) return false;
    std::ostringstream text;
    text << file.rdbuf();
    source.text = std::move(text).str();
    return bool(file);
}

bool evaluateItem(ApiItem* item) {
    std::optional<Compile> compile;
    std::optional<LoadVolume> load;
    bool changed = false;
    {
        const LinkLock lock(item);
        NodeRecord* node = Store::node(item);
        if (!node || (!node->stale && !node->unread)) return false;
        if (!Compile::wanted(*node) && !LoadVolume::wanted(*node) && !Store::losesInputs(*node)) {
            node->unread = false;
            return lock->apply(*node);
        }
    }
    {
        Lock lock;
        NodeRecord* node = Store::node(item);
        if (!node) return false;
        changed = lock->apply(*node);
        if (!std::exchange(node->unread, false)) return changed;
        if (Compile::wanted(*node)) compile.emplace(*lock, *node);
        if (LoadVolume::wanted(*node)) load.emplace(*node);
    }
    if (compile) compile->run(item);
    if (load) load->run(item);
    return changed;
}

} // namespace Lumora
