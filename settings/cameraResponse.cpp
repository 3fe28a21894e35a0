#include "settings/cameraResponse.h"

#include "catalogues/choices.h"

const ResponseEntry* responseTable = nullptr;

namespace {

const ResponseEntry* entries() {
    static const std::vector<ResponseEntry> table = [] {
        std::vector<ResponseEntry> made;
        for (const auto& [id, text] : choices::kCameraResponses) made.push_back({id, text});
        made.push_back({0, {}});
        return made;
    }();
    return table.data();
}

} // namespace

std::vector<String> getResponseNames() {
    responseTable = entries();
    std::vector<String> names;
    for (const ResponseEntry* entry = responseTable; !entry->name.IsEmpty(); ++entry) names.push_back(entry->name);
    return names;
}

Int32 findResponseIndex(Int32 id) {
    for (Int32 i = 0; responseTable && !responseTable[i].name.IsEmpty(); ++i) {
        if (responseTable[i].id == id) return i;
    }
    return -1;
}
