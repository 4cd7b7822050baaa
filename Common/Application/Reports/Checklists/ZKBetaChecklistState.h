#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A tester's verdict.
class ZKBetaChecklistState : public ZKObject {
    ZK_OBJECT(ZKBetaChecklistState, ZKObject)
public:
    static ZKBetaChecklistState* createWithTitle(ZKString* title, bool needsBugReport);
    /// Those that there are, by what the user chooses them by.
    static ZKDictionary* getStateTable();

    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title) { _title = title; }
    void setNeedsBugReport(bool needsBugReport) { _needsBugReport = needsBugReport; }

private:
    ZKRef<ZKString> _title;
    bool _needsBugReport = false;
};
