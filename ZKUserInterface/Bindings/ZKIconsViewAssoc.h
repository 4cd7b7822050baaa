/*
 * Declares an association that is also the delegate of its view: one half pulls in the object to
 * show, the other answers drags and drops by going back to the bound display groups. It declares
 * no fields of its own, so the view and the groups are looked up again in each call and nothing
 * here can go stale.
 */
#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Views/ZKIconsViewDelegate.h"

/// Shows the icon of one object, which can be dragged out and replaced by what is dropped on it.
class ZKIconsViewAssoc : public ZKAssociation, public ZKIconsViewDelegate {
    ZK_OBJECT(ZKIconsViewAssoc, ZKAssociation)
public:
    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    void subjectChanged() override;

    bool writeItemToPasteboard(ZKIconsView* iconsView, ZKPasteboard* pasteboard, int32_t index) override;
    int32_t validateDrop(ZKIconsView* iconsView, ZKPasteboard* pasteboard, int32_t index) override;
    bool acceptDrop(ZKIconsView* iconsView, ZKPasteboard* pasteboard, int32_t index) override;

private:
    ZKIconsView* getIconsView() const;
    ZKDisplayGroup* getGroupForValues();
    ZKObject* getShownObject();
    ZKEditingContext* getContextForDrops();
    ZKClassDescription* getClassForDrops();
};
