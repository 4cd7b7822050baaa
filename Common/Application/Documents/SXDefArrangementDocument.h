#pragma once

#include "Common/Application/Documents/SXArrangementDocument.h"

class SXDefEditorController;
class SXSourceWave;
class ZKAudioMixerTrack;

/// The analysis of one sound file, for the user to correct. It is saved beside the sound file, and never as a phrase.
class SXDefArrangementDocument : public SXArrangementDocument {
    ZK_OBJECT(SXDefArrangementDocument, SXArrangementDocument)
public:
    /// The open document of that sound, or null.
    static SXDefArrangementDocument* findForSourceWave(SXSourceWave* sourceWave);

    /// Writes the analysis.
    bool save() override;
    ZKString* describeCopy(ZKFilePath* copy) override;
    /// Whether the sound is.
    bool isFileMissing() const override;

    void makeWindowControllers() override;
    void windowControllerDidClose(ZKViewController* windowController) override;
    /// The first melody with notes, in the front.
    void showDefinitionEditor();
    /// Lets it be heard where the track is whose sound is corrected.
    void takeOverRouting(ZKAudioMixerTrack* source);

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    // What other documents of phrases do, and this one doesn't.
    void askToStretchToHostTempo() override {}
    bool shouldCloseDocument(ZKViewController* windowController) override { return true; }
    void showArrangementWindow() override {}
    bool isNoteAdaptionToTempoActive() override { return false; }
    bool acceptsRegionChoice() override { return false; }

protected:
    bool writeCopyToFile(ZKFilePath* path) override;
    void completeCopy(ZKFilePath*) override {} // an analysis uses no files
    ZKFilePath* getFilePathOfChanges() override;

private:
    SXSourceWave* getSourceWave() const;

    ZKRef<SXDefEditorController> _definitionController;
};
