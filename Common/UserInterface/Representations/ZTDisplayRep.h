#pragma once

#include "Common/Model/Melody/ZTDisplayedItem.h"
#include "Common/UserInterface/Representations/ZTRepresentationType.h"
#include "ZKFoundation/Values/ZKGeometry.h"

class ZKGraphicsContext;
class ZTRepresentationView;

/// Shows an item of the model in a view: it knows its place, draws itself and answers what the pointer hits.
///
/// A view has one for each melody, and that has others for the melody's notes and what belongs to them: as many kinds
/// as the view's tool needs. All places are in the view's coordinates. An edit only marks what has changed; it is laid
/// out when somebody asks for its place, and drawn when the view is.
///
/// A subclass says which items it shows (`getItemsForRepType`), makes representations for them
/// (`createRepresentationOfType`), and writes `layout` and `drawItem`.
class ZTDisplayRep : public ZTItemRepresentation {
    ZK_OBJECT(ZTDisplayRep, ZTItemRepresentation)
public:
    explicit ZTDisplayRep(ZTRepresentationType type = SXBaseRepresentationType);
    void releaseObjects() override;

    ZTRepresentationType getRepType() const { return _repType; }
    ZTDisplayedItem* getDisplayedItem() const { return _displayedItem; }
    /// The item knows the representation from then on.
    void setDisplayedItem(ZTDisplayedItem* item);

    // -- The tree. At its top is the view, which keeps the representations of whole melodies.

    ZTDisplayRep* getParentRep() const { return _parentRep; }
    void setRepresentationView(ZTRepresentationView* view) { _view = view; }
    ZTRepresentationView* getRepresentationView() const;
    ZTDisplayRep* getRootRepresentation();
    /// From the back to the front.
    const std::vector<ZKRef<ZTDisplayRep>>& getSubRepresentations() const { return _subReps; }
    bool containsRepresentation(ZTDisplayRep* representation) const;
    /// The first one, or null.
    ZTDisplayRep* findSubRepresentation(ZTDisplayedItem* item, ZTRepresentationType type) const;
    void removeRepresentation() override;

    // -- Kinds of what it shows of its item's parts, from the back to the front

    const ZTRepresentationTypes& getRepTypes() const { return _repTypes; }
    void setRepTypes(const ZTRepresentationTypes& types);
    virtual void addRepType(ZTRepresentationType type);
    void removeRepType(ZTRepresentationType type);
    void bringRepTypeToFront(ZTRepresentationType type);
    void sendRepTypeToBack(ZTRepresentationType type);
    /// Makes and removes representations, so that there is one for each item of that kind, in the items' order.
    void updateRepresentationsOfType(ZTRepresentationType type);
    void updateAllRepresentations() override;

    virtual ZKList* getItemsForRepType(ZTRepresentationType type) { return nullptr; }
    virtual ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType type) { return {}; }
    virtual void didAddRepresentations() {}
    /// Whether the neighbours of one that comes or goes are drawn anew.
    virtual bool updatesNeighbourRepresentations() { return false; }

    // -- Changes

    void invalidate(int32_t flags, int32_t mode) override;
    void invalidateRepresentationsOfType(int32_t flags, ZTRepresentationType type);

    // -- Places

    /// False when its item surely lies elsewhere. That is known sooner than its place, which an edit may have changed,
    /// and so it is asked for where a drag has left it unknown.
    virtual bool mayTouchRect(ZKRect rect) { return true; }
    ZKRect getBounds();
    /// What the pointer hits.
    ZKRect getHitRect();
    /// With all that is drawn around it: next time, and last time.
    virtual ZKRect getExtendedBounds();
    virtual ZKRect getDrawnBounds();

    // -- Drawing, as the view asks for it

    /// Adds what must be drawn anew because of changes.
    void collectChangedAreas(std::vector<ZKRect>& areas, ZKRect visibleRect);
    /// Marks what lies in the rectangle. False when there is nothing.
    bool markSubRepresentationsToDraw(ZKRect rect);
    /// Draws what is marked, and answers how much that was. In the view's last pass the marks go.
    virtual int32_t drawChangedSubRepresentations(ZKRect rect);
    virtual void draw(ZKRect rect);

    // -- What the pointer hits: the frontmost, or null

    ZTDisplayRep* hitTest(ZKPoint point);
    ZTDisplayRep* hitTestForTypes(const ZTRepresentationTypes& types, ZKPoint point);
    virtual bool hitTestsSubRepresentations() { return true; }
    virtual bool recordsHitPosition() { return false; }
    /// From 0 to 1 within the hit rectangle.
    ZKPoint getHitFraction() const { return _hitFraction; }

    // -- Selection among the parts

    bool isSelected() const { return _isSelected; }
    /// For the representations that a view itself holds.
    void setIsSelected(bool isSelected) { _isSelected = isSelected; }
    /// Whether all representations of an item are selected together.
    void setSelectsWholeItems(bool selectsWholeItems) { _selectsWholeItems = selectsWholeItems; }
    bool selectsWholeItems() const { return _selectsWholeItems; }
    void selectSubRepresentation(ZTDisplayRep* representation);
    void deselectSubRepresentation(ZTDisplayRep* representation);
    void selectAllSubRepresentations();
    void deselectAllSubRepresentations();
    void selectRepresentationsOfItems(const ZTRepresentationTypes& types, ZKList* items);
    /// Those in the rectangle and no others, but for the excluded ones, which stay as they are. True when that changed
    /// something.
    bool selectSubRepresentationsInRect(const ZTRepresentationTypes& types, ZKRect rect, ZKList* excluded = nullptr);
    /// In the order in which they were selected.
    const std::vector<ZTDisplayRep*>& getSelectedSubRepresentations() const { return _selectedSubReps; }
    ZKList* getSelectedItems() override;
    void synchronizeWholeItemSelection();

    // -- For the item

    int32_t getTypeId() override { return _repType; }
    bool showsParts() override { return !_repTypes.empty(); }
    ZKObject* getView() override;
    void setViewShowsLiveEdits(bool showsLiveEdits) override;
    void setViewHasPendingEditRedraw(bool hasPendingEditRedraw) override;
    void redisplayView() override;

protected:
    /// Finds the rectangles below.
    virtual void layout();
    /// Paints the item itself, in the view's current pass.
    virtual void drawItem(ZKGraphicsContext* context, ZKRect rect) {}

    ZKRect _bounds;
    ZKRect _hitRect;
    ZKRect _extendedBounds;
    int32_t _invalidFlags = Everything;

private:
    /// Lays it out after a change.
    void updateLayout();
    /// To the view, along all that hold it.
    void announceChange();
    /// With representations of its own of which only some have changed, those are drawn, and not the whole.
    bool isDrawnByParts() const;
    /// Where it is, or where it was drawn last.
    bool touchesRect(ZKRect rect);
    bool isOutOfSightDuringDrag(ZKRect rect);
    ZKRef<ZTDisplayRep> findOrMakeSubRepresentation(ZTDisplayedItem* item, ZTRepresentationType type);
    void removeSubRepresentation(ZTDisplayRep* representation);
    void moveRepType(ZTRepresentationType type, bool toFront);

    /// Marks it, and answers whether that changed something.
    bool select(ZTDisplayRep* representation, bool isSelected);
    bool deselectAll();
    void synchronizeSiblingSelection(ZTDisplayRep* representation);
    bool selectItemsInRect(const ZTRepresentationTypes& types, ZKRect rect, ZKList* excluded);

    ZTRepresentationView* _view = nullptr; ///< only at the top of the tree
    ZTDisplayRep* _parentRep = nullptr;
    ZKRef<ZTDisplayedItem> _displayedItem;
    ZTRepresentationType _repType;
    ZTRepresentationTypes _repTypes;
    std::vector<ZKRef<ZTDisplayRep>> _subReps;
    std::vector<ZTDisplayRep*> _selectedSubReps;
    std::vector<ZKRect> _vacatedRects; ///< where some were that have gone
    ZKRect _drawnBounds;
    ZKPoint _hitFraction;
    bool _isSelected = false;
    bool _hasChanged = false; ///< since it was drawn
    bool _mustBeDrawn = false;
    bool _hasNewBounds = false;
    bool _selectsWholeItems = false;
};
