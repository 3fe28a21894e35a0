#include "core/engine/graphCache.h"

#include "core/kept.h"
#include "core/pluginPrefs.h"

#include <mutex>

using Lumora::ApiItem;

namespace {

Kept<Lumora::ApiRootNodeGraph*> graphCache;
std::mutex cacheLock; // materials are translated side by side

// The copy keeps the whole path as its name: files in different folders may be named alike.
ApiItem* findCopy(const Lumora::ApiRootNodeGraph& cache, const std::string& file) {
    Lumora::ApiItemArray found;
    cache.findItemsByName(file, found, false);
    return found.get(0);
}

Lumora::ApiRootNodeGraph* openCache() {
    if (!pluginPrefs->textureCaching) return nullptr;
    if (!*graphCache) *graphCache = Lumora::ApiRootNodeGraph::create(Lumora::kVersion);
    return *graphCache;
}

} // namespace

void cacheNodeGraph(ApiItem* item, const Filename& file, Bool skip) {
    const std::lock_guard lock(cacheLock);
    const std::string path = file.GetString().ToUtf8();
    Lumora::ApiRootNodeGraph* cache = openCache();
    if (!cache || skip || !item || path.empty() || findCopy(*cache, path)) return;
    if (ApiItem* copy = cache->copyFrom(item)) copy->setName(path);
}

ApiItem* findCachedNodeGraph(const Filename& file, Bool skip) {
    const std::lock_guard lock(cacheLock);
    const std::string path = file.GetString().ToUtf8();
    const Lumora::ApiRootNodeGraph* cache = openCache();
    return cache && !skip && !path.empty() ? findCopy(*cache, path) : nullptr;
}

void clearGraphCache() {
    const std::lock_guard lock(cacheLock);
    if (*graphCache) (*graphCache)->clear();
}
