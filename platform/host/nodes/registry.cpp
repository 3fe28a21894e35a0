#include "platform/host/nodes/registry.h"

#include <deque>
#include <map>
#include <mutex>
#include <set>
#include <unordered_map>

#include "c4d/bitmap.h"
#include "c4d/customGui.h"
#include "c4d/library.h"
#include "c4d/node.h"
#include "c4d/system.h"

namespace {

struct Registry {
    std::deque<NodeClass> classes; // addresses stay
    std::unordered_map<Int32, const NodeClass*> classOf;
    std::vector<std::unique_ptr<CommandPlugin>> commands;
    std::vector<std::unique_ptr<MessagePlugin>> messages;
    std::vector<std::unique_ptr<CustomGuiPlugin>> customGuis;
    std::map<Int32, AutoFree<BaseBitmap>> icons;
    std::vector<Registration> registrations;
    std::set<Int32> refused;
};

Registry& registry() {
    static Registry registry;
    static Bool filled = false;
    if (!filled) {
        filled = true; // before the calls, which come back here
        registerSceneClasses();
        registerLookClasses();
        registerScriptNode();
    }
    return registry;
}

template <class T>
T* findById(const std::vector<std::unique_ptr<T>>& plugins, Int32 id) {
    for (const auto& plugin : plugins) {
        if (plugin->id == id) return plugin.get();
    }
    return nullptr;
}

Bool registerClass(const char* kind, const NodeClass& added) {
    return added.allocate && !findNodeClass(added.type) && noteRegistration(kind, added.type, added.name) &&
           addNodeClass(added);
}

} // namespace

// ---- Node classes

Bool addNodeClass(const NodeClass& added) {
    if (findNodeClass(added.type)) return false;
    registry().classOf[added.type] = &registry().classes.emplace_back(added);
    return true;
}

namespace {
std::mutex answersMutex;
std::map<const BaseList2D*, std::function<Bool(DataRequest&)>> dataAnswers;
} // namespace

void answerDataRequests(const BaseList2D* node, std::function<Bool(DataRequest&)> answer) {
    const std::lock_guard lock(answersMutex);
    if (answer)
        dataAnswers[node] = std::move(answer);
    else
        dataAnswers.erase(node);
}

const std::function<Bool(DataRequest&)>* findDataAnswer(const BaseList2D* node) {
    const std::lock_guard lock(answersMutex);
    const auto found = dataAnswers.find(node);
    return found == dataAnswers.end() ? nullptr : &found->second;
}

const NodeClass* findNodeClass(Int32 type) {
    const auto found = registry().classOf.find(type);
    return found == registry().classOf.end() ? nullptr : found->second;
}

std::vector<const NodeClass*> nodeClasses(Int32 baseType) {
    std::vector<const NodeClass*> found;
    for (const NodeClass& each : registry().classes) {
        if (each.baseType == baseType) found.push_back(&each);
    }
    return found;
}

std::vector<BaseList2D*> createSceneHooks() {
    std::vector<BaseList2D*> hooks;
    for (const NodeClass* hookClass : nodeClasses(0)) {
        if (BaseList2D* hook = BaseList2D::Alloc(hookClass->type)) hooks.push_back(hook);
    }
    return hooks;
}

Bool RegisterSceneHook(Int32 id, const String& name, Int32 info, DataAllocator* allocator, Int32 priority, Int32) {
    return registerClass("scene hook", {id, 0, name, info, allocator, String(), nullptr, priority});
}

Bool RegisterObjectPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator, const String& description,
                          BaseBitmap* icon, Int32) {
    return registerClass("object", {id, baseType::object, name, info, allocator, description}) &&
           (!icon || RegisterIcon(id, icon));
}

Bool RegisterTagPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator, const String& description,
                       BaseBitmap* icon, Int32) {
    return registerClass("tag", {id, baseType::tag, name, info, allocator, description}) &&
           (!icon || RegisterIcon(id, icon));
}

Bool RegisterMaterialPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator,
                            const String& description, Int32) {
    return registerClass("material", {id, baseType::material, name, info, allocator, description});
}

Bool RegisterShaderPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator, const String& description,
                          Int32) {
    return registerClass("shader", {id, baseType::shader, name, info, allocator, description});
}

Bool RegisterVideoPostPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator,
                             const String& description, Int32, Int32 priority) {
    return registerClass("video post",
                         {id, baseType::videoPost, name, info, allocator, description, nullptr, priority});
}

// ---- Plug-ins without a node

Bool RegisterCommand(Int32 id, const String& name, Int32 info, BaseBitmap* icon, const String& help,
                     CommandData* data) {
    if (!data || findCommand(id) || !noteRegistration("command", id, name)) return false;
    if (icon) RegisterIcon(id, icon);
    registry().commands.push_back(
        std::make_unique<CommandPlugin>(CommandPlugin{id, name, help, info, std::unique_ptr<CommandData>(data)}));
    return true;
}

Bool RegisterMessagePlugin(Int32 id, const String& name, Int32, MessageData* data) {
    if (!data || findById(registry().messages, id) || !noteRegistration("message", id, name)) return false;
    auto added = std::make_unique<MessagePlugin>(MessagePlugin{id, std::unique_ptr<MessageData>(data)});
    added->interval = data->GetTimer();
    added->nextTick = GeGetMilliSeconds() + added->interval;
    registry().messages.push_back(std::move(added));
    return true;
}

Bool RegisterCustomGui(const String& name, Int32 info, CustomGuiData* data) {
    if (!data) return false;
    const Int32 id = data->GetId();
    if (!CheckLib(id) || findCustomGui(id) || !noteRegistration("custom GUI", id, name)) return false;
    registry().customGuis.push_back(
        std::make_unique<CustomGuiPlugin>(CustomGuiPlugin{id, name, info, std::unique_ptr<CustomGuiData>(data)}));
    return true;
}

CommandPlugin* findCommand(Int32 id) {
    return findById(registry().commands, id);
}
const std::vector<std::unique_ptr<MessagePlugin>>& messagePlugins() {
    return registry().messages;
}
CustomGuiPlugin* findCustomGui(Int32 id) {
    return findById(registry().customGuis, id);
}

CustomGuiPlugin* findCustomGui(const std::string& resourceSymbol) {
    for (const auto& plugin : registry().customGuis) {
        const char* symbol = plugin->data->GetResourceSym();
        if (symbol && symbol == resourceSymbol) return plugin.get();
    }
    return nullptr;
}

Bool RegisterIcon(Int32 id, BaseBitmap* bitmap, Int32, Int32, Int32, Int32, ICONFLAG) {
    if (!bitmap) return false;
    AutoFree<BaseBitmap> copy(BaseBitmap::Alloc());
    if (!copy) return false;
    bitmap->CopyTo(copy.get()); // an empty bitmap makes an empty icon
    registry().icons[id] = std::move(copy);
    return true;
}

const BaseBitmap* findIcon(Int32 id) {
    const auto found = registry().icons.find(id);
    return found == registry().icons.end() ? nullptr : found->second.get();
}

// ---- The record

const std::vector<Registration>& registrations() {
    return registry().registrations;
}

Bool noteRegistration(const char* kind, Int32 id, const String& name) {
    if (registry().refused.count(id)) return false;
    registry().registrations.push_back({kind, id, name});
    return true;
}

void refuseRegistration(Int32 id) {
    registry().refused.insert(id);
}

void deleteRegisteredObjects() {
    Registry& all = registry();
    all.customGuis.clear();
    all.messages.clear();
    all.commands.clear();
    all.icons.clear();
}
