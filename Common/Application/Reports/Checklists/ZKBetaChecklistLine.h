#pragma once

#include "Common/Application/Reports/Checklists/ZKBetaChecklistItem.h"

class ZKBetaChecklistState;
class ZKBugReport;

/// One thing to test: the tester's verdict, and his report where there is a problem.
class ZKBetaChecklistLine : public ZKBetaChecklistItem {
    ZK_OBJECT(ZKBetaChecklistLine, ZKBetaChecklistItem)
public:
    static ZKBetaChecklistLine* createWithTitle(ZKString* title);
    void initObject() override;
    void releaseObjects() override;
    void restoreOwners() override;

    /// The verdict, after the file that the checklist is for.
    ZKString* getReportTitle() override;

    /// Null when nobody has said anything.
    ZKBetaChecklistState* getState() const { return _state; }
    void setState(ZKBetaChecklistState* state) { _state = state; }
    ZKString* getDescription() const { return _description; }
    void setDescription(ZKString* description) { _description = description; }
    ZKBugReport* getBugReport() const { return _bugReport; }
    void setBugReport(ZKBugReport* report);

    void encodeAttributesWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKBetaChecklistState> _state;
    ZKRef<ZKString> _description;
    ZKRef<ZKBugReport> _bugReport;
    ZKRef<ZKString> _todo;
};
