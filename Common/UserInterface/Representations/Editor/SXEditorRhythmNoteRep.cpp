/*
 * Picks the body of a rhythm note: plain while the view's tool can separate notes, else the usual
 * inherited one.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorRhythmNoteRep.h"

#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXEditorRhythmNoteRep);

SXEditorNoteRep::Body SXEditorRhythmNoteRep::getBody() {
    return SXNoteTools::has(getEditorView()->getTool(), SXNoteTools::SeparatesNotes) ? plainBody : getUsualBody();
}
