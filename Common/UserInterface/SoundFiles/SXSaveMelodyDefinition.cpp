/*
 * Saves the corrected analysis of a sound through the shared wave pool, and holds the checks that
 * keep two places from changing one analysis. A successful write makes the reader forget what it
 * knew and then posts a notification; a failed one ends in an alert, unless the user was asked
 * about replacing the file and that gave false. The two SXTellIf functions return true once they
 * have found a conflict, which callers take as the sign to stop.
 */
#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"

#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

bool SXSaveMelodyDefinition(SXSourceWave* sourceWave) {
    // Runs before the check, so the pitch values are refreshed even when the file turns out not to
    // be writable.
    sourceWave->refreshSavedPitchValues();
    return SXSourceWavePool::getSharedPool()->canWriteSXDFile(sourceWave) &&
           SXSaveMelodyDefinitionOrTell(sourceWave, "Application");
}

bool SXSaveMelodyDefinitionOrTell(SXSourceWave* sourceWave, const char* localizationTable) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // The answer matters only after a failed write: false then means a silent return, as the user
    // has just been asked.
    const bool mayReplace = pool->askToReplaceSXDFile(sourceWave);
    if (pool->writeSXDFile(sourceWave)) {
        // Comes before the notification, so that observers who turn to the reader don't meet the
        // info from before the save.
        SXMidiFileFromSxdReader::getSharedReader()->forgetSxdInfo(sourceWave->getSoundFilePath());
        ZKNotificationCenter::getDefaultCenter()->postNotification("SXMelodyDefinitionWasSavedNotification"_zk,
                                                                   sourceWave);
        return true;
    }
    if (!mayReplace)
        return false;
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(ZKLocalizedString("Save", localizationTable),
                                   SXExplainUnsavedMelodyDefinition(sourceWave, localizationTable));
    return false;
}

ZKString* SXExplainUnsavedMelodyDefinition(SXSourceWave* sourceWave, const char* localizationTable) {
    ZKString* format = ZKLocalizedString("Saving melody definition of %s failed.", localizationTable);
    ZKFilePath* path = sourceWave->getSoundFilePath();
    ZKString* fileName = path ? path->getPosixPath()->getLastPathComponent() : ""_zk;
    // The name is put in by text replacement, not by formatting, because it is a string object and
    // the text has %s. A sound without a path gets an empty name.
    return SXSourceWavePool::explainWriteFailure(format->getStringByReplacingOccurrencesOfString("%s"_zk, fileName),
                                                 sourceWave);
}

namespace {

void tellOfOpenDefinition(SXSourceWave* sourceWave, const char* format) {
    ZKFilePath* path = sourceWave->getSoundFilePath();
    // Without an application there is no alert, yet the callers still return true.
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(ZKLocalizedString("Correct Detection", "Melody"),
                                   ZKString::createWithFormatString(ZKLocalizedString(format, "Melody"),
                                                                    path ? path->getLastPathComponent() : ""_zk));
}

} // namespace

bool SXTellIfDefinitionIsOpenElsewhere(SXSourceWave* sourceWave, SXMelody* melody) {
    const SXWaveSegment* corrected = sourceWave->getEditedWaveSegment();
    if (!corrected || corrected->getMelody() == melody)
        return false;
    tellOfOpenDefinition(sourceWave, "The SXD File for %@ is already open in a Definition Editor!");
    return true;
}

bool SXTellIfChangedSoundIsCorrected(SXSourceWave* sourceWave) {
    const SXWaveSegment* corrected = sourceWave->getEditedWaveSegment();
    // Needs an edited segment that belongs to a melody, and one of the two signs of a changed
    // file; either sign is enough.
    if (!corrected || !corrected->getMelody() ||
        (!sourceWave->hasOtherSoundFile() && !SXSourceWavePool::playsFormerFile(sourceWave)))
        return false;
    tellOfOpenDefinition(sourceWave, "Sound File %@ has changed since its notes were detected. Please close its "
                                     "Definition Editor first.");
    return true;
}
