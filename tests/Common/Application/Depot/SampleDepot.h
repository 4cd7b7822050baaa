#pragma once

#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Depot/SXFileBrowserDataField.h"
#include "Common/Application/Depot/SXFileBrowserOverView.h"
#include "Common/Application/Depot/SXSoundFileBrowser.h"
#include "Common/Model/Arrangements/SXArrangementPlayer.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <functional>
#include <gtest/gtest.h>

/// The Tune Depot of the program as a user has it, with a folder "Sounds" of his own as the place where he begins:
///
///     writeSound("Sounds/Bass.wav");
///     openDepot();
///     select("Bass.wav");
class SampleDepot : public SampleProgram {
public:
    SampleDepot() { makeFolder("Sounds"); }

    void makeFolder(const std::string& name) const { pathOf(name)->createDirectoryPath(); }

    /// Three notes, unless others are given.
    ZKFilePath* writeSound(const std::string& name,
                           std::vector<SampleTone> tones = {{0, 0.5, 60}, {0.5, 1, 64}, {1, 1.5, 67}}) const {
        constexpr double sampleRate = 44100;
        return writeMonoSound(pathOf(name), renderTones(tones, tones.back().end + 0.1, sampleRate), sampleRate);
    }

    void openDepot() {
        if (!program)
            launch();
        set("SXFileBrowserUserPaths", ZKList::createWithObjects(pathOf("Sounds")->getPosixPath()));
        set("SXFileBrowserRootPath", pathOf("Sounds")->getPosixPath());
        depot = SXFileBrowserController::getSharedController();
        depot->showWindow();
        browser = findView<SXSoundFileBrowser>(depot->getWindow()->getRootView());
        passTime(0.1);
    }

    /// The first one for which the test holds.
    template <class T>
    static T* findView(
        ZKView* view, const std::function<bool(T*)>& test = [](T*) { return true; }) {
        if (auto* found = ZKCast<T>(view); found && test(found))
            return found;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (T* found = findView<T>(subview, test))
                return found;
        return nullptr;
    }

    /// Clicks on it in the column that has it, from the left by that many pixels.
    void click(const std::string& title, float x = 60, float y = 9, int clickCount = 1) {
        desktop.click(getPlace(title, x, y), platform::PointerButton::Left, clickCount);
        passTime(0);
    }
    platform::PixelPoint getPlace(const std::string& title, float x = 60, float y = 9) {
        for (ZKBrowserColumn* column : ZKEach<ZKBrowserColumn>(browser->getColumns()))
            for (int32_t row = 0; row < column->getTableView()->getNumberOfRows(); ++row) {
                auto* item = column->getChildren()->getObjectAtIndex<ZKFilePath>(row);
                if (browser->getTitleOfItem(item)->getUTF8String() != title)
                    continue;
                const ZKRect rect = column->getTableView()->getRectOfRow(row);
                const ZKPoint place = column->getTableView()->convertPointToScreen({rect.x + x, rect.y + y});
                return {static_cast<int>(place.x), static_cast<int>(place.y)};
            }
        ADD_FAILURE() << title << " is not there";
        return {};
    }
    /// What the columns list, such as "Bass.wav, Loops | A.wav".
    std::string describeColumns() {
        std::string text;
        for (ZKBrowserColumn* column : ZKEach<ZKBrowserColumn>(browser->getColumns())) {
            text += text.empty() ? "" : " | ";
            std::string titles;
            for (ZKObject* item : ZKEach<ZKObject>(column->getChildren()))
                titles += (titles.empty() ? "" : ", ") + browser->getTitleOfItem(item)->getUTF8String();
            text += titles;
        }
        return text;
    }
    std::string getSelectedName() {
        ZKFilePath* path = depot->getSingleSelectedPath();
        return path ? path->getLastPathComponent()->getUTF8String() : "(none)";
    }
    void perform(const char* name) {
        depot->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
    }
    /// As if the user had set the control with that action.
    void useControl(const char* actionName, float value) {
        ZKControl* control = findView<ZKControl>(depot->getWindow()->getRootView(), [&](ZKControl* candidate) {
            return candidate->getActionName() && candidate->getActionName()->isEqualToCString(actionName);
        });
        ASSERT_TRUE(control) << actionName;
        if (ZKCast<ZKSlider>(control))
            control->setFloatValue(value);
        else
            control->setIntValue(static_cast<int32_t>(value));
        control->sendAction();
        passTime(0);
    }
    bool isEnabled(const char* name) { return depot->validateAction(ZKString::createWithCString(name)); }
    void keepPicture(const std::string& name) {
        passTime(0.5);
        passTime(0.5);
        ::keepPicture(depot->getWindow()->getRootView()->getPlatformWindow()->picture(), name);
    }

    SXFileBrowserController* depot = nullptr;
    SXSoundFileBrowser* browser = nullptr;
};
