#include "Host/HostSong.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiFileReader.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <limits>

namespace {

/// They would steer the terminal that shows the text.
std::string replaceControlCharacters(std::string text) {
    std::ranges::replace_if(
        text, [](unsigned char character) { return std::iscntrl(character); }, ' ');
    return text;
}

/// Many programs write names in the code page of western systems.
std::string readText(std::string_view bytes) {
    ZKString* text = ZKString::createWithUTF8String(bytes);
    if (text->getLength() == 0)
        text = ZKString::createWithCStringAndLength(bytes.data(), static_cast<int32_t>(bytes.size()));
    return replaceControlCharacters(text->getUTF8String());
}

/// Takes the next chunk off a file, with its name and its length. Empty where it has another name, or isn't all there.
std::string_view takeChunk(std::string_view& file, std::string_view name) {
    constexpr size_t startLength = 8;
    if (file.size() < startLength || !file.starts_with(name))
        return {};
    size_t length = 0;
    for (const char byte : file.substr(4, 4))
        length = length << 8 | static_cast<uint8_t>(byte);
    if (length > file.size() - startLength)
        return {};
    const std::string_view chunk = file.substr(0, startLength + length);
    file.remove_prefix(chunk.size());
    return chunk;
}

/// What some programs and old disks put behind a file. Anything else may be music that a wrong length leaves out.
bool isPadding(std::string_view bytes) {
    constexpr char endOfFile = 0x1A;
    return std::ranges::all_of(bytes, [](char byte) { return byte == 0 || byte == endOfFile; });
}

/// Each track as a file of its own, in which it ends at the latest where its length tells. None where the lengths or
/// the number of the tracks are wrong.
std::vector<std::string> splitTracks(std::string_view file) {
    using namespace std::string_literals;
    const std::string header(takeChunk(file, "MThd").substr(0, 14));
    if (header.size() < 14)
        return {};
    const std::string format = header.substr(8, 2), trackCount = header.substr(10, 2), division = header.substr(12);
    const std::string newHeader = "MThd\0\0\0\6"s + format + "\0\1"s + division;
    std::vector<std::string> tracks;
    for (std::string_view track; !(track = takeChunk(file, "MTrk")).empty();)
        tracks.push_back(newHeader + std::string(track) + "\0\xFF\x2F\0"s); // the end of a track
    const std::string foundCount{static_cast<char>(tracks.size() >> 8), static_cast<char>(tracks.size())};
    return isPadding(file) && foundCount == trackCount ? tracks : std::vector<std::string>();
}

} // namespace

/// Puts what the tracks of a file hold into one order.
class HostSongReader : public ZKMidiFileReaderDelegate {
public:
    explicit HostSongReader(HostSong& song) : _song(song) {}

    /// Raises ZKMidiFileReaderException where the file is damaged. The song has what stands before.
    void read(ZKData* file) {
        const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
        reader->setData(file, this);
        reader->read();
    }

    /// Reads a file whose tracks don't end with the event that belongs there, but only by their lengths. Answers
    /// whether it is such a file, and whole.
    bool readByLengths(ZKData* file) {
        if (!file)
            return false;
        const ZKLockedBytes bytes(file);
        const std::vector<std::string> tracks =
            splitTracks({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        try {
            for (const std::string& track : tracks) {
                read(ZKData::createWithBytes(track.data(), static_cast<int32_t>(track.size())));
                ++_firstTrack;
            }
        } catch (ZKException*) {
            return false;
        }
        return !tracks.empty();
    }

    void midiMessage(ZKMidiFileReader* reader, uint8_t status, uint8_t data1, uint8_t data2) override {
        const int32_t length = 1 + ZKMidiGetDataByteCount(status);
        if (length > 0 && data1 < 0x80 && data2 < 0x80)
            _song._messages.push_back({getQuarterNote(reader), {status, data1, data2}, length, getTrack(reader)});
    }
    // At the song's start there is nothing to reset but what another track sets at the same moment, and means to keep.
    void systemExclusive(ZKMidiFileReader* reader, int32_t length, const uint8_t* bytes) override {
        enum : uint8_t { Universal = 0x7E, GeneralMidi = 0x09, On = 0x01, Level2On = 0x03 };
        const bool isReset = length >= 4 && bytes[0] == Universal && bytes[2] == GeneralMidi && // [1] is the device
                             (bytes[3] == On || bytes[3] == Level2On);
        if (isReset && reader->getTicks() > 0)
            _song._messages.push_back({getQuarterNote(reader), {HostSong::reset}, 1, getTrack(reader)});
    }
    void tempo(ZKMidiFileReader* reader, uint32_t microsecondsPerQuarter) override {
        if (microsecondsPerQuarter > 0 && !countsFilmFrames(reader))
            _song._tempos.push_back({getQuarterNote(reader), 0, 60e6 / microsecondsPerQuarter});
    }
    void timeSignature(ZKMidiFileReader* reader, uint8_t numerator, uint8_t denominator, uint8_t, uint8_t) override {
        if (numerator > 0 && denominator > 0)
            _song._meters.push_back({getQuarterNote(reader), numerator, denominator});
    }
    void endOfTrack(ZKMidiFileReader* reader) override {
        _song._lastQuarterNote = std::max(_song._lastQuarterNote, getQuarterNote(reader));
    }
    void text(ZKMidiFileReader* reader, uint8_t type, int32_t, const char* text) override {
        constexpr uint8_t trackName = 3;
        if (type == trackName)
            _song._trackNames.emplace(getTrack(reader), readText(text));
    }

    // Tracks stand one after the other in the file. Messages of one moment keep their order.
    void finish() {
        const auto byPlace = [](const auto& a, const auto& b) { return a.quarterNote < b.quarterNote; };
        std::ranges::stable_sort(_song._messages, byPlace);
        std::ranges::stable_sort(_song._meters, byPlace);
        std::ranges::stable_sort(_song._tempos, byPlace);
        for (size_t i = 1; i < _song._tempos.size(); ++i) {
            const HostSong::Tempo& before = _song._tempos[i - 1];
            HostSong::Tempo& tempo = _song._tempos[i];
            tempo.seconds =
                before.seconds + (tempo.quarterNote - before.quarterNote) * 60 / before.quarterNotesPerMinute;
        }
    }

private:
    int32_t getTrack(ZKMidiFileReader* reader) const { return _firstTrack + reader->getCurrentTrack(); }

    static bool countsFilmFrames(ZKMidiFileReader* reader) { return reader->getDivision() & 0x8000; }

    static double getQuarterNote(ZKMidiFileReader* reader) {
        const uint16_t division = reader->getDivision();
        if (countsFilmFrames(reader))
            return reader->getTicks() / getTicksPerSecond(division) * 2; // at the tempo of a song that tells none
        return reader->getTicks() / (division == 0 ? 480.0 : division);
    }

    static double getTicksPerSecond(uint16_t filmDivision) {
        const int32_t framesPerSecond = -static_cast<int8_t>(filmDivision >> 8);
        const int32_t ticksPerFrame = std::max(filmDivision & 0xFF, 1);
        return (framesPerSecond == 29 ? 30 / 1.001 : framesPerSecond) * ticksPerFrame; // 29 stands for 29.97
    }

    HostSong& _song;
    int32_t _firstTrack = 0; ///< of the file that is read
};

HostSong::HostSong() : _tempos{{0, 0, 120}}, _meters{{0, 4, 4}} {}

HostSong HostSong::read(const std::string& path) {
    const ZKPoolScope pool;
    ZKData* const file =
        ZKData::createWithContentsOfFile(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path)));
    HostSong song;
    HostSongReader reader(song);
    try {
        reader.read(file);
    } catch (ZKException*) {
        HostSong other;
        HostSongReader otherReader(other);
        if (otherReader.readByLengths(file)) {
            otherReader.finish();
            return other;
        }
        if (song._messages.empty())
            throw;
        song._isDamaged = true;
    }
    reader.finish();
    return song;
}

HostSong HostSong::withMessages(std::vector<Message> messages) const {
    HostSong song = *this;
    song._messages = std::move(messages);
    return song;
}

std::string HostSong::getTrackName(int32_t track) const {
    const auto name = _trackNames.find(track);
    return name == _trackNames.end() ? std::string() : name->second;
}

double HostSong::getDuration() const { return _messages.empty() ? 0 : getSecondsAt(_messages.back().quarterNote); }

double HostSong::getEnd() const { return std::max(getDuration(), getSecondsAt(_lastQuarterNote)); }

const HostSong::Tempo& HostSong::findTempoAtQuarterNote(double quarterNote) const {
    const auto next = std::ranges::upper_bound(_tempos, quarterNote, {}, &Tempo::quarterNote);
    return next == _tempos.begin() ? *next : *(next - 1);
}

double HostSong::getSecondsAt(double quarterNote) const {
    const Tempo& tempo = findTempoAtQuarterNote(quarterNote);
    return tempo.seconds + (quarterNote - tempo.quarterNote) * 60 / tempo.quarterNotesPerMinute;
}

double HostSong::getQuarterNoteAt(double seconds) const {
    const auto next = std::ranges::upper_bound(_tempos, seconds, {}, &Tempo::seconds);
    const Tempo& tempo = next == _tempos.begin() ? *next : *(next - 1);
    return tempo.quarterNote + (seconds - tempo.seconds) * tempo.quarterNotesPerMinute / 60;
}

double HostSong::findNextTempo(double seconds) const {
    const auto next = std::ranges::upper_bound(_tempos, seconds, {}, &Tempo::seconds);
    return next == _tempos.end() ? std::numeric_limits<double>::infinity() : next->seconds;
}

PlugInTransport HostSong::getTransportAt(double seconds) const {
    const double quarterNote = getQuarterNoteAt(seconds);
    const auto nextMeter = std::ranges::upper_bound(_meters, quarterNote, {}, &Meter::quarterNote);
    const Meter& meter = nextMeter == _meters.begin() ? *nextMeter : *(nextMeter - 1);
    PlugInTransport transport;
    transport.tempo = findTempoAtQuarterNote(quarterNote).quarterNotesPerMinute;
    transport.meterNumerator = meter.numerator;
    transport.meterDenominator = meter.denominator;
    transport.tickPosition = std::llround(quarterNote * transport.ticksPerQuarterNote);
    return transport;
}
