/*
 * Lets a simulated user do 150 random steps in the editing program and looks for damage after each
 * of them. The seed decides what he picks, and the test runs each seed in a child process whose
 * exit code tells whether a fault was found. After a step, `followRecordings()` and
 * `followTuningNames()` first drop remembered states that may rightly have changed, and only then
 * are undo, the saved files and now and then a reopened copy compared with what is remembered.
 * These memories are maps with the arrangement as their key. The first fault ends the run, and
 * otherwise the whole history is checked before everything is closed.
 */
#include "Common/Application/Actions/SXCommand.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Application/Surfaces/SXRemoteMixerLogic.h"
#include "Common/Application/Surfaces/SXRemoteMixerMackie.h"
#include "Common/Application/Surfaces/SXRemoteMixerSAC.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/UserInterface/Views/ZTRepresentationView.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerBank.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerDevice.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiMixerActions.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "tests/Common/Application/Application/Colleague.h"
#include "tests/Common/Application/Application/DesktopTime.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/Common/Application/Application/UnreliableDisk.h"
#include "tests/Common/Model/UndoWatch.h"
#include "tests/Orvo/Engine/SampleRecording.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKAudio/PlugIns/SampleEffects.h"
#include "tests/ZKUserInterface/FindView.h"
#include "tests/ZKUserInterface/RandomPerson.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <map>

using namespace std::string_view_literals;

namespace {

// Global because the handler is a plain function without an object. Nobody clears it, as the first
// exception that is seen ends the run.
std::string lastException;

// Even an exception without a reason leaves a text that isn't empty, "Name: ", and so counts as a
// fault.
void noteException(ZKException* exception) {
    lastException = exception->getName()->getUTF8String() + ": " +
                    (exception->getReason() ? exception->getReason()->getUTF8String() : "");
}

/// Tries whatever the editing application offers, and answers each question with one of its buttons.
class RestlessUser : public RandomPerson, private SampleProgram, private ZKFileChooser {
public:
    RestlessUser(uint32_t seed, const std::string& settingsFolder, Colleague& colleague)
        : RandomPerson(desktop, seed), SampleProgram(settingsFolder), _colleague(colleague) {
        // Installed before the program is launched, so that questions for files come to
        // chooseFiles() from the start.
        ZKFileChooser::install(this);
        for (const char* name : {"Keys", "Desk", "Knobs"})
            _midiDevices.plugInInput(name);
        for (const char* name : {"Synthesizer", "Desk"})
            _midiDevices.plugInOutput(name);
        set("SXMaximumUndoLevels", ZKNumber::createWithInt(10000));
        set("SXMidiInMode", ZKNumber::createWithInt(pick(5)));
        // The ports and preferences above have to be there before this, so that the program starts
        // with them.
        launch();
        _time.removeOtherDevices();
        ZKSetUncaughtExceptionHandler(noteException);
        ZKMenu* fileMenu = findMenuItem("File")->getSubmenu();
        fileMenu->removeItem(fileMenu->getLastItem()); // "Quit" would end the test
        // openSong() puts this effect into a mixer track, so it is made known first.
        ZKAudioPlugInDescription::getKnownPlugIns()->addObject(describeEffect("Gain"));
        ZKAudioPlugInDescription::storeKnownPlugIns();
        openSong();
        connectDesk();
        connectKnobs();
        // Comes last, because the callback sends clicks and keys to the program that has been set
        // up above.
        desktop.wheneverLookedFor([this] { doSomethingDuringWork(); });
    }
    ~RestlessUser() override {
        // Both registrations would outlive this object. The handler and the file chooser are taken
        // back before its members go.
        ZKSetUncaughtExceptionHandler(nullptr);
        ZKFileChooser::install(nullptr);
    }

    void doSomething() {
        // What a step releases automatically goes at its end and doesn't pile up over the 150
        // steps.
        const ZKPoolScope autoreleasePool;
        doAndFinish([this] {
            // Only while this is set may doSomethingMeanwhile() slip in notes and controllers. In
            // the time that passes afterwards, nothing more is played by that way.
            _usesBothHands = true;
            pick(30) == 0 ? workInTrouble() : doSomethingHere();
            _usesBothHands = false;
            passTime(0.2); // what he has played has its effect
            // Asked before the repair, which would hide the answer. findUnnoticedChange() then
            // begins again with the files that it finds.
            if (_disk.isGone())
                _savedSongs.clear(); // whatever was saved there is hidden from now on
            _disk.repair();
            _effectFailure.reset();
            // He may have closed the last song. The saved one is opened again, so that the next
            // step has something to work on.
            if (getDocuments()->getCount() == 0)
                program->open({getPathOf("Song.sar")});
        });
    }

    /// Now and then the song moves to a new place, where somebody else opens it. Answers what he finds otherwise.
    std::string findDifferenceOfCopy() {
        // The reference keeps the document alive through saveAs(), which lets events happen while
        // it waits.
        const ZKRef<SXArrangementDocument> song = program->getApplication()->getCurrentDocument();
        if (pick(50) > 0 || !song || ZKCast<SXDefArrangementDocument>(song))
            return {};
        song->getArrangement()->getAudioMixer()->clearSolo(); // which a song doesn't keep
        // chooseFiles() hands out this path for the next question about saving, instead of
        // cancelling or inventing a name.
        _newPlace = getPathOf("Copy " + std::to_string(pick(3)));
        // Whenever saving waits for something, a little time passes and Enter is pressed. Without
        // that, a question would have nobody to answer it.
        desktop.whenWaitedFor([this] {
            desktop.passTime(0.05);
            desktop.pressKey(platform::Key::Enter, u"\r");
        });
        const bool isSaved = song->saveAs();
        desktop.whenWaitedFor(nullptr);
        SXArrangement* phrase = song->getArrangement();
        // There is nothing to compare if the song wasn't saved, has no notes, or relies on
        // analyses that its files don't hold. The colleague would find differences that are no
        // fault.
        if (!isSaved || phrase->getFirstNoteStartTime() >= phrase->getLastNoteEndTime() || !areAnalysesSaved(phrase))
            return {};
        return _colleague.compare(song->getFilePath()->getPosixPath()->getUTF8String(), phrase);
    }

    /// Who corrects a recording's pitch in a window of its own corrects it in all songs, with no step of theirs. When
    /// one of them is saved, all go on with the copy beside it. What they were before says no more.
    void followRecordings() {
        for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments())) {
            SXArrangement* phrase = document->getArrangement();
            Recordings present;
            for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(phrase->getSourceWaves()))
                present.emplace_back(sourceWave->getSoundFilePath()->getPosixPath()->getUTF8String(),
                                     sourceWave->getPitchTable());
            // The new state is stored and the old one compared in one go. A song seen for the
            // first time has an empty entry, so its recordings count as changed.
            if (std::exchange(_recordings[phrase], present) == present)
                continue;
            // All three memories describe the song with its former pitches. An empty `_songText`
            // keeps findLostWork() from comparing with the song's beginning.
            _undoWatch.forget(phrase);
            _savedSongs.erase(phrase);
            if (document == _song)
                _songText.clear();
        }
    }
    /// Saving a song gives a changed tuning a name that no other one has, with no step of his.
    void followTuningNames() {
        for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments())) {
            SXArrangement* phrase = document->getArrangement();
            const std::string name = phrase->getToneScale()->getScaleName()->getUTF8String();
            // Only the undo memory is dropped. A name first seen differs from the empty entry,
            // which forgets a song as well.
            if (std::exchange(_tuningNames[phrase], name) != name)
                _undoWatch.forget(phrase);
        }
    }
    /// Answers what can't be taken back or made again, of the last step or of all. Where a definition is edited, the
    /// notes stand as each tool needs them.
    std::string findLostStep() {
        // Faults of all songs are joined into one text, and an empty text means that none was
        // found.
        std::string fault;
        // A step that switches registration off and doesn't switch it on again would let later
        // edits pass unrecorded. Definitions are asked too, unlike in the comparison below.
        for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments()))
            if (document->getArrangement()->getUndoManager()->isUndoRegistrationDisabled())
                fault += "What comes next can't be taken back.";
        for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments()))
            if (!ZKCast<SXDefArrangementDocument>(document))
                fault += _undoWatch.findLostStep(document->getArrangement());
        return fault;
    }
    /// A song that counts as unchanged is what its file holds: as it was when that was written.
    std::string findUnnoticedChange() {
        std::string fault;
        for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments())) {
            // An edited document may differ from its file, and without a file there is nothing
            // that it should equal.
            ZKFilePath* path = document->getFilePath();
            if (ZKCast<SXDefArrangementDocument>(document) || !path || !path->isFile() || document->isDocumentEdited())
                continue;
            const auto time = std::filesystem::last_write_time(path->getPosixPath()->getUTF8String());
            const std::string text = UndoWatch::describe(document->getArrangement());
            // A new entry has a default time, which a real file hardly shares, so the first visit
            // normally just stores the text.
            SavedSong& saved = _savedSongs[document->getArrangement()];
            // With the same file time as in the step before, the song has to read the same. If
            // text A was stored and B is found, something changed without marking the song as
            // edited. A newer file only replaces the entry.
            if (saved.time == time)
                fault += UndoWatch::compare("Counts as unchanged", saved.text, text);
            saved = {time, text};
        }
        return fault;
    }
    std::string findLostWork() {
        std::string fault;
        for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments())) {
            if (ZKCast<SXDefArrangementDocument>(document))
                continue;
            SXArrangement* phrase = document->getArrangement();
            fault += _undoWatch.findLostWork(phrase);
            // The text was taken before the step "Begin". It can be compared only if the history
            // reaches back that far and the text hasn't been dropped by followRecordings().
            if (document == _song && !_songText.empty() && isWholeHistory(phrase->getUndoManager()))
                fault += UndoWatch::compare("The song", _songText, UndoWatch::describe(phrase));
        }
        return fault;
    }

    /// Answers what is left.
    std::string closeEverything() {
        // Held beyond the closing so that its retain count can still be read. This reference is
        // then the only one that should be left.
        const ZKRef<SXArrangement> phrase = _song->getArrangement();
        _song = nullptr;
        // The loop below ends when no window is visible. A minimized one would be overlooked and
        // then reported as open.
        for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
            window->getRootView()->getPlatformWindow()->setMinimized(false);
        // A window may refuse to close or ask a question first, so it is tried again, but at most
        // 1000 times, so that a stubborn one gives a report and not an endless run.
        for (int32_t patience = 1000; patience > 0 && !desktop.visibleWindows().empty(); --patience)
            doAndFinish([this] {
                closeWindow();
                passTime(0.1);
            });
        std::string report;
        for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
            report += std::string(window->getTitle()->getUTF8String()) + " is open. ";
        if (getDocuments()->getCount() > 0)
            report += "A document is open. ";
        ZKRunPostEventProcessing(nullptr); // views that want to be drawn stay until then
        // The order matters for the count below: views, the program, waiting notifications and the
        // pool may each hold the phrase, and all have to let go before it is read.
        program = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        pool->drain();
        // One reference is the local one above, so a count of 2 already means that somebody else
        // kept it.
        if (phrase->getRetainCount() > 1)
            report += "Somebody keeps the phrase. ";
        return report;
    }

private:
    using Recordings = std::vector<std::pair<std::string, SXFrameTable>>; ///< where they lie, and their pitches
    // The file's time says which version of the file the text belongs to.
    struct SavedSong {
        std::filesystem::file_time_type time;
        std::string text;
    };
    // Used when the knobs are set up and again when one is moved, so that each number played has a
    // mapping.
    static constexpr int32_t knobCount = 24;

    std::string getPathOf(const std::string& name) const {
        return recordings.pathOf(name)->getPosixPath()->getUTF8String();
    }
    /// Otherwise others find older or newer ones. What is corrected in a window of its own is heard here at once.
    static bool areAnalysesSaved(SXArrangement* phrase) {
        // One edited definition among the open documents is enough to refuse, whatever song it
        // belongs to.
        for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments()))
            if (ZKCast<SXDefArrangementDocument>(document) && document->isDocumentEdited())
                return false;
        SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
        // An analysis that is still unwritten, or whose file somebody else has replaced, would
        // give the colleague other pitches than those in memory.
        for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(phrase->getSourceWaves()))
            if (sourceWave->needsSXDWrite() || pool->isSXDFileSavedByOthers(sourceWave))
                return false;
        return true;
    }

    void openSong() {
        recordings.write("Voice.wav", {57, 60, 62, 64});
        recordings.write("Loop.wav", {40, 40, 52, 40});
        recordings.write("Long.wav", {57, 59, 60, 62, 64, 65, 67, 69, 57, 59, 60, 62, 64, 65, 67, 69});
        program->open({});
        // In about half of the runs a second saved song uses the same recording, so that a change
        // of "Voice.wav" reaches more than one document.
        if (toss())
            saveSongWithSameRecording();
        // The first document is the one opened above. The song with the same recording, if there
        // is one, was added behind it.
        _song = getDocuments()->getFirstObject<SXArrangementDocument>();
        for (const char* name : {"Voice.wav", "Loop.wav"})
            _song->importSoundFile(recordings.pathOf(name));
        SXArrangement* phrase = _song->getArrangement();
        phrase->addNewTrack();
        ZKAudioMixer* mixer = phrase->getAudioMixer();
        mixer->getTrackAtIndex(1)->getInsertAtIndex(0)->setProcessor(
            ZKAudioPlugInDescription::getKnownPlugInWithIdentifier("Tarvinox Reverb"_zk)->createProcessor());
        mixer->getTrackAtIndex(2)->getInsertAtIndex(0)->setProcessor(describeEffect("Gain")->createProcessor());
        mixer->updateFreeSlots();
        // With a path already set, save() has a place to write to. Clearing the history afterwards
        // makes "Begin" its first step.
        _song->setFilePath(recordings.pathOf("Song.sar"));
        _song->save();
        _song->clearUndoHistory();
        // Of the three values, 0 opens nothing, 1 shows the editor and 2 opens the one for
        // definitions.
        if (const int32_t editor = pick(3); editor > 0)
            findMenuItem(editor == 1 ? "Window/Show Editor" : "Definition/Open SXD Editor...")->performAction();
        // Must come before the text is taken. This first call finds the recordings new and would
        // clear `_songText` again.
        followRecordings();
        _songText = UndoWatch::describe(phrase);
        // A small edit to give the history a named first step. isWholeHistory() looks for that
        // name, and undoing it leads back to `_songText`.
        phrase->_setArrPortamentoTime(0.1F);
        _song->getUndoManager()->setActionName("Begin"_zk);
        _song->getUndoManager()->closeCurrentFrame();
    }
    /// It stays open, beside the one that he works on.
    void saveSongWithSameRecording() {
        findMenuItem("File/New Arrangement")->performAction();
        // The new document stands last in the list, which is how it is found here.
        auto* song = getDocuments()->getLastObject<SXArrangementDocument>();
        song->importSoundFile(recordings.pathOf("Voice.wav"));
        song->setFilePath(recordings.pathOf("Other.sar"));
        song->save();
        song->clearUndoHistory();
    }
    // One of three kinds of desk is chosen by the seed. It listens and answers at ports of the
    // same name, which the constructor has plugged in both ways.
    void connectDesk() {
        const ZKRef<SXRemoteMixerCtrl> desks[] = {ZKNew<SXRemoteMixerMackie>(), ZKNew<SXRemoteMixerLogic>(),
                                                  ZKNew<SXRemoteMixerSAC>()};
        SXRemoteMixerCtrl* desk = desks[pick(std::size(desks))];
        desk->setMidiSourceIdentifier("Desk"_zk);
        desk->setMidiDestinationIdentifier("Desk"_zk);
        connect(desk);
    }
    /// Each has learned a command, and every other one is a key.
    void connectKnobs() {
        const ZKRef<ZKMidiControllerDevice> knobs = ZKNew<ZKMidiControllerDevice>();
        knobs->setMidiSourceIdentifier("Knobs"_zk);
        for (int32_t number = 0; number < knobCount; ++number) {
            const SXCommand& command = pickCommand();
            // The row has to be added before it is fetched, as `number` serves both as the index
            // of the row and as the number of the controller or note.
            knobs->addMappingRow();
            ZKMidiControllerMapping* knob = knobs->getCurrentBank()->getMappings()[number];
            // Even numbers are controllers and odd ones are keys. moveOnDesk() relies on the same
            // rule when it chooses the status byte.
            knob->setMidiEventClass(number % 2 == 0 ? ZKMidiControllerMapping::Controller
                                                    : ZKMidiControllerMapping::Note);
            knob->setNoteOrControllerNumber(number);
            knob->setActionName(ZKString::createWithCString(command.name));
            knob->setChannelIndex(pick(3));
            knob->setIndex(pick(3));
            knob->setMinValue(command.minimum);
            knob->setMaxValue(command.maximum);
        }
        connect(knobs);
    }
    static void connect(ZKMidiDevice* device) {
        ZKMidiDevice::addLoadedDevice(device);
        ZKMidiDevice::setDeviceEnabled(device, true);
    }
    /// Who deletes sounds forgets it.
    static bool isWholeHistory(ZKUndoManager* undoManager) {
        ZKList* titles = undoManager->getRedoMenuItemTitles();
        // The last title belongs to the step undone longest ago in the song's order, the very
        // first one. With nothing undone the list is empty, and the answer is no.
        return titles->getCount() > 0 && titles->getLastObject<ZKString>()->isEqual("Redo Begin"_zk);
    }

    static ZKList* getDocuments() { return SXSonopticApplication::getApplication()->getArrangementDocuments(); }

    void doSomethingHere() {
        // One step in thirty closes something, and one in ten of those closes a window of any
        // kind, about one in 300 altogether.
        if (pick(30) == 0)
            return pick(10) == 0 ? closeWindow() : closePanel();
        switch (pick(12)) {
        case 0:
        case 1:
        case 2: return chooseFromMenu();
        case 3:
        case 4: return useCommand(pickFrom(SXGetCommandGroups()));
        // Relies on a group with this title. Its commands get a case of their own, besides the
        // chance they have among all groups.
        case 6: return useCommand(*std::ranges::find(SXGetCommandGroups(), "Tools Commands"sv, &SXCommandGroup::title));
        // The tosses follow one another: a key in half of the cases, the desk in a quarter, and
        // resizing or dropping in an eighth each.
        case 5: return toss() ? playKey() : toss() ? useDesk() : toss() ? resizeWindow() : dropSound();
        case 7: return pick(4) == 0 ? recordTake() : doAnything();
        default: return doAnything();
        }
    }

    /// That is over with his next step.
    void workInTrouble() {
        switch (pick(4)) {
        // The amount is 0, 20000 or 40000, so that writing fails at once or somewhere on the way.
        case 0: _disk.fillUp(static_cast<rlim_t>(pick(3)) * 20000); break;
        case 1: _disk.pullOut(toss()); break;
        // One more than the last opcode, since pick() stays below its argument and effStopProcess
        // is meant to be included.
        case 2: _effectFailure.emplace(pick(effStopProcess + 1)); break;
        default: _colleague.edit(getPathOf(toss() ? "Song.sar" : "Other.sar"));
        }
        // Saving right away in half of the cases makes it likely that the trouble is met before
        // doSomething() repairs it.
        toss() ? perform("ZKSaveDocument") : doSomethingHere();
    }
    /// Over whatever is there.
    void recordTake() {
        const SXArrangement* phrase = program->getApplication()->getCurrentArrangement();
        // The index goes up to 2, and a song with fewer tracks gives none. Then the step does
        // nothing.
        SXTrack* track = phrase ? phrase->getTrackAtIndex(pick(3)) : nullptr;
        if (!track)
            return;
        track->getMixerTrack()->setIsRecording(true);
        perform("SXToggleRecordingAction");
        perform("SXStartPlayingAction");
        // One to three stretches of 0.7, each followed by a chance to interfere, before the
        // recording is stopped.
        for (int more = 1 + pick(3); more > 0; --more) {
            passTime(0.7);
            doSomethingMeanwhile();
        }
        perform("SXStopPlayingAction");
    }
    void perform(const char* name) {
        program->getApplication()->sendAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
    }

    const SXCommand& pickCommand() {
        const SXCommand& command = pickFrom(pickFrom(SXGetCommandGroups()).commands);
        // Quitting would end the test, so another command is drawn. The comparison is by text and
        // not by pointer, thanks to the string view.
        return command.name == "ZKTerminateApplication"sv ? pickCommand() : command;
    }
    /// By a controller, as each may have one.
    void useCommand(const SXCommandGroup& group) {
        const SXCommand& command = pickFrom(group.commands);
        if (command.name == "ZKTerminateApplication"sv)
            return;
        const ZKRef<ZKAction> action = ZKAction::actionWithName(ZKString::createWithCString(command.name));
        // The command receives only the values that its traits ask for. The random numbers are
        // drawn in any case, as they are arguments, so the later course doesn't depend on the
        // traits.
        const auto add = [&](SXCommand::Trait trait, ZKString* key, ZKNumber* number) {
            if (command.traits & trait)
                action->getUserInfo()->setObjectForKey(number, key);
        };
        // One of eleven steps from 0 to 1, so both limits can be hit exactly. In a range from -1
        // to 1, a part of 0.3 gives -0.4.
        const float part = static_cast<float>(pick(11)) / 10;
        add(SXCommand::Value, "value"_zk,
            ZKNumber::createWithFloat(command.minimum + part * (command.maximum - command.minimum)));
        add(SXCommand::Channel, "channel"_zk, ZKNumber::createWithInt(pick(3)));
        add(SXCommand::Index, "index"_zk, ZKNumber::createWithInt(pick(3)));
        add(SXCommand::HearsRelease, "keyPressed"_zk, ZKNumber::createWithBool(toss()));
        // The mixer's own actions are handled by this call. What it declines goes to the
        // application like any other action.
        if (!ZKPerformMidiMixerAction(action))
            program->getApplication()->sendAction(action);
    }
    /// Whatever he is in the middle of.
    void playAlong() {
        if (toss())
            return moveOnDesk();
        // A single press or release without its counterpart, so a key may stay down or be released
        // that was never pressed. Keys lie between 48 and 72.
        _midiDevices.play("Keys",
                          {static_cast<uint8_t>(toss() ? 0x90 : 0x80), static_cast<uint8_t>(48 + pick(25)), 100});
    }
    void playKey() {
        const auto key = static_cast<uint8_t>(48 + pick(25));
        _midiDevices.play("Keys", {0x90, key, 100});
        // In the other half of the cases, press and release come without any time between them.
        if (toss())
            passTime(0.2);
        _midiDevices.play("Keys", {0x80, key, 0});
        passTime(0.2); // before the next step is looked at
    }
    /// Buttons, knobs and faders.
    void useDesk() {
        // Counts down to 0 inclusive, which makes one to four moves.
        for (int more = pick(4); more >= 0; --more)
            moveOnDesk();
        passTime(0.2); // faders that move quickly are followed a moment later
    }
    void moveOnDesk() {
        constexpr int kinds[] = {0x90, 0xB0, 0xE0};
        // Adds a random offset below `count` to the first value. For a status byte of 0xB0 and a
        // count of 16 this gives 0xB0 to 0xBF, one for each channel. The bytes in braces are drawn
        // from left to right, so a seed gives the same message each time.
        const auto pickByte = [this](int from, size_t count) { return static_cast<uint8_t>(from + pick(count)); };
        if (toss())
            return _midiDevices.play("Desk", {pickByte(kinds[pick(3)], 16), pickByte(0, 128), pickByte(0, 128)});
        // This must fit the mapping of connectKnobs(): an even number is sent as a controller and
        // an odd one as a note. With a count of 1, pickByte() just turns the number into a byte.
        const int number = pick(knobCount);
        _midiDevices.play("Knobs",
                          {static_cast<uint8_t>(number % 2 == 0 ? 0xB0 : 0x90), pickByte(number, 1), pickByte(0, 128)});
    }
    void resizeWindow() {
        // pickWindow() needs at least one window, so its callers ask first.
        if (ZKWindow::getOpenWindows()->getCount() > 0)
            desktop.resizeByHand(*pickWindow()->getRootView()->getPlatformWindow(), pick(1600), pick(1000));
    }
    void dropSound() {
        dropFile(recordings.pathOf(toss() ? "Voice.wav" : "Loop.wav")->getPosixPath()->getUTF8String());
    }

    void chooseFromMenu() {
        // Many commands work on a selection. Without this they would often find nothing to do.
        if (toss())
            findMenuItem("Edit/Select/Select All")->performAction();
        ZKMenu* menu = program->getApplication()->getMainMenu();
        // Goes down a random path until it meets an item without a submenu. An empty menu on the
        // way ends the walk with nothing chosen.
        while (menu->getNumberOfItems() > 0) {
            // The reference keeps the item alive, even if its own action rebuilds the menu.
            const ZKRef<ZKMenuItem> item = menu->getItemAtIndex(pick(menu->getNumberOfItems()));
            if (!item->hasSubmenu()) {
                // Whether an item is enabled may have changed since the menu was last shown, so it
                // is brought up to date before it is asked.
                item->update();
                if (item->isEnabled())
                    item->performAction();
                return ZKEndCommand(); // as after a click
            }
            menu = item->getSubmenu();
        }
    }
    void closeWindow() {
        if (ZKWindow::getOpenWindows()->getCount() > 0)
            pressCloseButton(pickWindow());
    }
    /// The song stays open.
    void closePanel() {
        // Each panel gets a toss, so perhaps none is closed. The function returns after the first
        // one, as closing changes the windows that it is walking through.
        for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
            if (window->isPanel() && toss())
                return pressCloseButton(window);
    }
    void pressCloseButton(ZKWindow* window) { desktop.pressCloseButton(*window->getRootView()->getPlatformWindow()); }
    template <class T>
    T& pickFrom(std::span<T> things) {
        // The span mustn't be empty, since there would be no index to pick.
        return things[static_cast<size_t>(pick(things.size()))];
    }
    ZKWindow* pickWindow() {
        ZKList* windows = ZKWindow::getOpenWindows();
        return windows->getObjectAtIndex<ZKWindow>(pick(windows->getCount()));
    }

    /// Mostly on something that is there to be used.
    platform::PixelPoint pickPoint() override {
        ZKWindow* front = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        // Without a window, or once in eight times, the point may lie anywhere.
        if (!front || pick(8) == 0)
            return RandomPerson::pickPoint();
        // The front window is taken in half of the cases, and otherwise any, which may be the
        // front one again.
        ZKRootView* rootView = (toss() ? front : pickWindow())->getRootView();
        auto* notes = toss() ? findView<ZTRepresentationView>(rootView) : nullptr;
        const ZTDisplayRep* melody = notes ? notes->getCurrentRepresentation() : nullptr;
        // Without a view of notes, or with no notes in it, some other view of the window is taken.
        if (!melody || melody->getSubRepresentations().empty())
            return pickPointIn(pickView(rootView));
        return pickPointIn(notes, pickFrom(std::span(melody->getSubRepresentations()))->getBounds());
    }

    /// While it shows how far it has come. Nobody is meant to reach anything but the way out.
    void doSomethingDuringWork() {
        // The desktop may call this even after closeEverything() has let the program go, hence the
        // first test. After that it acts only while a modal window is up, and then once in four
        // times.
        if (!program || !program->getApplication()->isRunningModally() || pick(4) > 0)
            return;
        switch (pick(4)) {
        case 0: return closeWindow();
        case 1: return type();
        case 2: return turnWheel();
        default: return desktop.click(pickPoint());
        }
    }
    /// Nothing but the question's own window may take it.
    void doSomethingMeanwhile() override {
        // Playing needs no focus, so it is tried before anybody asks whether a modal window is
        // open.
        if (_usesBothHands && pick(6) == 0)
            return playAlong();
        if (!program->getApplication()->isRunningModally() || toss())
            return RandomPerson::doSomethingMeanwhile();
        // Any window may be chosen here, also one behind the question. The program has to
        // withstand a close button or a dropped file that comes at the wrong time.
        if (toss())
            closeWindow();
        else
            dropSound();
    }
    void leave() override {
        ZKWindow* question = program->getApplication()->getModalWindow();
        // Once in four times he leaves a question in the general way. Otherwise he clicks one of
        // the buttons that findButtons() has collected.
        if (!question || pick(4) == 0)
            return RandomPerson::leave();
        std::vector<ZKButton*> buttons;
        findButtons(question->getRootView(), buttons);
        if (buttons.empty())
            return RandomPerson::leave();
        desktop.click(pickPointIn(pickFrom(std::span(buttons))));
    }
    static void findButtons(ZKView* view, std::vector<ZKButton*>& buttons) {
        if (auto* button = ZKCast<ZKButton>(view))
            buttons.push_back(button);
        // Goes on below a button too, so nested ones are found at any depth.
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            findButtons(subview, buttons);
    }

    std::vector<std::string> chooseFiles(const ZKFileQuestion& question) override {
        // An empty answer means that he cancels. That is ruled out while findDifferenceOfCopy()
        // waits for its copy to be saved.
        if (_newPlace.empty() && pick(4) == 0)
            return {};
        if (question.kind == ZKFileQuestion::ChooseFolder)
            return {folder.path()};
        // Taking the path empties it, so it answers one question only, and later ones get a random
        // name again.
        if (question.kind == ZKFileQuestion::SaveFile && !_newPlace.empty())
            return {std::exchange(_newPlace, {})};
        if (question.kind == ZKFileQuestion::SaveFile)
            return {folder / ("Saved " + std::to_string(pick(3)))};
        // "Other.sar" exists only in runs that saved a second song or have written it since, so he
        // may also choose a file that isn't there.
        constexpr const char* names[] = {"Voice.wav", "Loop.wav", "Long.wav", "Song.sar", "Other.sar"};
        return {recordings.pathOf(names[pick(std::size(names))])->getPosixPath()->getUTF8String()};
    }

    SampleMidiDevices& _midiDevices = *new SampleMidiDevices; // somebody may still play on them at the exit
    DesktopTime _time{desktop, _midiDevices};
    // Has to stand before `_disk`, whose initializer asks getPathOf() for the folder of these
    // recordings.
    SampleRecordings recordings;
    UnreliableDisk _disk{std::filesystem::path(getPathOf("Song.sar")).parent_path()};
    std::optional<EffectFailure> _effectFailure;
    Colleague& _colleague;
    std::string _newPlace; ///< for his next answer
    // Each undo and redo of the watch runs through doAndFinish(), just like a step of the user.
    UndoWatch _undoWatch{[this](const auto& undoOrRedo) { doAndFinish(undoOrRedo); }};
    // Keeps the first song alive even when its windows are closed. closeEverything() gives it up
    // before it counts references.
    ZKRef<SXArrangementDocument> _song;
    std::string _songText;
    bool _usesBothHands = false;
    std::map<SXArrangement*, SavedSong> _savedSongs;
    std::map<SXArrangement*, Recordings> _recordings;
    std::map<SXArrangement*, std::string> _tuningNames;
};

/// Answers the first fault.
std::string useProgram(uint32_t seed) {
    // Destroyed in reverse order: the user goes first, then the colleague that he refers to, and
    // last the folder with the settings of both.
    const TestFolder settings;
    Colleague colleague(settings.path());
    RestlessUser user(seed, settings.path(), colleague);
    for (int step = 0; step < 150; ++step) {
        user.doSomething();
        user.followRecordings();
        user.followTuningNames();
        // All four texts are made, from left to right, before the first is looked at. The
        // comparison with a copy comes last because it may save the song under another path.
        for (const std::string& fault :
             {lastException, user.findLostStep(), user.findUnnoticedChange(), user.findDifferenceOfCopy()})
            if (!fault.empty())
                return "Step " + std::to_string(step) + ": " + fault;
    }
    // Needs the documents open, so it comes before closing. If work was lost, nothing is closed by
    // hand any more.
    const std::string lostWork = user.findLostWork();
    return lostWork.empty() ? user.closeEverything() : lostWork;
}

uint32_t getNumber(const char* name, uint32_t otherwise) {
    const char* text = std::getenv(name);
    // A text that isn't a number becomes 0 and not the default.
    return text ? static_cast<uint32_t>(std::atoi(text)) : otherwise;
}

/// Each seed has a process of its own. USER_SEEDS=1000 runs it as long as that, and USER_FIRST_SEED=17 begins there.
class SXProgramFuzzTest : public testing::TestWithParam<uint32_t> {};

TEST_P(SXProgramFuzzTest, GivesBackAllThatSomebodyTries) {
    setenv("PATH", "", 1); // the pages that the application opens stay closed
    // Runs in the child process. The fault is written to its error output, and the exit code is 0
    // only if there was none.
    const auto useOnce = [] {
        const std::string fault = useProgram(GetParam());
        std::fputs(fault.c_str(), stderr);
        std::exit(!fault.empty());
    };
    // The empty pattern accepts whatever the child has printed, so the exit code alone decides.
    EXPECT_EXIT(useOnce(), testing::ExitedWithCode(0), "");
}

// Initialized before the line below uses it, as both stand in the same file in this order.
const uint32_t firstSeed = getNumber("USER_FIRST_SEED", 1);
// The end isn't included. By default the seeds are 1 and 2, and a first seed of 17 with a count of
// 3 gives 17, 18 and 19.
INSTANTIATE_TEST_SUITE_P(Seed, SXProgramFuzzTest, testing::Range(firstSeed, firstSeed + getNumber("USER_SEEDS", 2)));

} // namespace
