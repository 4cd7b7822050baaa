#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

class SXZoroView;

/// A strip of controls beside a note view, for the values of the selected notes that its tool is about.
///
/// Subclasses build their controls in `loadView`, show values in `updateFromSelection`, and send what the user enters
/// to the note view's `performActionWithValue`.
class SXInspector : public ZKViewController {
    ZK_OBJECT(SXInspector, ZKViewController)
public:
    enum Kind : int32_t {
        NoKind = 0,
        SelectionKind = 1,
        PitchKind = 2,
        PitchAlignKind = 3,
        PitchTransitionKind = 4,
        FormantKind = 5,
        AmplitudeKind = 6,
        TimeKind = 7,
        TimeHandleKind = 8,
        QuantizeKind = 9,
        SeparationKind = 10,
        DefinitionKind = 15,
        RedetectionKind = 16,
        DefinitionTimeKind = 18,
        DefinitionAssignmentKind = 20,
        DefinitionTransitionKind = 21,
        DefinitionToneScaleKind = 22,
        PlayAlgorithmKind = 23,
        MidiSendKind = 24,
        NoteValueKind = 26, ///< for any value of notes that has no kind of its own
    };
    virtual int32_t getInspectorKind() { return NoKind; }
    /// Not retained. Without one an inspector does nothing.
    void setOwnerView(SXZoroView* view) { _ownerView = view; }
    SXZoroView* getOwnerView() const { return _ownerView; }
    /// Shows the values of the selected notes. It is forced when more than those may have changed: the tool, or
    /// anything by an undo.
    virtual void updateFromSelection(bool forced) {}

    void loadView() override;
    /// A view that is higher than the rectangle stands in its middle.
    void installViewInView(ZKView* superview, ZKRect rect) override;
    void removeViewFromSuperview() override;
    void breakResponderChain() override;
    void handleNotification(ZKNotification* notification) override;
    void releaseObjects() override;

private:
    SXZoroView* _ownerView = nullptr;
};
