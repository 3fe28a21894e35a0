#include "core/bakeSettings.h"

std::atomic<Bool> rndTexEnable = true, rndTexHdr = false, rndTexHdrDisp = true;
std::atomic<Int32> shdTextSize = 128;
