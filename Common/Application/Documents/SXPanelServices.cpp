#include "Common/Application/Documents/SXPanelServices.h"

#include "Common/Application/ToneScales/ZTToneScaleController.h"

namespace {

SXPanelServices neutralServices;
SXPanelServices* installedServices = &neutralServices;

} // namespace

SXPanelServices* SXPanelServices::get() { return installedServices; }

void SXPanelServices::install(SXPanelServices* services) { installedServices = services ? services : &neutralServices; }

ZKString* SXPanelServices::registerToneScale(ZTToneScale* toneScale) {
    return ZTToneScaleController::getSharedController()->addToneScale(toneScale);
}
