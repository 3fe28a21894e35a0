// Services that are declared but not built yet: each answers so that its callers go on.
#include "settings/deviceManager.h"
#include "settings/settings.h"

// clang-format off
std::unique_ptr<Settings> liveSettings;
std::atomic<Bool> rndTexEnable = true, rndTexHdr = false, rndTexHdrDisp = true;
std::atomic<Int32> shdTextSize = 128;

Settings::Settings() = default;
void Settings::resetDefaults() {}
void Settings::setDoc(BaseDocument* document, Bool live) { doc = document, docLive = live; }
BaseContainer* Settings::getContainer() { return nullptr; }
void Settings::readPrmsFrScn(Bool) {}
void Settings::readPrmsBC(const BaseContainer&, Bool, Bool, Bool, Bool, Bool) {}
void Settings::writePrmsBC(BaseContainer&, Bool, Bool, Bool, Bool) const {}
void Settings::writeDefaults(BaseContainer&) const {}
void Settings::ensureContainer() {}
void Settings::writeToDoc(Bool, Bool, Bool, Bool) {}
void Settings::reset() {}
void Settings::convertVersion(BaseContainer*) {}
void Settings::setKernelType(Int32 type) { kernelType = type; }
void Settings::setSavedKernelType(Int32 type) { savedKernelType = type; }
void Settings::setByName(const String&, const String&, Bool, Float64) {}
void Settings::setByCode(const String&, Int32, Bool, Float64) {}
void Settings::setVectorByName(const String&, const String&, Bool, const Vector&) {}
void Settings::setOcioViewLook(const String&, const String&, Bool) {}
void Settings::setPassEnabled(const String&, Int32, Bool, Float64) {}
RenderPassEntry* Settings::findPass(Int32) { return nullptr; }
Lumora::ApiNode* Settings::getRenderTarget() { return nullptr; }
void Settings::applyAll(Lumora::ApiNode*, const PluginPrefs&) {}
void Settings::checkKernel() {}
void Settings::applyOutOfCore(const PluginPrefs&) {}
Bool Settings::applyKernelParams() { return false; }
void Settings::ApplyCImager() {}
void Settings::applyPostProcessing() {}
Bool Settings::applyCustomLut(const Filename&, Lumora::ApiNode*, BaseDocument*, const Filename&, Bool, Float32) { return false; }
void Settings::applyRenderAovs(Bool) {}
void Settings::applyRenderPasses(Bool) {}
void Settings::applyRenderLayerMask(Bool, Int32, Bool) {}
void Settings::setAllPassPins(Bool) {}
void Settings::applySubSampleMode() {}
void Settings::fillDialog(SettingsDialog*) {}

void DeviceManager::disableAllDevices() {}
void DeviceManager::restoreDeviceStates(Int32) {}
void DeviceManager::enableAllRenderDevices() {}
void DeviceManager::readDeviceSettings() {}
void DeviceManager::readFromContainer(SettingsDialog*) {}
void DeviceManager::setDevicesActivity(const List&, const List&, const List&, const List&) {}
Bool DeviceManager::checkSupportedDevice() { return true; }
Int32 DeviceManager::renderDeviceCount() const { return 1; }
Bool DeviceManager::AllDevicesOff() const { return false; }
String& getDeviceInfoText(String& text, Int32) { return text; }
