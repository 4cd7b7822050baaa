#pragma once

#include "Common/Application/Windows/SXEditorController.h"

class SXDefEditorView;

/// The window in which the analysis of one sound file is corrected. Its score notes are always shown.
class SXDefEditorController : public SXEditorController {
    ZK_OBJECT(SXDefEditorController, SXEditorController)
public:
    SXDefEditorView* getDefinitionView() const;

    void openWindow() override;
    void closeAndDetach() override;
    void setTitleWithDocumentName(ZKFilePath* path) override;
    bool validateAction(ZKString* actionName) override;

private:
    ZKRef<SXScoreNoteView> _definitionScoreView;
};
