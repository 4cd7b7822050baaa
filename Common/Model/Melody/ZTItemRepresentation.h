#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Shows an item of the model in a view. The model only tells it what has changed.
class ZTItemRepresentation : public ZKObject {
    ZK_OBJECT(ZTItemRepresentation, ZKObject)
public:
    /// What must be done anew, bit by bit, and who is concerned.
    enum Flags : int32_t { Appearance = 1, Geometry = 2, Shape = 4, Everything = -1 };
    enum Mode : int32_t { OnlyThis = 1, SilentlyAll = 2, All = 3 };

    virtual void invalidate(int32_t flags, int32_t mode) = 0;
    /// Makes representations for new parts of the item, and removes those of lost ones.
    virtual void updateAllRepresentations() = 0;
    /// Takes it away from its view and its item.
    virtual void removeRepresentation() = 0;
    /// The sound's curve below the note is another one.
    virtual void curveDidChange() {}
    virtual void noteDidChange() {}

    /// The number of its kind; 0 for none.
    virtual int32_t getTypeId() = 0;
    /// Whether it is made of representations of the item's parts.
    virtual bool showsParts() = 0;
    /// The items of those parts that the user has selected, as ZTDisplayedItem; null for none.
    virtual ZKList* getSelectedItems() { return nullptr; }

    // -- The view that shows it, while a mouse edit lasts

    virtual ZKObject* getView() = 0;
    virtual void setViewShowsLiveEdits(bool showsLiveEdits) = 0;
    virtual void setViewHasPendingEditRedraw(bool hasPendingEditRedraw) = 0;
    virtual void redisplayView() = 0;
};
