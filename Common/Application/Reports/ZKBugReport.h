#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// What a user tells the makers of a problem, together with what the program knows of itself, of the computer and of
/// its last crash. The user saves it to a file, and sends that if he likes.
class ZKBugReport : public ZKObject {
    ZK_OBJECT(ZKBugReport, ZKObject)
public:
    /// What a new report asks the user for. Null for nothing.
    static void setDefaultBugReportText(ZKString* text);

    void initObject() override;

    /// What the program says of itself, and its preferences.
    void updateApplicationData();
    void collectSystemDescription();
    /// The call stacks that crashes have left in the log and, if wanted, the report of the last one. Without a log
    /// nothing changes.
    void loadCrashData(bool withReport = true);

    ZKString* getBugReport() const { return _bugReport; }
    void setBugReport(ZKString* text) { _bugReport = text; }
    ZKString* getSystemDescription() const { return _systemDescription; }
    ZKString* getCrashLog() const { return _crashLog; }
    ZKData* getWinCrashLog() const { return _winCrashLog; }
    ZKObject* getOwner() const { return _owner; }
    void setOwner(ZKObject* owner) { _owner = owner; }

private:
    ZKRef<ZKString> _bugReport;
    ZKRef<ZKString> _crashLog;
    ZKRef<ZKString> _preferences;
    ZKRef<ZKData> _winCrashLog; ///< the bytes of the crash report
    ZKRef<ZKString> _systemDescription;
    ZKRef<ZKString> _appData;
    ZKRef<ZKString> _reproducable;
    ZKRef<ZKString> _fileName;
    ZKObject* _owner = nullptr; ///< what the report is about, such as a line of a checklist
};
