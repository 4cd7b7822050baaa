#pragma once

#include "Common/UserInterface/Representations/SXNoteDisplayRep.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class SXEditorView;
class SXNote;

/// The base of what a note editor shows of a note: the note itself, its ends, its handles and its way to the next one.
/// It has a place, and is drawn, only while the note has a sound to lie on.
class SXEditorItemRep : public SXNoteDisplayRep {
    ZK_OBJECT(SXEditorItemRep, SXNoteDisplayRep)
public:
    explicit SXEditorItemRep(ZTRepresentationType type = SXNoteRepresentationType) : SXNoteDisplayRep(type) {}

    /// For what lies where the note sounds, or on its way to the next one.
    bool mayTouchRect(ZKRect rect) override;

protected:
    void layout() final;
    void drawItem(ZKGraphicsContext* context, ZKRect rect) final;
    /// Finds the rectangles.
    virtual void placeItem() {}
    virtual void paintItem(ZKGraphicsContext* context) {}

    SXEditorView* getEditorView() const;
    /// That of a melody or a rhythm note.
    SXNote* getAnyNote() const;

    // Whole pixels of the view. Notes begin and end at the nearest one.
    float getXAtPlayTime(double seconds) const;
    float getXAtSourceTime(double seconds) const;
    float getYAtPitch(float cents) const;
    /// One rectangle for everything.
    void setPlace(ZKRect rect) { _bounds = _hitRect = _extendedBounds = rect; }

private:
    bool canBePlaced() const;
};
