/*
 * Declares the chapter, which adds to an item only the way to make one, with everything below it,
 * from a template.
 */
#pragma once

#include "Common/Application/Reports/Checklists/ZKBetaChecklistItem.h"

class ZKBetaChecklistChapterTemplate;

/// Chapters and lines under one title.
class ZKBetaChecklistChapter : public ZKBetaChecklistItem {
    ZK_OBJECT(ZKBetaChecklistChapter, ZKBetaChecklistItem)
public:
    static ZKBetaChecklistChapter* createWithTemplate(ZKBetaChecklistChapterTemplate* chapterTemplate);
};
