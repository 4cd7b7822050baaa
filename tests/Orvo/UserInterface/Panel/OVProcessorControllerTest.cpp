#include "Orvo/UserInterface/Panel/OVProcessorController.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "tests/Orvo/UserInterface/SamplePanel.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <numeric>

using namespace testing;

namespace {

float getLevel(const std::vector<float>& sound) {
    return std::accumulate(sound.begin(), sound.end(), 0.0f,
                           [](float level, float sample) { return std::max(level, std::abs(sample)); });
}

class OVProcessorControllerTest : public Test {
protected:
    // -- Phrases

    ZKFilePath* getFile(const char* soundbank, const char* path) {
        for (OVSoundbank* bank : ZKEach<OVSoundbank>(controller()->getSoundbanks()))
            if (bank->getTitle()->isEqualToCString(soundbank))
                return bank->openFileArchive()->getFilePathForPosixPath(ZKString::createWithCString(path));
        return nullptr;
    }
    void setPhrase(int32_t key, const char* path = "/Riffs/Deep.wav") {
        program()->setPhraseForKey(OVNewPhraseWithFilePath(getFile("Beats", path)), key);
        panel.idle();
        keys()->reloadData();
    }
    /// "48 Deep, 50 High"
    std::string getKeys() {
        std::string text;
        for (int32_t key = 0; key < OVProgram::keyCount; ++key)
            if (const OVKeyMapping* mapping = program()->getKeyMapping(key))
                text += (text.empty() ? "" : ", ") + std::to_string(key) + " " + mapping->getName()->getUTF8String();
        return text;
    }

    // -- Places on the panel

    platform::PixelPoint placeOfKey(int32_t key, int32_t column = 1) {
        const ZKRect cell = keys()->getRectOfCell(OVProcessorController::highestKey - key, column);
        return SamplePanel::placeOf(keys(), cell.x + 8, cell.y + 5);
    }
    void clickKey(int32_t key, int32_t column = 1, int clickCount = 1) {
        panel.desktop.click(placeOfKey(key, column), platform::PointerButton::Left, clickCount);
        panel.idle();
    }
    void perform(const char* name) {
        controller()->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
        panel.idle();
    }

    OVProcessorController* controller() { return panel.controller; }
    OVProgram* program() { return panel.instrument.getProgram(); }
    OVKeyboardTableView* keys() { return panel.find<OVKeyboardTableView>(); }

    SamplePanel panel;
};

TEST_F(OVProcessorControllerTest, ShowsTheInstrument) {
    program()->setName("Slow Air in A"_zk);
    setPhrase(36);
    setPhrase(40, "/Riffs/High.wav");
    setPhrase(47, "/Shakers/Soft/One.wav");
    controller()->updateAllControls();
    clickKey(40);
    panel.find<OVBrowser>()->setPath(ZKList::createWithObjects(controller()->getSoundbanks()->getFirstObject(),
                                                               getFile("Beats", "/Riffs")));
    panel.instrument.noteOn(47);
    panel.play();
    panel.keep("panel-sounds");
    panel.selectTab(1);
    panel.keep("panel-editor");
    panel.selectTab(2);
    panel.keep("panel-automation");
}

} // namespace
