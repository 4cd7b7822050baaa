#include "ZKAudio/UserInterface/PlugIns/ZKAudioProcessorVSTController.h"

#include "Platform/UserInterface/memory/MemoryWindow.h"
#include "ZKAudio/Effects/ZKParametricEqualizer.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/UserInterface/ZKAudioEffectPanels.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorPanel.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "tests/BuiltFiles.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKAudio/Mixer/SampleDocument.h"
#include "tests/ZKAudio/libraries/TestLibrary.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

#include <array>

using namespace std::literals;
using namespace testing;

namespace {

/// What happens to an effect, and its settings from step to step.
struct Course {
    const char* events;
    std::vector<std::string> history;
};

/// What the user closes, and takes steps back in.
class SongDocument : public ZKDocument {
    ZK_OBJECT(SongDocument, ZKDocument)
public:
    ZKUndoManager* getUndoManager() override { return song->_undoManager; }

    ZKRef<SampleDocument> song;
};
ZK_DESCRIBE(SongDocument);

class ZKAudioProcessorVSTControllerTest : public Test, protected WindowFixture {
protected:
    ZKAudioProcessorVSTControllerTest() {
        ZKUIDLoader::addResourceSearchPath(packet->getRootFilePath());
        ZKThread::getCurrentThread()->setMainThread(true);
        document->song = song;
    }
    ~ZKAudioProcessorVSTControllerTest() override {
        if (ZKAudioProcessorPanel* panel = ZKAudioProcessorPanel::getPanelForProcessor(plugIn))
            panel->getWindow()->close();
        ZKUndoManager::setCurrentUndoManager(nullptr);
        song->_undoManager->removeAllActions();
    }

    ZKWindow* show(const std::string& library) { return show(library, findTestLibrary(library)); }
    ZKWindow* show(const std::string& library, const std::string& path) {
        const ZKRef<ZKAudioPlugInDescription> description = ZKNew<ZKAudioPlugInDescription>();
        description->setBinary(ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(
            ZKAudioPlugInBinary::VST, ZKString::createWithUTF8String(path), nullptr, nullptr));
        description->setTitle(ZKString::createWithUTF8String(library));
        plugIn = ZKCast<ZKAudioVSTPlugIn>(description->createProcessor());
        libraryFile = platform::Library::open(path);
        ZKAudioProcessorPanel::showPanelForProcessor(plugIn, song);
        panelWindow = ZKAudioProcessorPanel::getPanelForProcessor(plugIn)->getWindow();
        panelWindow->displayIfNeeded();
        pass(3); // nobody is quicker
        keepPicture(panelWindow->getRootView()->getPlatformWindow()->picture(), "foreign-effect-" + library);
        return panelWindow;
    }

    /// Something of the effect's own, which a function of that name tells.
    template <class Value>
    Value& inEffect(const char* name) {
        return *reinterpret_cast<Value* (*)()>(libraryFile.find(name))();
    }

    /// What the effect has written since the last call.
    std::string takeLog() { return std::exchange(inEffect<std::string>("getEditorLog"), {}); }

    void passTime() {
        desktop.passTime(0.1);
        ZKEventLoop::getMainLoop().runOnce(0);
    }

    /// The effects have something to do, and then somebody looks.
    void pass(int32_t looks) {
        for (; looks > 0; --looks) {
            ZKAudioVSTPlugIn::idleEditors();
            passTime();
        }
    }

    /// With the mouse, in the window of the effect "Impulse" or "Tied".
    void makeGesture(const std::string& gesture) {
        inEffect<std::string>("getGesture") = gesture;
        pass(1);
    }

    void rename() {
        getNameField()->setStringValue("Mine"_zk);
        getNameField()->sendAction();
        song->_undoManager->closeCurrentFrame();
    }

    void happen(const std::string& event) {
        if (event == "undo")
            document->undo();
        else if (event == "redo")
            document->redo();
        else if (event == "rename")
            rename();
        else
            makeGesture(event);
    }

    /// Of "Impulse" or "Tied", once all has come to rest.
    std::string getSettings() {
        pass(20);
        if (libraryFile.find("getSettings"))
            return inEffect<std::string>("getSettings");
        const std::string state = bytesOf(plugIn->getParameterState());
        return state.substr(state.size() - 7, 2);
    }

    /// What begins with "-" comes as soon after the last event as a hand can, and with "~" before anything has come to
    /// rest.
    void expectSteps(const char* library, const Course& course) {
        SCOPED_TRACE(course.events);
        ZKUndoManager::setCurrentUndoManager(song->_undoManager);
        show(library);
        std::istringstream events(course.events);
        for (std::string event; std::getline(events, event, ',');) {
            const bool isAtOnce = event.starts_with('~');
            const bool isSoon = event.starts_with('-');
            pass(isAtOnce ? 1 : isSoon ? 4 : 20);
            happen(event.substr(isAtOnce || isSoon ? 1 : 0));
        }
        std::vector<std::string> history{getSettings()};
        while (song->_undoManager->canUndo() && history.size() <= course.history.size()) {
            document->undo();
            history.insert(history.begin(), getSettings());
        }
        EXPECT_EQ(history, course.history);
        EXPECT_FALSE(document->isDocumentEdited());
        for (size_t step = 1; step < course.history.size(); ++step)
            document->redo();
        EXPECT_EQ(getSettings(), course.history.back());
        panelWindow->close();
        song->_undoManager->removeAllActions();
    }

    platform::Window* findInnerWindow() {
        for (platform::Window* candidate : desktop.visibleWindows())
            if (static_cast<platform::MemoryWindow*>(candidate)->options().kind == platform::WindowKind::Embedded)
                return candidate;
        return nullptr;
    }
    platform::PixelRect getEffectFrame() {
        return static_cast<platform::MemoryWindow*>(findInnerWindow())->screenFrame();
    }
    platform::PixelPoint getPlaceInEffect() {
        const platform::PixelRect frame = getEffectFrame();
        return {frame.x + 10, frame.y + 10};
    }

    static constexpr platform::PixelPoint inOtherWindow{650, 450};
    static ZKRef<ZKWindow> openOtherWindow() {
        const ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
        window->initWithStyleMask(ZKWindow::DocumentStyle);
        window->setContentRect({600, 400, 100, 100});
        window->show();
        return window;
    }

    template <class T>
    std::vector<T*> findViews(ZKView* view) {
        std::vector<T*> found;
        if (auto* match = ZKCast<T>(view))
            found.push_back(match);
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            for (T* below : findViews<T>(subview))
                found.push_back(below);
        return found;
    }

    ZKMenu* getFileMenu() { return findViewWithTitle<ZKPullDownButton>(panelWindow->getRootView(), "File")->getMenu(); }
    ZKMenu* getProgramMenu() { return findViews<ZKPullDownButton>(panelWindow->getRootView())[1]->getMenu(); }
    ZKTextField* getNameField() { return findViews<ZKTextField>(panelWindow->getRootView()).back(); }
    /// With a star at the current one, and what the field says.
    std::string describePrograms() {
        std::string text;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(getProgramMenu()->getItems()))
            text += (item->isChecked() ? "*" : "") + item->getTitle()->getUTF8String() + " ";
        return text + "| " + getNameField()->getStringValue()->getUTF8String();
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    const ProductLook look;
    ZKRef<ZKFileArchive> packet = ZKFileArchive::createWithFilePath(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket)));
    const ZKAudioEffectPanels effectPanels;
    SampleFileChooser chooser;
    TestFolder folder;
    ZKRef<ZKAudioVSTPlugIn> plugIn;
    platform::Library libraryFile;
    ZKRef<ZKWindow> panelWindow;
    const ZKRef<SampleDocument> song = ZKNew<SampleDocument>();
    const ZKRef<SongDocument> document = ZKNew<SongDocument>();
};

TEST_F(ZKAudioProcessorVSTControllerTest, GivesTheEffectsEditorAWindowWithinOurs) {
    show("Editor");
    EXPECT_EQ(takeLog(), "open ");
    EXPECT_EQ(panelWindow->getContentSize(), (ZKSize{300, 120 + 44}));
    ASSERT_TRUE(findInnerWindow());
    EXPECT_EQ(findInnerWindow()->frame(), (platform::PixelRect{0, 0, 300, 120}));

    desktop.type(u"a");
    desktop.pressKey(platform::Key::Left);
    desktop.pressKey(platform::Key::F1);
    EXPECT_EQ(takeLog(), "down 97,0,0 up 97,0,0 down 0,11,0 up 0,11,0 down 0,40,0 up 0,40,0 ");
    desktop.type(u"b");
    EXPECT_THAT(takeLog(), StartsWith("bigger "));
    EXPECT_EQ(panelWindow->getContentSize(), (ZKSize{320, 200 + 44}));
    EXPECT_EQ(findInnerWindow()->frame(), (platform::PixelRect{0, 0, 320, 200}));

    panelWindow->close();
    EXPECT_EQ(takeLog(), "close ");
    EXPECT_FALSE(findInnerWindow());
    ZKAudioProcessorPanel::showPanelForProcessor(plugIn);
    EXPECT_EQ(takeLog(), "open ");
}

TEST_F(ZKAudioProcessorVSTControllerTest, FitsAroundAnEditorThatCountsTheDotsOfAFineScreen) {
    desktop.setScale({2});
    show("Editor");
    EXPECT_EQ(findInnerWindow()->frame(), (platform::PixelRect{0, 0, 150, 60}));
    desktop.type(u"b");
    EXPECT_EQ(panelWindow->getContentSize(), (ZKSize{160, 100 + 44}));
    EXPECT_EQ(findInnerWindow()->frame(), (platform::PixelRect{0, 0, 160, 100}));
}

// Such as Space, which plays the song, and Delete, which takes its notes away. Effects need not say that they use a
// key.
TEST_F(ZKAudioProcessorVSTControllerTest, LeavesShortCutsToATextThatIsWrittenInTheEffectsOwnEditor) {
    window->close(); // else the keys of panels go there
    ZKShortCutHandler* shortCuts = ZKShortCutHandler::getSharedShortCutHandler();
    shortCuts->setKeyForAction(ZKEvent::createKeyEventWithKeyDescription(" "_zk), "ZKCloseWindow"_zk);
    const ZKScopeExit end([&] { shortCuts->setKeyForAction(nullptr, "ZKCloseWindow"_zk); });
    const struct {
        platform::PointerShape pressed;
        std::u16string_view typed;
        bool isShortCut;
        const char* gesture = "";
    } rows[] = {
        {platform::PointerShape::Text, u" ", false},      {platform::PointerShape::Text, u"My \r ", true},
        {platform::PointerShape::Arrow, u" ", true},      {platform::PointerShape::Arrow, u"My ", false},
        {platform::PointerShape::Arrow, u"M\x1B ", true}, {platform::PointerShape::Text, u"My \r ", true, "write"},
    };
    for (const auto& [pressed, typed, isShortCut, gesture] : rows) {
        show("Impulse");
        findInnerWindow()->setPointer(pressed);
        desktop.press(getPlaceInEffect());
        pass(1);
        desktop.release(getPlaceInEffect());
        makeGesture(gesture);
        desktop.type(typed);
        EXPECT_EQ(!panelWindow->isVisible(), isShortCut) << ZKString::createWithCharacters(typed.data(), typed.size());
        panelWindow->close();
    }
}

// It may ask something of its own accord, and wait for the answer.
TEST_F(ZKAudioProcessorVSTControllerTest, LetsTheEffectWorkUnlessThePointerWouldBeKeptFromIt) {
    show("Editor");
    float& task = inEffect<float>("getLatePreset");
    const auto works = [&] {
        task = 0.2f;
        ZKAudioVSTPlugIn::idleEditors();
        return std::exchange(task, -1.0f) < 0;
    };
    bool worksBesideMenu = true;
    desktop.later([&] {
        worksBesideMenu = works();
        desktop.pressKey(platform::Key::Escape, u"\x1b");
    });
    getFileMenu()->popUp({10, 10});
    EXPECT_FALSE(worksBesideMenu);
    EXPECT_TRUE(works());

    bool worksBesideProgress = true;
    desktop.later([&] { worksBesideProgress = works(); });
    const ZKRef<ZKProgressPanel> progress = ZKNew<ZKProgressPanel>();
    progress->begin();
    progress->setProgress(0.1f);
    progress->closeAndDetach();
    EXPECT_FALSE(worksBesideProgress);

    const ZKRef<ZKWindow> otherWindow = openOtherWindow();
    const ZKRef<ZKSlider> fader = ZKNew<ZKSlider>();
    fader->setFrame({0, 0, 100, 20});
    otherWindow->addSubview(fader);
    bool worksBesideFader = false;
    desktop.later([&] {
        EXPECT_TRUE(otherWindow->getRootView()->getPlatformWindow()->holdsPointer());
        worksBesideFader = works();
        desktop.release({650, 410});
    });
    desktop.press({650, 410});
    EXPECT_TRUE(worksBesideFader) << "its meters are looked at";
    otherWindow->close();
}

TEST_F(ZKAudioProcessorVSTControllerTest, RecordsWhatTheUserDoesInTheEffectsOwnEditor) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Editor");
    passTime();
    EXPECT_FALSE(song->_undoManager->isEdited());
    desktop.type(u"8");
    passTime();
    EXPECT_EQ(song->_undoManager->getUndoMenuItemTitle()->getUTF8String(), "Undo Edit Editor");
    desktop.type(u"3");
    passTime();
    EXPECT_EQ(plugIn->getParameterValue(0), 0.3f);
    song->undo();
    EXPECT_EQ(plugIn->getParameterValue(0), 0.8f);
    passTime(); // the effect reports that, too
    song->undo();
    EXPECT_EQ(plugIn->getParameterValue(0), 0.5f);
    passTime();
    EXPECT_FALSE(song->_undoManager->isEdited());

    desktop.type(u"4");
    panelWindow->close();
    song->undo();
    EXPECT_EQ(plugIn->getParameterValue(0), 0.5f);
    EXPECT_FALSE(song->_undoManager->isEdited());
}

TEST_F(ZKAudioProcessorVSTControllerTest, RecordsNothingWhileNobodyTouchesTheEffect) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Editor");
    bool& isMeter = inEffect<bool>("getMeterSwitch");
    const ZKScopeExit end([&] { isMeter = false; });
    const platform::PixelPoint inside = getPlaceInEffect();
    const platform::PixelRect frame = getEffectFrame();
    desktop.movePointer({frame.x + 10, frame.y + frame.height + 10}); // to "File" and the programs
    passTime();
    isMeter = true;
    const auto idle = [&] {
        for (int32_t round = 0; round < 3; ++round) {
            ZKAudioVSTPlugIn::idleEditors();
            passTime();
        }
    };
    pass(120); // until it is known
    EXPECT_NE(plugIn->getParameterValue(0), 0.5f);
    desktop.movePointer(inside);
    idle();
    EXPECT_FALSE(song->_undoManager->isEdited());
    const float value = plugIn->getParameterValue(0);
    desktop.press(inside);
    idle();
    desktop.release(inside);
    EXPECT_TRUE(song->_undoManager->isEdited());
    isMeter = false;
    while (song->_undoManager->isEdited())
        song->undo();
    EXPECT_EQ(plugIn->getParameterValue(0), value) << "as it was when it was touched";
    passTime();
    isMeter = true;
    idle();
    EXPECT_FALSE(song->_undoManager->isEdited()) << "when it has just been let go";
    isMeter = false;

    desktop.passTime(2);
    passTime();
    desktop.press(inside);
    isMeter = true;
    ZKAudioVSTPlugIn::idleEditors(); // it answers the click at once, and only once
    isMeter = false;
    passTime();
    desktop.release(inside);
    EXPECT_TRUE(song->_undoManager->isEdited());
}

TEST_F(ZKAudioProcessorVSTControllerTest, RecordsAKnobThatWaitsForTheNextBuffer) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Editor");
    plugIn->run();
    const auto render = [&](float queuedValue) {
        inEffect<float>("getQueuedValue") = queuedValue;
        std::array<float, 2> samples{};
        std::array<float*, 2> channels{&samples[0], &samples[1]};
        plugIn->process(channels.data(), channels.data(), 1);
    };
    const platform::PixelPoint inside = getPlaceInEffect();
    render(0.25f);
    pass(20);
    EXPECT_FALSE(song->_undoManager->isEdited()) << "it may be a meter";
    const auto showLevels = [&] {
        for (int32_t look = 0; look < 20; ++look) {
            render(look % 2 == 0 ? 0.1f : 0.4f);
            pass(1);
        }
    };
    showLevels();
    desktop.movePointer(inside);
    showLevels();
    pass(40);
    EXPECT_FALSE(song->_undoManager->isEdited()) << "it goes on below the pointer";
    render(0.25f); // with the wheel
    pass(40);
    EXPECT_TRUE(song->_undoManager->isEdited());
    song->undo();
    EXPECT_EQ(plugIn->getParameterValue(0), 0.4f);
    pass(20);
    desktop.press(inside);
    render(0.75f);
    pass(1);
    desktop.release(inside);
    pass(20);
    EXPECT_TRUE(song->_undoManager->isEdited());
    song->undo();
    EXPECT_EQ(plugIn->getParameterValue(0), 0.4f);
    plugIn->stop();
}

TEST_F(ZKAudioProcessorVSTControllerTest, RecordsAKnobThatRestsInTheUsersHandAsOneStep) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Tied");
    const std::string before = getSettings();
    desktop.press(getPlaceInEffect());
    for (const char* movement : {"wheel 07", "wheel 03", "wheel 08"}) {
        makeGesture(movement);
        pass(20);
    }
    desktop.release(getPlaceInEffect());
    EXPECT_NE(getSettings(), before);
    document->undo();
    EXPECT_EQ(getSettings(), before);
}

TEST_F(ZKAudioProcessorVSTControllerTest, RecordsNothingMoreOnceTheUserHasLetGo) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Editor");
    bool& isMeter = inEffect<bool>("getMeterSwitch");
    const ZKScopeExit end([&] { isMeter = false; });
    desktop.type(u"8");
    passTime();
    isMeter = true;
    pass(20);
    document->undo();
    EXPECT_FALSE(song->_undoManager->isEdited());
}

// In its own window, where the user clicked it a while ago.
TEST_F(ZKAudioProcessorVSTControllerTest, RecordsAPresetThatTakesItsTimeToLoad) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    for (const bool closesWindow : {false, true}) {
        SCOPED_TRACE(closesWindow);
        show("Editor");
        const platform::PixelRect frame = getEffectFrame();
        desktop.movePointer({frame.x + 10, frame.y + (closesWindow ? 10 : frame.height + 10)});
        passTime();
        inEffect<float>("getLatePreset") = 0.2f;
        ZKAudioVSTPlugIn::idleEditors();
        if (closesWindow)
            panelWindow->close();
        else
            pass(20);
        EXPECT_EQ(plugIn->getParameterValue(0), 0.2f);
        EXPECT_TRUE(song->_undoManager->isEdited());
        song->undo();
        EXPECT_EQ(plugIn->getParameterValue(0), 0.5f);
        EXPECT_FALSE(song->_undoManager->isEdited());
        panelWindow->close();
    }
}

TEST_F(ZKAudioProcessorVSTControllerTest, TellsTheWheelFromAMeter) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Editor");
    desktop.movePointer(getPlaceInEffect());
    const auto move = [&](int32_t looks, const auto& getValue) {
        for (int32_t look = 1; look <= looks; ++look) {
            inEffect<float>("getLatePreset") = getValue(look);
            ZKAudioVSTPlugIn::idleEditors();
            passTime();
        }
        pass(20);
    };
    move(20, [&](int32_t look) {
        if (look == 10)
            document->gatherChanges(); // as for an undo, which would take back nothing else
        return look == 20 ? 0.503f : 0.5f + static_cast<float>(look % 5) / 10;
    });
    EXPECT_FALSE(song->_undoManager->isEdited()) << "by a meter that the user looks at";
    plugIn->setParameterValue(0.5f, 0);
    pass(5);
    for (const int32_t notches : {80, 3}) {
        SCOPED_TRACE(notches);
        move(notches, [](int32_t look) { return static_cast<float>(look) / 100; });
        EXPECT_TRUE(song->_undoManager->isEdited());
        song->undo();
        EXPECT_EQ(plugIn->getParameterValue(0), 0.5f);
        EXPECT_FALSE(song->_undoManager->isEdited());
        pass(5); // the effect reports that, too
    }
}

// Where its knob stands, and which sound it has.
TEST_F(ZKAudioProcessorVSTControllerTest, MakesOneStepOfEachChangeOfTheUsers) {
    const Course courses[] = {
        {"turn 6", {"5a", "6a"}},
        {"wheel 6", {"5a", "6a"}},
        {"load 5b", {"5a", "5b"}},
        {"load 6b", {"5a", "6b"}},
        {"turn 6,undo,redo", {"5a", "6a"}},
        {"load 6b,undo,redo", {"5a", "6b"}},
        {"turn 6,turn 7,undo,undo,redo,redo", {"5a", "6a", "7a"}},
        {"turn 6,undo,-redo,-load 9a", {"5a", "6a", "9a"}},
        {"turn 6,undo,-redo,-load 6b", {"5a", "6a", "6b"}},
        {"turn 6,undo,-load 5b", {"5a", "5b"}},
        {"turn 6,-load 6b", {"5a", "6a", "6b"}},
        {"turn 6,-load 7b,-turn 8", {"5a", "6a", "8b"}},
        {"load 5b,-,-turn 8,undo,redo", {"5a", "5b", "8b"}},
        {"turn 6,load 7b,~undo,redo", {"5a", "6a", "7b"}},
        {"turn 6,load 6b,~undo,-undo,redo,-redo", {"5a", "6a", "6b"}},
        {"turn 6,rename", {"5a", "6a", "6a"}},
        {"load 6b,~rename,undo,redo", {"5a", "6b", "6b"}},
        {"glide 9", {"5a", "9a"}},
        {"glide 9,undo,redo", {"5a", "9a"}},
        {"turn 6,glide 1,undo,redo", {"5a", "6a", "1a"}},
        {"glide 9,turn 8,load 8b,glide 2", {"5a", "9a", "8a", "8b", "2b"}},
    };
    for (const Course& course : courses)
        expectSteps("Impulse", course);
}

// Which program it has, and what is set in both. Whatever swings meanwhile isn't the user's.
TEST_F(ZKAudioProcessorVSTControllerTest, TakesBackWhatHasChangedWithAParameterOrProgram) {
    const Course courses[] = {
        {"turn 21,turn 08,turn 20", {"0 590 340", "0 551 340", "0 881 340", "0 880 340"}},
        {"wheel 21,wheel 08,wheel 20", {"0 590 340", "0 551 340", "0 881 340", "0 880 340"}},
        {"swing,turn 21,turn 08,turn 20", {"0 590 340", "0 551 340", "0 881 340", "0 880 340"}},
        {"choose 1,choose 0", {"0 590 340", "1 590 340", "0 590 340"}},
        {"turn 08,-choose 1,-turn 17", {"0 590 340", "0 890 340", "1 890 340", "1 890 370"}},
        {"slip 1,-turn 07,undo,redo", {"0 590 340", "1 590 340", "1 590 740"}},
        {"wheel 08,-choose 1", {"0 590 340", "0 890 340", "1 890 340"}},
    };
    for (const Course& course : courses)
        expectSteps("Tied", course);
}

// Effects with modulation tell of it as of a knob that is turned.
TEST_F(ZKAudioProcessorVSTControllerTest, MakesOneStepOfEachTurnWhileAnotherKnobMovesByItself) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Tied");
    plugIn->run();
    const auto play = [&](int32_t looks) {
        for (; looks > 0; --looks) {
            std::array<float, 2> samples{};
            std::array<float*, 2> channels{&samples[0], &samples[1]};
            plugIn->process(channels.data(), channels.data(), 1);
            pass(1);
        }
    };
    makeGesture("turn 05"); // to where it is
    makeGesture("wobble");
    desktop.movePointer(getPlaceInEffect());
    play(120); // until it is known

    // Some tell when the user touches a knob, but not when he clicks on a button.
    for (const bool isTouchTold : {true, false}) {
        SCOPED_TRACE(isTouchTold);
        const auto endEvent = [&] {
            if (isTouchTold) // else nothing happens but in its window
                song->_undoManager->closeCurrentFrame();
        };
        for (const char* knob : {"07", "11", "02"}) {
            desktop.press(getPlaceInEffect());
            play(1);
            endEvent();
            makeGesture((isTouchTold ? "take "s : "wheel "s) + knob);
            play(10);
            desktop.release(getPlaceInEffect());
            endEvent();
            play(1);
            makeGesture(isTouchTold ? "leave "s + knob : "");
            play(20);
        }
        for (const char* expected : {"0 210 340", "0 710 340", "0 790 340", "0 590 340"}) {
            EXPECT_EQ(inEffect<std::string>("getSettings"), expected);
            document->undo();
            play(20);
        }
    }
    plugIn->stop();
}

TEST_F(ZKAudioProcessorVSTControllerTest, TakesNoSettingOfOursForAChangeHoweverLongItTakes) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Tied");
    getProgramMenu()->getItemAtIndex(1)->performAction();
    song->_undoManager->closeCurrentFrame();
    desktop.passTime(1);
    pass(1);
    makeGesture("turn 17");
    document->undo();
    EXPECT_EQ(getSettings(), "1 590 340");
    document->undo();
    EXPECT_EQ(getSettings(), "0 590 340");
    EXPECT_FALSE(song->_undoManager->isEdited());
}

TEST_F(ZKAudioProcessorVSTControllerTest, RecordsNoProgramsThatChangeByThemselves) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Tied");
    makeGesture("roam");
    pass(120); // until it is known
    song->_undoManager->removeAllActions();
    pass(50);
    EXPECT_FALSE(song->_undoManager->canUndo());
}

TEST_F(ZKAudioProcessorVSTControllerTest, RecordsNoClock) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Impulse");
    makeGesture("tick");
    for (const int32_t looks : {40, 110}) {
        pass(looks);
        document->gatherChanges(); // as for an undo, which would take back nothing else
        EXPECT_FALSE(song->_undoManager->isEdited()) << looks;
    }
    makeGesture("turn 6");
    EXPECT_EQ(getSettings(), "6a");
    document->undo();
    EXPECT_EQ(getSettings(), "5a");
    pass(150);
    EXPECT_FALSE(song->_undoManager->isEdited());
    EXPECT_TRUE(song->_undoManager->canRedo());

    desktop.press(getPlaceInEffect());
    makeGesture("load 5b");
    desktop.release(getPlaceInEffect());
    EXPECT_EQ(getSettings(), "5b");
    document->undo();
    EXPECT_EQ(getSettings(), "5a");
    EXPECT_FALSE(song->_undoManager->isEdited());
}

// At once, before any of it has come to rest.
TEST_F(ZKAudioProcessorVSTControllerTest, AsksAboutWhatWasSetJustBefore) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    for (const char* gesture : {"wheel 6", "load 5b"}) {
        SCOPED_TRACE(gesture);
        show("Impulse");
        makeGesture(gesture);
        EXPECT_EQ(answerAlert(desktop, "Cancel", [&] { application->askSaveChanges(document); }),
                  "Document has changes.");
        panelWindow->close();
        song->_undoManager->removeAllActions();
        EXPECT_EQ(application->askSaveChanges(document), ZKApplication::Discard);
    }
}

// An assistant takes its own steps back while it is open, and what a drag has changed is one step.
TEST_F(ZKAudioProcessorVSTControllerTest, RecordsNothingWithinAnotherAction) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Impulse");
    const auto expectNoRecord = [this] {
        pass(20);
        EXPECT_FALSE(song->_undoManager->hasUncommittedChanges());
    };
    const auto expectOwnStep = [this] {
        EXPECT_EQ(getSettings(), "5b");
        document->undo();
        EXPECT_EQ(getSettings(), "5a");
        EXPECT_FALSE(document->isDocumentEdited());
    };
    makeGesture("load 5b");
    desktop.later([&] {
        expectNoRecord();
        pressButton(desktop, "OK");
    });
    application->runAlertPanel(nullptr, "Wait"_zk);
    expectOwnStep();

    const ZKRef<ZKWindow> other = openOtherWindow();
    makeGesture("load 5b");
    desktop.press(inOtherWindow);
    expectNoRecord();
    desktop.release(inOtherWindow);
    expectOwnStep();
    other->close();
}

TEST_F(ZKAudioProcessorVSTControllerTest, EndsItsStepWhereTheNextActionBegins) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Impulse");
    const ZKRef<ZKParametricEqualizer> equalizer = ZKNew<ZKParametricEqualizer>();
    const ZKRef<ZKWindow> other = openOtherWindow();
    desktop.press(getPlaceInEffect());
    makeGesture("wheel 6");
    desktop.release(getPlaceInEffect());
    EXPECT_TRUE(song->_undoManager->hasUncommittedChanges()) << "he may go on";
    desktop.press(inOtherWindow);
    ZKAudioProcessorEdits::newForProcessor(equalizer, song)->setParameterValue(0.25F, 0);
    desktop.release(inOtherWindow);
    document->undo();
    EXPECT_EQ(getSettings(), "6a");
    document->undo();
    EXPECT_EQ(getSettings(), "5a");
    other->close();
}

TEST_F(ZKAudioProcessorVSTControllerTest, TakesNoAnswerForAChangeThatComesDuringADrag) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Impulse");
    const ZKRef<ZKWindow> other = openOtherWindow();
    for (const char* gesture : {"turn 6", "load 6b"}) {
        SCOPED_TRACE(gesture);
        makeGesture(gesture);
        pass(20);
        document->undo();
        desktop.press(inOtherWindow);
        pass(20);
        desktop.release(inOtherWindow);
        EXPECT_EQ(getSettings(), "5a");
        EXPECT_TRUE(song->_undoManager->canRedo());
        EXPECT_FALSE(song->_undoManager->canUndo());
    }
    other->close();
}

// A setting of the effect's may decide how many there are.
TEST_F(ZKAudioProcessorVSTControllerTest, ShowsProgramsThatHaveComeOrGone) {
    show("Editor");
    const auto setCount = [&](int32_t count) {
        inEffect<int32_t>("getProgramCount") = count;
        plugIn->setParameterValue(0.75f, 0);
    };
    setCount(2);
    getNameField()->setStringValue("Wild"_zk);
    getNameField()->sendAction();
    passTime();
    EXPECT_EQ(describePrograms(), "*Wild Loud | Wild");
    panelWindow->close();
    setCount(3);
    ZKAudioProcessorPanel::showPanelForProcessor(plugIn, song);
    panelWindow = ZKAudioProcessorPanel::getPanelForProcessor(plugIn)->getWindow();
    EXPECT_EQ(describePrograms(), "*Wild Loud Mad | Wild");
}

TEST_F(ZKAudioProcessorVSTControllerTest, ShowsTheProgramThatIsChosenInTheEffectsOwnEditor) {
    show("Tied");
    makeGesture("choose 1");
    EXPECT_EQ(describePrograms(), "Low *High | High");
}

TEST_F(ZKAudioProcessorVSTControllerTest, TakesProgramsBack) {
    ZKUndoManager::setCurrentUndoManager(song->_undoManager);
    show("Editor");
    getProgramMenu()->getItemAtIndex(1)->performAction();
    song->_undoManager->closeCurrentFrame();
    getNameField()->setStringValue("Wild"_zk);
    getNameField()->sendAction();
    EXPECT_EQ(describePrograms(), "Soft *Wild Mad | Wild");
    song->undo();
    passTime();
    EXPECT_EQ(describePrograms(), "Soft *Loud Mad | Loud");
    song->undo();
    passTime();
    EXPECT_EQ(describePrograms(), "*Soft Loud Mad | Soft");
}

TEST_F(ZKAudioProcessorVSTControllerTest, ShowsRowsForAnEffectWithoutEditor) {
    show("Gain");
    EXPECT_FALSE(findInnerWindow());
    EXPECT_EQ(panelWindow->getContentSize().height, 20 + 6 + 24 + 44);
}

TEST_F(ZKAudioProcessorVSTControllerTest, ChoosesAndNamesPrograms) {
    show("Editor");
    EXPECT_EQ(describePrograms(), "*Soft Loud Mad | Soft");
    getProgramMenu()->getItemAtIndex(1)->performAction();
    EXPECT_EQ(describePrograms(), "Soft *Loud Mad | Loud");
    getNameField()->setStringValue("Loudest"_zk);
    getNameField()->sendAction();
    EXPECT_EQ(describePrograms(), "Soft *Loude Mad | Loude"); // all that the effect keeps
}

TEST_F(ZKAudioProcessorVSTControllerTest, KeepsProgramsInFiles) {
    show("Editor");
    const auto choose = [&](const char* item, std::vector<std::string> files) {
        chooser.answer = std::move(files);
        getFileMenu()->getItemWithTitle(ZKString::createWithCString(item))->performAction();
    };
    plugIn->setParameterValue(0.25f, 0);
    choose("Save bank", {folder / "Mine.fxb"});
    choose("Save effect", {folder / "Soft.fxp"});
    choose("Save bank", {});
    EXPECT_EQ(folder.count(), 2U);

    getProgramMenu()->getItemAtIndex(2)->performAction();
    plugIn->setParameterValue(0.75f, 0);
    choose("Load effect", {folder / "Soft.fxp"});
    EXPECT_EQ(describePrograms(), "Soft Loud *Soft | Soft");
    EXPECT_EQ(plugIn->getParameterValue(0), 0.25f);
    choose("Load bank", {folder / "Mine.fxb"});
    EXPECT_EQ(describePrograms(), "Soft Loud *Mad | Mad");
    choose("Load bank", {});
    EXPECT_TRUE(song->_undoManager->hasUncommittedChanges());
    song->_undoManager->removeAllActions();
    std::string message = answerAlert(desktop, "OK", [&] { choose("Load bank", {folder / "Soft.fxp"}); });
    EXPECT_EQ(message, "The file has no settings for this version of Editor.");
    EXPECT_EQ(describePrograms(), "Soft Loud *Mad | Mad");
    EXPECT_FALSE(song->_undoManager->hasUncommittedChanges());

    message = answerAlert(desktop, "OK", [&] { choose("Save bank", {folder / "no such folder/Mine.fxb"}); });
    EXPECT_EQ(message, "The file could not be written.");
}

// As where the system has installed it for all.
TEST_F(ZKAudioProcessorVSTControllerTest, ProposesAFolderWhereTheUserMayWrite) {
    setenv("HOME", folder.path().c_str(), 1);
    const std::string effects = folder / "effects";
    std::filesystem::create_directory(effects);
    std::filesystem::copy_file(findTestLibrary("Editor"), effects + "/Editor.so");
    show("Editor", effects + "/Editor.so");
    for (const bool isReadOnly : {false, true}) {
        ASSERT_TRUE(platform::setReadOnly(effects, isReadOnly));
        for (const char* item : {"Save effect", "Load effect"}) {
            getFileMenu()->getItemWithTitle(ZKString::createWithCString(item))->performAction();
            EXPECT_EQ(chooser.lastQuestion.folder, isReadOnly ? folder.path() : effects) << item;
        }
    }
    EXPECT_TRUE(platform::setReadOnly(effects, false));
}

} // namespace
