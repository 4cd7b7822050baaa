#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"

#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

bool SXSaveMelodyDefinition(SXSourceWave* sourceWave) {
    return SXSourceWavePool::getSharedPool()->canWriteSXDFile(sourceWave) &&
           SXSaveMelodyDefinitionOrTell(sourceWave, "Application");
}

bool SXSaveMelodyDefinitionOrTell(SXSourceWave* sourceWave, const char* localizationTable) {
    if (SXSourceWavePool::getSharedPool()->writeSXDFile(sourceWave))
        return true;
    if (ZKApplication* application = ZKApplication::getApplication()) {
        ZKString* format = ZKLocalizedString("Saving melody definition of %s failed.", localizationTable);
        ZKFilePath* path = sourceWave->getSoundFilePath();
        ZKString* fileName = path ? path->getPosixPath()->getLastPathComponent() : ""_zk;
        application->runAlertPanel(ZKLocalizedString("Save", localizationTable),
                                   format->getStringByReplacingOccurrencesOfString("%s"_zk, fileName));
    }
    return false;
}
