#include "tools/pythonScript.h"

#include "core/files/textFile.h"

void runPythonFile(const Filename& file) {
    String code;
    if (!readTextFile(file, code)) return;
    const AutoFree<BaseList2D> node(BaseList2D::Alloc(python::pythonNode));
    if (!node) return;
    node->SetParameter(python::pythonCode, code);
    node->Message(nodeMessage::runScript);
}
