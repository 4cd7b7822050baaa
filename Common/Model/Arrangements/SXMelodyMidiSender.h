#pragma once

#include "ZKAudio/Midi/ZKMidiSender.h"

#include <array>
#include <atomic>
#include <bitset>
#include <span>

class SXMelody;

/// Plays a melody's notes as MIDI, in time with the transport. It knows what it has switched on, and leaves no note
/// hanging when the song jumps or stops.
class SXMelodyMidiSender : public ZKMidiSender {
    ZK_OBJECT(SXMelodyMidiSender, ZKMidiSender)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    /// Takes the events that the melody has prepared, and its MIDI settings. To be called again when either has
    /// changed: what sounds and is still there sounds on, unless the settings are others.
    void takeMelody(SXMelody* melody);
    struct Settings {
        int32_t channel = 0;
        bool usesNextChannel = false; ///< for every other note
        bool usesPitchBend = false;
        bool usesEnvelope = false;
        int32_t envelopeController = 0;

        bool operator==(const Settings&) const = default;
    };
    /// The same for any events. Their packets have quarter notes as time stamps.
    void takeEvents(ZKList* events, const Settings& settings);
    /// Switches off what sounds and leaves its destinations.
    void finish();

    /// A synthesizer beside the computer plays it, and not an instrument of the song.
    bool leadsMachines() const override { return _isForMachine; }
    void timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override;
    void timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) override;
    void timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) override;

private:
    /// What the melody has for the transport. Nobody changes it any more, but for the time stamps of the packets, which
    /// are the transport's.
    struct Score {
        struct Message {
            double beat;
            ZKRef<ZKMidiEventPacket> packet;
        };
        struct Note {
            double start;
            double end;
            size_t message; ///< that switches it on
        };
        /// With what it takes to silence it.
        struct Channel {
            int32_t number;
            std::vector<ZKRef<ZKMidiEventPacket>> noteOffs; ///< one a key
            ZKRef<ZKMidiEventPacket> allNotesOff;
            std::vector<ZKRef<ZKMidiEventPacket>> resets; ///< of pitch bend and envelope
        };

        int64_t number = 0; ///< each score has another one
        Settings settings;
        int64_t firstNumber = 0; ///< of the first score with these settings
        std::vector<Message> messages;
        std::vector<Note> notes;       ///< as they begin
        std::vector<Channel> channels; ///< those of the score before this one, too
    };
    static Score::Channel makeChannel(const Settings& settings, int32_t number);
    static std::vector<Score::Note> findNotes(const std::vector<Score::Message>& messages);

    /// For each channel and key.
    using KeyCounts = std::array<uint8_t, 16 * 128>;
    static size_t getKeyIndex(int32_t channel, int32_t key) noexcept;

    struct Buffer {
        double getTimeOfBeat(double at) const noexcept { return time + (at - beat) * seconds / beats; }

        double beat;
        double firstBeat; ///< where the song was started, if this is its first buffer
        double beats;     ///< that it plays: less than 0 where the song runs backwards
        double time;
        double seconds;
    };
    /// When the song has jumped, or the settings are others, it begins anew there.
    void goOn(const Score& score, const Buffer& buffer) noexcept;

    bool isPortThere();
    void portsDidChange();
    void silence();

    std::span<const Score::Note> findBegunNotes(const Score& score) const noexcept;
    void takeOver(const Score& score, double time) noexcept;
    void sendControllersSince(double beat, const Score& score, double time) noexcept;
    void locate(const Score& score, const Buffer& buffer) noexcept;
    void send(const Score::Message& message, double time) noexcept;
    void sendAt(ZKMidiEventPacket* packet, double time) noexcept;
    void silenceNotesBeyond(const KeyCounts& counts, const Score& score, double time) noexcept;
    void silenceCountedNotes(const Score& score, double time) noexcept;
    void silenceLeftNotes(const Score& score, double time) noexcept;
    void stopSending(const Score& score) noexcept;

    ZKPublished<Score> _score;
    std::atomic<bool> _isPositioned{false};
    std::atomic<bool> _awaitsFirstBeat{true}; ///< of this playback
    std::atomic<bool> _isForMachine{false};
    std::atomic<bool> _mayHaveLeftNotes{false}; ///< since its port was last there when the song stopped
    std::atomic<bool> _hasPortGone{false};      ///< while the song plays
    std::atomic<bool> _isPortBack{false};       ///< the same
    bool _wasPortAway = false;                  ///< since then; for the main thread

    // The rest is for the thread of the transport.
    int64_t _scoreNumber = 0;
    double _locatedBeat = 0; ///< from which it has played on
    size_t _nextMessage = 0;
    double _expectedBeat = 0; ///< with which the next buffer begins, unless the song jumps
    bool _hasSentNotes = false;
    KeyCounts _soundingCounts{};                         ///< of notes switched on
    std::bitset<std::tuple_size_v<KeyCounts>> _leftKeys; ///< that were held when the port went away
};
