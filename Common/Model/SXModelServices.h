#pragma once

#include "ZKFoundation/Runtime/ZKInstallable.h"
#include "ZKFoundation/ZKForward.h"

#include <cstdint>

class SXArrangement;
class SXPasteboard;
class SXSourceWave;
class SXTimeTrack;
class ZKMidiComponent;

/// What the model asks of the application around it. The application installs its own services at launch; without
/// one, as in the plug-in's engine and in tests, the answers are neutral ones and nobody is asked anything.
class SXModelServices : public ZKInstallable<SXModelServices> {
public:
    // -- Questions to the user

    /// Answers the index of the button that was pressed; the first one when nobody can be asked. A null title stands
    /// for the application's own.
    virtual int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles);
    /// Answers the paths chosen, or null when the user cancelled.
    virtual ZKList* chooseFiles(ZKList* fileTypes);
    /// Answers 0 to read an analysis file that a newer version has written.
    virtual int32_t askToOpenNewerSXDFile(ZKFilePath* path);

    /// Gives the pool of source waves the file archives that have come since, or lie elsewhere now. The neutral one
    /// knows none.
    virtual void lookForFileArchives() {}

    /// In bytes: what an analysis may take.
    virtual uint64_t getFreeMemory();

    // -- Progress of what takes long

    virtual void beginProgress(ZKString* title);
    /// Does nothing while no progress is shown.
    virtual void showProgress(ZKString* text);
    virtual void endProgress();

    // -- MIDI outputs

    /// Null when the machine has none.
    virtual ZKString* getFirstMidiOutputName();
    /// Null when there is none of that name.
    virtual ZKMidiComponent* getMidiOutput(ZKString* name);
    /// A channel of a device in another application; null when there is none of that name.
    virtual ZKMidiComponent* getReWireMidiOutput(ZKString* name);

    // -- The document and its views

    /// That of the document in front, where that uses the wave.
    virtual ZKUndoManager* getUndoManagerOfSourceWave(SXSourceWave* sourceWave);
    /// Its new analysis lies in no file of its own, but in the documents that use it: they have something to save. The
    /// one with that undo manager, which may be null, knows it by a step.
    virtual void analysisOfDocumentsDidChange(SXSourceWave* sourceWave, ZKUndoManager* undoManager);
    /// Before the user brings in what lies there now: documents that play a former sound of that name are to go on with
    /// it, or to get other notes if it was written over. False when they can't.
    virtual bool prepareForSoundFile(ZKFilePath* path) { return true; }
    /// The grid of the editor that shows the notes of the wave, in quanta. False when there is none.
    virtual bool getScoreGrid(SXSourceWave* sourceWave, SXTimeTrack** timeTrack, int32_t* gridQuanta);
    virtual bool isNoteEditorInFront();
    /// The grid of the view that shows the arrangement, in quanta; an eighth note without one.
    virtual int32_t getQuantizeGrid(SXArrangement* arrangement);
    virtual int32_t getMaximumTrackCount();
    /// The pasteboard that all applications share. The neutral one is the process's own.
    virtual SXPasteboard* getPasteboard();
    /// What a developer has set in the test window.
    virtual float getTestValue(int32_t index);
};
