#include "ZKUserInterface/Preferences/ZKFilePathPrefCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKFilePathPrefCtrl);

namespace {

ZKString* setActionName() { return "ZKSetPathPrefCtrlAction"_zk; }
ZKString* resetActionName() { return "ZKResetPathPrefCtrlAction"_zk; }

} // namespace

void ZKFilePathPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    constexpr float buttonWidth = 50;
    constexpr float gap = 4;
    constexpr float lineHeight = 20;
    Inherited::createControls(panel, x, y, width, height);
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setTitle(getTitle());
    label->setTextAlignment(ZKGraphicsContext::AlignLeft | ZKGraphicsContext::AlignTop);
    addControl(label, {x, y, width, 15});
    _setButton = ZKNew<ZKButton>();
    addControl(_setButton, {x + width - buttonWidth, y + 16, buttonWidth, lineHeight}, ZKViewMinXMargin,
               setActionName());
    _pathField = ZKNew<ZKTextField>();
    _pathField->setEditable(false);
    addControl(_pathField, {x, y + 16, width - buttonWidth - gap, lineHeight}, ZKViewWidthSizable);
    updateControls();
}

void ZKFilePathPrefCtrl::removeControls() {
    _setButton = nullptr;
    _pathField = nullptr;
    Inherited::removeControls();
}

void ZKFilePathPrefCtrl::updateControls() {
    if (!_pathField)
        return;
    auto* path = ZKCast<ZKFilePath>(getValue());
    _pathField->setStringValue(path ? path->getPosixPath() : ""_zk);
    _pathField->setToolTip(path ? path->getPosixPath() : ZKLocalizedString("Not set", "Preferences"));
    const bool resets = _isResettable && path;
    _setButton->setTitle(resets ? ZKLocalizedString("Reset", "Preferences") : ZKLocalizedString("Set", "Preferences"));
    _setButton->setActionName(resets ? resetActionName() : setActionName());
}

// Null when the user chooses none.
ZKFilePath* ZKFilePathPrefCtrl::choosePath() {
    ZKApplication* application = ZKApplication::getApplication();
    ZKAssertNamed(application, "ZKApplication::getApplication()");
    if (_usesSavePanel)
        return application->runSavePanel(nullptr, _fileTypes);
    ZKList* paths = application->runOpenPanel(nullptr, _fileTypes, !_fileTypes, false);
    return paths->getCount() == 1 ? paths->getObjectAtIndex<ZKFilePath>(0) : nullptr;
}

void ZKFilePathPrefCtrl::performAction(ZKAction* action) {
    const bool resets = action->getName() && action->getName()->isEqual(resetActionName());
    if (!resets && (!action->getName() || !action->getName()->isEqual(setActionName())))
        return Inherited::performAction(action);
    const ZKRef<ZKFilePath> path = resets ? nullptr : choosePath();
    if (resets || path)
        setValue(path);
    updateControls();
}
