/*
 * Hands out the installed progress object, or one shared object that does nothing, so callers need
 * no null check.
 */
#include "ZKAudio/PlugIns/ZKAudioPlugInTestProgress.h"

namespace {

ZKAudioPlugInTestProgress* currentProgress = nullptr;

} // namespace

ZKAudioPlugInTestProgress& ZKAudioPlugInTestProgress::getCurrentProgress() {
    static ZKAudioPlugInTestProgress nobody;
    return currentProgress ? *currentProgress : nobody;
}

void ZKAudioPlugInTestProgress::installProgress(ZKAudioPlugInTestProgress* progress) { currentProgress = progress; }
