#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKBetaChecklistChapter;
class ZKBetaChecklistChapterTemplate;

/// What a tester has worked through, and with what: a tree of chapters and lines, the computer, and the program that he
/// has tested with its preferences.
class ZKBetaChecklist : public ZKObject {
    ZK_OBJECT(ZKBetaChecklist, ZKObject)
public:
    void initObject() override;
    void releaseObjects() override;
    void initWithTemplate(ZKBetaChecklistChapterTemplate* checklistTemplate);

    ZKBetaChecklistChapter* getRootChapter() const { return _rootChapter; }
    void setRootChapter(ZKBetaChecklistChapter* chapter);
    /// Says to each chapter, line and report what it stands in: files can't be trusted with that. False when there is
    /// no proper tree; it must not be used then.
    bool restoreOwners();

    // -- To be called before it is saved

    void updateSystemDescription();
    void updateApplicationData();

    ZKString* getFileName() const { return _fileName; }
    ZKString* getDefaultFileName() const { return _defaultFileName; }

private:
    ZKString* getTestedPreferences() const;

    ZKRef<ZKBetaChecklistChapter> _rootChapter;
    ZKRef<ZKString> _systemDescription;
    ZKRef<ZKString> _appData;
    ZKRef<ZKString> _preferences;
    ZKRef<ZKString> _fileName;
    ZKRef<ZKString> _defaultFileName; ///< without an extension
    ZKRef<ZKString> _prefIdentMac;    ///< kept for documents
    ZKRef<ZKString> _prefIdentWin;    ///< where the tested program has its preferences
};
