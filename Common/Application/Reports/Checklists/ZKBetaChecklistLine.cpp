/*
 * Gives a line its verdict and its problem report, and keeps the report's owner pointing back at
 * the line. Whatever sets or drops the report goes through setBugReport(), which moves that
 * pointer; only restoreOwners() sets it directly, for a report that is in place already.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistLine.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklist.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistState.h"
#include "Common/Application/Reports/ZKBugReport.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKBetaChecklistLine)
    .toOne<&ZKBetaChecklistLine::_state>("_state", "ZKBetaChecklistState")
    .notOwned()
    .field<&ZKBetaChecklistLine::_description>("_description")
    .toOne<&ZKBetaChecklistLine::_bugReport>("_bugReport", "ZKBugReport")
    .field<&ZKBetaChecklistLine::_todo>("_todo");

ZKBetaChecklistLine* ZKBetaChecklistLine::createWithTitle(ZKString* title) {
    ZKRef<ZKBetaChecklistLine> line = ZKNew<ZKBetaChecklistLine>();
    line->setTitle(title);
    return line.autorelease();
}

void ZKBetaChecklistLine::initObject() {
    Inherited::initObject();
    // A new line has an empty report from the start, so there is something to write into before a
    // verdict is given.
    setBugReport(ZKNew<ZKBugReport>());
    _bugReport->setBugReport(ZKString::getEmptyString());
}

void ZKBetaChecklistLine::releaseObjects() {
    // By the setter, so that a report somebody keeps longer doesn't point to a line that is gone.
    setBugReport(nullptr);
    Inherited::releaseObjects();
}

void ZKBetaChecklistLine::restoreOwners() {
    Inherited::restoreOwners();
    if (_bugReport)
        _bugReport->setOwner(this);
}

void ZKBetaChecklistLine::setBugReport(ZKBugReport* report) {
    // A report that belongs to another line by now keeps that owner. Setting the same report again
    // works too: its owner is cleared here and set again below.
    if (_bugReport && _bugReport->getOwner() == this)
        _bugReport->setOwner(nullptr);
    _bugReport = report;
    if (report)
        report->setOwner(this);
}

ZKString* ZKBetaChecklistLine::getReportTitle() {
    if (getSubitems()->getCount() > 0)
        return getTitle();
    const ZKRef<ZKList> components = ZKNew<ZKList>();
    const ZKBetaChecklist* checklist = getCheckList();
    // The file name "Song" and the verdict "crash" give "Song / crash". A part that is null is
    // left out along with its separator.
    for (ZKString* component : {checklist ? checklist->getFileName() : nullptr, _state ? _state->getTitle() : nullptr})
        if (component)
            components->addObject(component);
    return ZKString::createByJoiningComponents(components, " / "_zk);
}

// Nobody else in the file owns the state, which would then be missing there.
void ZKBetaChecklistLine::encodeAttributesWithCoder(ZKCoder* coder) {
    Inherited::encodeAttributesWithCoder(coder);
    if (coder->isKeyValueArchiver())
        coder->encodeObjectForKey(_state, "state"_zk);
}
