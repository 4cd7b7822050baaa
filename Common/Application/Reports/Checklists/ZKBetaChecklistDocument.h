#pragma once

#include "ZKUserInterface/Documents/ZKDocument.h"

class ZKBetaChecklist;

/// A checklist in a file of its own.
class ZKBetaChecklistDocument : public ZKDocument {
    ZK_OBJECT(ZKBetaChecklistDocument, ZKDocument)
public:
    static ZKFileType* getBetaChecklistFileType();
    /// Of what new checklists are made from.
    static ZKFileType* getTemplateFileType();

    void initObject() override;
    /// Null before there is one.
    ZKBetaChecklist* getChecklist();
    void setChecklist(ZKBetaChecklist* checklist);

    bool readFromFile(ZKFilePath* path) override;
    bool writeToFile(ZKFilePath* path) override;
    bool writeCopyToFile(ZKFilePath* path) override;
    void makeWindowControllers() override;
    ZKFileType* getFileType() override { return getBetaChecklistFileType(); }
    ZKFilePath* getProposedFilePath() override;
    /// They are opened by a command of their own.
    bool addsToRecentDocuments() override { return false; }
    bool isDocumentEdited() override;
    bool isWorkedOn() const override { return false; }
};
