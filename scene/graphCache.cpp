// Copies of engine nodes by the file that they were made from, so that an image need not be read again.
#include "core/lumoraLive.h"
#include "core/pluginPrefs.h"

#include <mutex>

using Lumora::ApiItem;

namespace {

std::mutex cacheLock; // materials are translated side by side

// The copy keeps the whole path as its name: files in different folders may be named alike.
ApiItem* findCopy(const Lumora::ApiRootNodeGraph& cache, const std::string& file) {
    Lumora::ApiItemArray found;
    cache.findItemsByName(file, found, false);
    return found.get(0);
}

Lumora::ApiRootNodeGraph* openCache(lumoraLive& live) {
    if (!pluginPrefs->textureCaching) return nullptr;
    if (!live.graphCache) live.graphCache = Lumora::ApiRootNodeGraph::create(Lumora::kVersion);
    return live.graphCache;
}

} // namespace

void lumoraLive::cacheNodeGraph(ApiItem* item, const Filename& file, Bool skip) {
    const std::lock_guard lock(cacheLock);
    const std::string path = file.GetString().ToUtf8();
    Lumora::ApiRootNodeGraph* cache = openCache(*this);
    if (!cache || skip || !item || path.empty() || findCopy(*cache, path)) return;
    if (ApiItem* copy = cache->copyFrom(item)) copy->setName(path);
}

ApiItem* lumoraLive::findCachedNodeGraph(const Filename& file, Bool skip) {
    const std::lock_guard lock(cacheLock);
    const std::string path = file.GetString().ToUtf8();
    const Lumora::ApiRootNodeGraph* cache = openCache(*this);
    return cache && !skip && !path.empty() ? findCopy(*cache, path) : nullptr;
}

void lumoraLive::clearGraphCache() {
    const std::lock_guard lock(cacheLock);
    if (graphCache) graphCache->clear();
}
