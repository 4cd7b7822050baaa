#pragma once

#include "ZKUserInterface/Bindings/ZKDisplayGroupDelegate.h"
#include "ZKUserInterface/Windows/ZKViewController.h"

/// Asks how sound files are to be taken into a phrase: whether their tempos are detected, whether the phrase takes them
/// over, and where the sounds go. Whoever runs it sets the fields by their keys, and reads the answers there.
class SXImportPanel : public ZKViewController, public ZKDisplayGroupDelegate {
    ZK_OBJECT(SXImportPanel, ZKViewController)
public:
    void loadView() override;
    void breakResponderChain() override;
    /// "performOK" ends the modal loop with 0, "performCancel" with 1.
    void performAction(ZKAction* action) override;

    /// For the list of files, which also shows their tempos.
    ZKObject* displayGroupValueForKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object, ZKString* keyPath) override;

private:
    static ZKString* getTempoText(ZKFilePath* path);

    ZKRef<ZKDisplayGroup> _displayGroup;
    ZKControl* _cursorPositionButton = nullptr;
    ZKScrollView* _filePathsScrollView = nullptr;
    ZKRef<ZKList> _filePaths;
    ZKRef<ZKList> _referencePaths;
    ZKRef<ZKFilePath> _selectedReferencePath;
    bool _shouldDetectTempo = false;
    bool _shouldAdaptTempo = false;
    int32_t _insertMode = 0; ///< at the cursor, or at the start of the phrase
    bool _hasUndetectedFiles = false;
    bool _hasTimeStamps = false;
    bool _hasReferenceFiles = false;

    ZKRef<ZKDisplayGroup> _settings; ///< the panel's own fields, for its controls
};
