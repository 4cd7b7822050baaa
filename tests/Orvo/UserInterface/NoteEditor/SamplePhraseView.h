/*
 * Draws a melody on a plain background of lanes and columns, using the instrument's own note
 * representation and shared appearance. Much of what the editor base class would do is replaced by
 * empty methods or by direct calls to ZTRepresentationView. The view needs its frame first, then
 * showMelody(), then setScales(), because the last one centres on the current height and updates
 * the representation set by the one before.
 */
#pragma once

#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorMelodyRep.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

/// Shows a melody as the instrument does, at any scale and without the rest of the editor.
class SamplePhraseView : public SXEditorView {
public:
    // Naming ZTRepresentationView in the call passes over what SXEditorView does itself; the other
    // overrides that forward in this way do the same.
    void initObject() override { ZTRepresentationView::initObject(); }
    void releaseObjects() override { ZTRepresentationView::releaseObjects(); }
    void handleNotification(ZKNotification*) override {}
    bool setCurrentRepresentation(ZTDisplayRep* representation) override {
        return ZTRepresentationView::setCurrentRepresentation(representation);
    }
    void growFrameToFitRepresentations() override {}
    ZTToneScale* getEditorToneScale() override { return nullptr; }
    bool shouldSelectNoteGroups() override { return showsGroups; }
    int32_t getNumberOfDrawingPasses() override {
        return OVAppearance::getSharedAppearance()->getNumberOfDrawingPasses();
    }
    void prepareForDrawing() override { ZTRepresentationView::prepareForDrawing(); }
    void willDrawRect(ZKRect) override {}
    void didDrawRect(ZKRect) override {}
    void drawRect(ZKRect rect) override {
        // The appearance is shared, so the style is chosen at each drawing to suit the scale of
        // this view.
        OVAppearance::getSharedAppearance()->selectTubeStyleForScale(_pixelsPerCent);
        ZTRepresentationView::drawRect(rect);
    }

    /// Lanes of semitones and columns of half a second.
    void drawBackground(ZKRect rect) override {
        SXAppearance* appearance = SXAppearance::getSharedAppearance();
        ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
        context->setColor(ZKAppearance::getCurrentAppearance()->getLightGrayColor());
        context->fillRect(rect);
        const ZKRect bounds = getBounds();
        for (int key = 0; key < 128; ++key) {
            // The top of a lane lies 50 cents above its pitch, rounded to a whole pixel. With
            // _originY at 1300 and 0.2 pixels per cent, key 60 gives 1300 - 1210 + 0.5, cut to 90;
            // the lane is 20 high and its pitch lies at 100.
            const float y = std::trunc(_originY - (static_cast<float>(key) * 100 + 50) * _pixelsPerCent + 0.5F);
            // The remainder is taken first, then the shift, then the mask, whose bits 1, 3, 6, 8
            // and 10 are the black keys counted from C. Key 61 leaves 1 and is black.
            const bool isBlack = 1 << key % 12 & 0b010101001010;
            context->translate(0, y);
            appearance->drawLaneBackground(bounds.width, std::round(100 * _pixelsPerCent),
                                           isBlack ? SXAppearance::DarkShade : SXAppearance::LightShade, false,
                                           SXAppearance::PlainLanes);
            appearance->drawGridLine(0, 0, bounds.width, 0, SXAppearance::PlainLanes);
            // Undone for each lane, or the offsets would add up.
            context->translate(0, -y);
        }
        // _pixelsPerSecond must be greater than zero for this loop to end.
        for (float x = 0; x < bounds.width; x += _pixelsPerSecond / 2)
            appearance->drawEtchedLine(std::trunc(x), 0, std::trunc(x), bounds.height);
    }

    void showMelody(SXMelody* melody) {
        // This changes the melody that was passed in, not a copy of it.
        melody->_setNotesHaveTonalMeaning(true);
        const ZKRef<OVEditorMelodyRep> representation = ZKNew<OVEditorMelodyRep>();
        addRepresentation(representation);
        representation->setDisplayedItem(melody);
        representation->setRepTypes({OVEditorNoteRepType});
        setCurrentRepresentation(representation);
    }
    /// The pitch comes to lie in the middle of the view.
    void setScales(float pixelsPerSecond, float pixelsPerCent, float middlePitch) {
        _pixelsPerSecond = pixelsPerSecond;
        _pixelsPerCent = pixelsPerCent;
        // Pitches are in cents and _originY is where pitch 0 lies. In a view 200 high, with 0.2
        // pixels per cent and 6000 in the middle, it becomes 100 + 1200 = 1300.
        _originY = getBounds().height / 2 + middlePitch * pixelsPerCent;
        getCurrentRepresentation()->updateAllRepresentations();
        invalidateAllRepresentations();
    }

    bool showsGroups = false;
};
