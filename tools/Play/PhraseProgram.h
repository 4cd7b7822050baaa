#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <cstddef>
#include <set>
#include <string>
#include <vector>

class OVInstrument;
class OVSoundbank;
class SXArrangement;
struct SongPart;

/// Phrases of a soundbank on the keys of the instrument, as a part of a song needs them.
///
/// A part that has the name of a phrase plays this phrase, at the pitch of each key. One that has the name of a folder
/// plays the phrases in it, from key 36 up. Any other part is played on the folder "Instruments", as General MIDI
/// numbers them; a soundbank without such a folder has all its phrases from key 24 up, and the last melody on the keys
/// 72 to 108.
class PhraseProgram {
public:
    PhraseProgram(OVSoundbank* soundbank, const SongPart& part);
    ~PhraseProgram();

    /// What a session of a host stores of the instrument.
    std::vector<std::byte> makeSessionState() const;

private:
    using Files = std::vector<ZKRef<ZKFilePath>>;

    static Files findSounds(ZKFilePath* folder);
    static ZKFilePath* findInstrument(ZKFilePath* instruments, const SongPart& part);
    void putAllPhrases(const Files& files);
    void putFolder(const Files& files);
    void spreadPhrase(ZKFilePath* file, const std::set<int32_t>& keys);
    void putInstrument(ZKFilePath* folder, const std::set<int32_t>& keys);
    void putPhrase(ZKFilePath* file, int32_t key, int32_t semitones);
    void putNote(ZKFilePath* file, int32_t key, int32_t semitones);

    ZKRef<OVInstrument> _instrument;
};
