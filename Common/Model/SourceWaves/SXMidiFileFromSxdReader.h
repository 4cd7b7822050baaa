#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Tells views of the notes and the tempo of a sound file without loading its whole analysis: it reads the MIDI file in
/// the analysis file. On the main thread.
///
/// What it answers is an analysis dictionary. "hasNotes" is always there. With notes it has "notes" (SXRawNote),
/// "tempoChanges" (ZTPosValue, in quarter notes a minute), "timeSignatures" (ZTPosValue2, both numbers with 0.1 more),
/// "keySignature" (flats are negative), "totalBeatDuration" and "timeOffset", the place in the sound in seconds from
/// which all of it counts. Positions are in quarter notes.
class SXMidiFileFromSxdReader : public ZKObject {
    ZK_OBJECT(SXMidiFileFromSxdReader, ZKObject)
public:
    static SXMidiFileFromSxdReader* getSharedReader();

    /// Keeps the dictionaries of the last hundred sounds with notes. Null without a path. The identifier is that of the
    /// sound's file archive, or null. Raises ZKMidiFileReaderException for a damaged file.
    ZKDictionary* getSxdInfo(ZKFilePath* soundFilePath, ZKString* fileArchiveIdentifier = nullptr);
    /// For a sound that was analysed again.
    void forgetSxdInfo(ZKFilePath* soundFilePath);
    /// Other sounds may lie at the same places now.
    void forgetAllSxdInfos();
    /// Reads it in any case.
    ZKDictionary* createSxdInfo(ZKFilePath* soundFilePath, ZKString* fileArchiveIdentifier = nullptr);
    /// The MIDI file itself; null when there is none.
    ZKData* getMidiData(ZKFilePath* soundFilePath, ZKString* fileArchiveIdentifier, double* timeOffset);

    // -- What a dictionary tells. It may be null.

    static bool hasNotes(ZKDictionary* info);
    static double getTimeOffset(ZKDictionary* info);
    /// 120 when there are no notes.
    static double getTempoAtTime(ZKDictionary* info, double beat);
    /// In seconds; the beat itself when there are no notes.
    static double getTimeAtBeat(ZKDictionary* info, double beat);

    void initObject() override;
    void handleNotification(ZKNotification* notification) override;

private:
    ZKData* readMidiDataOfOldFile(ZKFilePath* soundFilePath, ZKString* fileArchiveIdentifier, double* timeOffset);
    void showProgressUntilIdle();

    ZKRef<ZKDictionary> _cache;  ///< by the keys of the sounds
    ZKRef<ZKList> _recentlyUsed; ///< the keys; the last one was used last
    bool _isShowingProgress = false;
};
