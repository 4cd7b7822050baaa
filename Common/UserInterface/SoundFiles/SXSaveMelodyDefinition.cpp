#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"

#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

bool SXSaveMelodyDefinition(SXSourceWave* sourceWave) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    if (!pool->canWriteSXDFile(sourceWave))
        return false;
    if (pool->writeSXDFile(sourceWave))
        return true;
    if (ZKApplication* application = ZKApplication::getApplication()) {
        ZKString* format = ZKLocalizedString("Saving melody definition of %s failed.", "Application");
        ZKString* fileName = sourceWave->getSoundFilePath()->getPosixPath()->getLastPathComponent();
        application->runAlertPanel(ZKLocalizedString("Save", "Application"),
                                   format->getStringByReplacingOccurrencesOfString("%s"_zk, fileName));
    }
    return false;
}
