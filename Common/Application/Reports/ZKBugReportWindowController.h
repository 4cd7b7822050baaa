#pragma once

#include "ZKUserInterface/Bindings/ZKDisplayGroupDelegate.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

/// The window in which the user writes a problem report and saves it.
class ZKBugReportWindowController : public ZKWindowController, public ZKDisplayGroupDelegate {
    ZK_OBJECT(ZKBugReportWindowController, ZKWindowController)
public:
    // -- For the application

    /// All that there is to do with reports and checklists. The caller puts it into a menu.
    static ZKMenuItem* createReportMenuItem();
    /// The end of the process that follows is none that the next start has to report.
    static void clearCrashFlag();
    /// Where the checklist of the application would be. It need not exist; null without any place.
    static ZKFilePath* getChecklistTemplatePath();

    void openWindow() override;
    /// What stands above the report. Null for nothing.
    void setText(ZKString* text);
    /// Whether somebody waits for the window: cancelling then answers 1, saving 0.
    void setRunsModally(bool runsModally) { _runsModally = runsModally; }

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

private:
    static const ZKActionTable<ZKBugReportWindowController>& getActions();
    void closeReport(int32_t modalCode);

    ZKRef<ZKModuleView> _moduleView;
    ZKRef<ZKTextView> _textView;
    bool _runsModally = false;
};
