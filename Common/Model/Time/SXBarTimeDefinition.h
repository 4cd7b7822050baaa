#pragma once

#include "Common/Model/Time/SXMusicalTime.h"
#include "ZKFoundation/Model/ZKModelObject.h"

#include <vector>

class SXTimeTrack;

/// A bar position of a time track: from its start on, bars of one signature follow each other at one tempo, until the
/// next bar position begins. Times are in seconds.
///
/// It may carry individual beats: the times of the sixteenth notes of its first bar, counted from its start. All
/// conversions follow them.
class SXBarTimeDefinition : public ZKModelObject {
    ZK_OBJECT(SXBarTimeDefinition, ZKModelObject)
public:
    SXBarTimeDefinition();

    static ZKModelObjectChangeKind* barTimeDefinitionDidChangeKind();

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    bool hasSuperobject() override { return true; }
    ZKModelObject* getSuperobject() override;

    // -- Stored values. Each setter can be undone and tells of the change.

    /// Not retained. The time track sets it, without undo.
    void _setTimeTrack(SXTimeTrack* timeTrack);
    SXTimeTrack* getTimeTrack() const { return _timeTrack; }
    /// Beats per bar, at least 1.
    void _setSignatureNum(int32_t signatureNum);
    int32_t getSignatureNum() const { return _signatureNum; }
    /// The note value of a beat. It becomes the nearest power of two.
    void _setSignatureDenom(int32_t signatureDenom);
    int32_t getSignatureDenom() const { return _signatureDenom; }
    /// Whether beats divide into three.
    void _setTriplets(bool triplets);
    bool getTriplets() const { return _triplets; }
    /// In quarter notes per minute. It is stored as it is: edits use `setTempoKeepingAnchor`.
    void _setTempo(double tempo);
    double getTempo() const { return _tempo; }
    /// The time of the first bar line.
    void _setExternalTime(double time);
    double getExternalTime() const { return _externalTime; }
    /// A time whose musical position stays where it is when the tempo of a lone bar position changes.
    void _setExternalTimeAnchor(double time);
    double getExternalTimeAnchor() const { return _externalTimeAnchor; }
    void _setIsNewDefinitionSequenceStart(bool isNewDefinitionSequenceStart);
    bool isNewDefinitionSequenceStart() const { return _isNewDefinitionSequenceStart; }
    /// The start and the anchor as they were when the last edit was done.
    void _setPrevExternalTime(double time);
    double getPrevExternalTime() const { return _prevExternalTime; }
    void _setPrevExternalTimeAnchor(double time);
    double getPrevExternalTimeAnchor() const { return _prevExternalTimeAnchor; }
    /// Doubles, the first of them 0 and each greater than the one before; or null.
    void _setIndividualBeats(ZKStorage* individualBeats);
    const std::vector<double>& getIndividualBeats() const { return _sixteenths; }
    bool hasIndividualBeats() const { return _sixteenths.size() > 1; }
    static ZKRef<ZKStorage> newIndividualBeats(const std::vector<double>& beats);

    // -- Neighbours in the time track

    /// Null at either end, and without a time track.
    SXBarTimeDefinition* getNextBarPosition() const;
    SXBarTimeDefinition* getPreviousBarPosition() const;
    bool hasNextBarPosition() const { return getNextBarPosition() != nullptr; }
    bool hasPreviousBarPosition() const { return getPreviousBarPosition() != nullptr; }
    bool isLastBarPosition() const { return !hasNextBarPosition(); }
    /// True without a time track, too.
    bool isOnlyBarPosition() const;

    // -- Lengths

    double getSecondsPerBeat() const { return getLengths().secondsPerBeat; }
    double getSecondsPerBar() const { return getLengths().secondsPerBar; }
    double getSecondsPerQuarterNote() const { return getLengths().secondsPerQuarterNote; }
    double getQuarterNotesPerSecond() const { return getLengths().quarterNotesPerSecond; }
    double getQuarterNotesPerBar() const { return SXGetQuarterNotesOfQuanta(getQuantaPerBar()); }
    double getQuantaPerSecond() const { return getLengths().quantaPerSecond; }
    double getSecondsPerQuantum() const { return getLengths().secondsPerQuantum; }
    int32_t getQuantaPerBeat() const { return getLengths().quantaPerBeat; }
    int32_t getQuantaPerBar() const { return getLengths().quantaPerBar; }
    /// A quarter of a beat.
    int32_t getQuantaPerSubBeat() const { return getLengths().quantaPerSubBeat; }
    /// A 96th of a beat, but at least one quantum.
    int32_t getQuantaPerTick() const { return getLengths().quantaPerTick; }
    /// 0 for beats shorter than a sixteenth.
    int32_t getSixteenthsPerBeat() const { return 16 / _signatureDenom; }
    /// What belongs together in a bar: three beats in 6/8, one in 4/4.
    int32_t getBeatGroupingQuanta() const;
    /// How many bars there are until the next bar position, at least 1; 0 for the last one.
    int32_t getBarCount() const;
    double getLongestBeatDuration() const;

    /// Whether a note of that length divides into three.
    bool isGroupingQuanta(int32_t quanta) const;
    /// The next shorter grid.
    int32_t getSubquantaForQuanta(int32_t quanta) const;

    // -- Where it starts in the time track's map

    int32_t getStartQuanta() const;
    int32_t getStartBar() const;
    double getStartQuarterNotes() const;
    /// -1 for the last one.
    double getNextStartQuarterNotes() const;
    double getNextExternalTime() const;

    // -- Conversions. Musical positions count from the start of the map.

    /// Rounds to a multiple of the grid, counted from the start of this bar position.
    int32_t getQuantaForTime(double time, int32_t gridQuanta = 1) const;
    int32_t getQuantaForTime(int32_t, double) const = delete;
    double getExactQuarterNotesForTime(double time) const;
    double getTimeForQuarterNotes(double quarterNotes) const;
    /// Of a beat counted from this start.
    double getTimeForBeat(int32_t beat) const;
    /// The bar, counted from this start, and the beat within it.
    struct BarAndBeat {
        int32_t bar = 0;
        int32_t beat = 0;
    };
    BarAndBeat getBarAndBeatForTime(double time) const;
    /// The beat that holds the time, with its index in the bar.
    SXBeat getBeatStartForTime(double time) const;
    /// The index is that in the bar.
    SXBeat getBeatAfter(const SXBeat& beat) const;
    /// The index counts from this start.
    SXBeat getNearestBeatTime(double time) const;
    /// The bar that holds the time; its number counts from this start.
    SXBar getBarStartAtOrBefore(double time) const;
    double getTempoAtTime(double time) const;
    double getSecondsPerQuarterNoteAtTime(double time) const;

    // -- Edits

    void setSignatureTempoAndTime(int32_t signatureNum, int32_t signatureDenom, double tempo, double time);
    void takeValuesFrom(SXBarTimeDefinition* other);
    void setTempoKeepingAnchor(double tempo);
    void moveStartBy(bool moveAnchorToo, double seconds);
    /// Moves the anchor there, too.
    void setStartTime(double time);
    /// Chooses the tempo at which that many bars reach up to the next bar position; for 0 bars, as many as come nearest
    /// now. Answers false when the tempo had to be limited.
    bool fitTempoToNextBarPosition(int32_t barCount);
    /// A new bar position for the bars from that time on, which the caller inserts; or null where this one would keep
    /// or lose no bar.
    SXBarTimeDefinition* splitAtTime(double time);
    void removeIndividualBeats();
    /// After the tempo has changed.
    void scaleIndividualBeats(double oldTempo);

private:
    friend class SXTimeTrack;

    /// What follows from signature and tempo.
    struct Lengths {
        double secondsPerBeat;
        double secondsPerBar;
        double secondsPerQuarterNote;
        double quarterNotesPerSecond;
        double quantaPerSecond;
        double secondsPerQuantum;
        int32_t quantaPerBeat;
        int32_t quantaPerBar;
        int32_t quantaPerSubBeat;
        int32_t quantaPerTick;
    };
    /// What follows from the bar positions before this one. The time track keeps it up to date.
    struct Place {
        int32_t index = 0;
        int32_t startQuanta = 0;
        int32_t startBar = 0;
        double startQuarterNotes = 0;
    };

    template <auto Setter, class Member, class Value>
    void change(Member& member, const Value& value);
    const Lengths& getLengths() const { return _lengths; }
    void updateLengths();
    const Place& getPlace() const;
    void setStartAndAnchor(double start, double anchor);

    bool readIndividualBeats();
    bool isWithinIndividualBeats(double seconds) const;
    size_t findSixteenth(double seconds) const;
    bool hasIndividualBeatAt(double seconds) const;
    int32_t findIndividualBeat(double seconds) const;
    double getStretchAtTime(double time) const;
    int32_t countBarsUntil(double time) const;
    /// Since the start; musical positions in what follows do not count from the start of the map.
    double getSecondsForQuarterNotes(double quarterNotes) const;
    double getQuarterNotesForSeconds(double seconds) const;

    SXTimeTrack* _timeTrack = nullptr;
    int32_t _signatureNum = 4;
    int32_t _signatureDenom = 4;
    bool _triplets = false;
    double _tempo = 120;
    double _externalTime = 0;
    double _externalTimeAnchor = 0;
    bool _isNewDefinitionSequenceStart = false;
    ZKRef<ZKStorage> _individualBeats;
    double _prevExternalTime = 0;
    double _prevExternalTimeAnchor = 0;

    std::vector<double> _sixteenths; ///< the individual beats
    Lengths _lengths;
    Place _place;
};
