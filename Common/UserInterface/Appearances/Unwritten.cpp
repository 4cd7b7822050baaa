// Bodies that are still to be written. Each leaves this file when it gets its own.
#include "Common/UserInterface/Appearances/SXAppearance.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

// Gives the colour table and the base appearance bodies that do nothing: drawing calls leave the
// context untouched, and getters return null, false or no list. A subclass of the appearance
// therefore gets no drawing from the base for a method that it doesn't override. The one body that
// does work is that of the shared appearance, which makes a single object at the first call and
// returns the same pointer from then on. It is detached from its reference, so that no reference
// here releases it at exit, and callers don't own it.
void ZTColorTable::initDefault() {}
void ZTColorTable::setColorAtIndex(ZKColor*, int32_t) {}
ZKColor* ZTColorTable::getColorAtFraction(float) const { return {}; }
void ZTColorTable::initWithCoder(ZKCoder*) {}
void ZTColorTable::encodeWithCoder(ZKCoder*) {}

SXAppearance* SXAppearance::getSharedAppearance() {
    static SXAppearance* const appearance = ZKNew<SXAppearance>().detach();
    return appearance;
}
void SXAppearance::registerAppearanceStyle(ZKString*, ZKString*) {}
ZKList* SXAppearance::getAppearanceStyleNames() { return {}; }
void SXAppearance::selectAppearanceStyle(ZKString*) {}
void SXAppearance::drawLaneBackground(float, float, Shade, bool, LaneMode) {}
void SXAppearance::drawTintedRulerBackground(float, float, bool, Shade, bool) {}
void SXAppearance::drawRulerBackground(float, float, bool, Shade) {}
void SXAppearance::drawGridLine(float, float, float, float, LaneMode) {}
void SXAppearance::drawEtchedLine(float, float, float, float) {}
ZKColor* SXAppearance::getGreenColor() { return {}; }
void SXAppearance::drawNoteBlob(ZKSize, Envelope, NoteState, bool, bool, float, float) {}
void SXAppearance::drawNoteBlobInRect(ZKSize, Envelope, NoteState, bool, bool, float, float, ZKRect) {}
void SXAppearance::strokeNoteOutline(ZKSize, Envelope, float) {}
void SXAppearance::strokeNoteOutlineInRect(ZKSize, Envelope, float, ZKRect) {}
void SXAppearance::strokeCurvePath(ZKDrawPath*, bool) {}
void SXAppearance::setTransitionColor(bool, bool) {}
void SXAppearance::initObject() {}
void SXAppearance::handleNotification(ZKNotification*) {}
void SXAppearance::startObservingPreferences() {}
void SXAppearance::stopObservingPreferences() {}
bool SXAppearance::isAppearancePreference(ZKString*) { return {}; }
void SXAppearance::updateColorTable() {}

ZK_DESCRIBE(ZTColorTable);
ZK_DESCRIBE(SXAppearance);
