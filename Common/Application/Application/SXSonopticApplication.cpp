#include "Common/Application/Application/SXSonopticApplication.h"

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXSonopticApplication);

SXSonopticApplication* SXSonopticApplication::getApplication() {
    return ZKCast<SXSonopticApplication>(ZKApplication::getApplication());
}

SXSonopticApplication::SXSonopticApplication() = default;

SXSonopticApplication::~SXSonopticApplication() = default;

void SXSonopticApplication::initObject() {
    ZKApplication::initObject();
    _songPosition.timeStamp = ZKNew<ZKAudioTimeStamp>();
    _tutorialWindows = ZKNew<ZKList>();
}

void SXSonopticApplication::releaseObjects() { ZKApplication::releaseObjects(); }
