#pragma once

#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/ZKForward.h"

#include <cstdint>

class SXArrangement;
class SXArrangementController;
class SXArrangementDocument;
class SXEditorController;
class SXMelody;
class SXZoroView;
class SXZoroViewController;
class ZKDocument;

/// What the user works on. One window controller is the current one; its document, the arrangement in that and the view
/// follow from it. Where there is none, getters answer null, false or 0 and the other operations do nothing.
class SXCurrentWork {
public:
    virtual ~SXCurrentWork() = default;

    /// That of the application; null where another kind of application runs.
    static SXCurrentWork* get();

    /// Called by the controllers, when their window comes to the front or closes. Whoever shows what is current
    /// follows.
    virtual void setCurrentController(SXZoroViewController* controller) = 0;
    SXZoroViewController* getCurrentController() const { return _controller; }
    void controllerWillGo(const SXZoroViewController* controller);
    SXArrangementDocument* getCurrentDocument() const;
    SXArrangement* getCurrentArrangement() const { return _hidingCount == 0 ? _arrangement : nullptr; }
    /// None is current until the answer goes: a detection lets windows draw and others act, whom it doesn't concern.
    [[nodiscard]] auto hideCurrentArrangement() {
        ++_hidingCount;
        return ZKScopeExit([this] { --_hidingCount; });
    }
    SXZoroView* getCurrentZoroView() const;
    SXMelody* getCurrentMelody() const;

    /// How the current view counts time.
    int32_t getTimeDisplayMode() const;
    /// Whether the current view edits notes, and not the analysis of a recording.
    bool canEditNotes() const;
    /// Whether notes may follow changes of the tempo map.
    bool canStretchNotes() const;
    /// For the user's step that is under way in the current arrangement. The title is translated.
    void nameUndoStep(const char* title);

    // -- The windows of the current document

    SXEditorController* getCurrentEditorController();
    bool isEditorControllerCurrent();
    SXEditorController* getEditorControllerShowingMelody(SXMelody* melody);
    SXArrangementController* showArrangementController();
    SXArrangementController* showArrangementControllerOfDocument(ZKDocument* document);
    void removeMelodyFromEditors(SXMelody* melody);
    void selectTrackInArrangementWindow(int32_t trackIndex);
    /// At a time in seconds, or at the current position where no text is given.
    void openEditorForTrack(int32_t trackIndex, ZKString* position);
    void scrollToMarkerAtIndex(int32_t index);

protected:
    /// The document's undo manager becomes the current one, too.
    void makeCurrent(SXZoroViewController* controller);

private:
    SXZoroViewController* _controller = nullptr; ///< not retained
    SXArrangement* _arrangement = nullptr;       ///< that of its document
    int32_t _hidingCount = 0;
};
