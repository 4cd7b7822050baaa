// Bodies that are still to be written. Each leaves this file when it gets its own.
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

void OVAppearance::select() {}
// The one object is made at the first call, which C++ keeps to a single time even when threads
// race for it. The reference is detached and never released here, so the object outlives its
// callers, and they don't own it.
OVAppearance* OVAppearance::getSharedAppearance() {
    static OVAppearance* const appearance = ZKNew<OVAppearance>().detach();
    return appearance;
}
void OVAppearance::loadAppearanceColors() {}
void OVAppearance::selectTubeStyleForScale(float) {}
void OVAppearance::drawTubeLayer(Envelope, NoteState, int32_t, ZKRect, ZKRect) {}
ZKRect OVAppearance::getTubeDrawingBounds(ZKRect, ZKRect) { return {}; }
void OVAppearance::initObject() {}
void OVAppearance::drawLaneBackground(float, float, Shade, bool, LaneMode) {}
void OVAppearance::drawTintedRulerBackground(float, float, bool, Shade, bool) {}
void OVAppearance::drawGridLine(float, float, float, float, LaneMode) {}
void OVAppearance::drawEtchedLine(float, float, float, float) {}

ZK_DESCRIBE(OVAppearance);
