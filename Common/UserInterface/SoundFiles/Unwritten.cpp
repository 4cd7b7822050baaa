// Bodies that are still to be written. Each leaves this file when it gets its own.
#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

void SXSoundFileOverView::setFilePath(ZKFilePath*) {}
// Empty braces give null for a pointer, 0 for a number and false for a bool. Here that is the null
// of a file that can't be opened.
ZKSoundFile* SXSoundFileOverView::getSoundFile() { return {}; }
// With a duration of 0, setSelectedPixelRange() leaves no length: a start after 0 becomes the
// empty range, and one at 0 is cut to nothing.
double SXSoundFileOverView::getDuration() { return {}; }
// Must not be 0, because setPlayCursorSample() divides by it.
double SXSoundFileOverView::getSampleRate() { return 44100; }
void SXSoundFileOverView::purgeFileInfoCaches() {}
void SXSoundFileOverView::setDisplayMode(int32_t) {}
// While this is false, setSelectedPixelRange() doesn't snap, and selectNotesInRange() isn't called
// without an analysis.
bool SXSoundFileOverView::hasNotes() { return {}; }
void SXSoundFileOverView::setBackgroundColor(ZKColor*) {}
void SXSoundFileOverView::setForegroundColor(ZKColor*) {}
void SXSoundFileOverView::setSelectionBackgroundColor(ZKColor*) {}
void SXSoundFileOverView::setSelectionForegroundColor(ZKColor*) {}
void SXSoundFileOverView::setCursorColor(ZKColor*) {}
void SXSoundFileOverView::setWaveformOverViewColor(ZKColor*) {}
void SXSoundFileOverView::setWaveformSplitFrontColor(ZKColor*) {}
void SXSoundFileOverView::setWaveformSplitBackColor(ZKColor*) {}
void SXSoundFileOverView::setStaffColor(ZKColor*) {}
void SXSoundFileOverView::setBarlineColor(ZKColor*) {}
void SXSoundFileOverView::setSelectedPixelRange(bool, bool, float, float) {}
void SXSoundFileOverView::setSelection(float, float, float, float) {}
void SXSoundFileOverView::setPlayCursorSample(int32_t) {}
bool SXSoundFileOverView::isImageCached(float, float) { return {}; }
ZKImage* SXSoundFileOverView::getImage(float, float) { return {}; }
void SXSoundFileOverView::requestImage(float, float) {}
void SXSoundFileOverView::cancelImageRequests() {}
void SXSoundFileOverView::setMaximumImageWidth(float) {}
void SXSoundFileOverView::purgeImageCache() {}

ZK_DESCRIBE(SXSoundFileOverView);
