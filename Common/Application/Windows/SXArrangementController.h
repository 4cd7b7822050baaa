#pragma once

#include "Common/Application/Windows/SXZoroViewController.h"

class SXArrangeHorizRulerView;
class SXArrangeVertiRulerView;
class SXArrangementView;
class SXEditorController;

/// The window of a whole phrase: all its tracks, one below another.
class SXArrangementController : public SXZoroViewController {
    ZK_OBJECT(SXArrangementController, SXZoroViewController)
public:
    SXArrangementView* getArrangementView() const;

    void openWindow() override;
    void closeAndDetach() override;
    void setTitleWithDocumentName(ZKFilePath* path) override;
    void showPhraseOfDocument() override;

    void performAction(ZKAction* action) override;
    bool isShowingScoreNotes() const override;
    bool keepsVisibleBottomOnLayout() override { return false; }
    void openMelodyInEditor(SXMelody* melody, SXMelodyNote* note) override;

private:
    /// Null while the first one corrects a detection.
    SXEditorController* getEditorForMelody(SXMelody* melody);

    ZKRef<SXArrangeHorizRulerView> _horizRuler;
    ZKRef<SXArrangeVertiRulerView> _vertRuler;
};
