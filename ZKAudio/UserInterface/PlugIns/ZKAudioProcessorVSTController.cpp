/*
 * Shows a VST effect for editing and turns what the user does there into steps of undo. The effect
 * changes its settings by itself, so idle compares them again and again, records the former ones
 * and ends the step once they have rested. Settings made from here go the other way: the open step
 * is ended, the state recorded, and only then the effect changed, whose answer is expected and not
 * taken for the user's work. _endOfStep, the time at which the open step is due to end, links
 * these paths. The controls for programs and files lie below the editor or the parameter rows.
 */
#include "ZKAudio/UserInterface/PlugIns/ZKAudioProcessorVSTController.h"

#include "Platform/Files.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInView.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorPanel.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Documents/ZKDocument.h"

#include <algorithm>

ZK_DESCRIBE(ZKAudioProcessorVSTController);

namespace {

constexpr float fileButtonWidth = 50;
constexpr float programButtonWidth = 18;

ZKString* nameActionName() { return "ZKVstProgramNameChanged"_zk; }
ZKString* selectionActionName() { return "ZKVstProgramSelectionChanged"_zk; }

ZKFileType* getFileType(bool isBank) {
    // Both types are made once, at the first call, and shared by all controllers from then on.
    static ZKFileType* const bank = ZKNewFileType("VST Bank"_zk, "global.audio.vst.bank"_zk, {"fxb"_zk});
    static ZKFileType* const program = ZKNewFileType("VST Preset"_zk, "global.audio.vst.preset"_zk, {"fxp"_zk});
    return isBank ? bank : program;
}

double getTime() { return ZKEventLoop::getMainLoop().getTime(); }

ZKSize sizeOf(ZKRect rect) { return {rect.width, rect.height}; }

/// Whose step is open meanwhile. An assistant even takes its steps back while the user tries values.
bool isWithinOtherAction() {
    const ZKApplication* application = ZKApplication::getApplication();
    return ZKIsDragging() || (application && application->isRunningModally());
}

} // namespace

ZKAudioVSTPlugIn* ZKAudioProcessorVSTController::getPlugIn() { return ZKCast<ZKAudioVSTPlugIn>(getProcessor()); }

ZKRef<ZKAudioProcessorEdits> ZKAudioProcessorVSTController::getEdits() {
    // Where a panel shows the processor, its edits are used, so that both record into the same
    // steps.
    const ZKAudioProcessorPanel* panel = ZKAudioProcessorPanel::getPanelForProcessor(getProcessor());
    return panel ? ZKRef(panel->getEdits()) : ZKAudioProcessorEdits::newForProcessor(getProcessor(), nullptr);
}

// What the user did last with the present one still counts.
void ZKAudioProcessorVSTController::setProcessor(ZKAudioProcessor* processor) {
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // This must come before the base class takes the new processor, since getPlugIn and getEdits
    // ask for the present one.
    if (getPlugIn()) {
        recordUntilNow();
        center->removeObserver(this, ZKDocument::getGatherChangesName());
    }
    _changes = {};
    Inherited::setProcessor(processor);
    if (processor)
        center->addObserver(this, ZKDocument::getGatherChangesName());
}

// -- The view

void ZKAudioProcessorVSTController::loadView() {
    ZKViewController::loadView();
    ZKAudioVSTPlugIn* plugIn = getPlugIn();
    ZKAssert(plugIn);
    const ZKSize content = plugIn->hasEditor() ? sizeOf(plugIn->getEditorFrame()) : layoutParameterControls(getView());
    // Room for one more row and its margins is added below the content: an editor 300 high, with
    // margins of 8 and rows of 16, gives 300 + 16 + 16 = 332.
    getView()->setFrameSize({content.width, content.height + 2 * getMargins().height + getParameterRowSize().height});
    addProgramControls();
    updateFromProcessor();
}

void ZKAudioProcessorVSTController::addProgramControls() {
    const ZKSize size = sizeOf(getView()->getFrame());
    const float margin = getMargins().width;
    const float spacing = getParameterRowSpacing().width;
    const float height = getParameterRowSize().height;
    const float y = size.height - height - getMargins().height;
    // The name gets what the two buttons leave, within 20 to 150. With margins of 8 and spacing of
    // 4, a width of 160 leaves 160 - 50 - 18 - 8 - 16 = 68, while 300 would leave 208 and is cut
    // to 150.
    const float nameWidth =
        std::clamp(size.width - fileButtonWidth - programButtonWidth - 2 * spacing - 2 * margin, 20.0f, 150.0f);
    const auto add = [&](ZKControl* control, float x, float width, int32_t mask) {
        control->setFrame({x, y, width, height});
        control->setResponder(this);
        control->setAutoresizingMask(mask | ZKViewMinYMargin);
        getView()->addSubview(control);
    };

    const ZKRef<ZKPullDownButton> fileButton = ZKNew<ZKPullDownButton>();
    fileButton->setTitle("File"_zk);
    fileButton->setMenu(createFileMenu());
    add(fileButton, size.width - margin - fileButtonWidth, fileButtonWidth, ZKViewMinXMargin);

    _programButton = ZKNew<ZKPullDownButton>();
    _programButton->setActionName(selectionActionName());
    add(_programButton, margin + nameWidth + spacing, programButtonWidth, ZKViewMaxXMargin);
    // Needs _programButton, which holds the menu, so the button is made first.
    fillProgramMenu(getPlugIn()->getProgramNames());

    _programNameField = ZKNew<ZKTextField>();
    _programNameField->setActionName(nameActionName());
    add(_programNameField, margin, nameWidth, ZKViewMaxXMargin);
    _programNameField->setStringValue(getPlugIn()->getProgramName());
}

ZKMenu* ZKAudioProcessorVSTController::createFileMenu() {
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->setAutoenablesItems(false);
    // Each title is also the name of the action, so a word changed here must be changed in
    // getActions too.
    for (ZKString* name : {"Load bank"_zk, "Save bank"_zk, "Load effect"_zk, "Save effect"_zk})
        menu->addItemWithResponder(name, name, nullptr, this);
    return menu.autorelease();
}

void ZKAudioProcessorVSTController::fillProgramMenu(ZKList* names) {
    ZKAssertNamed(getPlugIn()->getProgamCount() == names->getCount(),
                  "audioVSTPlugIn->getProgamCount() == programNames->getCount()");
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->setAutoenablesItems(false);
    // The tag carries the index back to chooseProgram, so programs of the same name can still be
    // told apart.
    for (int32_t index = 0; index < names->getCount(); ++index)
        menu->addItemWithResponder(names->getObjectAtIndex<ZKString>(index), selectionActionName(), nullptr, this)
            ->setTag(index);
    _programButton->setMenu(menu);
    markProgram(getPlugIn()->getProgram());
}

// An effect may name a program that it does not have.
void ZKAudioProcessorVSTController::markProgram(int32_t index) {
    const ZKMenu* menu = _programButton->getMenu();
    // The index is kept even where the menu has no such item. Otherwise idle would find it
    // different from the effect's each time and fill the menu over and over. Going from 3 to 5
    // unchecks 3 and checks 5; going to -1 only unchecks 3.
    const int32_t former = std::exchange(_markedProgram, index);
    for (const int32_t program : {former, index})
        if (program >= 0 && program < menu->getNumberOfItems())
            menu->getItemAtIndex(program)->setChecked(program == index);
}

// -- The effect's own editor

// Some effects know their size only once they are open.
void ZKAudioProcessorVSTController::installViewInView(ZKView* superview, ZKRect rect) {
    ZKView* view = getView();
    const ZKRef<ZKAudioVSTPlugIn> plugIn = getPlugIn();
    if (!plugIn->hasEditor())
        return Inherited::installViewInView(superview, rect);
    const ZKSize size = sizeOf(plugIn->getEditorFrame());
    _plugInView = ZKNew<ZKVstPlugInView>();
    _plugInView->setPlugIn(plugIn);
    _plugInView->setFrame({0, 0, size.width, size.height});
    _plugInView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    view->addSubview(_plugInView);
    view->setAutoresizesSubviews(true);
    Inherited::installViewInView(superview, rect);
    // Watching begins only now that the view is installed, so that what the effect sets while it
    // opens is not taken for the user's work.
    _changes.watchParameters(plugIn, getTime());
    // The result is dropped on purpose: an end of movement reported during opening belongs to no
    // step of the user.
    plugIn->takeEndOfMovement();
    const ZKSize openSize = sizeOf(plugIn->getEditorFrame());
    const ZKSize shownSize = sizeOf(_plugInView->getFrame());
    const ZKSize viewSize = sizeOf(view->getFrame());
    // The whole view grows by what the editor lacks. If the view is 400 by 350, the editor is
    // shown at 380 by 300 and turns out to be 500 by 320, the view becomes 520 by 370. The
    // editor's view follows through its autoresizing mask, and the program controls keep their
    // distance from the lower edge.
    view->setFrameSize(
        {viewSize.width + openSize.width - shownSize.width, viewSize.height + openSize.height - shownSize.height});
}

void ZKAudioProcessorVSTController::viewWillBeRemoved() {
    // The member is cleared before the view goes, so that whatever runs during the removal no
    // longer finds it; the local reference keeps it alive until then.
    if (const ZKRef<ZKVstPlugInView> view = std::exchange(_plugInView, nullptr))
        view->removeFromSuperview();
    Inherited::viewWillBeRemoved();
}

void ZKAudioProcessorVSTController::windowDidClose() {
    if (_plugInView)
        _plugInView->closeEditor();
    Inherited::windowDidClose();
}

// -- What the user does there. The effect tells when it has happened, and its window gets the pointer by itself: no
// event of ours ends a step of undo.

void ZKAudioProcessorVSTController::idle() {
    // Keeps the controller alive to the end of the call, even if something called from here lets
    // go of it.
    const ZKRef<ZKAudioProcessorVSTController> self = this;
    Inherited::idle();
    if (!getPlugIn())
        return;
    if (!isWithinOtherAction() || _changes.isAnswerExpected(getTime())) // later it would pass for a change
        recordChanges(false);
    // The effect may change its program or their number by itself. showPrograms brings menu and
    // mark up to date, so the next call finds them equal.
    if (_programButton && (_programButton->getMenu()->getNumberOfItems() != getPlugIn()->getProgamCount() ||
                           _markedProgram != getPlugIn()->getProgram()))
        showPrograms();
    // Comes after recordChanges, so a deadline of 0 set there ends the step within the same call.
    if (_endOfStep && getTime() >= *_endOfStep)
        endStep();
}

void ZKAudioProcessorVSTController::recordChanges(bool mustKnowNow) {
    using Hand = ZKVstPlugInChanges::Hand;
    constexpr double longestRest = 1; // seconds; effects need not tell when the user lets go
    const ZKRef<ZKAudioVSTPlugIn> plugIn = getPlugIn();
    // Without an editor of its own there is no hand to watch, and it counts as near.
    const Hand hand = _plugInView ? _plugInView->watchHand() : Hand::Near;
    // Both must agree, as the edits may have closed the step for another reason while our deadline
    // still stands.
    const bool isStepOpen = _endOfStep && getEdits()->isStepOpen();
    const ZKVstPlugInChanges::Former former = _changes.take(plugIn, hand, getTime(), mustKnowNow, isStepOpen);
    if (!former.isEmpty()) {
        if (!former.isAlong)
            ZKContinueDeviceStep(this); // so that it ends where the user begins anything else
        // Older changes make a step of their own. The deadline is set to 0 only because endStep
        // does nothing without one; the newer changes then go into the next step.
        if (!former.older.isEmpty()) {
            recordFormer(former.older);
            _endOfStep = 0;
            endStep();
        }
        recordFormer(former);
        // A complete change ends at once, others after a second of rest: one at 10.2 ends the step
        // at 11.2, unless another at 11.0 moves that to 12.0. A change that merely goes along
        // leaves a deadline that is already set.
        if (!former.isAlong || !_endOfStep)
            _endOfStep = getTime() + (former.isComplete ? 0 : longestRest);
    }
    if (_endOfStep && hand == Hand::AtWork) { // a knob may rest in it
        ZKContinueDeviceStep(this);
        _endOfStep = getTime() + longestRest;
    }
    // The effect has told that the user let go, so there is no need to wait for the rest of the
    // second.
    if (!plugIn->takeEndOfMovement())
        return;
    if (_plugInView)
        _plugInView->endWork();
    if (_endOfStep)
        _endOfStep = 0;
}

void ZKAudioProcessorVSTController::recordFormer(const ZKVstPlugInChanges::Settings& settings) {
    // A whole state is preferred to single values where there is one.
    if (settings.state)
        getEdits()->recordFormerState(settings.state);
    else
        getEdits()->recordFormerValues(settings.values);
}

// For whoever can't wait until it has come to rest.
void ZKAudioProcessorVSTController::recordUntilNow() {
    const ZKRef<ZKAudioProcessorVSTController> self = this;
    dispatchParameterChanges(); // what we have set ourselves
    recordChanges(true);
    // Doesn't wait for the deadline, which only idle compares with the time.
    endStep();
}

void ZKAudioProcessorVSTController::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual(ZKDocument::getGatherChangesName()))
        Inherited::handleNotification(notification);
    else if (getPlugIn())
        recordUntilNow();
}

void ZKAudioProcessorVSTController::endStep() {
    const ZKApplication* application = ZKApplication::getApplication();
    // While a modal session runs the deadline is kept, so idle tries again and the step ends after
    // the session.
    if (!_endOfStep || (application && application->isRunningModally()))
        return;
    _endOfStep.reset();
    getEdits()->endStep();
}

// -- What we set

void ZKAudioProcessorVSTController::beginSetting() {
    // The order matters: the user's own step is closed first, then the state is recorded for undo,
    // and then the effect's answer is expected. Callers must change the effect only after this.
    recordUntilNow();
    getEdits()->recordParameterState();
    expectAnswer();
}

void ZKAudioProcessorVSTController::expectAnswer() { _changes.expectAnswer(getTime()); }

void ZKAudioProcessorVSTController::parameterDidChange(int32_t index) {
    Inherited::parameterDidChange(index);
    expectAnswer();
    // The index after the last parameter stands for the programs: with 12 parameters, 0 to 11 are
    // parameters and 12 brings the program controls up to date.
    if (index == getPlugIn()->getParameterCount())
        showPrograms();
}

void ZKAudioProcessorVSTController::updateFromProcessor() {
    Inherited::updateFromProcessor();
    expectAnswer();
}

// -- Programs

const ZKActionTable<ZKAudioProcessorVSTController>& ZKAudioProcessorVSTController::getActions() {
    using Self = ZKAudioProcessorVSTController;
    static const ZKActionTable<Self> actions = {
        {"ZKVstProgramNameChanged", &Self::renameProgram},
        {"ZKVstProgramSelectionChanged",
         [](Self& self, ZKAction* action) {
             // Without a menu item the index is -1, which chooseProgram turns down.
             self.chooseProgram(action->getMenuItem() ? action->getMenuItem()->getTag() : -1);
         }},
        {"Replacing mode", [](Self& self, ZKAction* action) { self.toggleReplacingMode(action->getMenuItem()); }},
        {"Save bank", [](Self& self) { self.save(true); }},
        {"Save effect", [](Self& self) { self.save(false); }},
        {"Load bank", [](Self& self) { self.load(true); }},
        {"Load effect", [](Self& self) { self.load(false); }},
    };
    return actions;
}

void ZKAudioProcessorVSTController::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

void ZKAudioProcessorVSTController::showPrograms() {
    ZKAudioVSTPlugIn* plugIn = getPlugIn();
    // The current name is put in the cache first, because the menu is filled from the list of
    // names and would show the former one.
    plugIn->setCachedProgramName(plugIn->getProgramName(), plugIn->getProgram());
    fillProgramMenu(plugIn->getProgramNames());
    _programNameField->setStringValue(plugIn->getProgramName());
}

// The effect may keep less of the name.
void ZKAudioProcessorVSTController::renameProgram() {
    ZKAudioVSTPlugIn* plugIn = getPlugIn();
    const ZKRef<ZKString> typed = _programNameField->getStringValue();
    // Leaving the field without a change must not make a step of undo.
    if (typed->isEqual(plugIn->getProgramName()))
        return;
    beginSetting();
    const int32_t index = plugIn->getProgram();
    plugIn->setProgramName(typed);
    // The name is set by now, but a program outside the range has no menu item or cached name to
    // bring up to date.
    if (index < 0 || index >= plugIn->getProgamCount())
        return;
    ZKString* name = plugIn->getProgramName();
    if (ZKMenu* menu = _programButton->getMenu(); index < menu->getNumberOfItems())
        menu->getItemAtIndex(index)->setTitle(name);
    _programNameField->setStringValue(name);
    plugIn->setCachedProgramName(name, index);
}

void ZKAudioProcessorVSTController::chooseProgram(int32_t index) {
    ZKAudioVSTPlugIn* plugIn = getPlugIn();
    // Checked before beginSetting, so that a choice that leads nowhere records nothing.
    if (index < 0 || index >= plugIn->getProgamCount())
        return;
    beginSetting();
    plugIn->setProgram(index);
    _programNameField->setStringValue(plugIn->getProgramName());
    markProgram(index);
    // Another program brings other parameter values, so the controls are read anew.
    updateFromProcessor();
}

void ZKAudioProcessorVSTController::toggleReplacingMode(ZKMenuItem* item) {
    beginSetting();
    getPlugIn()->setUsesProcessReplacing(!getPlugIn()->usesProcessReplacing());
    // The mark shows what the plug-in reports afterwards, not what was asked of it.
    if (item)
        item->setChecked(getPlugIn()->usesProcessReplacing());
}

namespace {

/// Beside the effect, unless that lies where only an administrator may write.
ZKFilePath* getFolderForSettings(ZKAudioVSTPlugIn* plugIn) {
    ZKFilePath* folder = plugIn->getBinaryFilePath()->getDirectory();
    return platform::isReadOnly(folder->getPosixPath()->getUTF8String()) ? ZKFilePath::getHomeDirectory() : folder;
}

} // namespace

void ZKAudioProcessorVSTController::save(bool isBank) {
    const ZKRef<ZKAudioVSTPlugIn> plugIn = getPlugIn();
    ZKApplication* application = ZKApplication::getApplication();
    ZKFilePath* proposal =
        getFolderForSettings(plugIn)->getPathToFileWithNameAndFileType(plugIn->getName(), getFileType(isBank));
    const ZKRef<ZKFilePath> path = application->runSavePanel(proposal, ZKList::createWithObjects(getFileType(isBank)));
    if (!path)
        return;
    // Fetched only after the panel has closed, so the file gets the settings as they are then. No
    // data leads to the same alert as a failed write.
    ZKData* data = isBank ? plugIn->getBankData() : plugIn->getProgramData();
    if (!data || !data->writeToFileAtomically(path, true))
        application->runAlertPanel(nullptr, ZKLocalizedString("The file could not be written.", "AudioPlugInHosting"));
}

void ZKAudioProcessorVSTController::load(bool isBank) {
    const ZKRef<ZKAudioVSTPlugIn> plugIn = getPlugIn();
    const ZKRef<ZKList> paths = ZKApplication::getApplication()->runOpenPanel(
        getFolderForSettings(plugIn), ZKList::createWithObjects(getFileType(isBank)), false, false);
    // A cancelled panel gives no path, and nothing has been touched yet.
    if (paths->getCount() != 1)
        return;
    const ZKRef<ZKData> data = ZKData::createWithContentsOfFile(paths->getFirstObject<ZKFilePath>());
    // What beginSetting does is done in parts here, because the former state may be recorded only
    // once the effect has accepted the file. The state must be fetched before that, as loading
    // replaces it, and after the user's own changes have been recorded as a step of their own.
    recordUntilNow();
    const ZKRef<ZKData> formerState = plugIn->getParameterState();
    if (!(isBank ? plugIn->setBankData(data) : plugIn->setProgramData(data))) {
        ZKString* message = ZKLocalizedString("The file has no settings for this version of %@.", "AudioPlugInHosting");
        ZKApplication::getApplication()->runAlertPanel(nullptr,
                                                       ZKString::createWithFormatString(message, plugIn->getName()));
        return;
    }
    getEdits()->recordFormerState(formerState);
    reloadProgramNames();
    updateFromProcessor();
}

// An effect tells only the name of its current program.
void ZKAudioProcessorVSTController::reloadProgramNames() {
    ZKAudioVSTPlugIn* plugIn = getPlugIn();
    // A bank may rename every program, so the cached names must go before the list is asked for
    // again.
    plugIn->forgetProgramNames();
    fillProgramMenu(plugIn->getProgramNames());
    _programNameField->setStringValue(plugIn->getProgramName());
}
