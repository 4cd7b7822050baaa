/*
 * Walks through the program's windows as a user would, and checks for each control it uses that it
 * either changes the song as a proper undo step or leaves it unchanged. The fixture builds and
 * saves a two-track song, on a desktop whose time also drives the sound and MIDI devices. A walk
 * first goes its way, marking the controls it meets as used, then takes its steps and tries the
 * controls that are new after each one. For each control, the song's description is compared
 * before and after use, after saving and reopening, after undo and after redo. This relies on the
 * song being saved and its undo history being empty before each use, which saveSong sees to.
 */
#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/Effects/ZKPeakingEqualizer.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/Common/Application/Application/DesktopTime.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/Common/Model/UndoWatch.h"
#include "tests/Orvo/Engine/SampleRecording.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKUserInterface/ControlUser.h"
#include "tests/ZKUserInterface/StalePicture.h"

#include <gtest/gtest.h>
#include <optional>
#include <set>

namespace {

/// A walk through the program. A step is a command of the menu bar, a control of the window in front, or any other
/// command. After each one the controls that weren't there before are used.
struct Walk {
    std::string name;
    std::vector<std::string> way; ///< to where it begins; other walks use what is there
    std::vector<std::string> steps;
};
// GoogleTest finds this overload by the argument's type and prints the walk's name in its
// messages.
void PrintTo(const Walk& walk, std::ostream* stream) { *stream << walk.name; }

// A step with slashes is the path of a menu item. Others, such as "Reverb", are looked for among
// the controls of the front window, and what isn't found there is sent as an action. Each walk
// runs in a fixture of its own, so none depends on what another has left.
const Walk walks[] = {
    {"TransportBar", {}, {"Window/Transport Bar"}},
    {"PlayOffsets",
     {},
     {"Window/Realtime Play Offsets", "SXTakeArrangementPitchAction", "SXTakeArrangementFormantAction",
      "SXTakeArrangementPlayTempoAction", "SXTakeDisplayModeAction"}},
    {"ToneScale", {}, {"Window/Tone Scale", "Edit..."}},
    {"Song", {}, {"Window/Show Arrangement"}},
    {"Editor", {}, {"Window/Show Editor"}},
    {"EditorParameters",
     {"Window/Show Editor"},
     {"View/Show Play Algorithm Parameters", "View/Show Audio-to-MIDI Parameters"}},
    {"EditorTools",
     {"Window/Show Editor"},
     {"SXSetEditPitchToolAction", "SXSetPitchAlignToolAction", "SXSetEditTimeToolAction"}},
    {"Definition", {}, {"Definition/Open SXD Editor..."}},
    {"Mixer", {}, {"Window/Mixer"}},
    {"OtherTracks",
     {"Window/Mixer"},
     {"Configure/Group Tracks/Add Group Track", "Configure/Instrument Tracks/Add Instrument Track"}},
    {"Reverb", {"Window/Mixer"}, {"Reverb"}},
};

/// What can be taken back, though the file doesn't hold it.
constexpr struct {
    // The beginning of a name as useNewControls puts it together: window title, comma, control.
    // "Mixer, Solo" thus matches every control of the mixer whose name starts with "Solo".
    std::string_view control;
    const char* reason;
} unstoredSteps[] = {
    {"Mixer, Solo", "a song is opened with all of its tracks"},
    {"Mixer, Record", "a song is opened with no track ready to record"},
};

/// A song of two tracks, with an effect in each kind of slot. Somebody uses the controls of the program's windows.
class EveryControlTest : public testing::TestWithParam<Walk>, private SampleProgram {
protected:
    // The members exist before this body runs, so the desktop's devices are registered when the
    // program is launched; the others can only be removed after it has found them. The undo
    // history is cleared at the end because findFaults undoes until nothing is left, which would
    // otherwise take the song's setup back, too.
    EveryControlTest() {
        launch();
        _time.removeOtherDevices();
        _recordings.write("Voice.wav", {57, 60, 62, 64});
        program->open({});
        _song = program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
        for (int track = 0; track < 2; ++track)
            _song->importSoundFile(_recordings.pathOf("Voice.wav"));
        SXArrangement* phrase = _song->getArrangement();
        // Tracks are removed from the end until two are left, whatever else the new song has
        // brought along.
        while (phrase->getTracks()->getCount() > 2)
            phrase->removeTrack(phrase->getTracks()->getLastObject<SXTrack>());
        ZKAudioMixerTrack* track = phrase->getTrackAtIndex(1)->getMixerTrack();
        track->setChannelFormat(ZKAudioStereo);
        track->getInsertAtIndex(0)->setProcessor(createReverb());
        track->getEqualizerAtIndex(0)->setProcessor(ZKNew<ZKPeakingEqualizer>());
        phrase->getAudioMixer()->getAuxAtIndex(0)->setProcessor(createReverb());
        _song->setFilePath(_recordings.pathOf("Song.sar"));
        _song->save();
        _song->clearUndoHistory();
        passTime(0.2);
    }

    // Tries the menu first, then the controls of the front window, and at last sends the step as
    // an action by name. The song is saved afterwards, so that what the step itself has changed
    // isn't blamed on the first control used after it.
    void take(const std::string& step) {
        doAndAnswer([&] {
            if (ZKMenuItem* item = findMenuItem(step))
                return item->performAction();
            for (const ControlUser::Use& use : ControlUser::findUses(getFrontWindow()->getRootView()))
                if (use.name == step)
                    return _user.perform(use);
            program->getApplication()->sendAction(ZKAction::actionWithName(ZKString::createWithUTF8String(step)));
        });
        // A step may bring another document to the front, such as a definition. From then on that
        // one is described, undone and saved.
        if (SXArrangementDocument* document = SXCurrentWork::get()->getCurrentDocument())
            _song = document;
        saveSong();
    }
    // Marks the controls as used without using them, since findNewUse notes each one it returns.
    // In the walk EditorTools, the controls that come with the editor are passed here, and only
    // those that a tool adds are tried.
    void passControls() {
        while (findNewUse()) {
        }
    }
    void useNewControls() {
        selectAll();
        // Searched anew each time, because using a control may replace the views or bring another
        // window to the front.
        while (const std::optional<ControlUser::Use> next = findNewUse()) {
            const std::string name = getFrontWindow()->getTitle()->getUTF8String() + ", " + next->name;
            EXPECT_EQ(findFaults(*next, name), "") << name;
        }
    }

private:
    static ZKRef<ZKAudioProcessor> createReverb() {
        return ZKAudioPlugInDescription::getKnownEffects()
            ->getFirstObject<ZKAudioPlugInDescription>()
            ->createProcessor();
    }
    static ZKWindow* getFrontWindow() { return ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>(); }

    /// Lets the program follow, and answers its questions as it proposes.
    template <class Act>
    void doAndAnswer(Act act) {
        // The 1001st wait throws, so a dialog that Return doesn't close fails the test and doesn't
        // hang it. The handler refers to this local variable, and so is taken away before the
        // method ends.
        int patience = 1000;
        desktop.whenWaitedFor([&] {
            if (--patience < 0)
                throw std::logic_error("The program waits for something that nobody does.");
            desktop.passTime(0.05);
            // Whatever waits for the mouse button to come up can go on, and Return then accepts
            // what a dialog proposes.
            desktop.release(desktop.pointerPosition());
            desktop.pressKey(platform::Key::Enter, u"\r");
        });
        act();
        // Input that the act has only queued, such as the keys of undo, is handled while the
        // answering handler is still in place.
        while (desktop.hasStepsLeft())
            desktop.processInput(platform::Milliseconds(0));
        desktop.whenWaitedFor(nullptr);
        passTime(0.2);
    }
    // Presses Ctrl+Z, as a user would. With ShiftModifier the step is made again.
    void undo(uint8_t modifiers = 0) {
        doAndAnswer([&] {
            desktop.holdModifiers(platform::ControlModifier | modifiers);
            desktop.pressKey(platform::Key::Z, u"z");
            desktop.holdModifiers(0);
        });
    }

    /// So that there is something to change.
    static void selectAll() {
        if (ZKMenuItem* item = findMenuItem("Edit/Select/Select All"))
            item->performAction();
    }
    // Inserting the name succeeds only the first time, so each name is returned once. The window's
    // title isn't part of it: a control of the same name in another window counts as used.
    std::optional<ControlUser::Use> findNewUse() {
        for (const ControlUser::Use& use : ControlUser::findUses(getFrontWindow()->getRootView()))
            if (_used.insert(use.name).second)
                return use;
        return {};
    }
    void saveSong() {
        _song->save();
        _song->clearUndoHistory();
        passTime(0.2);
    }

    // -- Questions

    std::string describeSong() {
        SXArrangement* phrase = _song->getArrangement();
        std::string text = UndoWatch::describe(phrase);
        // Only a definition's description includes the detection parameters. Songs go without
        // them, so saveAndOpen can compare theirs with the plain description of the stored file.
        if (isDefinition())
            for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(phrase->getSourceWaves()))
                text += ArchivedText::of(sourceWave->getDetectSoundfileParameters());
        return text;
    }

    // Uses one control and returns what is wrong, or an empty text. Everything is selected before
    // the song is described, so that no effect of selecting is put down to the control.
    std::string findFaults(const ControlUser::Use& use, const std::string& name) {
        selectAll();
        const std::string before = describeSong();
        // A list of its own, which stays as it is when the control opens windows; those missing
        // from it are closed below.
        const ZKRef<ZKList> windows = ZKList::createWithList(ZKWindow::getOpenWindows());
        doAndAnswer([&] { _user.perform(use); });
        const bool hasChanged = before != describeSong();
        if (std::getenv("CONTROLS"))
            std::printf("%s %s\n", name.c_str(), hasChanged ? "changes the song" : "");
        std::string faults = findStalePictures();
        // For "Mixer, Solo" the descriptions may be equal, and still the document has to count as
        // edited.
        const bool isStep = hasChanged || isUnstoredStep(name);
        if (_song->isDocumentEdited() != isStep)
            faults += isStep ? UndoWatch::compare("\nCounts as no change", before, describeSong())
                             : "\nCounts as a change, and has changed nothing.";
        if (isStep)
            faults += findLostStep(before);
        for (ZKWindow* window : ZKEach<ZKWindow>(ZKList::createWithList(ZKWindow::getOpenWindows())))
            if (!windows->containsObjectIdenticalTo(window))
                window->performClose();
        // The next control finds the song as this one did. Undoing may leave it different from the
        // file that saveAndOpen wrote, so it is saved again.
        while (_song->getUndoManager()->canUndo())
            undo();
        saveSong();
        return faults;
    }
    /// Whether the step is in the file, and can be taken back and made again. Saving a definition ends its steps.
    std::string findLostStep(const std::string& before) {
        std::string faults;
        ZKUndoStackFrame* step = _song->getUndoManager()->getLastUndoFrame();
        if (!step || !step->getActionName() || step->getActionName()->getLength() == 0)
            faults += "\nIts step has no name.";
        if (!isDefinition())
            faults += saveAndOpen();
        // Described after saving, as the state to which making the step again must lead.
        const std::string after = describeSong();
        undo();
        faults += UndoWatch::compare("\nUndone", before, describeSong()) + findStalePictures();
        undo(platform::ShiftModifier);
        faults += UndoWatch::compare("\nMade again", after, describeSong());
        // A song was saved with the step in it, so making it again leads back to the saved state
        // and it must count as unedited. A definition wasn't saved, so it must count as edited.
        if (_song->isDocumentEdited() != isDefinition())
            faults += "\nMade again, it counts as another change.";
        return faults;
    }
    std::string saveAndOpen() {
        doAndAnswer([this] { _song->save(); });
        // Read from the file into a separate arrangement, so the comparison sees only what was
        // stored. Its resources are released after the result has been put together.
        const ZKRef<SXArrangement> stored = SXArrangement::createWithContentsOfFile(_song->getFilePath());
        const ZKScopeExit end([&] { stored->releaseResources(); });
        return (_song->isDocumentEdited() ? "\nSaved, it counts as a change." : "") +
               UndoWatch::compare("\nOpened", describeSong(), UndoWatch::describe(stored));
    }
    bool isDefinition() const { return ZKCast<SXDefArrangementDocument>(_song); }
    static bool isUnstoredStep(const std::string& control) {
        return std::ranges::any_of(unstoredSteps, [&](const auto& step) { return control.starts_with(step.control); });
    }
    static std::string findStalePictures() {
        constexpr int tolerance = 4; // an edge that is drawn in parts may be a little softer where they meet
        std::string faults;
        for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
            if (const std::string place = findStalePicture(window->getRootView(), tolerance); !place.empty())
                faults += "\n" + std::string(window->getTitle()->getUTF8String()) + " shows something old at " + place;
        return faults;
    }

    SampleMidiDevices& _midiDevices = *new SampleMidiDevices; // somebody may still play on them at the exit
    // Declared after the MIDI devices, which it is given, as members are made in this order.
    DesktopTime _time{desktop, _midiDevices};
    SampleRecordings _recordings;
    ZKRef<SXArrangementDocument> _song;
    ControlUser _user{desktop};
    std::set<std::string> _used;
};

// With CONTROLS=1 it tells which ones it has used.
TEST_P(EveryControlTest, IsAStepOfTheSongOrLeavesItAlone) {
    for (const std::string& step : GetParam().way) {
        take(step);
        passControls();
    }
    for (const std::string& step : GetParam().steps) {
        take(step);
        useNewControls();
    }
}

INSTANTIATE_TEST_SUITE_P(Windows, EveryControlTest, testing::ValuesIn(walks));

} // namespace
