#include "ZKUserInterface/Application/ZKFrameworkClasses.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"

void registerFrameworkClasses() {
    ZKTask::getCurrentTask()->releaseAtExit((new ZKAutoreleasePool)->init());
    ZKThread::getCurrentThread()->setMainThread(true);
    ZKInstallCrashHandler();
    // Every class that is linked is known by its name already; this finds mistakes in descriptions at the start.
    for (const ZKClassTable* table = ZKClassTable::getFirst(); table; table = table->getNext())
        table->getDescription();
    ZKNotificationCenter::getDefaultCenter();
    ZKInstallRunLoopObservers();
}
