/*
 * Passes a tone scale to the shared controller, and that one's answer back unchanged.
 */
#include "Common/Application/Documents/SXPanelServices.h"

#include "Common/Application/ToneScales/ZTToneScaleController.h"

ZKString* SXPanelServices::registerToneScale(ZTToneScale* toneScale) {
    return ZTToneScaleController::getSharedController()->addToneScale(toneScale);
}
