#pragma once

#include "Common/Model/SourceWaves/SXReadingQuestions.h"
#include "ZKFoundation/Runtime/ZKRef.h"

class SXDetectSoundfileParameters;
class SXPasteboard;
class SXSourceWave;

/// What the pool finds for the reference that a wave segment stores.
struct SXSourceWaveReference {
    SXSourceWave* sourceWave = nullptr;
    /// The user chose to go on without the notes of a missing sound.
    bool isDropped = false;
    /// Early versions stored an object that is decoded later: `findSourceWaveOfOldReference` takes it from there.
    ZKFilePath* oldPath = nullptr;
    /// As they are stored; null in early versions.
    ZKString* storedPath = nullptr;
    ZKString* fileArchiveIdentifier = nullptr;

    /// False when reading has failed.
    bool isRead() const { return sourceWave || isDropped || oldPath; }
};

/// Where sound files become source waves. It has one wave for each sound file, so that all who play a recording share
/// its analysis. A wave comes from the analysis file (SXD) beside the sound, or from a detection; it goes when no wave
/// segment uses it any more. Where the analysis cannot lie beside its sound, the pool keeps it for as long as the
/// program runs.
///
/// The pool knows the file archives that are mounted, each under an identifier.
class SXSourceWavePool : public ZKObject {
    ZK_OBJECT(SXSourceWavePool, ZKObject)
public:
    static SXSourceWavePool* getSharedPool();

    /// Whether the user may be asked; on unless it is switched off, as the plug-in does.
    bool isInteractive() const { return _isInteractive && !_isLookingIntoDocument; }
    void setInteractive(bool isInteractive) { _isInteractive = isInteractive; }
    /// Reads a document that the user has not opened. He is not asked meanwhile.
    void lookIntoDocument(const std::function<void()>& read);
    /// Whether a document is read without the notes of missing sounds, and nobody is asked. Otherwise it cannot be read
    /// where the user may not be asked.
    void setDropsMissingSounds(bool dropsMissingSounds) { _dropsMissingSounds = dropsMissingSounds; }

    // -- Source waves

    /// The wave that the pool has, or reads, or detects with these parameters. Null when there is none to be had. The
    /// parameters and the identifier may be null. Raises "SXUserCancelException" when the user declines to read a file.
    SXSourceWave* openSourceWave(SXDetectSoundfileParameters* parameters, ZKString* fileArchiveIdentifier,
                                 ZKFilePath* soundFilePath);
    /// The one that the pool has, also where links lead to the sound's folder; null when the sound is not open.
    SXSourceWave* findOpenSourceWave(ZKFilePath* soundFilePath);
    /// Every wave of the pool.
    ZKList* getSourceWaves() const { return _sourceWaves; }
    /// Waves by the paths of their sound files, for all files that lie where this one does: on the disk, or in the same
    /// archive.
    ZKDictionary* getSourceWaveDictionaryForPath(ZKFilePath* path);
    /// Lets the wave be found under its path, and tells observers.
    void addSourceWave(SXSourceWave* sourceWave);
    /// For a wave that has another sound file now.
    void sourceWaveDidMove(SXSourceWave* sourceWave);
    /// Closes its sound file, too.
    void removeSourceWave(SXSourceWave* sourceWave);
    /// For a wave that is played again: opens its sound file once more. False when that is gone.
    bool takeBackSourceWave(SXSourceWave* sourceWave);
    void removeSourceWaveIfUnused(SXSourceWave* sourceWave);
    /// Those that were opened for a document that could not be read.
    void removeUnusedSourceWaves();
    /// The waves of these wave segments stay although nothing plays them, as those of notes on the pasteboard. Those of
    /// the call before may go.
    void setKeptSourceWaves(ZKList* waveSegments);
    /// Takes notes from the pasteboard. The sounds of kept waves may have moved since they were written there: the
    /// waves are found by where these were.
    void readKeptReferences(const std::function<void()>& read);
    bool isKeptSourceWave(SXSourceWave* sourceWave);
    /// For recordings of documents that have no file yet. What was recorded there goes along with them also when the
    /// user has chosen another folder since.
    void addRecordingFolder(ZKFilePath* folder);
    bool wasRecordingFolder(ZKFilePath* folder) const;
    /// The first wave that plays this file, however its path is spelled; null when there is none.
    SXSourceWave* findSourceWaveOfFile(ZKFilePath* soundFilePath);
    /// For the sound of an open song, which another program may have written anew meanwhile. The user is asked once for
    /// each change. Answers whether the sound was detected once more, and the song is to take its new notes.
    bool wantsNewNotesOfChangedSound(SXSourceWave* sourceWave);
    /// The same where another song has wanted them already.
    bool wantsNewNotesOfOtherSong(SXSourceWave* sourceWave);
    /// Why the sound can't be read, in the system's words; null when it can.
    ZKString* getReadingProblem(ZKFilePath* soundFilePath);
    /// Whether the sound and, where there is one, its analysis can be read. Reads both. The analysis may be one of a
    /// former take.
    bool canOpenSourceWave(ZKFilePath* soundFilePath);

    // -- File archives

    /// Mounts the archive, also in place of another one.
    void resetArchiveEntry(ZKFileArchive* archive, ZKString* identifier);
    /// The archive of that identifier, or one whose identifier ends in the same name.
    ZKFileArchive* findRelocatedArchive(ZKString* identifier);
    ZKString* getIdentifierOfFileArchive(ZKFileArchive* archive);
    ZKString* getFileArchiveIdentifierForPath(ZKFilePath* path);
    static bool isOutsideFileArchive(ZKFilePath* path);

    // -- Analysis files

    ZKFilePath* getSXDFilePath(ZKFilePath* soundFilePath);
    /// Those in archives are only read.
    bool canWriteSXDFile(SXSourceWave* sourceWave);
    /// Whether it is no longer where it was opened, as when its disk was taken out. What is written there then would be
    /// hidden when the disk is back.
    static bool isSoundFileMissing(SXSourceWave* sourceWave);
    /// Whether it was moved away, and another sound has its name now, with an analysis of its own or none yet. What
    /// another program has made of the sound itself lies beside the analysis as it was left.
    bool isSoundFileOfOthers(SXSourceWave* sourceWave);
    /// Whether another file has its name now, while the sound itself can still be read.
    static bool playsFormerFile(SXSourceWave* sourceWave);
    /// Replaces the file whole, unless somebody else has saved it since it was read, or the sound is missing. Answers
    /// false when it stays as it was; the pool then keeps the analysis.
    bool writeSXDFile(SXSourceWave* sourceWave);
    /// For the user, right after that: the message and, where it is known, the reason.
    static ZKString* explainWriteFailure(ZKString* message, SXSourceWave* sourceWave);
    /// What would be written there, to another file. Nobody is asked, and the analysis still counts as unwritten.
    static bool writeCopyOfSXDFile(SXSourceWave* sourceWave, ZKFilePath* path);
    /// Beside a copy of the sound, which a document refers to. The analysis still counts as unwritten, and is the one
    /// that the document knows by its count.
    bool writeSXDFileOfCopy(SXSourceWave* sourceWave, ZKFilePath* copy);
    /// Whether another program, say, has saved it.
    bool isSXDFileSavedByOthers(SXSourceWave* sourceWave);
    /// Whether the user wants to keep it beside his own analysis, and neither has changed since he said so, or since
    /// his song was opened.
    bool isSXDFileLeftToOthers(SXSourceWave* sourceWave);
    /// The file beside the sound holds what the wave does, or may be replaced.
    void takeSXDFileVersion(SXSourceWave* sourceWave);
    /// The same, and nothing of the wave is unwritten.
    void takeSXDFile(SXSourceWave* sourceWave);
    /// Before the user saves an analysis: false when he wants to keep what somebody else has saved meanwhile.
    bool askToReplaceSXDFile(SXSourceWave* sourceWave);
    /// The same after an edit. When the file stays as it was the user is told, as soon as the edit is complete. Who
    /// makes many small edits need not be told again.
    bool writeEditedSXDFile(SXSourceWave* sourceWave, bool tellsAgain = true);
    /// The same for one of many small edits. Those of one step are written together, at its end: when it has been
    /// undone or redone, or when the last of these goes.
    void writeSXDFileAfterStep(SXSourceWave* sourceWave);
    class Step {
    public:
        Step();
        ~Step();
        Step(const Step&) = delete;
        Step& operator=(const Step&) = delete;
    };
    /// Whether the pool keeps an analysis of the sound that is newer than the file, or has none.
    bool hasUnwrittenAnalysis(ZKFilePath* soundFilePath);
    /// Once a sound has its former analysis again: that may be the one of the file.
    void forgetUnwrittenAnalysis(SXSourceWave* sourceWave);
    /// Null when the file is damaged or does not fit the sound. Raises "SXUserCancelException" when the user declines
    /// to read a file of a newer version.
    SXSourceWave* readSXDFile(ZKString* fileArchiveIdentifier, ZKFilePath* sxdFilePath, ZKFilePath* soundFilePath);
    /// Tells whether the sound is analysed, and whether its notes are still to be checked by ear. Answers 0, or 1 when
    /// the sound cannot be opened. The last place may be null.
    int32_t readSXDInfo(ZKString* fileArchiveIdentifier, ZKFilePath* soundFilePath, bool* isDetected,
                        bool* needsChecking);
    /// Brings the analysis file into its present form.
    void rewriteSXDFile(ZKFilePath* soundFilePath);
    /// Analyses a sound that is not analysed yet.
    void ensureDetected(SXDetectSoundfileParameters* parameters, ZKFilePath* soundFilePath);
    /// The notes as a standard MIDI file, and the time in the sound at which it begins. Null when there are none.
    ZKData* createMIDIFileData(ZKString* fileArchiveIdentifier, ZKFilePath* soundFilePath, double* timeOffset);
    ZKFilePath* findSoundFileForSXDFile(ZKFilePath* sxdFilePath);

    // -- References

    /// For who reads a document that the user has opened.
    SXReadingQuestions& getReadingQuestions() { return _readingQuestions; }
    /// Reads what SXSourceWave::encodeReference wrote. A sound that is no longer there is looked for, and the user may
    /// be asked.
    SXSourceWaveReference decodeSourceWaveReference(ZKCoder* coder);
    /// For notes that know the analysis of this count. Where that is later than the open one, and somebody else has
    /// saved it meanwhile, `checkSoundsOfDocument` takes it.
    void checkSaveCountOfReference(ZKCoder* coder, SXSourceWave* sourceWave, int32_t saveCount);
    /// The same at once, for notes that came without a document. After that they are to be read anew, as they have
    /// followed the earlier analysis; false when there is no later one.
    bool takeLaterAnalysesOfNotes(ZKList* notes);
    /// Once all is decoded. With the path may have come a wave; the one that the pool has takes its place. Null when
    /// reading fails.
    SXSourceWave* findSourceWaveOfOldReference(ZKCoder* coder, ZKFilePath* path, SXSourceWave* archivedWave);
    /// It lies beside the document and is named after it, and holds what was recorded for that one.
    static ZKString* getSoundFolderOfDocument(ZKString* documentPath);
    /// Where a document that is being read was when it was saved, and where it is now; null for both afterwards.
    void setDocumentPaths(ZKString* storedPath, ZKString* currentPath);
    /// Forgets which missing sounds the user chose to drop.
    void forgetDroppedSoundFiles();
    /// Before the user opens a document: forgets all that he has answered for missing sounds, and where they were
    /// found.
    void forgetMissingSounds();
    /// Whether he has shown since then where a missing sound is. A document knows that only when it is saved.
    bool hasChosenSoundFiles() const;
    /// Whether he has wanted the notes of another sound since then, which had taken the place of this one.
    bool isDetectedAnew(SXSourceWave* sourceWave) const;
    /// Puts into the document's own entries what its references don't say of the sounds, and the analyses that cannot
    /// lie beside them.
    void storeSoundsOfDocument(ZKDictionary* documentInfo, ZKList* sourceWaves);
    /// Once all references of a document are read. What has only the name of a missing sound, and is another one, makes
    /// the reading begin anew without it; so do analyses that only the document has.
    void checkSoundsOfDocument(ZKCoder* coder, ZKDictionary* documentInfo);
    /// Looks for the file around the document that is being read.
    ZKFilePath* searchMissingSoundFile(ZKString* path);
    /// From where the user found one missing file follows where others may be.
    void learnRelocationPrefixes(ZKString* chosenPath, ZKString* missingPath);
    ZKString* relocatePathForMovedDocument(ZKString* path);
    /// False while its disk doesn't answer: the file counts as missing, as where the disk was taken away. Whoever reads
    /// a document waits once.
    bool canLookFor(ZKString* path);
    /// For a document that is open: where its sound is gone, and has come along with the document to another place or
    /// name, it is played from there. Answers whether it is.
    bool followMovedDocument(SXSourceWave* sourceWave, ZKFilePath* formerDocument, ZKFilePath* document);

    // -- Pasteboard

    void writeSoundFileToPasteboard(SXPasteboard* pasteboard, ZKFilePath* soundFilePath);
    /// Null when the pasteboard holds none.
    ZKFilePath* readSoundFileFromPasteboard(SXPasteboard* pasteboard);

    void initObject() override;
    void handleNotification(ZKNotification* notification) override;

private:
    enum MissingSoundAnswer : int32_t { MissingSoundIsChosen, MissingSoundIsCancelled, MissingSoundIsDropped };

    /// One that the document has stored, since no file had it.
    struct AnalysisOfDocument {
        ZKRef<ZKFilePath> soundFilePath;
        ZKRef<ZKData> data;
        bool isChosen;   ///< in place of one that somebody else had saved beside the sound
        bool isOfReader; ///< who may not write beside the sound: what is saved there later is not his
    };

    /// In one of the dictionaries by path. The sound is also found by its path without links.
    static void setSourceWaveForPath(ZKDictionary* sourceWaves, SXSourceWave* sourceWave, ZKFilePath* path);
    static SXSourceWave* getSourceWaveForPath(ZKDictionary* sourceWaves, ZKFilePath* path);
    SXSourceWave* findSourceWave(ZKFilePath* soundFilePath);
    SXSourceWave* findOrMakeSourceWave(SXDetectSoundfileParameters* parameters, ZKString* fileArchiveIdentifier,
                                       ZKFilePath* soundFilePath);
    bool askIfSoundHasChanged(SXSourceWave* sourceWave, SXDetectSoundfileParameters* parameters,
                              bool isInOpenSong = false);
    bool hasOtherWaveOfSameSound(SXSourceWave* sourceWave) const;
    SXSourceWave* takeBackUnwrittenSourceWave(ZKFilePath* soundFilePath);
    void postChange();
    void forgetPathsOfSourceWave(SXSourceWave* sourceWave);
    void forgetUnusedArchives();
    void forgetSourceWaveOfPath(ZKFilePath* soundFilePath);
    static ZKString* getWriteFailureNotificationName();
    static ZKString* getEndOfUndoNotificationName();
    void writeSXDFilesOfStep();
    static void tellOfWriteFailure(SXSourceWave* sourceWave);
    static ZKRef<ZKDictionary> createEntriesOfSXDFile(SXSourceWave* sourceWave);
    SXSourceWave* decodeSXDFile(ZKFilePath* sxdFilePath);
    static void readSoundChecksums(SXSourceWave* sourceWave, ZKFilePath* sxdFilePath);
    SXSourceWave* readAnalysis(ZKFilePath* soundFilePath, const std::function<SXSourceWave*()>& decode);
    void readAnalysisBeside(SXSourceWave* present, const std::function<SXSourceWave*()>& decode,
                            const std::function<void(SXSourceWave*)>& use);
    void preferToAnalysis(SXSourceWave* sourceWave, const std::function<SXSourceWave*()>& decode);
    bool wantsNewDetection(ZKFilePath* soundFilePath);
    ZKRef<SXDetectSoundfileParameters> chooseParameters(SXDetectSoundfileParameters* parameters);
    SXSourceWaveReference findSourceWaveInArchive(ZKCoder* coder, ZKString* identifier, ZKString* path);
    SXSourceWaveReference askToDropArchive(ZKCoder* coder, ZKString* identifier, ZKString* message);
    SXSourceWaveReference dropUnreadableSound(ZKCoder* coder, ZKFilePath* soundFilePath);
    SXSourceWaveReference findSourceWaveOnDisk(ZKCoder* coder, ZKString* storedPath);
    bool isSoundFileThere(ZKFilePath* soundFilePath);
    ZKFilePath* getLocatedFile(ZKString* path);
    /// Under which documents store what they know of a sound.
    static ZKString* getKeyOfSound(ZKString* path, ZKString* fileArchiveIdentifier);
    bool isAnalysisOnlyInMemory(SXSourceWave* sourceWave);
    ZKRef<ZKDictionary> createEntryOfAnalysis(SXSourceWave* sourceWave, ZKList* formerEntries);
    void takeAnalysesOfDocument(ZKDictionary* soundFiles, ZKList* entries);
    void takeAnalysis(const AnalysisOfDocument& analysis);
    bool hasLaterAnalysis(SXSourceWave* sourceWave, int32_t saveCount);
    void takeLaterAnalyses(ZKList* sourceWaves);
    void takeAnalysisOfFile(SXSourceWave* present);
    void checkFoundSoundFiles(ZKDictionary* soundFiles, ZKDictionary* documentInfo);
    void checkKeptNotes(SXSourceWave* sourceWave, ZKString* path, ZKDictionary* documentInfo);
    void askForNewNotes(SXSourceWave* sourceWave, ZKString* path, ZKDictionary* documentInfo);
    void useOtherFile(ZKFilePath* soundFilePath, ZKString* place);
    static bool containsFile(ZKList* files, ZKFilePath* file);
    bool isTakenByNamesake(SXSourceWave* sourceWave, ZKString* path, ZKDictionary* documentInfo) const;
    void refuseFileOfNamesake(ZKFilePath* soundFilePath, ZKString* path, ZKDictionary* documentInfo);
    void refuseFoundFile(ZKFilePath* soundFilePath, ZKString* path);
    void refuseFileBesideDocument(ZKFilePath* soundFilePath, ZKString* path, ZKDictionary* documentInfo);
    void readWithoutFile(ZKFilePath* soundFilePath, ZKString* path, const std::function<void()>& note);
    static std::string getKeyOfRefusal(ZKFilePath* soundFilePath, ZKString* path);
    static std::string getKeyOfChange(ZKFilePath* soundFilePath);
    static ZKString* tellWhatNewNotesLose(ZKString* message);
    static std::string getKeyOfNewDetection(ZKFilePath* soundFilePath);
    MissingSoundAnswer decideOnMissingSoundFile(ZKString* path);
    MissingSoundAnswer askForMissingSoundFile(ZKString* path, ZKString* title, ZKString* message);
    ZKRef<ZKString> getTitleOfQuestions() const;

    ZKRef<ZKList> _sourceWaves;
    ZKRef<ZKList> _keptSourceWaves;
    ZKRef<ZKList> _recordingFolders;
    ZKRef<ZKDictionary> _keptReferences; ///< the same waves by the paths that their sounds had then, but for libraries'
    bool _isReadingKeptReferences = false;
    ZKRef<ZKDictionary> _plainSourceWaves;
    ZKRef<ZKDictionary> _unwrittenSourceWaves; ///< by path: their analysis is newer than its file, or has none
    ZKRef<ZKList> _sourceWavesOfStep;          ///< they are written at its end
    int32_t _stepDepth = 0;
    ZKRef<ZKDictionary> _fileArchives;
    ZKRef<ZKDictionary> _archiveSourceWaves;
    bool _isInteractive = true;
    bool _isLookingIntoDocument = false;
    bool _dropsMissingSounds = false;
    ZKRef<ZKList> _droppedSoundFilePaths;
    ZKRef<ZKList> _droppedFileArchiveIdentifiers;
    SXReadingQuestions _readingQuestions;

    // What the search for missing files has learnt.
    ZKRef<ZKDictionary> _locatedFiles;
    ZKRef<ZKList> _chosenSoundFilePaths; ///< of these the user said where they are
    ZKRef<ZKList> _refusedSoundFiles;    ///< they have the names of missing sounds, and are others
    ZKRef<ZKList> _newSoundFiles;        ///< they have taken the place of others, and were detected
    ZKRef<ZKString> _oldPrefix;
    ZKRef<ZKString> _newPrefix;
    ZKRef<ZKString> _storedDocumentPath;
    ZKRef<ZKString> _currentDocumentPath;
    ZKRef<ZKList> _firstDetectedFiles; ///< nobody had analysed them before the document was opened
};
