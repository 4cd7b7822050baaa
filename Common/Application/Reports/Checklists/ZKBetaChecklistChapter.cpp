/*
 * Builds a chapter from its template: the title is taken over, and the template's subitems are
 * walked in order, each becoming a chapter or a line below the new one. Chapters within chapters
 * are made by recursion, so a template must never contain itself.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapter.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapterTemplate.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistLine.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistLineTemplate.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKBetaChecklistChapter);

ZKBetaChecklistChapter* ZKBetaChecklistChapter::createWithTemplate(ZKBetaChecklistChapterTemplate* chapterTemplate) {
    ZKRef<ZKBetaChecklistChapter> chapter = ZKNew<ZKBetaChecklistChapter>();
    chapter->setTitle(chapterTemplate->getTitle());
    for (ZKObject* item : *chapterTemplate->getSubitems()) {
        // Objects that are neither kind of template are passed over.
        if (auto* subchapter = ZKCast<ZKBetaChecklistChapterTemplate>(item))
            chapter->addSubitem(createWithTemplate(subchapter));
        else if (auto* line = ZKCast<ZKBetaChecklistLineTemplate>(item))
            chapter->addSubitem(ZKBetaChecklistLine::createWithTitle(line->getTitle()));
    }
    return chapter.autorelease();
}
