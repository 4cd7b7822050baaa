/*
 * Sets up a launched application with one imported melody, and takes it down again, for tests that
 * derive from it. The constructor installs resources, preferences and the test's device before the
 * launch, then opens a document and imports the sound into it. The helpers work on that phrase or
 * perform actions by name. The time manager, default device, resources and notifications are
 * shared by the whole process, so the destructor matters to the tests that follow.
 */
#pragma once

#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/Application/SampleApplication.h"
#include "tests/Common/Application/Transport/SampleClockDevice.h"

/// The launched application with a phrase that plays through a device of the test's own. The phrase has four notes on
/// its first track, from second 0 on, at some 120 quarter notes a minute.
class SampleStudio : public SampleApplication {
public:
    SampleStudio() {
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
        ZKUIDLoader::addResourceSearchPath(application->getResourceArchive());
        SXSonopticApplication::storePreference("SXSetupAssistantShouldBeSkipped"_zk, ZKNumber::createWithBool(true));
        // Locales outlast a single fixture, so only a test that finds none adds one.
        if (ZKLocale::getAllLocales()->getCount() == 0)
            ZKNew<ZKLocale>()->initWithNameAndDictionary("English"_zk, application->getDefaultLocaleDictionary());
        // Set before the launch, so that the application finds this device and not a real one.
        ZKAudioDevice::makeDefaultDevice(device);
        application->launch();
        application->hideInfoPanel();
        SXSonopticApplication::storePreference("SXAskIfCustomDetectionParametersAreActive"_zk, nullptr);
        device->setBufferSize(441);
        document = openNewDocument();
        document->importSoundFile(writeMelody("Lead.wav"));
        phrase = document->getArrangement();
        application->setCurrentController(document->getArrangementController());
        application->setLoopMode(false);
        // The import is part of the setup, and no test should find it among the steps to undo.
        phrase->getUndoManager()->removeAllActions();
    }
    ~SampleStudio() {
        // The time manager is not the fixture's own: playing and cycle mode would otherwise pass
        // on to the next test.
        timeManager->stop();
        timeManager->_setCycleMode(0);
        // Goes through a copy, so that a document may leave the application's list as its windows
        // close.
        for (ZKDocument* open : ZKEach<ZKDocument>(ZKList::createWithList(application->getDocuments())))
            open->closeWindows();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // while there is somebody to hear them
        ZKTask::getCurrentTask()->runExitHandlers();
        // The device is released with this fixture, so the time manager must let go of it here.
        timeManager->setDevice(nullptr);
        ZKApplication::setResourcePacket(nullptr);
    }

    void perform(const char* name, std::initializer_list<std::pair<ZKString*, ZKObject*>> userInfo = {}) {
        ZKAction* action = ZKAction::actionWithName(ZKString::createWithCString(name));
        for (const auto& [key, value] : userInfo)
            action->getUserInfo()->setObjectForKey(value, key);
        application->performAction(action);
    }
    /// In an editor, which is in front.
    void editFirstTrack() {
        ZKList* melodies = ZKList::createWithObjects(phrase->getTrackAtIndex(0)->getMelody());
        application->setCurrentController(document->createEditorController(melodies));
    }
    // Counts bars from 0 and takes four quarter notes for each: at 120 a minute, index 1 is at
    // second 2.
    double getTimeOfBar(int32_t index) { return phrase->getTimeTrack()->getTimeForQuarterNotes(4 * index); }
    bool isEnabled(const char* name) { return canPerform(application, name); }
    /// As the menu "Edit" would say; closes the user's step.
    std::string takeUndoTitle() {
        ZKUndoManager* undoManager = phrase->getUndoManager();
        undoManager->closeCurrentFrame();
        ZKUndoStackFrame* frame = undoManager->getLastUndoFrame();
        // Empty when there is nothing to undo, but also when the last step has no name.
        return frame && frame->getActionName() ? frame->getActionName()->getUTF8String() : std::string();
    }

    ZKAudioTimeManager* const timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    // Declared before the document and the phrase, and therefore destroyed after them.
    const ZKRef<SampleClockDevice> device = ZKNew<SampleClockDevice>();
    ZKRef<SXArrangementDocument> document;
    ZKRef<SXArrangement> phrase;
};
