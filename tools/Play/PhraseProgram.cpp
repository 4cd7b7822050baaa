/*
 * Fills an instrument's program with sounds from a soundbank, key by key. For a part of a song it
 * takes the phrase that the part names, or else the recorded notes of its General MIDI instrument,
 * or else all phrases if the soundbank has no instruments; for a folder it lays the phrases out
 * side by side. Sounds that are missing on keys the part plays are mostly errors, while other keys
 * may stay empty. The result can be written as a session state, and such a state can be tested for
 * being readable.
 */
#include "tools/Play/PhraseProgram.h"

#include "AudioPlugins/RTAS/PlugInInterface.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Orvo/Engine/OVArchives.h"
#include "Orvo/Engine/OVPhraseFiles.h"
#include "Orvo/Engine/OrvoEngine.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tools/Play/SongPart.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>

namespace {

constexpr double hostTempo = 120; // of an instrument that has not played yet

std::string getName(ZKFilePath* path) { return path->getLastPathComponentWithoutExtension()->getUTF8String(); }

ZKFilePath* findFolder(ZKFilePath* folder, const std::string& name) {
    // Looks only at this level, while findPhrase also goes down into the folders.
    for (ZKFilePath* path : ZKEach<ZKFilePath>(folder->getDirectoryContent()))
        if (getName(path) == name && path->isDirectory())
            return path;
    return nullptr;
}

ZKFilePath* findPhrase(ZKFilePath* folder, const std::string& name) {
    for (ZKFilePath* path : ZKEach<ZKFilePath>(folder->getDirectoryContent())) {
        const bool isFolder = path->isDirectory();
        // A folder of that name does not count, nor does a file that cannot be read as sound.
        if (!isFolder && getName(path) == name && ZKSoundFile::isReadableFile(path))
            return path;
        if (ZKFilePath* found = isFolder ? findPhrase(path, name) : nullptr)
            return found;
    }
    return nullptr;
}

/// What the sound file tells of itself, or null.
ZKSoundFileTimeAndScaleChunk* findLoopInfo(const SXSourceWave* sourceWave) {
    ZKDictionary* info = sourceWave->getSoundFile()->getInfoDictionary();
    auto* chunks = info ? info->getObjectForKey<ZKDictionary>("chunks"_zk) : nullptr;
    return chunks ? chunks->getObjectForKey<ZKSoundFileTimeAndScaleChunk>("ZKSoundFileTimeAndScaleChunk"_zk) : nullptr;
}

/// The key that plays the phrase as it was recorded: what the sound file tells, or else that of the first note. 0 for a
/// phrase that has no pitch.
int32_t findKey(SXArrangement* phrase) {
    constexpr int32_t lowestC = 48;
    auto* sourceWave = phrase->getSourceWaves()->getLastObject<SXSourceWave>();
    const ZKSoundFileTimeAndScaleChunk* info = findLoopInfo(sourceWave);
    // A tonal key of 9 gives 48 + 9 = 57. A file that has this information but no key counts as
    // having no pitch: its notes are not asked below.
    if (info && info->getTonalGender() != ZKSoundFileTimeAndScaleChunk::NoKey)
        return lowestC + info->getTonalKey();
    if (!info && sourceWave->hasTonalNotes())
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sourceWave->getNotes()))
            if (!note->isSilence())
                return static_cast<int32_t>(std::lround(note->getPitch() / 100));
    return 0;
}

/// Whether the formants of an instrument stay where they are while its pitch moves: those of a throat or a reed.
/// The stops of an organ would sound as other notes there.
bool keepsFormants(const SongSound& sound) {
    // General MIDI's numbers from 0: the choir and voices, then the saxophones, oboe, English
    // horn, bassoon and clarinet. Both ends belong to the range.
    constexpr int32_t firstVoice = 52, lastVoice = 54, firstReed = 64, lastReed = 71;
    const auto isBetween = [&](int32_t first, int32_t last) {
        return first <= sound.instrument && sound.instrument <= last;
    };
    return isBetween(firstVoice, lastVoice) || isBetween(firstReed, lastReed);
}

[[noreturn]] void throwLacksPhrase(const std::string& name) {
    throw std::runtime_error("The soundbank has no phrase \"" + name + "\", or it is damaged.");
}

[[noreturn]] void throwLacksSoundsOf(ZKFilePath* folder) {
    throw std::runtime_error("The soundbank is damaged: it lacks the sounds of \"" + getName(folder) + "\".");
}

} // namespace

PhraseProgram::PhraseProgram(OVSoundbank* soundbank, const SongPart& part)
    : _instrument(ZKNew<OVInstrument>()), _playedKeys(part.getKeys()) {
    ZKFilePath* root = soundbank->openFileArchive()->getRootFilePath();
    // The phrase that a track names comes first, even in a soundbank that has instruments.
    if (!part.sound.phrase.empty()) {
        ZKFilePath* phrase = findPhrase(root, part.sound.phrase);
        if (!phrase)
            throwLacksPhrase(part.sound.phrase);
        spreadPhrase(phrase, _playedKeys);
    } else if (ZKFilePath* instruments = findFolder(root, "Instruments")) {
        putInstrument(findInstrument(instruments, part), part.sound);
    } else {
        putAllPhrases(findSounds(root));
    }
    letControlMove(pitchControl, OVParameterMapping::Pitch);
}

// Here _playedKeys stays empty, and so putPhrase passes over a file that cannot be opened instead
// of raising an error. If there is no such folder, the sounds of the whole soundbank are taken.
PhraseProgram::PhraseProgram(OVSoundbank* soundbank, const std::string& folder) : _instrument(ZKNew<OVInstrument>()) {
    ZKFilePath* root = soundbank->openFileArchive()->getRootFilePath();
    ZKFilePath* found = findFolder(root, folder);
    putFolder(findSounds(found ? found : root));
}

PhraseProgram::~PhraseProgram() = default;

void PhraseProgram::letControlMove(int32_t control, OVParameterMapping::Target target) {
    // Parameters are counted from the pitch control, which has number 0. The mapping covers all
    // keys, and the parameter starts halfway.
    const int32_t parameter = control - pitchControl;
    auto* mapping = _instrument->getProgram()->getParameterMappings()->getObjectAtIndex<OVParameterMapping>(parameter);
    mapping->setTarget(target);
    mapping->setMinKey(0);
    mapping->setMaxKey(OVProgram::keyCount - 1);
    _instrument->setParameterValue(0.5f, parameter);
}

/// In the order of their names; none without a folder.
PhraseProgram::Files PhraseProgram::findSounds(ZKFilePath* folder) {
    Files sounds;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(folder ? folder->getDirectoryContent() : nullptr)) {
        if (path->isDirectory())
            std::ranges::copy(findSounds(path), std::back_inserter(sounds));
        else if (ZKSoundFile::isReadableFile(path))
            sounds.push_back(path);
    }
    // Sorted by the whole path, whatever order the file system gives. The keys in putAllPhrases
    // and putFolder follow from this order, and so does the choice between equally near sounds in
    // putInstrument.
    std::ranges::sort(sounds, {}, [](const ZKRef<ZKFilePath>& path) { return path->getPosixPath()->getUTF8String(); });
    return sounds;
}

void PhraseProgram::putAllPhrases(const Files& files) {
    constexpr int32_t firstKey = 24;
    constexpr int32_t firstMelodyKey = 72;
    constexpr int32_t lastMelodyKey = 108;
    // Without files there would be no last one to spread below.
    if (files.empty())
        return;
    // Keys 24 to 71 take the first 48 phrases as they were recorded.
    for (size_t index = 0; index < files.size() && firstKey + index < firstMelodyKey; ++index)
        putPhrase(files[index], firstKey + static_cast<int32_t>(index), 0);
    std::set<int32_t> keys;
    for (int32_t key = firstMelodyKey; key <= lastMelodyKey; ++key)
        keys.insert(key);
    // The last file, which may also have a key of its own below, can be played as a melody on keys
    // 72 to 108.
    spreadPhrase(files.back(), keys);
}

void PhraseProgram::putFolder(const Files& files) {
    int32_t key = 36;
    // Goes up from key 36 to 127, which leaves room for 92 files; further ones get no key.
    for (size_t index = 0; index < files.size() && key < 128; ++index)
        putPhrase(files[index], key++, 0);
}

void PhraseProgram::spreadPhrase(ZKFilePath* file, const std::set<int32_t>& keys) {
    // Opened here only to find its key; putPhrase opens the file again for each key it goes to.
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(file);
    const int32_t phraseKey = phrase ? findKey(phrase) : 0;
    // A phrase recorded at key 57 is raised by 3 semitones on key 60. One without pitch sounds the
    // same on all keys. A file that could not be opened goes through here too, so that putPhrase
    // can raise the error.
    for (const int32_t key : keys)
        putPhrase(file, key, phraseKey > 0 ? key - phraseKey : 0);
    if (phrase)
        phrase->releaseResources();
}

/// The folders have numbers, in General MIDI's order, and each stands for all instruments before the next one.
ZKFilePath* PhraseProgram::findInstrument(ZKFilePath* instruments, const SongPart& part) {
    if (part.sound.isDrums())
        return findFolder(instruments, "Drums");
    ZKFilePath* found = nullptr;
    int32_t greatest = 0;
    for (ZKFilePath* folder : ZKEach<ZKFilePath>(instruments->getDirectoryContent()))
        if (const int32_t number = std::atoi(getName(folder).c_str());
            number > greatest && number <= part.sound.instrument + 1) {
            greatest = number;
            found = folder;
        }
    return found;
}

/// Each sound of the folder has the name of its key, and plays also those keys to which it is the nearest. Not so a
/// drum: the next key is another one.
void PhraseProgram::putInstrument(ZKFilePath* folder, const SongSound& sound) {
    if (!folder)
        return; // the soundbank has no such instrument, whose notes are silent then
    const Files sounds = findSounds(folder);
    // Unlike a missing folder, one that is there without sounds means damage.
    if (sounds.empty())
        throwLacksSoundsOf(folder);
    // Single notes have no beat that would have to follow the host.
    _instrument->getProgram()->setAutosyncTempo(false);
    const bool movesFormants = !keepsFormants(sound);
    if (movesFormants)
        letControlMove(formantControl, OVParameterMapping::Formant);
    for (const int32_t key : _playedKeys) {
        const auto getDistance = [&](const ZKRef<ZKFilePath>& file) {
            return std::abs(std::atoi(getName(file).c_str()) - key);
        };
        // With sounds at 48 and 60, key 55 takes 60 and is lowered by 5 semitones. Key 54 is
        // equally far from both, and takes the first in the order of the files, which is 48.
        const ZKRef<ZKFilePath>& nearest = *std::ranges::min_element(sounds, {}, getDistance);
        const int32_t semitones = key - std::atoi(getName(nearest).c_str());
        if (sound.isDrums() && semitones != 0)
            continue;
        putNote(nearest, key, semitones);
        // Follows putNote, which makes the key's mapping and puts the phrase there.
        if (movesFormants)
            moveFormants(key, semitones);
    }
}

void PhraseProgram::putPhrase(ZKFilePath* file, int32_t key, int32_t semitones) {
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(file);
    // Only a key that the part plays makes a broken file an error; any other key stays empty.
    if (!phrase && _playedKeys.contains(key))
        throwLacksPhrase(getName(file));
    if (!phrase)
        return;
    // A phrase whose own tempo is 100 is played 120 / 100 = 1.2 times as fast.
    phrase->setPlayTempo(hostTempo / phrase->getPlayParameters()->baseTempo);
    // The phrase goes first, since a key without one has no mapping to set the offset on. Offsets
    // are in octaves: 3 semitones are 0.25.
    _instrument->getProgram()->setPhraseForKey(phrase, key);
    _instrument->getProgram()->getKeyMapping(key)->setPitchOffset(static_cast<float>(semitones) / 12);
}

/// A note that is held goes on with its second half again and again.
void PhraseProgram::putNote(ZKFilePath* file, int32_t key, int32_t semitones) {
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(file);
    // Raises the error in any case, since putInstrument comes here only for keys that are played.
    if (!phrase)
        throwLacksSoundsOf(file->getDirectory());
    auto* sourceWave = phrase->getSourceWaves()->getLastObject<SXSourceWave>();
    const ZKSoundFileTimeAndScaleChunk* info = findLoopInfo(sourceWave);
    // The sound file itself says whether it may be repeated; without such information the note
    // ends with its recording.
    phrase->setLoopMode(info && info->isLoop());
    _instrument->getProgram()->setPhraseForKey(phrase, key);
    OVKeyMapping* mapping = _instrument->getProgram()->getKeyMapping(key);
    mapping->setPitchOffset(static_cast<float>(semitones) / 12);
    mapping->setLoopEndTime(sourceWave->getDuration());
    // A sound of 2 s plays through once, and then repeats from 1 s to 2 s while it is held.
    mapping->setLoopStartTime(sourceWave->getDuration() / 2);
}

void PhraseProgram::moveFormants(int32_t key, int32_t semitones) {
    OVKeyMapping* mapping = _instrument->getProgram()->getKeyMapping(key);
    // The logarithm turns the factor into octaves. If the pitch moves by 6 semitones, or 0.5, and
    // the formants have followed by 0.2, the offset adds the other 0.3.
    const float followed = std::log2(mapping->getPhrase()->getArrFormant()); // by themselves
    mapping->setFormantOffset(static_cast<float>(semitones) / 12 - followed);
}

// A key has a mapping only once a phrase was put there.
bool PhraseProgram::hasPhrase(int32_t key) const { return _instrument->getProgram()->getKeyMapping(key); }

std::vector<std::byte> PhraseProgram::makeSessionState() const {
    const ZKLockedBytes program(_instrument->getParameterState());
    // The vector starts as zeros, so the bytes of the header after the size stay 0.
    std::vector<std::byte> state(PlugInProcess::chunkHeaderSize + program.size());
    // The first four bytes hold the size of the whole state, header included, with the lowest byte
    // first: 1000 becomes E8 03 00 00. The multiplication is done before the shift.
    for (size_t index = 0; index < 4; ++index)
        state[index] = static_cast<std::byte>(state.size() >> 8 * index);
    std::memcpy(state.data() + PlugInProcess::chunkHeaderSize, program.data(), program.size());
    return state;
}

bool PhraseProgram::isReadableSessionState(std::span<const std::byte> state) {
    constexpr size_t headerSize = PlugInProcess::chunkHeaderSize;
    // A header with nothing after it holds no program. This also keeps subspan within the bytes.
    if (state.size() <= headerSize)
        return false;
    const std::span<const std::byte> program = state.subspan(headerSize);
    // The bytes have to give an object, and that object has to be a program; anything else answers
    // false, and EditorSession then sets the file aside before it writes.
    return ZKCast<OVProgram>(
        OVNewObjectWithData(ZKData::createWithBytes(program.data(), static_cast<int32_t>(program.size()))));
}
