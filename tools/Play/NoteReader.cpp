/*
 * Turns the messages of a song into notes with a start and an end, grouped by the sound that plays
 * them. Messages are taken in the song's order, and each channel remembers its instrument, pedal,
 * tuning and the notes that still sound. A note is stored as soon as it begins; its entry among
 * the held notes is what lets a later release, pedal, strike or reset set its end.
 */
#include "tools/Play/NoteReader.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"

#include <algorithm>

namespace {

constexpr double longestDrum = 6;         // seconds
constexpr double shortestNote = 0.001;    // seconds
constexpr int32_t hiHat[] = {42, 44, 46}; // sounds one at a time

/// The phrase that a track asks for by its name, as in "Phrase: Rolling Bass"; empty for any other track.
std::string findPhrase(const std::string& trackName) {
    constexpr std::string_view mark = "Phrase: ";
    return trackName.starts_with(mark) ? trackName.substr(mark.size()) : std::string();
}

/// Songs mean twice as many decibels as the instrument makes of a velocity.
int32_t bendVelocity(int32_t velocity) { return std::max((velocity * velocity + 63) / 127, 1); }

} // namespace

NoteReader::Notes NoteReader::read(const HostSong& song) {
    NoteReader reader;
    for (const HostSong::Message& message : song.getMessages())
        reader.take(message, song.getSecondsAt(message.quarterNote), findPhrase(song.getTrackName(message.track)));
    // Notes that nobody released last as long as the song. Drums have had an end since they were
    // struck.
    for (Channel& channel : reader._channels)
        endNotes(channel, song.getEnd(), [](const HeldNote& note) { return !note.isDrum; });
    return std::move(reader._notes);
}

void NoteReader::take(const HostSong::Message& message, double seconds, const std::string& phrase) {
    const auto [status, data1, data2] = message.bytes;
    // Looked for before the status is split, since a reset concerns all channels and not the one
    // in its low bits.
    if (status == HostSong::reset)
        return reset(seconds);
    Channel& channel = _channels[status & 0xF];
    switch (status & 0xF0) {
    case ZKMidiEvent::ProgramChange: channel.instrument = data1; break;
    case ZKMidiEvent::ControlChange: takeController(channel, data1, data2, seconds); break;
    case ZKMidiEvent::NoteOff: releaseKey(channel, {phrase, data1}, seconds); break;
    case ZKMidiEvent::NoteOn:
        // In MIDI, a note that begins with velocity 0 is a release.
        if (data2 == 0)
            return releaseKey(channel, {phrase, data1}, seconds);
        SongSound sound{status & 0xF, 0, phrase};
        // Drums and phrases keep 0, so that a program change does not divide their notes among
        // several sounds.
        if (phrase.empty() && !sound.isDrums())
            sound.instrument = channel.instrument;
        // The end is provisional: a drum keeps it unless something ends it earlier, and other
        // notes get theirs from endNote. Velocity 64 is bent to 32, while 1 and 127 stay as they
        // are.
        beginNote(channel, sound, {seconds, seconds + longestDrum, data1, bendVelocity(data2), message.track});
    }
}

/// What still fades by then would be as loud again as if nobody had turned it down: it ends earlier.
void NoteReader::reset(double seconds) {
    for (Channel& channel : _channels) {
        endNotes(channel, seconds, [](const HeldNote&) { return true; });
        channel = {};
    }
    // With a reset at 10 s, a note that ended at 9.9 s now ends at 9.8 s. One that began at 9.85 s
    // keeps its shortest length, and ends at 9.851 s.
    for (auto& [sound, notes] : _notes)
        for (SongNote& note : notes)
            if (sound.fades())
                note.end = std::min(note.end, std::max(seconds - SongSound::fadeTime, note.start + shortestNote));
}

void NoteReader::beginNote(Channel& channel, const SongSound& sound, SongNote note) {
    // Holds the key that was pressed, before the tuning moves it: the release will name that one,
    // even if the tuning has changed by then.
    const HeldKey heldKey{sound.phrase, note.key};
    if (!sound.isDrums())
        note.key = std::clamp(note.key + channel.tuning.getSemitones(), 0, 127);
    std::vector<SongNote>& notes = _notes[sound];
    const auto held = channel.heldNotes.find(heldKey);
    if (held != channel.heldNotes.end() && held->second.notes == &notes &&
        note.start < notes[held->second.index].start + shortestNote) { // where a track doubles another one
        SongNote& same = notes[held->second.index];
        same.velocity = std::max(same.velocity, note.velocity);
        held->second.isKeyDown = true;
        return;
    }
    // Has to come before endNote: a loud note that goes to the pedal is then no longer found under
    // this key, and rings on.
    if (channel.isPedalDown && sound.fades())
        leaveLoudNoteToPedal(channel, heldKey, note);
    endNote(channel, heldKey, note.start);
    // A strike on one of the three also cuts the other two off.
    if (sound.isDrums() && std::ranges::count(hiHat, note.key) > 0)
        for (const int32_t key : hiHat)
            endNote(channel, {"", key}, note.start);
    // The vector may move its notes as it grows, so they are found by index. The pointer to the
    // vector itself stays good, because a map does not move its values.
    channel.heldNotes[heldKey] = {&notes, notes.size(), sound.isDrums(), true};
    notes.push_back(note);
}

/// On a piano it rings on when its key is struck softly. Notes that the next one drowns end, and of the others all but
/// the loudest: repeated chords would take all parts of the instrument.
void NoteReader::leaveLoudNoteToPedal(Channel& channel, const HeldKey& key, const SongNote& next) {
    // Take velocities of 90, 50 and 40 on one key. At 50 the first is loud enough (75) and becomes
    // the older note. At 40 it still is (60), so it stays, and beginNote ends the second.
    constexpr float leastRatio = 1.5F; // 3.5 dB
    const auto isLoud = [&](const HeldKey& heldKey) {
        const auto held = channel.heldNotes.find(heldKey);
        return held != channel.heldNotes.end() &&
               static_cast<float>((*held->second.notes)[held->second.index].velocity) >=
                   leastRatio * static_cast<float>(next.velocity);
    };
    const HeldKey olderKey{key.phrase, key.key, true};
    if (isLoud(olderKey))
        return;
    endNote(channel, olderKey, next.start);
    if (!isLoud(key))
        return;
    auto held = channel.heldNotes.extract(key);
    // The entry moves to the older key with its note unchanged. Its key counts as up, so that
    // lifting the pedal ends it.
    held.key() = olderKey;
    held.mapped().isKeyDown = false;
    channel.heldNotes.insert(std::move(held));
}

void NoteReader::releaseKey(Channel& channel, const HeldKey& key, double seconds) {
    const auto held = channel.heldNotes.find(key);
    if (held == channel.heldNotes.end() || held->second.isDrum)
        return;
    // Noted even while the pedal is down, for this tells the pedal later which notes to end.
    held->second.isKeyDown = false;
    if (!channel.isPedalDown)
        endNote(channel, key, seconds);
}

void NoteReader::takeController(Channel& channel, int32_t controller, int32_t value, double seconds) {
    enum Controller : uint8_t { Pedal = 64, AllSoundOff = 120, ResetAllControllers = 121, AllNotesOff = 123 };
    switch (controller) {
    case Pedal:
    case ResetAllControllers:
        // Resetting the controllers counts as lifting the pedal, whatever its value.
        channel.isPedalDown = controller == Pedal && value >= 64;
        if (!channel.isPedalDown)
            endNotes(channel, seconds, [](const HeldNote& note) { return !note.isKeyDown; });
        break;
    case AllSoundOff: endNotes(channel, seconds, [](const HeldNote&) { return true; }); break;
    case AllNotesOff:
        // Works as if each key were released: drums ring on, and a pedal that is down still holds
        // the rest. It goes through a copy, since releaseKey may remove entries.
        for (const auto& [key, note] : std::map(channel.heldNotes))
            releaseKey(channel, key, seconds);
        break;
    default: channel.tuning.takeController(controller, value);
    }
}

void NoteReader::endNote(Channel& channel, const HeldKey& key, double seconds) {
    const auto held = channel.heldNotes.find(key);
    if (held == channel.heldNotes.end())
        return;
    const auto [notes, index, isDrum, isKeyDown] = held->second;
    SongNote& note = (*notes)[index];
    const double end = std::max(seconds, note.start + shortestNote);
    // A drum can only become shorter: struck at 2 s, it ends at 8 s, or at 3 s if struck again
    // then, but not at 9 s.
    note.end = isDrum ? std::min(note.end, end) : end;
    channel.heldNotes.erase(held);
}

template <class Predicate>
void NoteReader::endNotes(Channel& channel, double seconds, Predicate&& isMeant) {
    // A copy, because endNote erases from the map that would be gone through.
    const std::map<HeldKey, HeldNote> notes = channel.heldNotes;
    for (const auto& [key, note] : notes)
        if (isMeant(note))
            endNote(channel, key, seconds);
}
