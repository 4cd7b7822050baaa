#pragma once

#include "Common/Application/Windows/SXZoroViewController.h"

#include <vector>

class SXEditorHorizRulerView;
class SXEditorView;
class SXScoreNoteView;
class SXSourceWave;
class SXTrack;
template <class Object>
class ZKNotificationTable;

/// The window in which the notes of melodies are edited.
class SXEditorController : public SXZoroViewController {
    ZK_OBJECT(SXEditorController, SXZoroViewController)
public:
    /// An open one in which the detection of that sound is corrected, or null.
    static SXEditorController* findDefiningSourceWave(SXSourceWave* sourceWave);

    SXEditorView* getEditorView() const;

    void openWindow() override;
    void closeAndDetach() override;
    void setTitleWithDocumentName(ZKFilePath* path) override;
    void showPhraseOfDocument() override;
    /// Of what a document without a file is to become.
    void setTitleOfResult(ZKString* title);
    /// Notes come where none were: in a song, or in the empty track that is edited here, whose place they take.
    void goOnWithMelody(SXMelody* melody);

    // -- The strip of score notes above the note view

    void showScoreNotes();
    void hideScoreNotes();
    bool isShowingScoreNotes() const override { return _scoreNoteView.get() != nullptr; }

    void updateInspectors(bool full) override;
    void setShowsScoreViews(bool shows) override;
    void layoutViews() override;
    virtual void layoutPopUps();
    float getToolBarReservedWidth() override;

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void handleNotification(ZKNotification* notification) override;

protected:
    void addOverviews(ZKScrollView* scrollView);
    /// Above the notes, and moving with them.
    ZKRef<SXScoreNoteView> createScoreStrip();

private:
    struct RemovedMelody {
        ZKRef<SXMelody> melody;
        bool wasEdited; ///< and not just shown beside another one
    };

    static const ZKNotificationTable<SXEditorController>& getNotifications();
    void createPopUps();
    void phraseDidChange();
    void removeMelodies(ZKList* melodies, const SXMelody* edited);
    void showReturnedMelodies(ZKList* melodies);
    void trackNameDidChange();
    void updateMelodyPopUp();
    /// Null while nothing is edited.
    SXTrack* getEditedTrack() const;
    void toggleScoreNotes();
    void chooseMelody(ZKAction* action);
    void setAudibleTracksMode(int32_t mode);
    static int32_t getAudibleTracksModeForAction(ZKString* name);

    std::vector<RemovedMelody> _removedMelodies; ///< with their tracks, while this window showed them
    ZKRef<ZKString> _titleOfResult;
    ZKRef<SXScoreNoteView> _scoreNoteView;
    ZKRef<ZKPopUpButton> _melodyPopUp;
    ZKRef<ZKPopUpButton> _playedTracksPopUp;
    ZKRef<ZKButton> _scoreNotesButton;
    ZKRef<SXEditorHorizRulerView> _horizRuler;
};
