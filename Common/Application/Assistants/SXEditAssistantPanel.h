#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

#include <functional>

class SXMelody;
class SXZoroView;
class ZKControl;
class ZKControlMatrix;
class ZKPopUpButton;
class ZKSlider;
class ZKUndoManager;

/// Edits many notes at once. What it would do is heard and seen at once, each time the user lets a slider go; Cancel
/// brings the notes back as they were.
class SXEditAssistantPanel : public ZKViewController {
    ZK_OBJECT(SXEditAssistantPanel, ZKViewController)
public:
    /// Returns when the user has decided.
    virtual void showForView(SXZoroView* view);
    /// Edits once more with the values that it has. The first time it asks for them.
    virtual void applyToView(SXZoroView* view);
    /// The user may close the window without an answer, which gives up, too.
    enum Code : int32_t { Cancelled = -1, Closed = 0, AllNotes = 1, SelectedNotes = 2 };
    void endPanel(int32_t code);
    /// For what comes into the song by itself, such as a recording or its tempo: it is a step of its own, which stays
    /// when the user cancels the panel that is open.
    static void workWithoutPreview(const std::function<void()>& work);

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

protected:
    virtual ZKString* getPanelTitle() { return nullptr; }
    virtual void applyCorrection(ZKList* notes) {}
    /// The user has given up.
    virtual void cancel();
    virtual void updateLabels() {}

    SXZoroView* getZoroView() const { return _zoroView; }
    SXMelody* getMelody() const;
    /// The selected ones, or all.
    ZKList* getNotesToProcess() const;
    void updatePreview();
    static void useLargeFont(ZKControl* label);

private:
    ZKUndoManager* getUndoManager() const;
    void preview(ZKList* notes);
    void undoPreview();
    void closeStep();
    void correct(ZKList* notes, int32_t code);

    static SXEditAssistantPanel* _openPanel; ///< or null

    SXZoroView* _zoroView = nullptr; ///< not retained
    int32_t _previewCallCount = 0;   ///< the first ones of the open step of undo
    bool _hasBeenShown = false;
};

/// Pulls pitches to the notes of the scale.
class SXCorrectPitchPanel : public SXEditAssistantPanel {
    ZK_OBJECT(SXCorrectPitchPanel, SXEditAssistantPanel)
public:
    static SXCorrectPitchPanel* getSharedPanel();
    void loadView() override;

protected:
    ZKString* getPanelTitle() override;
    void applyCorrection(ZKList* notes) override;
    void updateLabels() override;

private:
    ZKRef<ZKSlider> _centerSlider;
    ZKRef<ZKControl> _centerLabel;
    ZKRef<ZKControl> _alignLabel;
    ZKRef<ZKSlider> _alignSlider;
    ZKRef<ZKControl> _correctSelectedButton;
};

/// Pulls notes to a rhythmic grid, or to the notes of another track.
class SXQuantizeTimePanel : public SXEditAssistantPanel {
    ZK_OBJECT(SXQuantizeTimePanel, SXEditAssistantPanel)
public:
    static SXQuantizeTimePanel* getSharedPanel();
    void loadView() override;
    void showForView(SXZoroView* view) override;
    void applyToView(SXZoroView* view) override;
    void performAction(ZKAction* action) override;

protected:
    ZKString* getPanelTitle() override;
    void applyCorrection(ZKList* notes) override;
    void cancel() override;
    void updateLabels() override;

private:
    int32_t getDivisions() const;
    void chooseReferenceTrack();

    ZKRef<ZKSlider> _factorSlider;
    ZKRef<ZKControl> _factorLabel;
    ZKRef<ZKControl> _correctSelectedButton;
    ZKRef<ZKControlMatrix> _signatureMatrix;
    ZKRef<ZKPopUpButton> _quantizeMasterPopUp;
    int32_t _savedQuantizeQuanta = 0; ///< the view's, before the panel has changed it
};
