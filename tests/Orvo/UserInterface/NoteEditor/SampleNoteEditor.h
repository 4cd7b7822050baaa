/*
 * Builds a working note editor in a window and gives tests the means to fill it, handle it and
 * read back the result. A phrase is first written as a recording and put on a key of the
 * instrument; showing that key hands its mapping to the view. The accessors for phrase, notes and
 * selection go through that mapping, so a key must be shown before they are used. Pointer steps
 * are queued on the simulated desktop, and control actions go to the view as their responder. Both
 * ways end with a redraw, so that positions asked for next fit the edited notes.
 */
#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorHorizRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorVertiRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/Orvo/Engine/SampleInstrument.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <map>

/// The note editor in a window, with its controls, and the instrument whose keys it shows.
class SampleNoteEditor : public WindowFixture {
public:
    SampleNoteEditor() {
        OVAppearance::getSharedAppearance()->loadAppearanceColors();
        window->setContentSize({800, 460});
        addControls();
        // The strip of controls takes 27 of the 460 pixels, which leaves 433 for the editor.
        scrollView->setFrame({0, 27, 800, 433});
        scrollView->setHasHorizontalScroller(true);
        scrollView->setHasVerticalScroller(true);
        scrollView->setHorizontalRulerView(ZKNew<OVEditorHorizRulerView>());
        scrollView->setVerticalRulerView(ZKNew<OVEditorVertiRulerView>());
        scrollView->setDocumentView(view);
        scrollView->getClipView()->setDrawsBackground(false);
        window->getRootView()->addSubview(scrollView);
        window->displayIfNeeded();
    }
    // This body runs before the members are destroyed, so the view lets go of the mapping while
    // the instrument it came from still exists.
    ~SampleNoteEditor() {
        view->setKeyMapping(nullptr);
        window->getRootView()->breakResponderChain();
    }

    /// Half a second a note.
    void addPhrase(int32_t key, std::initializer_list<double> midiNotes) {
        // The key is part of the file name, so phrases on different keys do not overwrite each
        // other: key 60 is written to melody60.wav.
        ZKFilePath* path = recordings.write("melody" + std::to_string(key) + ".wav", midiNotes);
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), key);
    }
    void showKey(int32_t key) {
        view->setKeyMapping(instrument.getKeyMapping(key));
        draw();
    }
    void draw() {
        // Changed notes have to be marked first, or the display that follows would have no reason
        // to paint them.
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    void keepPicture(const std::string& name) {
        draw();
        ::keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    // Takes a place on the screen, as onNote() returns it, and makes it relative to the window:
    // with the window's content at (100, 50), the place (130, 80) is read at (30, 30).
    platform::Color pixelAt(platform::PixelPoint place) const {
        const ZKPoint origin = window->getRootView()->getScreenOrigin();
        return pixel(place.x - static_cast<int>(origin.x), place.y - static_cast<int>(origin.y));
    }

    // -- The notes that are shown

    SXArrangement* getPhrase() const { return view->getKeyMapping()->getPhrase(); }
    // Only the first track is looked at; the note indices used throughout this class count within
    // its melody.
    SXMelody* getMelody() const { return getPhrase()->getTrackAtIndex(0)->getMelody(); }
    SXMelodyNote* getNote(int32_t index) const {
        return getMelody()->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }
    ZTDisplayRep* getRep(int32_t index) const {
        return view->getCurrentRepresentation()->findSubRepresentation(getNote(index), OVEditorNoteRepType);
    }
    // Rounded to whole numbers, so a detected pitch of 59.6 counts as 60.
    std::vector<int> getPitches() const {
        std::vector<int> pitches;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getMelody()->getMelodyNotes()))
            pitches.push_back(static_cast<int>(std::lround(note->getPitch())));
        return pitches;
    }
    // Indices come in the order in which the selection yields its notes, which need not be
    // ascending.
    std::vector<int32_t> getSelection() const {
        std::vector<int32_t> indices;
        for (ZKObject* note : *view->getSelectedNotes())
            indices.push_back(getMelody()->getMelodyNotes()->getIndexOfObject(note));
        return indices;
    }

    // -- Hands

    /// On the screen, at that part of the note.
    platform::PixelPoint onNote(int32_t index, float part = 0.5F) const {
        // A part of 0 is the left edge of the note and 1 the right one, so 0.9 grabs it near its
        // end. The height is the middle of the note in any case.
        const ZKRect bounds = getRep(index)->getBounds();
        return at(bounds.x + part * bounds.width, bounds.y + bounds.height / 2);
    }
    platform::PixelPoint at(float x, float y) const {
        const ZKPoint point = view->convertPointToScreen({x, y});
        return {static_cast<int>(point.x), static_cast<int>(point.y)};
    }
    /// From step to step, and lets go at the last one.
    void drag(platform::PixelPoint from, std::initializer_list<std::pair<int, int>> steps) {
        // Steps are offsets from the starting point and do not add up: {4, 0}, {13, 0}, {-13, 0}
        // ends 13 pixels to the left of the start. With no steps, the release comes where the
        // press was.
        platform::PixelPoint place = from;
        for (const auto& [dx, dy] : steps) {
            place = {from.x + dx, from.y + dy};
            desktop.later([this, place] { desktop.movePointer(place); });
        }
        desktop.later([this, place] { desktop.release(place); });
        // The press comes after the moves and the release are queued, so they are at hand for a
        // tracking loop that runs before press() returns.
        desktop.press(from);
        draw();
    }
    /// As the user clicks it, or chooses another value.
    template <class Control = ZKControl>
    Control* control(const char* outlet) const {
        // The cast is unchecked, so the caller has to name the class the control was added with.
        // An unknown outlet makes at() throw.
        return static_cast<Control*>(controls.at(outlet).get());
    }
    void send(const char* outlet) {
        control(outlet)->sendAction();
        if (SXArrangement* phrase = view->getArrangement())
            phrase->getUndoManager()->closeCurrentFrame(); // as at the end of each event
        draw();
    }
    void choose(const char* outlet, int32_t value) {
        // The value is set before the action goes out, so that the receiver finds the new one.
        control(outlet)->setIntValue(value);
        send(outlet);
    }

    // In the order in which they are needed.
    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    SampleBeats recordings;
    SampleInstrument instrument;
    std::map<std::string, ZKRef<ZKControl>> controls;
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    // Declared last and therefore destroyed first, ahead of the controls and the instrument.
    ZKRef<OVEditorView> view = ZKNew<OVEditorView>();

private:
    void addControls() {
        add<ZKButton>("play", "play", {19, 5, 40, 14})->setTitle("Play"_zk);
        add<ZKButton>("_cycleModeButton", "takeCycleMode", {63, 5, 44, 14})->setTitle("Cycle"_zk);
        add<ZKButton>("_undoButton", "ZKUndo", {111, 5, 40, 14})->setTitle("Undo"_zk);
        add<ZKTextField>("_nameField", nullptr, {163, 5, 100, 14});
        add<ZKTextField>("_toneKeyField", "takeKey", {275, 5, 24, 14});
        add<ZKPopUpButton>("_toneScalePopUp", "takeScale", {303, 5, 116, 14});
        add<ZKPopUpButton>("_snapModePopUp", "takeSnapMode", {455, 5, 68, 14});
        add<ZKPopUpButton>("_gridPopUp", "takeGrid", {636, 5, 60, 14});
        add<ZKPopUpButton>("_quantPopUp", "takeQuant", {700, 5, 84, 14});
        for (const char* outlet : {"_gridPopUp", "_quantPopUp"})
            for (const char* title : {"1/4", "1/8", "1/8 T", "1/16", "1/16 T"})
                control<ZKPopUpButton>(outlet)->addItemWithTitle(ZKString::createWithCString(title));
        // The values are set once the items exist, since a pop-up has nothing to choose from
        // before.
        control("_gridPopUp")->setIntValue(0);
        control("_quantPopUp")->setIntValue(3);
    }
    template <class Control>
    Control* add(const char* outlet, const char* actionName, ZKRect frame) {
        const ZKRef<Control> control = ZKNew<Control>();
        control->setFrame(frame);
        if (actionName)
            control->setActionName(ZKString::createWithCString(actionName));
        control->setResponder(view);
        window->getRootView()->addSubview(control);
        // A leading underscore marks a control that the view itself has to know. It is handed over
        // under the name without the underscore, so "_gridPopUp" is set for the key "gridPopUp",
        // whereas "play" is merely kept in the map.
        if (outlet[0] == '_')
            view->setValueForKey(control, ZKString::createWithCString(outlet + 1));
        controls[outlet] = control;
        return control;
    }
};
