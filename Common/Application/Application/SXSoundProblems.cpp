#include "Common/Application/Application/SXSoundProblems.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "ZKAudio/SoundFiles/ZKRecordingProblem.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <utility>

ZK_DESCRIBE(SXSoundProblems);

namespace {

constexpr double interval = 0.1; // at which it is looked whether the user has time

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

ZKString* getProblemsAreKnownName() { return "SXRecordingProblemsAreKnownNotification"_zk; }

// After those of other tracks, which are on their way.
void postProblemsAreKnown() {
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        getProblemsAreKnownName(), ZKApplication::getApplication(), nullptr, ZKPostWhenIdle);
}

} // namespace

SXSoundProblems::SXSoundProblems() : _underrunTimer(ZKNew<ZKTimer>()), _recordingProblemTimer(ZKNew<ZKTimer>()) {
    getNotifications().observe(this);
}

SXSoundProblems::~SXSoundProblems() {
    _underrunTimer->invalidate();
    _recordingProblemTimer->invalidate();
}

const ZKNotificationTable<SXSoundProblems>& SXSoundProblems::getNotifications() {
    using Self = SXSoundProblems;
    static const ZKNotificationTable<Self> notifications = {
        {"ZKAudioDeviceBufferUnderrunNotification"_zk, &Self::tellOfUnderrun},
        {ZKRecordingProblem::getNotificationName(), &Self::addRecordingProblem},
        {"ZKAudioTimeManagerDidStopPlayingNotification"_zk,
         [](Self&) {
             if (!SXPlaySettings::get().isExporting)
                 postProblemsAreKnown();
         }},
        {getProblemsAreKnownName(), &Self::tellOfRecordingProblems},
    };
    return notifications;
}

void SXSoundProblems::handleNotification(ZKNotification* notification) {
    getNotifications().answer(this, notification);
}

// -- Recordings

void SXSoundProblems::addRecordingProblem(ZKNotification* told) {
    constexpr double timeForAllTracks = 0.5; // each writes three times a second, and learns only then of a full disk
    _recordingProblems->addObject(told->getUserInfo());
    if (ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        tellOfRecordingProblemsLater(timeForAllTracks);
    else
        postProblemsAreKnown();
}

// While recordings come into the song, more may follow. An open question keeps nothing back: the user may answer it by
// closing the song, or much later.
void SXSoundProblems::tellOfRecordingProblems() {
    ZKApplication* application = ZKApplication::getApplication();
    if (_recordingProblems->getCount() == 0)
        return;
    if (application->getActivityWindow() != application->getModalWindow())
        return tellOfRecordingProblemsLater(interval);
    const ZKRef<SXSoundProblems> self = this;
    const ZKRef<ZKList> problems = std::exchange(_recordingProblems, ZKNew<ZKList>());
    const ZKRef<ZKString> text = ZKRecordingProblem::describe(problems);
    if (_openTexts->containsObject(text)) // he plays on, and has not read it yet
        return;
    _openTexts->addObject(text);
    const ZKScopeExit end([&] { _openTexts->removeObject(text); });
    application->runUnexpectedAlertPanel(textOf("Recording"), text);
}

void SXSoundProblems::tellOfRecordingProblemsLater(double delay) {
    const auto tell = [](void* self) { static_cast<SXSoundProblems*>(self)->tellOfRecordingProblems(); };
    _recordingProblemTimer->scheduleWithFunction(tell, this, delay, false);
}

// -- Underruns

// The device tells of it when it stops, which may be minutes later: somebody opens a song, say, and wouldn't get it
// before he has answered. An export doesn't even tell him afterwards.
void SXSoundProblems::tellOfUnderrun() {
    const auto ask = [](void* self) { static_cast<SXSoundProblems*>(self)->askAboutUnderrun(); };
    if (!SXPlaySettings::get().isExporting)
        _underrunTimer->scheduleWithFunction(ask, this, interval, true);
}

void SXSoundProblems::askAboutUnderrun() {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    if (application->isRunningModally())
        return;
    _underrunTimer->invalidate();
    constexpr int32_t openPreferences = 1;
    if (application->runUnexpectedAlertPanel(
            textOf("Audio Device"),
            textOf("A buffer underun occured. Please increase the buffer size to avoid underruns."), textOf("OK"),
            textOf("Preferences")) == openPreferences)
        application->showPreferences("Hardware");
}
