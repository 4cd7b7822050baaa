/*
 * Holds the tone scale being edited, turns actions and clicks into changes of it, and brings the
 * panel up to date afterwards. Actions come in through performAction and getActions, clicks
 * straight from the key columns, notifications through getNotifications. Edits of key, steps or
 * pitches change _toneScale first and then call finishEdit or finishTuningEdit, which update the
 * display, mark the scale as the user's and name the undo step. Tunings and templates come from
 * the shared catalogue. The pop-up of tunings exists only while the tuning is edited, so
 * takeTuning and takeName test it for null.
 */
#include "Common/Application/ToneScales/ZTToneScaleController.h"

#include "Common/Application/ToneScales/ZTToneScaleKeyView.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"

// The edited tone scale, and what the user does to it. Every edit can be undone where the tone scale belongs to a
// phrase.

ZK_DESCRIBE(ZTToneScaleController);

namespace {

ZKString* getText(const char* text) { return ZKLocalizedString(text, "ToneScale"); }

// Used until setToneScale is called, and again when it is called with null. The twelve notes to
// the octave match the twelve rows of the panel.
ZKRef<ZTToneScale> makeToneScale() {
    const ZTToneScale::Silence silence;
    ZKRef<ZTToneScale> toneScale = ZKNew<ZTToneScale>();
    toneScale->setNotesPerOctave(12);
    return toneScale;
}

} // namespace

// Made on first use. The plain static pointer takes over the reference that detach gives up, so
// nothing here releases the controller.
ZTToneScaleController* ZTToneScaleController::getSharedController() {
    static ZTToneScaleController* const controller = ZKNew<ZTToneScaleController>().detach();
    return controller;
}

void ZTToneScaleController::initObject() {
    Inherited::initObject();
    // Set before observing begins, because the handlers use it without a test for null.
    _toneScale = makeToneScale();
    getNotifications().observe(this);
}

void ZTToneScaleController::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

// A tone scale that is already the edited one is kept, yet the display is updated in each case.
// _toneScale is never null once initObject has run, and the other methods rely on that.
void ZTToneScaleController::setToneScale(ZTToneScale* toneScale) {
    if (!toneScale)
        _toneScale = makeToneScale();
    else if (toneScale != _toneScale)
        _toneScale = toneScale;
    updateDisplay();
}

// One table serves twice: initObject subscribes with it, and handleNotification finds the method
// with it. A new entry therefore needs no second registration.
const ZKNotificationTable<ZTToneScaleController>& ZTToneScaleController::getNotifications() {
    static const ZKNotificationTable<ZTToneScaleController> notifications = {
        {"ZKUndoManagerDidPerformNotification"_zk, &ZTToneScaleController::updateDisplay},
        {"ArrangementToneScaleDidChangeNotification"_zk, &ZTToneScaleController::updateDisplay},
        {"ToneScaleKeyStepsDidChangeNotification"_zk, &ZTToneScaleController::updateTemplateIndex},
    };
    return notifications;
}

void ZTToneScaleController::handleNotification(ZKNotification* notification) {
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

// Must come after the change to _toneScale, since the display is read from it again. The undo step
// gets its name last.
void ZTToneScaleController::finishEdit() {
    updateDisplay();
    _toneScale->_setDefinitionState(ZTToneScaleIsFromUser);
    nameStep();
}

// The song may be saved next, which gives another tuning another name. Undo brings back the one that belongs to the
// former tuning.
void ZTToneScaleController::finishTuningEdit() {
    _toneScale->_setScaleName(_toneScale->getScaleName());
    finishEdit();
}

// What isn't recorded, as a save names a tuning, is no step: the present one may be about something else.
void ZTToneScaleController::nameStep() {
    ZKUndoManager* undoManager = _toneScale->getUndoManager();
    // Without an undo manager, as a tone scale that belongs to nobody may be, there is no step to
    // name.
    if (undoManager && !ZKUndoPause::isPaused(undoManager))
        undoManager->setActionName(getText("Editing Tone Scale"));
}

// -- Key and scale

void ZTToneScaleController::updateTemplateIndex() {
    // The former index goes in beside the tone scale, so the answer may depend on what was chosen
    // before.
    _templateIndex = getCatalogue()->findTemplateIndex(_toneScale, _templateIndex);
}

// An index outside the list, such as the -1 from the first item of the pop-up, applies no template
// and leaves the steps alone, but still ends as an edit.
void ZTToneScaleController::takeScaleTemplateAtIndex(int32_t index) {
    ZKList* templates = getCatalogue()->getScaleTemplates();
    const bool isTemplate = index >= 0 && index < templates->getCount();
    // Set before finishEdit, because updateDisplay hands it to findTemplateIndex while a window is
    // open. Without a window it stays as set here.
    _templateIndex = isTemplate ? index : -1;
    if (isTemplate)
        ZTToneScaleCatalogue::applyScaleTemplate(templates->getObjectAtIndex<ZTToneScale>(index), _toneScale);
    finishEdit();
}

void ZTToneScaleController::takeKeyFromKeyView(int32_t note, bool isShiftDown) {
    // The mode changes before the key, so that setKeyFromScale finds the other mode already in
    // place.
    if (isShiftDown)
        _toneScale->toggleMajorMinor();
    _toneScale->setKeyFromScale(note);
    finishEdit();
}

void ZTToneScaleController::toggleScaleStep(int32_t step) {
    const int32_t index = _toneScale->getPitchClass(step);
    const bool isUsed = _toneScale->isScaleNoteUsedAtIndex(index);
    // Each bool adds 0 or 1. With seven used steps the count is 7 and the clicked one may go; with
    // a single one it is 1 and the step stays. An unused step can be switched on at any count.
    int32_t usedCount = 0;
    for (int32_t i = 0; i < _toneScale->getNotesPerOctave(); ++i)
        usedCount += _toneScale->isScaleNoteUsedAtIndex(i);
    if (!isUsed || usedCount > 1) {
        _toneScale->_setScaleUsedNotesAtIndex(!isUsed, index);
        // The key is set again from its own base note, because the steps around it have just
        // changed.
        _toneScale->setKeyFromScale(_toneScale->getKeyBaseNote());
    }
    finishEdit();
}

// -- Tuning

void ZTToneScaleController::takeTuningRoot(int32_t note) {
    _toneScale->applyScaleBaseNote(note);
    // Intervals are counted from the new root at once. It is read back from the tone scale rather
    // than taken from the argument.
    _referenceNote = _toneScale->getScaleBaseNote();
    finishTuningEdit();
}

void ZTToneScaleController::takeReferenceNote(int32_t note) {
    // This changes only what the panel counts from. The tone scale stays as it is, so there is no
    // finishEdit and no undo step.
    _referenceNote = note;
    updateDisplay();
}

void ZTToneScaleController::applyTuning(ZTToneScale* tuning, bool appliesAll) {
    ZTToneScaleCatalogue::applyTuning(tuning, _toneScale, appliesAll);
    // The reference note follows the root, which may be another one after the tuning was applied.
    _referenceNote = _toneScale->getScaleBaseNote();
    finishEdit();
}

void ZTToneScaleController::setStepCents(int32_t step, float cents) {
    // The step is a row from 0 to 11; getPitchClass turns it into the index that the cents are
    // stored under.
    ZTToneScaleCatalogue::setScaleStepCents(_toneScale, _toneScale->getPitchClass(step), cents);
    finishTuningEdit();
}

void ZTToneScaleController::takeTuning() {
    ZKList* tunings = getCatalogue()->getTunings();
    // Without the pop-up the index is -1 and nothing happens. A switch that is off reads 0, which
    // makes appliesAll true.
    const int32_t index = _tuningPopUp ? _tuningPopUp->getIntValue() : -1;
    if (index >= 0 && index < tunings->getCount())
        applyTuning(tunings->getObjectAtIndex<ZTToneScale>(index), _tuningOnlySwitch->getIntValue() == 0);
}

// The step that sounds at this note moves by as much as the user has changed the interval.
void ZTToneScaleController::takeNoteRelation(int32_t note) {
    // noteCount is added because % keeps a negative sign: with the root at 2, note 0 gives (0 - 2
    // + 12) % 12 = 10, ten steps above the root.
    const int32_t step = _toneScale->getPitchClass((note - _toneScale->getScaleBaseNote() + noteCount) % noteCount);
    // Measured from the whole number last shown but added to the exact value, so fractions
    // survive: a step at 701.96, shown as 702 and changed to 704, moves to 703.96.
    const float difference =
        _noteRelationFields[note]->getFloatValue() - _noteRelationCents.at(static_cast<size_t>(note));
    setStepCents(step, _toneScale->getScaleNoteCentAtIndex(step) + difference);
}

// -- The user's own tunings

void ZTToneScaleController::addTuning(ZTToneScale* toneScale) {
    // The list gets a copy, so that later edits of this tone scale don't alter the entry.
    ZTToneScale* tuning = toneScale->copy();
    tuning->_setShouldChangeKeyNotes(false);
    getCatalogue()->getTunings()->addObject(tuning);
    fillTuningPopUp();
}

void ZTToneScaleController::addCustomTuning() {
    // Named before the copy is made, so that both carry the unique name and selectTuning can find
    // the new entry by it.
    _toneScale->_setScaleName(getCatalogue()->makeUniqueTuningName(_toneScale->getScaleName()));
    addTuning(_toneScale);
    nameStep();
    updateDisplay();
}

// Another phrase's tone scale stays as it is: that one is only opened or saved beside it.
ZKString* ZTToneScaleController::addToneScale(ZTToneScale* toneScale) {
    // Asked before the tuning is added, since afterwards the new entry itself could answer to that
    // name.
    const bool isNameTaken = getCatalogue()->hasTuningNamed(toneScale->getScaleName());
    ZTToneScale* tuning = getCatalogue()->addTuning(toneScale);
    if (!tuning)
        return nullptr;
    fillTuningPopUp();
    if (toneScale == _toneScale || !_toneScale->hasSuperobject())
        applyTuning(tuning, false);
    else
        updateDisplay();
    return isNameTaken ? tuning->getScaleName() : nullptr;
}

// The built-in tunings keep their names.
void ZTToneScaleController::takeName() {
    // The first four entries are the built-in ones, so index 4 is the first that can be renamed.
    // For a lower index updateDisplay puts the present name back into the field.
    constexpr int32_t builtInCount = 4;
    ZKList* tunings = getCatalogue()->getTunings();
    const int32_t index = _tuningPopUp ? _tuningPopUp->getIntValue() : -1;
    if (index >= builtInCount && index < tunings->getCount()) {
        const ZKRef<ZKString> name = ZKString::createWithString(_nameField->getTitle());
        // The tone scale and its entry in the list get the same name, because selectTuning matches
        // them by it.
        _toneScale->_setScaleName(name);
        tunings->getObjectAtIndex<ZTToneScale>(index)->_setScaleName(name);
        nameStep();
        fillTuningPopUp();
        // Filling the pop-up has emptied it first, so the item is selected anew.
        _tuningPopUp->selectItemAtIndex(index);
    }
    updateDisplay();
}

// -- Files

namespace {

// Compares file names alone, without their folders. The order matters: openToneScales applies one
// file after the other, and the last stays in effect.
int32_t compareFileNames(ZKObject* a, ZKObject* b, void*) {
    ZKString* name = static_cast<ZKFilePath*>(a)->getLastPathComponent();
    return name->compareWithOptions(static_cast<ZKFilePath*>(b)->getLastPathComponent(), ZKString::IgnoresCase);
}

/// Null for a file that holds something else.
ZTToneScale* readToneScale(ZKFilePath* path) {
    // A file with no type, or with another than the tone scale's own, is read as a Scala file.
    if (!path->getFileType() || !path->getFileType()->isEqual(ZTToneScale::getToneScaleFileType()))
        return ZTToneScale::readScalaFile(path);
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    // Limits decoding to this one class name.
    unarchiver->setAllowedClassnames(ZKList::createWithObjects("ZTToneScale"_zk));
    return ZKCast<ZTToneScale>(unarchiver->decodeRootObjectFromFile(path));
}

} // namespace

void ZTToneScaleController::openToneScales() {
    ZKList* paths =
        ZKApplication::getApplication()->runOpenPanel(nullptr, ZTToneScale::getToneScaleFileTypes(), false, true);
    if (!paths)
        return;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths->getSortedListUsingFunction(compareFileNames))) {
        const ZKRef<ZTToneScale> toneScale = readToneScale(path);
        // Files that can't be read, or that divide the octave otherwise, such as 19 notes against
        // 12, are passed over; the rest are still opened.
        if (!toneScale || toneScale->getNotesPerOctave() != _toneScale->getNotesPerOctave())
            continue;
        // Renamed before addTuning copies it, so that the entry in the list has the unique name
        // too.
        toneScale->_setScaleName(getCatalogue()->makeUniqueTuningName(toneScale->getScaleName()));
        addTuning(toneScale);
        applyTuning(toneScale, false);
    }
}

void ZTToneScaleController::saveToneScale() {
    ZKApplication* application = ZKApplication::getApplication();
    ZKFilePath* path =
        application->runSavePanel(nullptr, ZKList::createWithObjects(ZTToneScale::getToneScaleFileType()));
    // Without a path nothing is written and no alert appears; the alert is for a failed write
    // alone.
    if (path && !ZKNew<ZKArchiver>()->writeRootObjectToFile(_toneScale, path))
        application->runAlertPanel(getText("Save Tone Scale"),
                                   ZKExplainWritingFailure(getText("Writing tone scale failed for any reason."), path));
}

// -- Actions

const ZKActionTable<ZTToneScaleController>& ZTToneScaleController::getActions() {
    using Controller = ZTToneScaleController;
    // These names must match the ones that the panel gives its controls. Entries that need the tag
    // also take the action: addFields sets the tag to the row, which is the index in the list of
    // fields as well.
    static const ZKActionTable<Controller> actions = {
        {"SXTakeScaleTypeAction", &Controller::takeTuning},
        {"SXTakeScaleStepTemplateTypeAction",
         [](Controller& controller) {
             // Item 0 is the row of dashes, so item 1 stands for template 0 and the dashes give
             // -1.
             controller.takeScaleTemplateAtIndex(controller._templatePopUp->getIntValue() - 1);
         }},
        {"SXTakeScaleRelationCentAction",
         [](Controller& controller, ZKAction* action) {
             const int32_t tag = action->getTag();
             controller.setStepCents(tag, controller._stepCentFields[tag]->getFloatValue());
         }},
        {"SXTakeCurrentScaleFreqAction",
         [](Controller& controller, ZKAction* action) {
             const int32_t tag = action->getTag();
             controller._toneScale->setTuningForReferenceFrequency(tag,
                                                                   controller._frequencyFields[tag]->getFloatValue());
             controller.finishTuningEdit();
         }},
        {"SXToneScaleTakeCentOffsetAction",
         [](Controller& controller) {
             controller._toneScale->_setTuningOffset(controller._offsetField->getFloatValue());
             controller.finishTuningEdit();
         }},
        {"SXTakeCustomScaleNameAction", &Controller::takeName},
        {"SXTakeNoteRelationChangeAction",
         [](Controller& controller, ZKAction* action) { controller.takeNoteRelation(action->getTag()); }},
        {"SXShowScaleEditViewAction", [](Controller& controller) { controller.setEditing(!controller._isEditing); }},
        {"SXNewCustomScaleAction", &Controller::addCustomTuning},
        {"SXOpenScaleAction", &Controller::openToneScales},
        {"SXSaveScaleAction", &Controller::saveToneScale},
    };
    return actions;
}

void ZTToneScaleController::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}
