// The controls around the notes: they show the phrase, and change it.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScaleCatalogue.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"

#include <array>

namespace {

// Fills the outlets around the notes from the phrase, and turns what the user sets there into
// changes of the phrase or into settings for drawing and dragging. The perform methods at the end
// only hand an action on to the matching public method. A change of key or scale keeps a fixed
// order: copy the editor's scale, change the phrase's scale, then move the notes from the old one
// to the new. Grid, quantize size and snap mode are kept in the view and leave the notes as they
// are.
constexpr int32_t notesWithNames = 12;
constexpr int32_t scaleItem = 1; // after that of the semitones

/// Of the items in the menus for grid and quantize size: quarters, eighths, sixteenths, and the triplets of both.
int32_t getQuantaOfItem(ZKControl* popUp) {
    // The order is by size, so the eighth triplet (1024) comes before the sixteenth (768): item 3
    // gives 768. Without a menu or a valid item the result is a quarter, 3072.
    constexpr std::array<int32_t, 5> quanta{3072, 1536, 1024, 768, 512};
    const int32_t index = popUp ? popUp->getIntValue() : -1;
    return index >= 0 && index < int32_t(quanta.size()) ? quanta[static_cast<size_t>(index)] : quanta.front();
}

ZKString* getKeyName(ZTToneScale* toneScale) {
    ZKString* name = toneScale->getNoteName(toneScale->getKeyBaseNote(), true);
    return name ? name : ""_zk;
}

void setText(ZKControl* field, ZKString* text) {
    if (field)
        field->setStringValue(text ? text : ""_zk);
}

} // namespace

// -- Showing the phrase

void OVEditorView::updateControls() {
    updateToneScaleControls();
    // The key's own phrase goes first; the arrangement on show serves only when no key is set.
    SXArrangement* phrase = _keyMapping ? _keyMapping->getPhrase() : getArrangement();
    if (_cycleModeButton && phrase)
        _cycleModeButton->setIntValue(phrase->getArrLoopMode() ? 1 : 0);
    if (auto* popUp = ZKCast<ZKPopUpButton>(_snapModePopUp)) {
        popUp->setItemTitles(ZKList::createWithObjects("Semitones"_zk, "Scale"_zk));
        popUp->selectItemAtIndex(_pitchSnapOfDrags == SXPitchModeRelativeScale ? scaleItem : 0);
    }
    setText(_nameField, _keyMapping ? _keyMapping->getName() : nullptr);
}

void OVEditorView::updateToneScaleControls() {
    SXArrangement* phrase = getArrangement();
    ZTToneScale* toneScale = phrase ? phrase->getToneScale() : nullptr;
    if (auto* popUp = ZKCast<ZKPopUpButton>(_toneScalePopUp)) {
        const ZKRef<ZKList> names = ZKNew<ZKList>();
        // takeScale looks up the chosen index in this same catalogue list, so the titles must keep
        // its order and leave none out.
        for (const ZTToneScale* scale :
             ZKEach<ZTToneScale>(ZTToneScaleCatalogue::getSharedCatalogue()->getScaleTemplates()))
            names->addObject(scale->getScaleName());
        popUp->setItemTitles(names);
        if (toneScale)
            popUp->setStringValue(toneScale->getScaleName()); // others than these have a name, too
        else
            popUp->selectItemAtIndex(0);
    }
    setText(_toneKeyField, toneScale ? getKeyName(toneScale) : nullptr);
}

void OVEditorView::updateUndoButton() {
    if (!_undoButton)
        return;
    SXArrangement* phrase = getArrangement();
    ZKUndoManager* undoManager = phrase ? phrase->getUndoManager() : nullptr;
    const bool canUndo = undoManager && undoManager->canUndo();
    const bool canRedo = undoManager && undoManager->canRedo();
    _undoButton->setIsEnabled(canUndo || canRedo);
    // With both possible, or neither, title and action stay as they were. After the only step has
    // been undone, just redo is possible and the button turns to it.
    if (canUndo == canRedo)
        return;
    _undoButton->setActionName(canUndo ? "ZKUndo"_zk : "ZKRedo"_zk);
    _undoButton->setTitle(canUndo ? "Undo"_zk : "Redo"_zk);
}

// -- Key and scale: the notes go along

void OVEditorView::takeKey() {
    SXArrangement* phrase = getArrangement();
    if (!phrase || !_toneKeyField)
        return;
    // Copied before anything changes, because the notes are moved by comparing this scale with the
    // new one.
    ZTToneScale* previousScale = copyEditorToneScale();
    ZTToneScale* toneScale = phrase->getToneScale();
    ZKString* text = _toneKeyField->getStringValue();
    // Names are read only for scales with twelve notes per octave. Otherwise, or without a text,
    // the key is -1 and the field returns to the present key. The octave drops out below: 62 % 12
    // gives 2.
    const int32_t key =
        text && toneScale->getNotesPerOctave() == notesWithNames ? ZTToneScale::getNoteNumberForName(text) : -1;
    if (key == -1)
        setText(_toneKeyField, getKeyName(toneScale));
    else
        toneScale->setKeyFromScale(key % notesWithNames);
    moveNotesToToneScale(previousScale);
}

void OVEditorView::takeScale() {
    SXArrangement* phrase = getArrangement();
    const ZKList* scales = ZTToneScaleCatalogue::getSharedCatalogue()->getScaleTemplates();
    const int32_t index = _toneScalePopUp ? _toneScalePopUp->getIntValue() : -1;
    if (!phrase || index < 0 || index >= scales->getCount())
        return;
    ZTToneScale* previousScale = copyEditorToneScale();
    auto* scale = scales->getObjectAtIndex<ZTToneScale>(index);
    phrase->takeScaleFromToneScale(scale);
    // updateToneScaleControls selects the menu's item by this name.
    phrase->getToneScale()->_setScaleName(scale->getScaleName());
    moveNotesToToneScale(previousScale);
}

/// Those that are selected, or else all.
void OVEditorView::moveNotesToToneScale(ZTToneScale* previousScale) {
    ZTToneScale* toneScale = getArrangement()->getToneScale();
    // This overwrites the editor's own scale, so callers must have made their copy of it by now.
    _toneScale->takeValuesFromToneScale(toneScale);
    const ZKRef<ZKList> selectedNotes = getSelectedNotes();
    const bool movesSelection = selectedNotes->getCount() > 0;
    // A selection is changed through the current melody alone. Without one, every shown melody is
    // handed all of its notes.
    for (SXMelody* melody :
         ZKEach<SXMelody>(movesSelection ? ZKList::createWithObjects(getCurrentMelody()) : getShownMelodies())) {
        ZKList* notes = movesSelection ? selectedNotes.get() : ZKList::createWithList(melody->getMelodyNotes());
        const Edit edit(this);
        melody->applyToneScaleToNotes(toneScale, notes, SXPitchModeRelativeScale, false, 0, true, previousScale, 0);
    }
    notesDidChange();
    redrawVerticalRuler();
    setNeedsDisplay();
}

// -- Cycle and grids

void OVEditorView::takeCycleMode(bool cycles) {
    SXArrangement* phrase = getArrangement() && _keyMapping ? _keyMapping->getPhrase() : nullptr;
    if (!phrase)
        return;
    phrase->setLoopMode(cycles);
    _keyMapping->resetPlayback();
}

void OVEditorView::takeGrid() {
    // Only the background goes by this size, hence the redraw.
    _gridQuanta = getQuantaOfItem(_gridPopUp);
    redrawAll();
}

// Nothing is redrawn, and a drag under way keeps the size it took in mouseDown.
void OVEditorView::takeQuant() { _quantizeQuanta = getQuantaOfItem(_quantPopUp); }

void OVEditorView::takeSnapMode() {
    // Without a menu the notes snap to the scale, as they do by default.
    _pitchSnapOfDrags =
        _snapModePopUp && _snapModePopUp->getIntValue() == 0 ? SXPitchModeRelativeNotes : SXPitchModeRelativeScale;
}

// -- What the controls send

void OVEditorView::performPlay(ZKAction*) { play(); }
void OVEditorView::performStop(ZKAction*) { stop(); }
void OVEditorView::performTakeCycleMode(ZKAction* action) { takeCycleMode(action->getIntValue() != 0); }
void OVEditorView::performTakeKey(ZKAction*) { takeKey(); }
void OVEditorView::performTakeScale(ZKAction*) { takeScale(); }
void OVEditorView::performTakeGrid(ZKAction*) { takeGrid(); }
void OVEditorView::performTakeQuant(ZKAction*) { takeQuant(); }
void OVEditorView::performTakeSnapMode(ZKAction*) { takeSnapMode(); }
