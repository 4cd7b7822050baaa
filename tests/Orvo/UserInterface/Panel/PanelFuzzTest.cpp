#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Orvo/UserInterface/Application/OVWindowServices.h"
#include "tests/Common/Model/UndoWatch.h"
#include "tests/Orvo/UserInterface/SamplePanel.h"
#include "tests/ZKUserInterface/RandomPerson.h"
#include "tests/ZKUserInterface/StalePicture.h"

#include <atomic>
#include <cstdlib>
#include <gtest/gtest.h>
#include <mutex>
#include <thread>

namespace {

std::string lastException;

void noteException(ZKException* exception) {
    lastException = exception->getName()->getUTF8String() + ": " +
                    (exception->getReason() ? exception->getReason()->getUTF8String() : "");
}

/// Asks for sound without a pause, and plays some keys itself.
class RestlessHost {
public:
    explicit RestlessHost(SampleInstrument& instrument, uint32_t seed)
        : _instrument(instrument), _thread([this, seed] { play(seed); }) {}
    ~RestlessHost() {
        _isDone = true;
        _thread.join();
    }

    void setTempo(double tempo) {
        const std::lock_guard lock(_mutex);
        _instrument.setTempo(tempo);
        _instrument.play(512);
    }
    /// While somebody has this, the instrument is his, and silent.
    std::unique_lock<std::mutex> pause() {
        std::unique_lock<std::mutex> lock(_mutex);
        _instrument.play(longestNote + 4096); // what it has pressed, it releases, and that fades
        return lock;
    }

private:
    static constexpr int32_t longestNote = 20000;

    void play(uint32_t seed) {
        std::mt19937 random(seed);
        while (!_isDone) {
            playBuffer(random);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        pause();
    }
    void playBuffer(std::mt19937& random) {
        const ZKPoolScope pool;
        const std::lock_guard lock(_mutex);
        if (random() % 50 == 0) {
            const auto key = static_cast<int32_t>(36 + random() % 37);
            _instrument.noteOn(key);
            _instrument.noteOff(key, static_cast<int32_t>(random() % longestNote));
        }
        _instrument.play(512);
    }

    SampleInstrument& _instrument;
    std::atomic<bool> _isDone = false;
    std::mutex _mutex;
    std::thread _thread;
};

/// Tries whatever the panel offers. Meanwhile the host loads other programs, and closes the panel when it likes.
class RandomMusician : public RandomPerson, public ZKFileChooser {
public:
    RandomMusician(SamplePanel& panel, RestlessHost& host, uint32_t seed)
        : RandomPerson(panel.desktop, seed), _panel(panel), _host(host) {
        ZKFileChooser::install(this);
        _panel.product.write("Bad.vspd", "no program");
        for (const char* name : {"Beats", "Melodies"})
            std::filesystem::copy(SampleSoundbanks::get().pathOf(name)->getPosixPath()->getUTF8String(),
                                  _panel.product.folder / (std::string(name) + " 2.vaspen"));
        fillKeys();
        _programs.push_back(_panel.instrument->getParameterState());
    }
    ~RandomMusician() override { ZKFileChooser::install(nullptr); }

    void doSomething() {
        doAndFinish([this] {
            if (!_panel.controller)
                openPanel();
            pick(20) == 0 ? letHostAct() : pick(40) == 0 ? dropFile(pickFile()) : doAnything();
            _panel.idle();
        });
    }

    /// The panel hears of what the host has done since it was idle last.
    void followHost() {
        _panel.instrument->updateWhileIdle();
        if (!_panel.editor.isOpen())
            return;
        _panel.controller->idle();
        if (auto* notes = _panel.find<OVEditorView>())
            notes->showPlayPosition(); // as a timer does many times a second
    }

    /// Answers what can't be taken back or made again of the phrase that is shown.
    std::string findLostWork() {
        followHost();
        auto* notes = _panel.editor.isOpen() ? _panel.find<OVEditorView>() : nullptr;
        const ZKRef<SXArrangement> phrase = notes ? notes->getArrangement() : nullptr;
        if (!phrase || !phrase->getUndoManager())
            return {};
        std::string fault = _undoWatch.findLostWork(phrase);
        notes->performAction(ZKAction::actionWithName("ZKUndo"_zk)); // nothing is left, but the editor catches up
        return fault;
    }

    /// Answers what the next session would play otherwise.
    std::string findLostSound() {
        const int32_t key = _panel.controller && _panel.controller->getSelectedKeyMapping()
                                ? _panel.controller->getSelectedKeyMapping()->getKey()
                                : pickKey();
        return _panel.instrument->isAnyKeyDown() ? "" : _panel.instrument.findDifferenceInReopenedSession(key);
    }
    /// Answers what the panel shows that isn't so.
    std::string findStalePicture() {
        constexpr int tolerance = 4; // an edge that is drawn in parts may be a little softer where they meet
        const bool isStill = _panel.editor.isOpen() && !_panel.editor.getRootView()->isEditing(); // no caret blinks
        return isStill ? ::findStalePicture(_panel.editor.getRootView(), tolerance) : std::string();
    }

private:
    int32_t pickKey() {
        return OVProcessorController::lowestKey +
               pick(OVProcessorController::highestKey - OVProcessorController::lowestKey + 1);
    }
    /// What was asked for last may still have something to say.
    void openPanel() {
        _panel.open();
        if (!_panel.controller)
            return;
        _panel.controller->selectKey(pickKey());
        _panel.selectTab(pick(3));
    }
    void fillKeys() {
        for (int32_t key = OVProcessorController::lowestKey; key <= OVProcessorController::highestKey; ++key) {
            ZKList* soundbanks = _panel.controller->getSoundbanks();
            auto* soundbank = soundbanks->getObjectAtIndex<OVSoundbank>(key % 2);
            ZKString* path = soundbank->getTitle()->isEqual("Melodies"_zk) ? "/Rise.wav"_zk : "/Riffs/Deep.wav"_zk;
            _panel.instrument.getProgram()->setPhraseForKey(
                OVNewPhraseWithFilePath(soundbank->openFileArchive()->getFilePathForPosixPath(path)), key);
        }
        _panel.controller->updateAllControls();
    }

    void letHostAct() {
        switch (pick(6)) {
        case 0: return _panel.close();
        case 1: return _programs.push_back(_panel.instrument->getParameterState());
        case 2: return _panel.instrument->setParameterState(_programs[static_cast<size_t>(pick(_programs.size()))]);
        case 3: return _panel.instrument->setParameterValue(static_cast<float>(pick(11)) / 10, pick(8));
        case 4: return _host.setTempo(60 + pick(120));
        default: return _panel.idle();
        }
    }
    void doSomethingMeanwhile() override {
        if (pick(16) == 0)
            letHostAct();
        else
            RandomPerson::doSomethingMeanwhile();
    }

    /// Alerts want an answer.
    void leave() override {
        RandomPerson::leave();
        if (const ZKRef<ZKWindow> alert = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()) {
            alert->makeKeyAndOrderFront();
            _panel.desktop.pressKey(platform::Key::Enter, u"\r");
        }
    }

    /// Mostly on something that is there to be used.
    platform::PixelPoint pickPoint() override {
        if (pick(8) == 0 || !_panel.editor.isOpen())
            return RandomPerson::pickPoint();
        if (ZKWindow* alert = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>())
            return pickPointIn(pickView(alert->getRootView()));
        if (ZKViewController* sheet = _panel.editor.getRootView()->getSheetController(); sheet && pick(8) > 0)
            return pickPointIn(pickView(sheet->getView()));
        auto* notes = _panel.find<OVEditorView>();
        if (notes && notes->getRootView() && notes->getCurrentRepresentation() && toss())
            return pickNote(notes);
        return pickPointIn(toss() ? pickView(_panel.editor.getRootView()) : _panel.editor.getRootView());
    }
    platform::PixelPoint pickNote(OVEditorView* view) {
        ZKList* notes = view->getFirstShownMelody()->getMelodyNotes();
        ZTDisplayRep* note =
            notes->getCount() == 0
                ? nullptr
                : view->getCurrentRepresentation()->findSubRepresentation(
                      notes->getObjectAtIndex<SXMelodyNote>(pick(notes->getCount())), OVEditorNoteRepType);
        if (!note)
            return pickPointIn(view);
        return pickPointIn(view, note->getBounds());
    }

    std::vector<std::string> chooseFiles(const ZKFileQuestion& question) override {
        if (pick(4) == 0)
            return {};
        if (question.kind == ZKFileQuestion::SaveFile)
            return {_panel.product.folder / ("Saved " + std::to_string(pick(3)))};
        return {pickFile()};
    }
    std::string pickFile() {
        std::vector<std::string> files;
        for (const auto& file : std::filesystem::directory_iterator(_panel.product.folder.path()))
            if (file.is_regular_file())
                files.push_back(file.path());
        std::ranges::sort(files);
        return files[static_cast<size_t>(pick(files.size()))];
    }

    SamplePanel& _panel;
    RestlessHost& _host;
    /// Meanwhile the host keeps its tempo, and the editor its phrase whatever key is played.
    UndoWatch _undoWatch{[this](const auto& undoOrRedo) {
        undoOrRedo();
        _panel.instrument->updateWhileIdle();
    }};
    std::vector<ZKRef<ZKData>> _programs;
};

uint32_t getNumber(const char* name, uint32_t otherwise) {
    const char* text = std::getenv(name);
    return text ? static_cast<uint32_t>(std::atoi(text)) : otherwise;
}

} // namespace

// PANEL_SEEDS=1000 runs it as long as that, and PANEL_FIRST_SEED=17 begins there. With PANEL_QUESTIONS=1 it asks after
// each step whether the panel shows what is there, and plays what the next session will.
TEST(PanelFuzzTest, NothingThatAMusicianDoesBreaksIt) {
    setenv("PATH", "", 1); // the pages that the panel opens stay closed
    ZKSetUncaughtExceptionHandler(noteException);
    const uint32_t first = getNumber("PANEL_FIRST_SEED", 1);
    const auto questionInterval = static_cast<int>(getNumber("PANEL_QUESTIONS", 50));
    for (uint32_t seed = first; seed < first + getNumber("PANEL_SEEDS", 3); ++seed) {
        SamplePanel panel;
        OVWindowServices services;
        SXModelServices::install(&services);
        {
            RestlessHost host(panel.instrument, seed);
            RandomMusician musician(panel, host, seed);
            for (int step = 0; step < 150; ++step) {
                SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step));
                const ZKPoolScope pool;
                musician.doSomething();
                ASSERT_EQ(lastException, "");
                if (step % questionInterval == questionInterval - 1) {
                    const auto pause = host.pause();
                    musician.followHost();
                    ASSERT_EQ(musician.findStalePicture(), "");
                    ASSERT_EQ(musician.findLostSound(), "");
                }
                ASSERT_EQ(step % 10 == 9 ? musician.findLostWork() : "", "");
            }
            panel.close();
        }
        EXPECT_FALSE(panel.instrument->isAnyKeyDown()) << "seed " << seed;
        if (std::getenv("PANEL_SEEDS"))
            std::fprintf(stderr, "seed %u is done\n", seed);
        SXModelServices::install(nullptr);
    }
    ZKSetUncaughtExceptionHandler(nullptr);
}
