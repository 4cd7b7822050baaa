#pragma once

#include "Common/Application/Windows/SXZoroViewController.h"

class SXEditorHorizRulerView;
class SXEditorView;
class SXScoreNoteView;

/// The window in which the notes of melodies are edited.
class SXEditorController : public SXZoroViewController {
    ZK_OBJECT(SXEditorController, SXZoroViewController)
public:
    void releaseObjects() override;

    SXEditorView* getEditorView() const;

    void openWindow() override;
    void closeAndDetach() override;
    /// Null for a document without a file.
    virtual void setTitleWithDocumentName(ZKFilePath* path);

    // -- The strip of score notes below the note view

    void showScoreNotes();
    void hideScoreNotes();
    bool isShowingScoreNotes() const { return _scoreNoteView.get() != nullptr; }

    void updateInspectors(bool full) override;
    void updateMenuItems() override;
    void setShowsScoreViews(bool shows) override;
    void layoutViews() override;
    virtual void layoutPopUps();
    float getToolBarReservedWidth() override;

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void handleNotification(ZKNotification* notification) override;

private:
    ZKRef<SXScoreNoteView> _scoreNoteView;
    ZKRef<ZKPopUpButton> _melodyPopUp;
    ZKRef<ZKPopUpButton> _playedTracksPopUp;
    ZKRef<ZKButton> _scoreNotesButton;
    ZKRef<ZKList> _melodyTitles;
    ZKRef<SXEditorHorizRulerView> _horizRuler;
};
