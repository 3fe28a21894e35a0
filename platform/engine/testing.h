// Controls for tests: what the engine was asked to do, and answers that a machine without devices, slaves or a user
// cannot give.
#pragma once

#include "lumora.h"

#include <functional>

namespace Lumora::Testing {

// ---- writes

enum class Call { set, setPinValue, connectTo, createInternal, evaluate };

struct Write {
    Call call;
    const ApiItem* item; // may be dead
    NodeType type;       // of the node, `anyType` for other items
    std::int32_t id;     // attribute or pin; 0 for `evaluate` and where an index or a name was given
    std::int32_t index;  // input index, -1 for attributes
    bool changed;        // false: the value or node was there already, or the item lacks the pin or attribute
};

struct WriteCounts {
    std::uint64_t set = 0, setPinValue = 0, connectTo = 0, createInternal = 0, evaluate = 0;
    std::uint64_t all() const { return set + setPinValue + connectTo + createInternal + evaluate; }
};

WriteCounts writeCounts();  // since the start
void recordWrites(bool on); // off at first; switching on forgets what was recorded
std::vector<Write> recordedWrites();

std::vector<std::string> openedWindows(); // and takes them: "showWindow", "openDeviceSettings", …
// What the engine's own editor shows: the graph, null when it is closed, and its selected item. May be dead.
const ApiItem* shownGraph();
const ApiItem* selectedItem();

// ---- rendering

void failNextRender();
// Pins that were read of nodes that lack them, since the start: "glossy material has no pin dispersion".
std::vector<std::string> wrongReads();
void setSampleLimit(std::int32_t samples); // a frame ends after so many; 0: as the scene says
void setPickHits(std::vector<ApiRenderEngine::PickIntersection> hits); // empty: the real ones

// ---- machine

struct Device {
    std::string name = "Test device";
    bool supported = true;
    std::int32_t computeModel = 86;
    std::uint64_t memory = std::uint64_t(8) << 30;
};
void setDevices(std::vector<Device> devices); // all in use; none: an engine without devices

struct Slave {
    std::uint32_t address = 0;
    std::string name;
    std::int32_t state = slaveState::free;
};
void setSlaves(std::vector<Slave> slaves); // reports them to the listeners

// What the render cloud answers to the next uploads, step after step. It stops when the caller no longer goes on.
struct Upload {
    std::vector<std::pair<std::string, float>> steps; // asset and progress
    bool succeeds = false;
    std::string text = "No render cloud account is set up.", sceneId, parentId, rootId, sceneText;
};
void setUpload(Upload upload);

} // namespace Lumora::Testing
