#include "Common/UserInterface/Representations/Editor/SXEditorRhythmNoteRep.h"

#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXEditorRhythmNoteRep);

SXEditorNoteRep::Body SXEditorRhythmNoteRep::getBody() {
    const SXNoteTool tool = getEditorView()->getTool();
    return tool == SXNoteSeparationTool || tool == SXSegmentSeparationTool ? plainBody : getUsualBody();
}
