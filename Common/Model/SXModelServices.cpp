#include "Common/Model/SXModelServices.h"

namespace {

SXModelServices neutralServices;
SXModelServices* installedServices = &neutralServices;

} // namespace

SXModelServices* SXModelServices::get() { return installedServices; }

void SXModelServices::install(SXModelServices* services) {
    installedServices = services ? services : &neutralServices;
}

int32_t SXModelServices::ask(ZKString* title, ZKString* message, ZKList* buttonTitles) { return 0; }
ZKList* SXModelServices::chooseFiles(ZKList* fileTypes) { return nullptr; }
void SXModelServices::showProgress(ZKString* text) {}
ZKUndoManager* SXModelServices::getDocumentUndoManager() { return nullptr; }
bool SXModelServices::getScoreGrid(SXSourceWave* sourceWave, SXTimeTrack** timeTrack, int32_t* gridQuanta) {
    return false;
}
bool SXModelServices::isNoteEditorInFront() { return false; }
float SXModelServices::getTestValue(int32_t index) { return 0; }
