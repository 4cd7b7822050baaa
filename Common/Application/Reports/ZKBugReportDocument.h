#pragma once

#include "ZKUserInterface/Documents/ZKDocument.h"

class ZKBugReport;

/// A problem report in a file of its own. The file is compressed, and made to be sent.
class ZKBugReportDocument : public ZKDocument {
    ZK_OBJECT(ZKBugReportDocument, ZKDocument)
public:
    static ZKFileType* getBugReportFileType();

    void initObject() override;
    ZKBugReport* getReport();
    void setReport(ZKBugReport* report);

    bool readFromFile(ZKFilePath* path) override;
    bool writeToFile(ZKFilePath* path) override;
    bool writeCopyToFile(ZKFilePath* path) override;
    void makeWindowControllers() override;
    ZKFileType* getFileType() override { return getBugReportFileType(); }
    ZKFilePath* getProposedFilePath() override;
    /// They are opened by a command of their own.
    bool addsToRecentDocuments() override { return false; }
    bool isDocumentEdited() override;
    bool isWorkedOn() const override { return false; }
};
