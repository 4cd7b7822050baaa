#include "Common/Application/Application/SXProgram.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Reports/ZKReportCommands.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "Platform/CrashedThreads.h"
#include "Platform/OpenFileLimit.h"
#include "Platform/Threads.h"
#include "Platform/UserInterface/WindowSystem.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/UserInterface/Mixer/ZKCrashedPlugInAlert.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKFrameworkClasses.h"
#include "ZKUserInterface/Application/ZKKeptCopies.h"
#include "ZKUserInterface/Application/ZKProvisionalCopies.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cstdlib>

namespace {

void wakeDesktop() noexcept {
    if (platform::WindowSystem* desktop = platform::WindowSystem::current())
        desktop->wake();
}

// On the main thread, or on another one when that has crashed. The thread that has crashed is held meanwhile. Whatever
// else runs is left alone.
void keepCopiesInCrash(ZKApplication* application, const SXUnsavedTakes& unsavedTakes) {
    const ZKScopeExit end([] { platform::letCrashGoOn(); });
    const ZKRef<ZKList> takes = ZKNew<ZKList>();
    ZKCallWithoutRaising([&] { SXUnsavedTakes::keepRunning(application, takes); });
    ZKKeepCopiesForNextStart(application, takes);
    ZKTellNextStartIfKilled(unsavedTakes.createSentences()); // of the copies it is told by now
    ZKAudioVSTPlugIn::findCrashedEffect();
}

} // namespace

// Saving to a slow disk takes its time, too, and the desktop waits for some 45 seconds at least before it kills.
SXProgram::SXProgram() : _endRequests(wakeDesktop, platform::Milliseconds(30'000)) {
    platform::setMainThreadWaker(wakeDesktop);
    platform::allowManyOpenFiles(); // each sound of a song is open
    registerFrameworkClasses();
    ZKTimerService::installService(&ZKEventLoop::getMainLoop());
    _application = ZKNew<SXSonopticApplication>();
    ZKEventLoop::getMainLoop().setDesktopLossHandler([this] { endWithoutUser(); });
    ZKEventLoop::getMainLoop().setWatcher([this] {
        if (platform::beginToSaveAfterCrash())
            keepCopiesInCrash(_application, _unsavedTakes);
        if (platform::hasThreadCrashed())
            return; // all is kept by now, and the process about to end
        followUnsaved();
        noteEndRequests();
    });
    platform::holdCrashedThreads(platform::Milliseconds(10'000));
    // Then all is saved, or discarded.
    ZKTask::getCurrentTask()->addExitHandler(
        [](void* program) {
            platform::holdCrashedThreads(platform::Milliseconds(0));
            static_cast<SXProgram*>(program)->_application->getProvisionalCopies()->remove();
            ZKTellNextStartIfKilled(ZKSharedList());
        },
        this);
    _mainThreadWatcher = platform::Thread::start([this] {
        if (platform::waitForCrashOfMainThread())
            ZKEnter([this] { keepCopiesInCrash(_application, _unsavedTakes); });
    });
    _application->registerClasses();
    setUpResources();
    setUpLook();
    requireResources();
    ZKEnter([this] { _application->launch(); });
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationFinishedLaunchingNotification"_zk,
                                                               _application, nullptr, ZKPostNow);
}

SXProgram::~SXProgram() {
    const ZKPoolScope pool;
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKList::createWithList(ZKWindow::getOpenWindows())))
        window->close();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // while there is somebody to hear them
    ZKTask::getCurrentTask()->runExitHandlers();
    ZKEventLoop::getMainLoop().setDesktopLossHandler(nullptr);
    ZKEventLoop::getMainLoop().setWatcher(nullptr);
    _mainThreadWatcher.join();
    _application = nullptr;
    ZKTimerService::installService(nullptr);
    platform::setMainThreadWaker(nullptr);
}

void SXProgram::setUpResources() {
    ZKPreferences::setRegistryPath(_application->getPreferencesRegistryPath());
    if (ZKLocale::getAllLocales()->getCount() == 0)
        ZKNew<ZKLocale>()->initWithNameAndDictionary("English"_zk, _application->getDefaultLocaleDictionary());
    ZKUIDLoader::addResourceSearchPath(_application->getResourceArchive());
}

namespace {

// What the user has chosen by its title, or else the program's own. Its variants share that one's title.
ZKAppearance* findAppearance() {
    ZKAppearance* own = ZKAppearance::getAppearanceWithIdentifier("com.kestrelhorn.vaspen.green"_zk);
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* title = ZKCast<ZKString>(preferences ? preferences->getObjectForKey("ZKAppearanceTitle"_zk) : nullptr);
    if (!title || (own && own->getTitle()->isEqual(title)))
        return own;
    for (ZKAppearance* appearance : ZKEach<ZKAppearance>(ZKAppearance::getRegisteredAppearances()))
        if (appearance->getTitle()->isEqual(title))
            return appearance;
    return own;
}

} // namespace

void SXProgram::setUpLook() {
    if (ZKAppearance* appearance = findAppearance())
        ZKAppearance::setCurrentAppearance(appearance);
    ZKControl::setValueToolTipsEnabled(true);
    ZKTextView::setShowsDefaultContextMenu(true);
}

// No window opens without them.
void SXProgram::requireResources() {
    const ZKPoolScope pool;
    ZKFilePath* resources = _application->getResourceArchive();
    if (resources && resources->isDirectory())
        return;
    _application->runAlertPanel(
        nullptr,
        ZKString::createWithFormatString(
            ZKLocalizedString("Resources.rrr can't be read. Please install %@ again.", "Application"),
            _application->getTitle()),
        ZKLocalizedString("Quit", "Application"));
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_FAILURE);
    ZKTask::getCurrentTask()->exit();
}

void SXProgram::open(const std::vector<std::string>& files) {
    const ZKPoolScope pool;
    ZKDisableCrashedPlugIns(); // a song may use them
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (const std::string& file : files)
        paths->addObject(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(file)));
    _application->openFiles(paths);
    if (_application->getDocuments()->getCount() == 0)
        _application->beginWithEmptyDocument();
    _application->keepHelpReadable(ZKSharedList()); // it came before the songs
}

void SXProgram::run() {
    {
        const ZKPoolScope pool;
        _application->tellOfLaunch();
        ZKTellOfKeptCopies(_application);
        ZKReportLastCrash();
    }
    while (runOnce(60)) {
    }
    const ZKPoolScope pool;
    _application->prepareToTerminate();
}

bool SXProgram::runOnce(double longestWait) {
    const ZKPoolScope pool;
    ZKEventLoop::getMainLoop().runOnce(longestWait);
    answerEndRequests();
    return ZKWindow::getOpenWindows()->getCount() > 0;
}

// An export may take as long as the song, and nobody may be there to cancel it. In a short one, nobody hears that
// effects tell their settings.
bool SXProgram::canKeepCopies() const {
    constexpr double longestWait = 10; // seconds
    const bool isUrgent = _endRequestTime && ZKEventLoop::getMainLoop().getTime() - *_endRequestTime > longestWait;
    return isUrgent || !SXTransportServices::get()->isExporting();
}

// What the system wants to end it may soon kill, whatever the user is in the middle of. Also where he has said no, or
// where saving has failed, the copies go along with their documents until these are saved.
void SXProgram::followUnsaved() {
    const bool haveTakesChanged = _unsavedTakes.follow(_application);
    const bool haveCopiesChanged =
        canKeepCopies() && _application->getProvisionalCopies()->follow(_application, _endRequestTime.has_value());
    if (haveTakesChanged || haveCopiesChanged)
        tellNextStartIfKilled();
}

void SXProgram::tellNextStartIfKilled() {
    const ZKRef<ZKList> sentences = _unsavedTakes.createSentences();
    sentences->addObjectsFromList(_application->getProvisionalCopies()->createSentences());
    ZKTellNextStartIfKilled(sentences);
}

// Who asks may not wait until the user has answered: the end is no crash from now on. Who asks again, as with another
// Control-C, does not wait, and nobody does where no document is open, as during the launch. The same request may come
// in several ways at once.
void SXProgram::noteEndRequests() {
    constexpr double sameRequest = 0.5; // seconds
    if (!_endRequests.take())
        return;
    const double now = ZKEventLoop::getMainLoop().getTime();
    const bool isAskedAgain = _endRequestTime && now - *_endRequestTime > sameRequest;
    if (isAskedAgain || _application->getDocuments()->getCount() == 0)
        endWithoutUser();
    _endRequestTime = now;
    ZKExpectEnd(true);
    wakeDesktop(); // copies are kept in the next turn of the loop, when what was being typed is taken
}

// Whatever the user is in the middle of, such as an alert or a menu, comes to its end first.
void SXProgram::answerEndRequests() {
    if (!_endRequestTime)
        return;
    ZKEnter([this] { _application->terminate(); });
    _endRequestTime.reset(); // requests that came meanwhile have his answer, too
    ZKExpectEnd(false);
}

// What is being recorded comes into its song first.
void SXProgram::endWithoutUser() {
    if (ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager(); transport->isPlaying())
        transport->stop();
    _unsavedTakes.follow(_application);
    for (ZKString* sentence : ZKEach<ZKString>(_unsavedTakes.createSentences()))
        ZKTellNextStart(sentence);
    _application->terminateWithoutUser();
}
