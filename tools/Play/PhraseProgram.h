#pragma once

#include "Orvo/Engine/OVParameterMapping.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <cstddef>
#include <set>
#include <span>
#include <string>
#include <vector>

class OVInstrument;
class OVSoundbank;
class SXArrangement;
struct SongPart;
struct SongSound;

/// Phrases of a soundbank on the keys of the instrument.
class PhraseProgram {
public:
    /// The controls of the plug-in that move the pitch of a song's part and the formants that go with it: from an
    /// octave down at 0 to one up at 1.
    static constexpr int32_t pitchControl = 2;
    static constexpr int32_t formantControl = 3;

    /// What a part of a song needs: the phrase that it asks for, at the pitch of each key, or else the notes of the
    /// folder "Instruments", as General MIDI numbers them. A soundbank without such a folder has all its phrases from
    /// key 24 up, and the last melody on the keys 72 to 108.
    ///
    /// Raises std::runtime_error when there is no such phrase, or one that the part plays can't be read.
    PhraseProgram(OVSoundbank* soundbank, const SongPart& part);
    /// The phrases of a folder, from key 36 up; all phrases when there is no such folder.
    PhraseProgram(OVSoundbank* soundbank, const std::string& folder);
    ~PhraseProgram();

    bool hasPhrase(int32_t key) const;
    /// What a session of a host stores of the instrument.
    std::vector<std::byte> makeSessionState() const;
    /// Whether the instrument finds its program there. Otherwise it keeps the state without telling its host.
    static bool isReadableSessionState(std::span<const std::byte> state);

private:
    using Files = std::vector<ZKRef<ZKFilePath>>;

    static Files findSounds(ZKFilePath* folder);
    static ZKFilePath* findInstrument(ZKFilePath* instruments, const SongPart& part);
    void letControlMove(int32_t control, OVParameterMapping::Target target);
    void putAllPhrases(const Files& files);
    void putFolder(const Files& files);
    void spreadPhrase(ZKFilePath* file, const std::set<int32_t>& keys);
    void putInstrument(ZKFilePath* folder, const SongSound& sound);
    void putPhrase(ZKFilePath* file, int32_t key, int32_t semitones);
    void putNote(ZKFilePath* file, int32_t key, int32_t semitones);
    void moveFormants(int32_t key, int32_t semitones);

    ZKRef<OVInstrument> _instrument;
    std::set<int32_t> _playedKeys; ///< by the part of a song, which would lack what is missing there
};
