#include "materials/osl/osl.h"

#include "core/files/textFile.h"

Bool loadOslScript(BaseList2D* node, const Filename& script) {
    String code;
    if (!node || !readTextFile(script, code)) return false;
    BaseContainer* values = node->GetDataInstance();
    values->SetString(oslSlot::code, code);
    values->SetBool(oslSlot::reset, true);
    values->SetBool(oslSlot::compileRequest, true);
    return true;
}
