#pragma once

#include "ZKFoundation/Model/ZKModelObject.h"

#include <cmath>
#include <vector>

/// Who has chosen the key.
enum ZTToneScaleDefinitionState : int32_t {
    ZTToneScaleIsUndefined,
    ZTToneScaleIsDetected,
    ZTToneScaleIsFromUser,
};

/// How an octave is divided, and which of its notes belong to the key.
///
/// It holds that twice. The scale is as a tuning table is written down: cents count from the scale's base note, and its
/// used notes, the mode, from the key's base note. The key is what pitches use: both are listed by pitch class, from C
/// on. `applyScaleBaseNote` and `setKeyFromScale` bring the key after the scale.
///
/// Pitches are in cents from MIDI note 0 on, so that a note of equal temperament lies at its number times 100.
class ZTToneScale : public ZKModelObject {
    ZK_OBJECT(ZTToneScale, ZKModelObject)
public:
    /// 12 equal steps, C major. One for the whole process.
    static ZTToneScale* getDefaultToneScale();
    /// 12 equal steps; the text has a character for each, "0" for those that are not used.
    static ZTToneScale* createWithNameAndScaleSteps(ZKString* name, ZKString* usedSteps);
    /// Without the definition state and the owner.
    ZTToneScale* copy();

    static ZKModelObjectChangeKind* toneScaleDidChangeKind();
    /// While one of these lives, tone scales post no notifications. They still tell their changes.
    class Silence {
    public:
        Silence();
        ~Silence();
        Silence(const Silence&) = delete;
        Silence& operator=(const Silence&) = delete;

    private:
        const bool _wasSilent;
    };

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;
    bool hasSuperobject() override { return _superobject != nullptr; }
    ZKModelObject* getSuperobject() override { return _superobject; }

    // -- Stored values. Each setter can be undone, tells of the change and posts a notification if there was one.

    void _setScaleNoteCentAtIndex(float cents, int32_t index);
    void _setKeyNoteCentAtIndex(float cents, int32_t index);
    void _setScaleUsedNotesAtIndex(bool isUsed, int32_t index);
    void _setKeyUsedNotesAtIndex(bool isUsed, int32_t index);
    float getScaleNoteCentAtIndex(int32_t index) const { return _scaleNoteCent.at(static_cast<size_t>(index)); }
    float getKeyNoteCentAtIndex(int32_t index) const { return _keyNoteCent.at(static_cast<size_t>(index)); }
    bool isScaleNoteUsedAtIndex(int32_t index) const { return _scaleUsedNotes.at(static_cast<size_t>(index)); }
    bool isKeyNoteUsedAtIndex(int32_t index) const { return _keyUsedNotes.at(static_cast<size_t>(index)); }
    void _setScaleName(ZKString* name);
    ZKString* getScaleName() const { return _scaleName; }
    void _setScaleBaseNote(int32_t note);
    int32_t getScaleBaseNote() const { return _scaleBaseNote; }
    void _setKeyBaseNote(int32_t note);
    int32_t getKeyBaseNote() const { return _keyBaseNote; }
    /// In cents, for all notes.
    void _setTuningOffset(float cents);
    float getTuningOffset() const { return _tuningOffset; }
    /// Whether the editor lets the key follow the scale.
    void _setShouldChangeKeyNotes(bool shouldChangeKeyNotes);
    bool shouldChangeKeyNotes() const { return _shouldChangeKeyNotes; }
    void _setDefinitionState(int32_t definitionState);
    int32_t getDefinitionState() const { return _definitionState; }
    /// The source wave, melody or arrangement that it belongs to. Not retained.
    void _setSuperobject(ZKModelObject* superobject);

    // -- Making a scale

    /// Whoever makes a tone scale calls this first. It becomes one of equal steps. Answers the tone scale.
    ZTToneScale* setNotesPerOctave(int32_t notesPerOctave);
    int32_t getNotesPerOctave() const { return _notesPerOctave; }
    void setEqualTemperament();
    void setMajorUsedNotes();
    /// Only from one of as many notes.
    void takeValuesFromToneScale(ZTToneScale* other);

    void applyScaleBaseNote(int32_t note);
    void setKeyFromScale(int32_t keyBaseNote);
    /// Keeps the notes of the key and makes another of them its base.
    void moveKeyBaseNoteWithinKey(int32_t keyBaseNote);
    void toggleMajorMinor();
    bool isMinorPattern() const;
    /// What counts as minor where accidentals are written.
    bool isMinorPatternWithFifth() const;
    /// Shifts all notes by less than an octave, so that this one sounds at that frequency.
    void setTuningForReferenceFrequency(int32_t note, float hertz);

    // -- Pitches and notes

    static float centsToHertz(float cents);
    static double hertzToCents(double hertz) { return 1731.234049 * std::log(hertz * 0.122312206); }
    float getCentsForNote(int32_t note) const;
    /// Its step in the octave.
    int32_t getPitchClass(int32_t note) const;
    bool isNoteInKey(int32_t note) const { return isKeyNoteUsedAtIndex(getPitchClass(note)); }
    int32_t getNearestKeyNote(float cents) const;
    int32_t getNearestUsedKeyNote(float cents) const;
    int32_t getNearestUsedKeyNoteAbove(float cents) const;
    int32_t getNearestUsedKeyNoteBelow(float cents) const;
    /// These three go from note to note, and answer the given one when there is no other.
    int32_t nextUsedKeyNoteAbove(int32_t note) const;
    int32_t nextUsedKeyNoteBelow(int32_t note) const;
    int32_t getNextUsedKeyNoteInDirection(int32_t note, int32_t direction) const;
    int32_t getNumberOfUsedKeyNotes() const;

    // -- Comparison

    bool hasSameTuningAs(ZTToneScale* other) const;
    /// Whether a note may be taken for another one in that tone scale of as many notes, as it lies half way to the next
    /// one there, or farther.
    bool isTunedApartFrom(const ZTToneScale* other) const;
    bool hasSameScaleUsedNotes(ZTToneScale* other) const;
    bool hasSameKeyUsedNotes(ZTToneScale* other) const;

    // -- Names. Only scales of 12 notes have them.

    /// Sharps are positive, flats negative.
    int32_t getKeyAccidentals() const;
    /// As "F#". Null for a scale or a note without names.
    ZKString* getNoteName(int32_t note, bool prefersSharps) const;
    /// As "F# 3".
    static ZKString* getNoteNameWithOctave(ZTToneScale* toneScale, int32_t note);
    /// -1 when the text names no note. Without an octave the answer is the pitch class.
    static int32_t getNoteNumberForName(ZKString* name, bool* hasOctave = nullptr);
    /// What is subtracted from the octave in names: 2 makes note 60 "C 3".
    static void setNamedOctaveOffset(int32_t offset);
    static int32_t getNamedOctaveOffset();

    // -- Key changes

    enum TranspositionMode : int32_t {
        TransposeKeyNotes,
        TransposeNotesBetween, ///< also other notes, where both neighbours move alike
        TransposeAllNotes,     ///< also notes that belong to neither key
    };
    /// How many semitones each of the 12 pitch classes moves when the key changes, as int32_t. Null when there is no
    /// way.
    static ZKStorage* createTranspositionTable(ZTToneScale* from, ZTToneScale* to, int32_t mode);
    static int32_t getFifthsIndex(int32_t pitchClass);
    /// -1 for a scale that has not 12 notes.
    static int32_t getKeyCentreOnCircleOfFifths(ZTToneScale* toneScale);

    // -- Files

    static ZKFileType* getToneScaleFileType();
    /// The system's own type first, then that of Scala scales.
    static ZKList* getToneScaleFileTypes();
    /// Null after the user was told why the file cannot be used.
    static ZTToneScale* readScalaFile(ZKFilePath* path);

private:
    /// The notes that a pitch may belong to, in the order of their cents, up to the next octave.
    struct Candidate {
        float cents;
        int32_t step;
        float border; ///< the highest pitch that belongs to it
    };
    using Candidates = std::vector<Candidate>;
    /// A pitch as an octave and the cents above its first note.
    struct OctaveAndCents {
        int32_t octave;
        float cents;
    };

    void checkStep(int32_t index) const;
    template <auto Setter, class Member, class Value>
    void change(Member& member, const Value& value, const char* notification);
    template <auto Setter, class Member, class Value>
    void changeStep(std::vector<Member>& members, Value value, int32_t index, const char* notification);
    void postNotification(const char* name);

    void setMode(const std::vector<uint8_t>& usedNotes, int32_t keyBaseNote);
    static std::vector<uint8_t> rotate(std::vector<uint8_t> usedNotes, int32_t step);
    static void countFromFirstNote(std::vector<float>& cents);
    bool hasScaleSteps(int32_t used, int32_t unused) const;
    bool isMajorPattern() const;

    const Candidates& getKeyNotes() const;
    const Candidates& getUsedKeyNotes() const;
    Candidates makeCandidates(const std::vector<uint8_t>& usedNotes) const;
    static void setBorders(Candidates& candidates);
    OctaveAndCents splitCents(float cents) const;
    int32_t findNearestNote(const Candidates& candidates, float cents) const;

    std::vector<float> _scaleNoteCent;
    std::vector<float> _keyNoteCent;
    std::vector<uint8_t> _scaleUsedNotes;
    std::vector<uint8_t> _keyUsedNotes;
    ZKRef<ZKString> _scaleName;
    int32_t _notesPerOctave = 0;
    int32_t _scaleBaseNote = 0;
    int32_t _keyBaseNote = 0;
    float _tuningOffset = 0;
    bool _legacyMinorFlag = false;
    bool _shouldChangeKeyNotes = true;
    int32_t _definitionState = ZTToneScaleIsUndefined;
    ZKModelObject* _superobject = nullptr;

    std::vector<ZKRef<ZKData>> _archivedArrays; ///< until the whole archive is there
    mutable Candidates _keyNotes;               ///< empty until somebody asks
    mutable Candidates _usedKeyNotes;
};
