#pragma once

#include "Common/Model/Melody/ZTItemRepresentation.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Model/ZKModelObject.h"

/// The base of all that note views show: melodies and their notes. It knows the representations that show it, and
/// tells them after an edit what to draw again.
///
/// After an edit of a melody come its own representations, then all of the changed notes, then its leaves. After notes
/// were added or removed its representations are updated.
class ZTDisplayedItem : public ZKModelObject {
    ZK_OBJECT(ZTDisplayedItem, ZKModelObject)
public:
    enum ItemType : int32_t { PlainItem, MelodyItem, NoteItem, MelodyNoteItem, RhythmNoteItem };

    virtual int32_t getItemType() { return PlainItem; }

    // -- Representations. Views add them, and they remove themselves.

    ZKList* getItemRepresentations() const { return _representations; }
    void addItemRepresentation(ZTItemRepresentation* representation);
    void removeItemRepresentation(ZTItemRepresentation* representation);
    void removeAllItemRepresentations();
    /// The one that a view works with; not retained.
    ZTItemRepresentation* getCurrentRepresentation() const { return _currentRepresentation; }
    void setCurrentRepresentation(ZTItemRepresentation* representation) { _currentRepresentation = representation; }

    // -- Telling them what has changed

    /// With the representations of the item's parts.
    void invalidateRepresentations(int32_t flags = ZTItemRepresentation::Everything);
    void invalidateOwnRepresentations(int32_t flags = ZTItemRepresentation::Everything);
    /// Only those that are not made of others.
    void invalidateLeafRepresentations();
    void updateRepresentations();

    // -- While the mouse edits in some views, the others wait for its end

    void beginEditInViews(ZKList* views);
    void markOtherViewsChanged(ZTItemRepresentation* representation);
    void endEditInViews();

    void releaseObjects() override;

protected:
    void invalidateRepresentationsOfTypes(int32_t typeId, int32_t otherTypeId);

private:
    ZKListOf<ZTItemRepresentation> _representations;
    ZTItemRepresentation* _currentRepresentation = nullptr;
};
