#include "tools/Play/SongPart.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"

#include <algorithm>
#include <span>

namespace {

/// In seconds. The instrument ends a note when it has faded, and the part then rests for a moment.
constexpr double fadeTime = SongSound::fadeTime;
constexpr double restTime = 0.05;

/// Under a pedal, a bass is to outlast the chords above it. Where a song has many instruments, each has fewer parts, so
/// that a machine bears them all.
size_t findMostParts(size_t soundCount) {
    constexpr size_t ofSong = 240, leastOfSound = 12, mostOfSound = 40;
    return std::clamp(ofSong / std::max<size_t>(soundCount, 1), leastOfSound, mostOfSound);
}

/// Each note goes to a part that is silent by then. When there are too many, the one that ends first ends earlier, and
/// of those that a pedal ends together the oldest one.
std::vector<SongPart> distribute(const SongSound& sound, std::span<const SongNote> notes, size_t mostParts) {
    const auto getEnd = [](const SongPart& part) { return part.notes.back().end; };
    const auto getOrder = [&](const SongPart& part) { return std::pair(getEnd(part), part.notes.back().start); };
    std::vector<SongPart> parts;
    for (const SongNote& note : notes) {
        auto part = std::ranges::min_element(parts, {}, getOrder);
        const bool isSilent = part != parts.end() && getEnd(*part) + fadeTime + restTime <= note.start;
        if (!isSilent && parts.size() < mostParts)
            part = parts.insert(parts.end(), {sound, {}});
        else if (part->notes.back().start == note.start)
            part->notes.pop_back(); // of a chord of too many notes: it would end where it begins
        else
            part->notes.back().end = std::min(getEnd(*part), note.start);
        part->notes.push_back(note);
    }
    return parts;
}

} // namespace

std::vector<SongPart> SongPart::findAll(const HostSong& song) {
    const NoteReader::Notes notesBySound = NoteReader::read(song);
    const size_t mostParts = findMostParts(notesBySound.size());
    std::vector<SongPart> parts;
    for (const auto& [sound, notes] : notesBySound) {
        if (sound.fades())
            std::ranges::move(distribute(sound, notes, mostParts), std::back_inserter(parts));
        else
            parts.push_back({sound, notes});
    }
    return parts;
}

std::set<int32_t> SongPart::getKeys() const {
    std::set<int32_t> keys;
    for (const SongNote& note : notes)
        keys.insert(note.key);
    return keys;
}

double SongPart::getEnd() const { return std::ranges::max_element(notes, {}, &SongNote::end)->end; }

HostSong SongPart::makeSong(const HostSong& song) const {
    std::vector<HostSong::Message> messages;
    const auto add = [&](double seconds, ZKMidiEvent::Status status, const SongNote& note) {
        messages.push_back({song.getQuarterNoteAt(seconds),
                            {status, static_cast<uint8_t>(note.key), static_cast<uint8_t>(note.velocity)},
                            3});
    };
    for (size_t index = 0; index < notes.size(); ++index) {
        const bool isLast = index + 1 == notes.size();
        const double end = notes[index].end + (sound.fades() ? fadeTime : 0);
        add(sound.fades() && !isLast ? std::min(end, notes[index + 1].start) : end, ZKMidiEvent::NoteOff, notes[index]);
    }
    for (const SongNote& note : notes)
        add(note.start, ZKMidiEvent::NoteOn, note);
    std::ranges::stable_sort(messages, {}, &HostSong::Message::quarterNote);
    return song.withMessages(std::move(messages));
}

float SongPart::getLevel(double seconds) const {
    const auto next = std::ranges::upper_bound(notes, seconds, {}, &SongNote::start);
    if (!sound.fades() || next == notes.begin())
        return 1;
    const double timeSinceEnd = seconds - (next - 1)->end;
    if (timeSinceEnd < 0 || timeSinceEnd > fadeTime + restTime / 2)
        return 1;
    return static_cast<float>(std::max(1 - timeSinceEnd / fadeTime, 0.0));
}
