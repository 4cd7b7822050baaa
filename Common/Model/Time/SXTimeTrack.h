#pragma once

#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SubBeatEntry.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Model/ZKModelObject.h"
#include "ZKFoundation/Runtime/ZKScopedValue.h"

#include <vector>

class SXBarTimeDefinition;
class SXPlaySegStruct;
class SXSonopticProcessor;
class SXTakeTimes;
class SXTimeMarker;
class SXTimeTrackClient;
class ZKAudioMixerTrack;
class ZTToneScale;

/// Where a bar map comes from.
enum SXDetectionState : int32_t {
    SXTimeIsUndefined,
    SXTimeIsFromSoundFile,
    SXTimeIsFromUser, ///< edited, recorded or imported
};

/// What a list of recorded timing holds.
enum SXTimingSource : int32_t {
    SXTimingFromClockTicks,   ///< time stamps of MIDI clock ticks, 24 a quarter note
    SXTimingFromMidiFile,     ///< time stamps with beats, and time environments between them
    SXTimingFromBeatStamps,   ///< time stamps with beats and system times, as a synchronising host gives them
    SXTimingFromBeatSequence, ///< time stamps with beats and song times
    SXTimingFromTappedBeats,  ///< the same, but the song times follow from the system times
};

/// The bar and tempo map of a phrase or of an analysed sound file, with its markers and its metronome.
///
/// The map is a row of bar positions, never empty and in the order of their starts. Every conversion between seconds
/// and musical time goes through it. Before the first bar position and after the last one, their bars go on.
///
/// Edits can be undone. Those that answer a list name the bar positions that they have changed; the list is empty when
/// nothing was done.
class SXTimeTrack : public ZKModelObject {
    ZK_OBJECT(SXTimeTrack, ZKModelObject)
public:
    /// One for the whole process, with the single bar position that every new time track has: 4/4, 120, from 0 s on.
    static SXTimeTrack* getDefaultTimeTrack();

    static ZKModelObjectChangeKind* timeTrackDidChangeKind();
    static ZKModelObjectChangeKind* mixerTrackWasExchangedKind();

    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;
    bool hasSuperobject() override { return true; }
    bool hasSubobjects() override { return true; }
    ZKModelObject* getSuperobject() override { return _arrangement; }
    ZKList* getSubobjects() override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;

    // -- Stored values. Each setter but the first can be undone and tells of the change.

    /// The arrangement that the time track belongs to; null for that of a sound file. Not retained.
    void _setArrangement(ZKModelObject* arrangement) { _arrangement = arrangement; }
    ZKModelObject* getArrangement() const { return _arrangement; }
    void _addBarPosition(SXBarTimeDefinition* barPosition);
    void _insertBarPositionAtIndex(SXBarTimeDefinition* barPosition, int32_t index);
    void _resortBarPositionToIndex(SXBarTimeDefinition* barPosition, int32_t index);
    void _removeBarPosition(SXBarTimeDefinition* barPosition);
    void _setBarPositions(ZKList* barPositions);
    ZKList* getBarPositions() const { return _barPositions; }
    SXBarTimeDefinition* getFirstBarPosition() const;
    SXBarTimeDefinition* getLastBarPosition() const;
    void _setDetectionState(int32_t detectionState);
    int32_t getDetectionState() const { return _detectionState; }
    void _setMixerTrack(ZKAudioMixerTrack* mixerTrack);
    void _setClickTable(ZKData* clickTable);
    ZKData* getClickTable() const { return _clickTable; }
    void _insertTimeMarkerAtIndex(SXTimeMarker* marker, int32_t index);
    void _removeTimeMarker(SXTimeMarker* marker);
    ZKList* getTimeMarkers() const { return _timeMarkers; }

    // -- Bar positions

    SXBarTimeDefinition* getBarPositionForTime(double time) const;
    /// The one whose bar displays show at the time. What lies less than a tick before its start stands there already.
    SXBarTimeDefinition* getShownBarPositionForTime(double time) const;
    SXBarTimeDefinition* getBarPositionForQuarterNotes(double quarterNotes) const;
    SXBarTimeDefinition* getBarPositionForBarIndex(int32_t bar) const;
    /// The first one that starts within the range, the end not included, or null.
    SXBarTimeDefinition* findBarPositionStartInRange(double start, double end) const;

    // -- Conversions

    double getTimeForQuanta(int32_t quanta) const;
    double getTimeForQuarterNotes(double quarterNotes) const;
    double getQuarterNotesForTime(double time) const;
    /// Rounds to a multiple of the grid, counted from the start of the bar position. The grid time is that of the
    /// answer.
    int32_t getQuantaForTime(double time, int32_t gridQuanta = 1, double* gridTime = nullptr) const;
    int32_t getQuantaForTime(int32_t, double, double* = nullptr) const = delete;
    /// The same; on request a grid of more than a beat that does not divide the bar becomes one beat.
    int32_t getQuantaForTimeAdaptingGrid(double time, int32_t gridQuanta, bool adapt, double* gridTime = nullptr) const;
    double getNearestBeatTime(double time) const;
    double getNearestBarTime(double time) const;
    /// Counted from the first bar of the map; the bar before it is -1.
    int32_t getBarIndexForTime(double time) const;
    SXDisplayPosition getBarBeatSubBeatTickForTime(double time) const;
    /// The same for a caller who has found the bar position that holds the time.
    static SXDisplayPosition getBarBeatSubBeatTickForTime(SXBarTimeDefinition* barPosition, double time);
    double getTimeForBarBeatSubBeatTick(const SXDisplayPosition& position) const;
    /// These replace the quanta by those of the bar line whose time they answer.
    double getTimeOfBarAtOrAfterQuanta(int32_t* quanta) const;
    double getTimeOfBarAtOrBeforeQuanta(int32_t* quanta) const;

    double getTempoAtTime(double time) const;
    double getTempoAtQuanta(int32_t quanta) const;
    SXSignatureAndTempo getSignatureAndTempoAtQuanta(int32_t quanta) const;
    double getSecondsPerBarAtTime(double time) const;
    int32_t getQuantaPerBarAtTime(double time) const;
    double getAverageSecondsPerBeat() const;
    double getLongestBeatDuration() const;

    // -- Dragging: a beat or bar line is grabbed at one time and dropped at another. What follows in the map stays
    // where it is, or is shifted along.

    ZKList* dragBeat(bool shiftFollowing, double grabTime, double dropTime);
    ZKList* dragBeatKeepingBarCounts(bool shiftFollowing, double grabTime, double dropTime);
    /// Removes the bar position that starts at the bar line near the time, or makes one there.
    ZKList* toggleBarPositionAtTime(bool shiftFollowing, double time);

    // -- The whole map

    /// Copies the bar positions of the other time track. Answers this one.
    SXTimeTrack* takeBarPositionsFrom(SXTimeTrack* timeTrack);
    /// The same as they last in a sound for each second of which so many of the other time track pass.
    SXTimeTrack* takeBarPositionsForSound(SXTimeTrack* timeTrack, double speed);
    /// Those that a sound has which is played there, up to its end.
    SXTimeTrack* takeBarPositionsForSound(SXTimeTrack* timeTrack, const SXTakeTimes& times, double duration);
    /// Keeps the map as it is now, for somebody who may want to take it back.
    void saveCopy();
    SXTimeTrack* getSavedCopy() const { return _savedCopy; }
    void releaseSavedCopy() { _savedCopy = nullptr; }
    /// Moves the first start alone, by whole bars, to within half a bar of the time.
    void moveFirstBarPositionTowards(double time);
    void setStartTime(double time);
    void shiftBarPositions(double seconds);
    /// By quanta at the first tempo; but -1 and 1 move the map one bar later and one bar earlier.
    ZKList* nudgeBarPositions(int32_t step);
    /// Lets the map begin with the bar that holds the position, and answers the quanta of its bar line.
    int32_t removeBarPositionsBeforeQuanta(int32_t quanta);
    void removeBarPositionsAfterTime(double time);
    ZKList* setFollowingBarsToSameTempo(SXBarTimeDefinition* barPosition);
    ZKList* setFollowingBarsToSameSignature(SXBarTimeDefinition* barPosition);
    ZKList* setEqualBeatsInBar(SXBarTimeDefinition* barPosition);
    ZKList* setEqualBeatsFromBar(SXBarTimeDefinition* barPosition);
    void smoothTempoChanges();
    /// Beats stay where they are. Later bars begin on another one where the new bars leave some over.
    ZKList* setSignatureNumeratorAt(SXBarTimeDefinition* barPosition, int32_t signatureNum);
    /// Beats and later bars stay where they are. What the new bars leave over is a bar of its own.
    ZKList* setSignatureAt(SXBarTimeDefinition* barPosition, int32_t signatureNum, int32_t signatureDenom);

    // -- Tempo

    ZKList* setTempoOfBarPosition(SXBarTimeDefinition* barPosition, double tempo, bool shiftFollowing);
    bool doubleTempo();
    bool halveTempo();
    void halveTempoOfBarPosition(SXBarTimeDefinition* barPosition);
    bool makeTempoConstant();
    /// In the range, or everywhere when it is shorter than 0.1 s. A factor of 2 lets the map pass twice as fast.
    void scaleTempo(double factor, double startTime, double endTime);
    /// One tempo for all: a bar lasts so long, and there is a bar line at that time, or whole bars before it, down to
    /// half a bar from the earliest time.
    bool defineBarDuration(double barLineTime, double barDuration, double earliestTime);
    /// One tempo for all, so that the duration is a whole number of bars.
    bool deriveTempoFromDuration(double startTime, double duration);
    /// What a sound file says of its own tempo; only for a map that has not been worked on.
    void takeBarDefinition(SXBarTimeDefinition* definition, double time);
    /// Fits the bar position and the one before it to whole bars. False when a tempo had to be limited.
    bool fitTempoAroundBarPosition(SXBarTimeDefinition* barPosition);

    // -- Maps from recorded or imported timing

    /// False where the map stays: there is too little timing, or the map can't go on after it.
    bool makeBarPositionsFromTimingEvents(ZKList* events, int32_t source, double averageTolerance,
                                          double spreadTolerance);
    /// The map as sixteenth notes, at least up to that position.
    SubBeatEntries getSubBeatEntries(double quarterNotes) const;
    /// Replaces the map: bars whose average tempos lie within the tolerance share one bar position, and bars whose
    /// sixteenths spread more than the other tolerance get individual beats. False where that gives no map.
    bool makeNewBarPositionsFromSubBeatEntries(SubBeatEntries entries, double averageTolerance, double spreadTolerance);

    // -- Metronome

    /// Every edit ends with it.
    void rebuildClickTable();
    SXPlaySegStruct* getClickPlaySegment() const { return _clickPlaySegment; }
    SXSonopticProcessor* getClickProcessor() const { return _clickProcessor; }
    /// The mixer track of the click, made at the first call.
    ZKAudioMixerTrack* getMixerTrack();
    bool hasMixerTrack() const { return _mixerTrack.get() != nullptr; }
    /// Where the quanta per beat change. Never empty.
    struct BeatUnitChange {
        double time;
        int32_t quantaPerBeat;
    };
    const std::vector<BeatUnitChange>& getBeatUnitChanges() const;

    // -- Clients: cursors for whoever asks about many neighbouring times

    /// It belongs to the time track until it is removed.
    SXTimeTrackClient* createTimeTrackClient();
    void removeTimeTrackClient(SXTimeTrackClient* client);
    /// Grows with every change of the map.
    uint32_t getMapVersion() const { return _mapVersion; }

    // -- Markers

    /// After those that start at the same time.
    void addTimeMarker(SXTimeMarker* marker);
    bool hasNoTimeMarkerAtTime(double time) const;
    SXTimeMarker* getTimeMarkerWithName(ZKString* name) const;
    SXTimeMarker* getTimeMarkerAtIndex(int32_t index) const;

    // -- MIDI files

    /// Signatures, tempos and, on request, the key, as SXMidiEvents in order.
    ZKList* createMidiTempoMapEvents(double startTime, double endTime, int32_t startQuanta, ZTToneScale* toneScale,
                                     bool withKeySignature) const;

private:
    friend class SXBarTimeDefinition;

    // -- The places of bar positions follow from those before them. They are found when somebody asks.

    void updatePlaces() const {
        if (!_knowsPlaces)
            computePlaces();
    }
    int32_t getValidPlaceCount() const { return static_cast<int32_t>(_stretches.size()); }
    void computePlaces() const;
    void invalidatePlacesFrom(int32_t index);
    void barPositionDidChange(const SXBarTimeDefinition* barPosition);
    /// -1 for a bar position of another time track.
    int32_t getIndexOfBarPosition(const SXBarTimeDefinition* barPosition) const;
    SXBarTimeDefinition* getNeighbour(const SXBarTimeDefinition* barPosition, int32_t offset) const;

    /// What most conversions need of a bar position. They lie side by side and are small, so that searches are fast.
    struct Stretch {
        double startTime;
        double startQuarterNotes;
        double secondsPerQuarterNote; ///< 0 where the bar position has individual beats, and must be asked itself
    };
    /// The last one that starts no later, or the first one.
    template <double Stretch::*start>
    const Stretch& findStretch(double value) const;
    SXBarTimeDefinition* getBarPositionOfStretch(const Stretch& stretch) const;

    bool adoptDecodedBarPositions();

    // -- Parts of edits

    /// That one and all that follow; none for a bar position of another time track.
    ZKList* getBarPositionsFrom(SXBarTimeDefinition* barPosition) const;
    void removeBarPositionsAfter(SXBarTimeDefinition* barPosition);

    ZKList* dragStart(SXBarTimeDefinition* barPosition, double seconds);
    ZKList* dragStartKeepingBarCounts(SXBarTimeDefinition* barPosition, double seconds);
    ZKList* dragMapFrom(SXBarTimeDefinition* barPosition, double seconds);
    void putStartBack(SXBarTimeDefinition* barPosition, double start, int32_t barCount, int32_t previousBarCount);
    ZKList* stretchTempo(SXBarTimeDefinition* barPosition, double start, bool shiftFollowing, double grabTime,
                         double dropTime);
    ZKList* joinWithPreviousBarPosition(SXBarTimeDefinition* barPosition, bool shiftFollowing);

    SXBarTimeDefinition* moveNextStart(SXBarTimeDefinition* barPosition, double start);
    SXBarTimeDefinition* makeBarPositionAtBarNearTime(double time);
    void scaleTempoOfBarPositions(double factor, int32_t first, int32_t end);
    void removeBarPositionsThatChangeNothing();
    void setOnlyTempo(double tempo, double startTime);
    template <class Choose>
    ZKList* rebuildFromBarPosition(SXBarTimeDefinition* barPosition, Choose&& choose);
    class Regrouping;
    template <class Change>
    ZKList* changeSignature(SXBarTimeDefinition* barPosition, Change&& change);

    // -- Recorded timing

    struct RecordedBeats {
        SubBeatEntries beats;
        bool hasSignature = false;
    };
    /// A recording in its place in the map, and the map without it.
    struct MergedTiming {
        size_t firstIndex = 0; ///< of the recording's first sixteenth note
        bool isSpliced = false;
        SubBeatEntries entries;
        SubBeatEntries oldEntries;
    };
    static RecordedBeats collectBeats(ZKList* events, bool hasSystemTimes);
    SubBeatEntries getSubBeatEntriesFromClockTicks(ZKList* events) const;
    SubBeatEntries getSubBeatEntriesFromMidiFileEvents(ZKList* events) const;
    SubBeatEntries getSubBeatEntriesFromBeatStamps(ZKList* events) const;
    SubBeatEntries getSubBeatEntriesFromBeatSequence(ZKList* events, bool derivesSongTimes) const;
    MergedTiming mergeWithMap(const SubBeatEntries& recorded) const;
    static void takeRecordedSignatures(const SubBeatEntries& recorded, MergedTiming& merged);
    double findBeatOfFirstTap(const SubBeatEntries& taps, double step) const;
    SubBeatEntry makeEntryWithSignature(double time, double beat, double tempo) const;
    bool isBeforeLastSection(const SubBeatEntry& tap) const;
    void leadToFirstTap(SubBeatEntries& taps, double step) const;
    bool leadBackToMap(SubBeatEntries& taps, double step) const;
    void goOnWithMap(SubBeatEntries& entries, const SubBeatEntry& last, double endTime) const;

    void timeMarkersDidChange();
    std::vector<double> makeClickTable();
    /// Edits that consist of others have the click table made once, at their end.
    auto suspendClickTable() { return ZKScopedValue(_clickTableUpdateSuspended, true); }
    void publishClickTable();

    ZKModelObject* _arrangement = nullptr;
    ZKListOf<SXBarTimeDefinition> _barPositions;
    int32_t _detectionState = SXTimeIsUndefined;
    ZKRef<ZKAudioMixerTrack> _mixerTrack;
    ZKListOf<SXTimeMarker> _timeMarkers;
    ZKListOf<SXTimeTrackClient> _clients;
    ZKRef<ZKData> _clickTable;
    ZKRef<SXPlaySegStruct> _clickPlaySegment;
    ZKRef<SXSonopticProcessor> _clickProcessor;
    bool _clickTableUpdateSuspended = false;
    ZKRef<SXTimeTrack> _savedCopy;

    uint32_t _mapVersion = 1;
    mutable std::vector<Stretch> _stretches; ///< of the bar positions that know their places
    mutable bool _knowsPlaces = false;       ///< of all bar positions
    mutable std::vector<BeatUnitChange> _beatUnitChanges;
    mutable uint32_t _beatUnitChangesVersion = 0;
};
