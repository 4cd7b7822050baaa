/*
 * Gives tests a running program with an imported four-note melody, open in an editor in front. The
 * constructor launches the program, takes its first document, imports the melody and calls
 * editDocument, so a derived test can start at once with the document and its phrase. The other
 * methods write further melodies, keep pictures and find controls by their action.
 */
#pragma once

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gtest/gtest.h>

/// Somebody has opened the program, and a recording of four notes in it, which he edits.
class ProgramWithSong : public SampleProgram {
public:
    static constexpr double sampleRate = 44100;

    ProgramWithSong() {
        setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1); // another test may have an editor, too
        launch();
        program->open({});
        document = program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
        EXPECT_TRUE(document->importSoundFile(writeMelody("Lead.wav")));
        passTime(1); // the window about the program goes
        editDocument();
    }

    void editDocument() {
        // The editor is brought to the front so that its document becomes the program's current
        // one, which the next line checks.
        document->createEditorController(phrase()->getMelodiesWithNotes())->getWindow()->makeKeyAndOrderFront();
        EXPECT_EQ(document->getArrangement(), program->getApplication()->getCurrentArrangement());
        EXPECT_TRUE(phrase()->getAudioMixer()->getDevice());
    }

    // The four notes last half a second each and end at 2 seconds. The default duration leaves 0.1
    // seconds after them.
    ZKFilePath* writeMelody(const std::string& name, double duration = 2.1) const {
        constexpr SampleTone tones[] = {{0, 0.5, 60}, {0.5, 1, 64}, {1, 1.5, 67}, {1.5, 2, 72}};
        return writeMonoSound(pathOf(name), renderTones(tones, duration, sampleRate), sampleRate);
    }
    void keepPictureOfFrontWindow(const char* name) {
        ZKWindow* window = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        // Changes not yet drawn would be missing from the picture.
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }
    SXArrangement* phrase() { return document->getArrangement(); }
    // Searches the view itself, then its subviews in depth, and returns the first match or null.
    static ZKControl* findControl(ZKView* view, ZKString* actionName) {
        if (auto* control = ZKCast<ZKControl>(view); control && actionName->isEqual(control->getActionName()))
            return control;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (ZKControl* below = findControl(subview, actionName))
                return below;
        return nullptr;
    }

    ZKRef<SXArrangementDocument> document;
};
