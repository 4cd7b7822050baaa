#pragma once

#include "Common/Model/Detection/SXNoteStarts.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"

#include <unordered_map>

/// Makes the notes of a source wave out of what its detection found: one for each chosen separation, then joined where
/// nothing new begins, and cut where there is silence.
class SXNoteBuilder {
public:
    explicit SXNoteBuilder(SXSourceWave* sourceWave);

    /// The list must be that of the source wave: notes ask for their neighbours in it.
    void buildNotes(ZKList* notes);

private:
    struct Frames {
        int32_t start;
        int32_t end;
    };

    void makeNotes();
    bool isAfterNote(double firstStart) const;
    SXMelodyNote* insertNote(SXMelodyNote* note, double start, int32_t index);
    void joinSimilarNotes();
    void joinUnvoicedNotes();
    void separateSilences();
    int32_t separateSilence(int32_t index);
    Frames findSilence(Frames searched, int32_t noteEnd) const;
    void removeShortNotesBeforeSilences();
    void joinSilences();

    SXMelodyNote* getNote(int32_t index) const;
    Frames getFrames(SXMelodyNote* note) const;
    bool hasVoice(Frames frames) const;
    bool hasSound(Frames frames) const;
    bool continuesPrevious(SXMelodyNote* previous, SXMelodyNote* note) const;
    void joinWithPrevious(int32_t index);

    ZKRef<SXSourceWave> _sourceWave;
    ZKList* _notes = nullptr;
    SXNoteSeparationMode _mode;
    SXSeparationThresholds _thresholds;
    SXFrameTable _levels;
    SXFrameTable _vibrato;
    std::vector<int32_t> _soundFlags; ///< positive where there is sound
    std::unordered_map<SXMelodyNote*, ZKRef<SXRawNoteSeparation>> _starts;
};
