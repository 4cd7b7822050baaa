#pragma once

/// Reports, checklists and what belongs to them can be told from other files.
void ZKRegisterReportFileTypes();
/// Lets the application perform what its menus offer for reports and checklists.
void ZKRegisterReportActions();

/// To be called once by a program that has started. When its last run has ended in a crash, and the user has not
/// switched that off, a report about it opens. This run counts as crashed until the process ends as it should.
void ZKReportLastCrash();
/// Whether the end of this process would be no crash from now on, as when somebody has asked for it.
void ZKExpectEnd(bool isExpected);
