#include "tools/pythonScript.h"

#include "core/files/textFile.h"
#include "core/log.h"

namespace {

// Runs to its end. Errors in the code are the host's to report; false: the host runs no Python.
Bool runPython(const String& code) {
    const AutoFree<BaseList2D> node(BaseList2D::Alloc(python::pythonNode));
    if (!node) return false;
    node->SetParameter(python::pythonCode, code);
    node->Message(nodeMessage::runScript);
    return true;
}

} // namespace

void runPythonFile(const Filename& file) {
    String code;
    if (readTextFile(file, code)) runPython(code);
}

void runTestScript() {
    Filename file;
    String code;
    if (!FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::LOAD, "Run Python script", file)) return;
    if (readTextFile(file, code) && !runPython(code)) logPrint("python error");
}
