#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

class ZKBugReport;

/// The form of a problem report. It also fetches what the last crash has left, and saves the crash report by itself.
class ZKBugReportController : public ZKViewController {
    ZK_OBJECT(ZKBugReportController, ZKViewController)
public:
    static ZKFileType* getCrashLogFileType();

    void loadView() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    virtual void loadCrashLog();
    virtual void saveWinCrashLog();

private:
    ZKBugReport* getReport();

    ZKRef<ZKDisplayGroup> _displayGroup;
};
