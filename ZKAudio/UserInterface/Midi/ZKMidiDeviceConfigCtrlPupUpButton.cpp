/*
 * Remembers in a single pointer, shared by the buttons of this class, which of them opened its
 * menu last.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrlPupUpButton.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKMidiDeviceConfigCtrlPupUpButton);

namespace {

ZKMidiDeviceConfigCtrlPupUpButton* lastOpenedButton = nullptr;

} // namespace

ZKMidiDeviceConfigCtrlPupUpButton* ZKMidiDeviceConfigCtrlPupUpButton::getCurrentPullDownButton() {
    return lastOpenedButton;
}

ZKMidiDeviceConfigCtrlPupUpButton::~ZKMidiDeviceConfigCtrlPupUpButton() {
    // Without this the shared pointer would go on pointing to a destroyed button.
    if (lastOpenedButton == this)
        lastOpenedButton = nullptr;
}

void ZKMidiDeviceConfigCtrlPupUpButton::popUpMenu() {
    // Set before the inherited call, so that an action sent while the menu is open already finds
    // this button.
    lastOpenedButton = this;
    Inherited::popUpMenu();
}
