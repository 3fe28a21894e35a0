// OSL in host nodes: the script, its state, and the inputs that the compiled shader declares, mirrored as parameters.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <functional>
#include <mutex>

class MatManager;
struct MatRecord;

// The parameters that every node with a script has. The mirrored inputs follow in blocks, one for each kind.
namespace oslSlot {
enum : Int32 {
    lastGoodCode = 1897, // shows while the code is broken
    loadedFile = 1898,
    fileMode = 1899,
    compileRequest = 1900,
    code = 1901,
    inputs = 1902, // a container for each mirrored input, under the input's parameter
    shownMessages = 1903,
    messages = 1904,
    autoCompile = 1905,
    reset = 1906, // back to the script's own values at the next compile
    file = 1907,
    status = 3714,

    textures = 2000,
    colors = 2200, // of the textures that have no link
    toColor = colors - textures,
    bools = 3100,
    integers = 3200,
    floats = 3300,
    vectors = 3400,
    strings = 3500,
    files = 3600,
    projections = 3700,
    geometries = 3800,
};
}

// Of a container in `inputs`, beside the keys of the input's description.
namespace oslInput {
enum : Int32 { scriptName = 100, ownValue }; // the description has the label
}

// Of `compileRequest`: the engine's node clears it, and the description notes that it has met the script already.
namespace oslRequest {
enum : Int32 { none, compile, inputsKnown };
}

void initOslSlots(BaseContainer& values); // empty values for the first inputs of each kind

Filename findOslFile(const BaseList2D& node); // the script's own, wherever the scene has it

// Compiles when the gate is open and the script has changed, then brings inputs and parameters in line. `force` gives
// all parameters the script's own values.
void compileOslNode(MatManager& manager, MatRecord& record, BaseList2D* node, Lumora::ApiNode* oslNode,
                    const String& code, Bool gate, Bool force);
// The same as the node's own settings ask for it, which are served then.
void sendOslScript(MatManager& manager, MatRecord& record, BaseList2D& source, Lumora::ApiNode& oslNode);
// Compiles a requested script for the node's description alone, in an engine node that nobody sees.
void learnOslInputs(BaseList2D* node);
Bool hasOslScript(const BaseList2D& node); // its class can have one
// The way back: script, parameters and their values from the engine's node. `setLink` gives a parameter what stands for
// the input, or nothing.
void readOslScript(const Lumora::ApiNode& oslNode, BaseList2D& node,
                   const std::function<void(Int32 link, const Lumora::ApiNode* input)>& setLink);

// Held where the scripts for the host's own shaders are replaced or copied: materials are sent by other threads.
extern std::mutex oslCodeMutex;

// A script as the node's code, to be compiled next. False: the file cannot be read, and the node stays as it was.
Bool loadOslScript(BaseList2D* node, const Filename& script);
void setOslScript(BaseList2D& node, const String& code);

void editOslCode(BaseList2D* node); // opens the code editor
// The open code editor shows the node's messages; one that has no node yet takes this one.
void showInOslEditor(BaseList2D* node);

// Elements of the description: a mirrored input, and the lists of scripts that come with the module.
void addOslParams(Int32 group, Description* description, const DescID* singleId, const BaseContainer& input, Int32 id);
void addScriptCategoryParam(Int32 group, Int32 id, Description* description, const DescID* singleId);
void addScriptPresetsParam(Int32 group, Int32 id, String& category, Description* description, const DescID* singleId);
