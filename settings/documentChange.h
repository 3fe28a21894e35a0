// The document's settings belong to everybody: a script or an undo may change them beside the module.
#pragma once

class Settings;

// Takes them over when they are others than the record has.
void followDocumentSettings(Settings& settings);
