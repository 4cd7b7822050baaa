#pragma once

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"
#include "tests/ZKUserInterface/Alerts.h"

#include <deque>

/// The editing application on a desktop in memory, with a folder of its own.
///
///     ZKRef<SXArrangementDocument> document = openNewDocument();
///     document->importSoundFile(writeMelody("Lead.wav"));
class SampleApplication {
public:
    class Product : public SXSonopticApplication {
    public:
        explicit Product(std::string folder) : _folder(std::move(folder)) {}
        ZKFilePath* getApplicationDirectory() override {
            return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(_folder));
        }

    private:
        std::string _folder;
    };

    SampleApplication() {
        platform::WindowSystem::install(&desktop);
        ZKInstallRunLoopObservers();
        ZKPreferences::setPreferencesFilePath(pathOf("Preferences.plist"));
    }
    ~SampleApplication() {
        const ZKRef<ZKList> documents = ZKList::createWithList(application->getDocuments());
        for (ZKDocument* document : ZKEach<ZKDocument>(documents))
            document->closeWindows();
        for (ZKWindow* window : ZKEach<ZKWindow>(ZKList::createWithList(ZKWindow::getOpenWindows())))
            window->close();
        ZKProgressPanel::getSharedProgressPanel()->closeAndDetach();
        ZKProgressPanel::getSharedProgressPanel()->setWindow(nullptr); // it was one of this desktop
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        platform::WindowSystem::install(nullptr);
    }
    SampleApplication(const SampleApplication&) = delete;

    ZKFilePath* pathOf(const std::string& name) const {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / name));
    }

    /// Of four notes, half a second each, unless others are given. It ends soon after the last one, or when it is told.
    ZKFilePath* writeMelody(const std::string& name, int32_t format = ZKSoundFileWAVE,
                            std::vector<SampleTone> tones = {{0, 0.5, 60}, {0.5, 1, 64}, {1, 1.5, 67}, {1.5, 2, 72}},
                            double duration = 0) {
        constexpr double sampleRate = 44100;
        return writeMonoSound(pathOf(name),
                              renderTones(tones, duration > 0 ? duration : tones.back().end + 0.1, sampleRate),
                              sampleRate, ZKAudioInt16, format);
    }

    /// As one that was made before its song had a file: it is laid beside that when the song is saved.
    ZKFilePath* writeTake() {
        std::filesystem::create_directory(folder / "Recordings");
        SXSonopticApplication::storePreference("SXDefaultRecordingDirectory"_zk, pathOf("Recordings"));
        return writeMelody("Recordings/Take.wav");
    }

    SXArrangementDocument* openNewDocument() {
        const ZKRef<SXArrangementDocument> document = ZKNew<SXArrangementDocument>();
        application->addDocument(document);
        return document;
    }
    static void perform(ZKResponder* responder, const char* name) {
        responder->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
    }
    static bool canPerform(ZKResponder* responder, const char* name) {
        return responder->validateAction(ZKString::createWithCString(name));
    }

    /// Presses the button of the next alert, and keeps what that says.
    void answer(const char* button) {
        answers.emplace_back(button);
        answerLater();
    }
    void answerLater() {
        desktop.later([this] {
            if (!application->isShowingAlert())
                return answerLater(); // a progress is shown first
            questions.push_back(findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView()));
            const std::string button = answers.front();
            answers.pop_front();
            pressButton(desktop, button);
        });
    }
    /// Since the last call.
    std::vector<std::string> takeQuestions() { return std::exchange(questions, {}); }
    std::vector<std::string> questions;
    std::deque<std::string> answers; ///< for the next alerts

    platform::MemoryWindowSystem desktop;
    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<Product> application = ZKNew<Product>(folder.path());
    SampleFileChooser chooser;
};
