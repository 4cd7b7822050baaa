#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>
#include <vector>

class SXMelody;
class SXMelodyNote;
class SXZoroView;
class ZKMidiEvent;
class ZKTimer;

/// Lets a MIDI keyboard play the melodies of a note view: what sounds takes the pitch of the key that is held, and may
/// keep it. While nothing plays, each key goes on to the next note and lets it be heard.
class SXMidiNoteInput {
public:
    /// What keys do, as the user chooses it for all views.
    enum Mode : int32_t { NothingMode, PlayMode, EditMode, TransposeAllMode, TransposeTrackMode };
    enum ChannelMode : int32_t { AllChannelsToCurrentMelody, ChannelsToTracks };

    explicit SXMidiNoteInput(SXZoroView* view) : _view(view) {}
    ~SXMidiNoteInput();
    SXMidiNoteInput(const SXMidiNoteInput&) = delete;
    SXMidiNoteInput& operator=(const SXMidiNoteInput&) = delete;

    void handleEvent(ZKMidiEvent* event, double systemTime);
    /// For a view that will not hear of them when they go up.
    void releaseAllKeys();
    void transportDidStop();

private:
    static constexpr int32_t noKey = -1;
    static constexpr size_t allChannels = 16;
    struct Entry {
        int32_t heldKey = noKey;
        double releaseTime = 0;
        ZKRef<SXMelody> melody; ///< that sounds as the key wants
    };
    struct KeyChange {
        double songTime;
        int32_t key; ///< or none, when it was released
        double systemTime;
    };

    SXMelody* getMelodyForEntry(size_t entry) const;
    void pressKey(size_t entry, int32_t key, double systemTime, int32_t mode);
    void releaseKey(size_t entry, int32_t key, double systemTime);
    void playKey(Entry& entry, SXMelody* melody, double systemTime, bool records);
    void transpose(SXMelody* melody, int32_t key, bool transposesAll);
    void stepToNextNote(SXMelody* melody, int32_t key, bool edits);

    // -- What is played while the transport runs

    double getSongTime(double systemTime) const;
    void recordInto(SXMelody* melody, double songTime, double systemTime);
    void follow();
    void forgetKeys();
    bool endReleasedKeys();
    void takeRecordedKeys();
    /// Where the song goes on elsewhere, or with the next note.
    void splitRecording(double systemTime, double endTime, double nextTime);
    void applyKeys(size_t count);
    void stopFollowing();

    SXZoroView* const _view;
    std::array<Entry, allChannels + 1> _entries{};
    std::vector<KeyChange> _recordedKeys;
    ZKRef<SXMelody> _recordingMelody; ///< whose notes take them, whatever the user selects meanwhile
    ZKRef<ZKTimer> _timer;
    ZKRef<SXMelodyNote> _recordingNote; ///< that the song was at last
    ZKRef<SXMelodyNote> _lastStepNote;
    double _lastSongTime = 0;
    bool _isRecording = false;
    bool _isPlayingStep = false;
};
