#pragma once

#include "Common/UserInterface/Representations/ZTDisplayRep.h"
#include "ZKFoundation/System/ZKRunLoopObserver.h"
#include "ZKUserInterface/Views/ZKView.h"

/// Shows items of the model through representations, draws only what has changed, and grows with what it shows.
///
/// One representation is the current one: it is in front, and edits are about its item.
class ZTRepresentationView : public ZKView, public ZKRunLoopObserverDelegate {
    ZK_OBJECT(ZTRepresentationView, ZKView)
public:
    void releaseObjects() override;

    // -- Representations of whole items, from the back to the front

    const ZKListOf<ZTDisplayRep>& getRepresentations() const { return _representations; }
    /// In front of the others. It is not the current one yet.
    void addRepresentation(ZTDisplayRep* representation);
    /// These two are for a representation that goes; others call its `removeRepresentation`.
    void representationWillGo(ZTDisplayRep* representation);
    void removeRepresentation(ZTDisplayRep* representation);
    /// Null when the item is not shown.
    ZTDisplayRep* getRepresentationForItem(ZTDisplayedItem* item) const;
    ZTDisplayRep* getCurrentRepresentation() const { return _currentRepresentation; }
    /// False when it was the current one before.
    virtual bool setCurrentRepresentation(ZTDisplayRep* representation);
    /// What the pointer works on.
    ZTDisplayRep* getMouseRepresentation() const { return _mouseRepresentation; }
    virtual void linkItemsToRepresentations();
    /// Whether the current representation becomes that of its item.
    virtual bool linksItemToCurrentRepresentation() { return true; }

    enum RepresentationMode : int32_t { MelodyMode, ArrangementMode, EditorMode, DefinitionMode, ScoreMode };
    virtual int32_t getRepresentationMode() { return MelodyMode; }
    virtual bool showsDetailRepresentations() { return false; }

    // -- What has changed

    /// A representation tells it. The part is where the change began, or null.
    virtual void representationDidChange(ZTDisplayRep* representation, ZTDisplayRep* part);
    void invalidateAllRepresentations();
    /// Marks their areas to be drawn.
    virtual void invalidateChangedRepresentations();
    /// All of it is drawn, whatever has changed: with the next update...
    void redrawAllLater() { _needsFullRedisplay = true; }
    /// ... or from now on, until that is done...
    void redrawAll();
    /// ... or so, with backgrounds made anew.
    void discardDrawing();
    virtual void updateRepresentationBounds();
    virtual void growFrameToFitRepresentations();
    void scrollToTimeOrigin();
    /// While the pointer drags, only what is seen follows it. The view measures the rest at the end.
    void beginDrag() { _isDragging = true; }
    void endDrag();
    bool isDragging() const { return _isDragging; }
    /// A view without live edits shows all of them when it gets them again.
    void setShowsLiveEdits(bool showsLiveEdits);
    void setHasPendingEditRedraw(bool hasPendingEditRedraw) { _needsFullRedisplay = hasPendingEditRedraw; }

    // -- Drawing, in one or several passes over all representations

    /// -1 between drawings.
    int32_t getDrawingPass() const { return _drawingPass; }
    virtual int32_t getNumberOfDrawingPasses() { return 1; }
    virtual void willDrawRect(ZKRect rect) {}
    virtual void didDrawRect(ZKRect rect) {}
    /// Makes images of the background, and whatever else drawing needs.
    virtual void prepareForDrawing() { _isPreparedForDrawing = true; }
    virtual void drawBackground(ZKRect rect);
    void drawRect(ZKRect rect) override;
    void displayIfNeeded() override;
    /// Before the windows are drawn.
    void runLoopObserverDidFire(ZKRunLoopObserver* observer, int32_t order) override;

    /// Where second 0 and the pitch of 0 cents are.
    float getOriginX() const { return _originX; }
    float getOriginY() const { return _originY; }

protected:
    void invalidateRepresentations(int32_t flags, int32_t mode);

    ZKListOf<ZTDisplayRep> _representations;
    ZTDisplayRep* _currentRepresentation = nullptr;
    ZTDisplayRep* _mouseRepresentation = nullptr;
    ZKListOf<ZKImage> _backgroundImages;
    ZKRect _representationBounds;
    ZKPoint _mouseDownLocation;
    float _originX = 0;
    float _originY = 0;
    bool _tracksRepresentationBounds = true;

private:
    void invalidateChangedAreas();
    void displayLater();
    void measureUnseenChanges();

    // Why all of it is drawn.
    bool _displayIsValid = false;
    bool _isPreparedForDrawing = false; ///< its backgrounds are there
    bool _needsFullRedisplay = false;   ///< once

    std::vector<ZTDisplayRep*> _changedRepresentations; ///< since the last drawing
    bool _hasNewChanges = false;                        ///< whose areas are not yet marked to be drawn
    bool _isDragging = false;
    bool _showsLiveEdits = true;
    bool _hasUnseenChanges = false; ///< whose places are not yet measured
    ZKRef<ZKRunLoopObserver> _displayObserver;
    int32_t _drawingPass = -1;
};
