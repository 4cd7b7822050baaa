#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"

class SXArrangement;
class SXMelody;
class SXMelodyNote;
class ZKViewController;

/// What a note view asks of the window that it stands in: its controller, which knows the document. Without one, as in
/// the instrument, the view has only its phrase.
class SXMelodyViewHost {
public:
    virtual SXArrangement* getArrangement() = 0;
    /// Whether the notes follow changes of the tempo map.
    virtual bool isNoteAdaptionToTempoActive() = 0;
    /// Also posts "SXNoteAdaptionToTempoActiveChangedNotification" with the document as its object.
    virtual void setNoteAdaptionToTempoActive(bool isActive) = 0;
    virtual void timeScaleDidChange() = 0;
    virtual void selectionDidChange(bool forced) = 0;
    virtual ZKRect getInspectorRect() = 0;
    virtual void showAuxiliaryViews(bool shows) = 0;
    /// Opens an editor for the analysis of the sound that the note plays.
    virtual void openDefinitionEditorForNote(SXMelodyNote* note) {}
    /// Shows the melody in an editor of the same document, which is opened if need be. A note is selected there.
    virtual void openMelodyInEditor(SXMelody* melody, SXMelodyNote* note) {}

protected:
    ~SXMelodyViewHost() = default;
};
