// The host with the module and an empty document open.
#pragma once

#include "tests/support/host.h"

class DocumentTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
    }

    BaseDocument* document = nullptr; // the host's
};
