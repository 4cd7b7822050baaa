/*
 * Describes the template's fields to the runtime, and adds and removes subitems so that null and
 * duplicates stay out. The methods for lists go through those for one item, so the same checks and
 * undo records apply.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapterTemplate.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKBetaChecklistChapterTemplate)
    .field<&ZKBetaChecklistChapterTemplate::_title>("_title")
    .toMany<&ZKBetaChecklistChapterTemplate::_subitems>("_subitems", "ZKList")
    .field<&ZKBetaChecklistChapterTemplate::_defaultFileName>("_defaultFileName")
    .field<&ZKBetaChecklistChapterTemplate::_prefIdentMac>("_prefIdentMac")
    .field<&ZKBetaChecklistChapterTemplate::_prefIdentWin>("_prefIdentWin");

void ZKBetaChecklistChapterTemplate::addSubitem(ZKObject* item) {
    if (!item || _subitems.contains(item))
        return;
    // Comes after the check, so that an item that is there already leaves no undo step behind.
    recordAddition(item, "subitems"_zk);
    _subitems.add(item);
}

void ZKBetaChecklistChapterTemplate::addSubitems(ZKList* items) {
    for (ZKObject* item : ZKEach<ZKObject>(items))
        addSubitem(item);
}

void ZKBetaChecklistChapterTemplate::removeSubitem(ZKObject* item) {
    if (!item || !_subitems.contains(item))
        return;
    recordRemoval(item, "subitems"_zk);
    _subitems.remove(item);
}

void ZKBetaChecklistChapterTemplate::removeSubitems(ZKList* items) {
    // Walks a copy, since the caller may pass getSubitems() itself, which shrinks with each
    // removal.
    for (ZKObject* item : ZKEach<ZKObject>(ZKList::createWithList(items)))
        removeSubitem(item);
}
