#pragma once

#include "Common/Application/Documents/SXPanelServices.h"
#include "Common/Application/Documents/SXSoundCopies.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKUserInterface/Documents/ZKDocument.h"

class SXArrangement;
class SXArrangementController;
class SXEditorController;
class SXMelody;
class SXSourceWave;
class SXTrack;
class ZKModelObject;
class ZKModelObjectChangeKind;
class ZKUndoStackFrame;

/// One phrase in a file of its own, with the windows that show it. It takes in sound files as new tracks.
///
/// Lists of melodies and paths hold SXMelodies and ZKFilePaths.
class SXArrangementDocument : public ZKDocument {
    ZK_OBJECT(SXArrangementDocument, ZKDocument)
public:
    void initObject() override;
    void releaseObjects() override;

    SXArrangement* getArrangement() const { return _arrangement; }
    /// The phrase has its own.
    ZKUndoManager* getUndoManager() override;
    bool allowsUndo() override;
    /// The user is told when a step would change an analysis that is open in an editor of its own. He can take it
    /// later.
    void undo() override;
    void redo() override;

    // -- Its file

    static ZKFileType* getArrangementFileType();
    /// Whether it is a sound by its name.
    static bool isImportable(ZKFilePath* path);
    ZKFileType* getFileType() override { return getArrangementFileType(); }
    ZKList* getFileTypes() override;
    /// Writes the phrase, after the analyses of its sounds and the sounds that were recorded for it.
    bool writeToFile(ZKFilePath* path) override;
    /// Takes a sound file into the phrase that is there; any other file takes its place.
    bool readFromFile(ZKFilePath* path) override;
    /// Does nothing any more.
    virtual void recordToFile(ZKFilePath* path);
    bool save() override;
    bool saveAs() override;
    /// Otherwise its takes go where those of a new song do, and are taken along when it is saved.
    bool recordsBesideFile() const;
    /// Sounds that are put beside it then would be hidden when its disk is back. The title may be null.
    bool tellIfFileIsMissing(ZKString* title);
    /// For changes to files, which can't be undone. What was to be saved still is.
    void forgetSteps();
    using ZKDocument::setDiffersFromFile;
    /// Also when a sound was corrected that the song plays from elsewhere.
    bool isDocumentEdited() override;
    /// Asks for each analysis that has changed.
    virtual void saveSourceWaveAnalyses(ZKList* sourceWaves);
    /// What lies in the folder for recordings is copied beside the file, and what is gone from there, or from beside
    /// the former file, written again. False keeps it from being written.
    virtual bool copySoundFilesForArrangement(ZKList* sourceWaves, ZKFilePath* target);

    // -- Sound files

    /// Beside a song's file. Null for no file.
    static ZKRef<ZKFilePath> getSoundFolder(ZKFilePath* path);
    /// By its name. A closed song may refer to what lies there, also under another name or from another place by now.
    static bool isSoundFolder(ZKFilePath* folder);
    /// Where the song has its sounds, also while it plays them from elsewhere.
    ZKList* getSoundFilePaths();
    /// From then on the song refers to the copy, which is the answer. Another song that plays the sound keeps its own.
    /// Null when copying failed.
    ZKFilePath* copySoundToFolder(SXSourceWave* sound, ZKFilePath* folder);
    /// Another file has its name: all who play it go on with a copy that lies where the song's takes do. False
    /// after telling the user that copying failed.
    bool keepFormerSound(SXSourceWave* sound);
    virtual void importSoundFilesWithPanel();
    virtual void importSoundFiles(ZKList* paths);
    /// False when nothing came of it.
    virtual bool importSoundFile(ZKFilePath* path);
    /// Asks whether recordings that another program has written anew are to have other notes, which is a step of undo.
    void followChangedSounds(ZKList* sounds);
    /// The same for those that play no more, as they have another form now.
    void followSilencedSounds();
    /// Into the first empty track, or a new one.
    virtual void addMelody(SXMelody* melody);
    /// Whether the user chooses among the regions that a sound file names.
    virtual bool acceptsRegionChoice() { return true; }

    // -- Windows

    void makeWindowControllers() override;
    void addWindowControllerAndOpen(ZKViewController* windowController) override;
    /// The first one, or null.
    virtual SXEditorController* getEditorController();
    virtual SXArrangementController* getArrangementController();
    /// A new window. Null stands for no melodies.
    virtual SXEditorController* createEditorController(ZKList* melodies);
    virtual SXArrangementController* createArrangementController();
    /// Opens it when there is none, and lets it show what the current editor does.
    virtual void showArrangementWindow();
    bool shouldCloseDocument(ZKViewController* windowController) override;
    bool revert() override;
    void closeDocument() override;
    void windowControllerDidClose(ZKViewController* windowController) override;

    // -- Time and playback

    /// Where the transport follows a host, a phrase of another tempo may be stretched to the host's.
    virtual void askToStretchToHostTempo();
    /// To be called after every change of the tempo map: tells whether the user still drags.
    virtual void postTimeScaleChange();
    /// Whether the notes follow changes of the tempo map.
    virtual bool isNoteAdaptionToTempoActive() { return _isNoteAdaptionToTempoActive; }
    /// Posts "SXNoteAdaptionToTempoActiveChangedNotification".
    void setNoteAdaptionToTempoActive(bool isActive);
    /// Lets all tracks sound as they were edited last.
    virtual void rebuildPlayChains();
    virtual void syncPlaySegments();
    virtual void resetPlaySegmentStates();

    /// The empty document that the application opens by itself. It goes when the user opens another one, unless he has
    /// given it a name.
    void setStartupDocument(bool isStartupDocument) { _isStartupDocument = isStartupDocument; }
    bool isStartupDocument() const { return _isStartupDocument && !getFilePath(); }

    // -- As a responder

    /// Whether it is a command for a song, and for nobody behind it.
    static bool hasAction(ZKString* actionName);
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void handleNotification(ZKNotification* notification) override;
    virtual void arrangementDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind);

protected:
    bool writeReferredFiles(ZKFilePath* path) override;
    bool areReferredFilesWritten() const override { return !_lacksRecordings; }
    bool writeFileItself(ZKFilePath* path) override;
    bool writeCopyToFile(ZKFilePath* path) override;
    void completeCopy(ZKFilePath* path) override;
    /// Its sounds, but for those of libraries.
    ZKList* getUsedFilePaths() override;
    // Texts are translated in the document's own table. Answers the index of the button.
    static int32_t ask(const char* title, ZKString* message, const char* firstButton = nullptr,
                       const char* secondButton = nullptr);
    template <class... Arguments>
    static ZKString* formatText(const char* format, const Arguments&... arguments) {
        return ZKString::createWithFormatString(ZKLocalizedString(format, "Arrangement"), arguments...);
    }
    static void stopTransport();

    ZKRef<SXArrangement> _arrangement;

private:
    struct ReadFile;
    /// False when the user doesn't want to read a file that is newer than this program.
    static bool confirmVersion(ZKFilePath* path);
    ReadFile decodeFile(ZKFilePath* path);
    void goToFirstBar();
    bool writePhrase(ZKFilePath* path);
    void adoptArrangement(SXArrangement* arrangement, ZKFilePath* path);
    bool takeNotesOfNewSounds();
    bool tellIfEditedElsewhere(SXSourceWave* sourceWave);
    bool tellIfStepIsRefused(ZKUndoStackFrame* step);
    void reportMissingAnalyses(ZKList* soundFilePaths);
    void reportMissingPlugIns();
    void logChangedAnalyses();
    void updateWindowTitles();

    void nameToneScale();

    ZKFilePath* findSoundCopy(SXSourceWave* sound) const;
    bool playsSoundWithoutFile();
    void referToSoundCopies(ZKFilePath* folder, bool areUpToDate, ZKFilePath* otherFolder = nullptr);
    bool laySoundsWithoutFile(ZKFilePath* folder);
    ZKList* findOtherSongsThatPlay(SXSourceWave* sound);
    bool isSharedSound(SXSourceWave* sound);
    void soundDidMove(SXSourceWave* sound);
    void playSoundCopy(SXSourceWave* sound, ZKFilePath* copy);
    void playSoundCopies(ZKFilePath* folder);
    void leaveSoundsToOtherSongs();
    void followMovedSounds(ZKList* sounds, ZKFilePath* target);
    bool isFileOfOthers() const;
    bool isOtherSongInItsPlace() const;
    bool goesAlong(SXSourceWave* sound, ZKFilePath* folder) const;
    void takeAlong(SXSourceWave* recording, ZKFilePath* folder);
    static void tellOfMissingCopy(const char* title, SXSourceWave* sound, ZKFilePath* folder);

    void takeSoundFiles(ZKList* paths);
    bool takeSoundFile(ZKFilePath* path);
    static ZKString* explainUnreadableFile(ZKFilePath* path);
    ZKRef<SXMelody> detectMelody(ZKFilePath* path, const SXPanelServices::Region& region);
    void takeHostTempo(const SXPanelServices::Region& region);
    void setPlayRangeToBarsOfNotes();
    ZKString* getStretchQuestion(double hostTempo);
    void stretchToTempo(double tempo);

    static const ZKActionTable<SXArrangementDocument>& getActions();
    void nameEdit(const char* name, const char* table);
    void chooseMelodies();
    void followChangedSounds();
    void exportArrangement(int32_t kind);
    void showTrackInArrangementWindow(const SXTrack* track);
    void insertTracks();
    static bool confirmRemoval(const SXTrack* track);
    void removeCurrentTrack();
    void showEditorWindow();

    SXSoundCopies _soundCopies;
    double _soundCheckTime = -1;
    bool _playsSoundWithoutFile = false; ///< at that time
    bool _lacksRecordings = false;       ///< some could not be copied when it was saved last
    bool _isStartupDocument = false;
    bool _isNoteAdaptionToTempoActive = false;
    bool _hasExported = false;
};
