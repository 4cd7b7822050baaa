#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"

/// What a new chapter of a checklist holds. The first one is the template of the whole checklist.
class ZKBetaChecklistChapterTemplate : public ZKObject {
    ZK_OBJECT(ZKBetaChecklistChapterTemplate, ZKObject)
public:
    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title) { _title = title; }

    // Templates of chapters and lines. Changes can be undone.

    ZKList* getSubitems() const { return _subitems; }
    void setSubitems(ZKList* subitems) { _subitems->setList(subitems); }
    void addSubitem(ZKObject* item);
    void addSubitems(ZKList* items);
    void removeSubitem(ZKObject* item);
    void removeSubitems(ZKList* items);

private:
    ZKRef<ZKString> _title;
    ZKListOf<ZKObject> _subitems;
    ZKRef<ZKString> _defaultFileName;
    ZKRef<ZKString> _prefIdentMac;
    ZKRef<ZKString> _prefIdentWin;
};
