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

} // namespace

/// Puts what the tracks of a file hold into one order.
class HostSongReader : public ZKMidiFileReaderDelegate {
public:
    explicit HostSongReader(HostSong& song) : _song(song) {}

    void midiMessage(ZKMidiFileReader* reader, uint8_t status, uint8_t data1, uint8_t data2) override {
        const int32_t length = 1 + ZKMidiGetDataByteCount(status);
        if (length > 0 && data1 < 0x80 && data2 < 0x80)
            _song._messages.push_back(
                {getQuarterNote(reader), {status, data1, data2}, length, reader->getCurrentTrack()});
    }
    // At the song's start there is nothing to reset but what another track sets at the same moment, and means to keep.
    void systemExclusive(ZKMidiFileReader* reader, int32_t length, const uint8_t* bytes) override {
        enum : uint8_t { Universal = 0x7E, GeneralMidi = 0x09, On = 0x01, Level2On = 0x03 };
        const bool isReset = length >= 4 && bytes[0] == Universal && bytes[2] == GeneralMidi && // [1] is the device
                             (bytes[3] == On || bytes[3] == Level2On);
        if (isReset && reader->getTicks() > 0)
            _song._messages.push_back({getQuarterNote(reader), {HostSong::reset}, 1, reader->getCurrentTrack()});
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
            _song._trackNames.emplace(reader->getCurrentTrack(), readText(text));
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
};

HostSong::HostSong() : _tempos{{0, 0, 120}}, _meters{{0, 4, 4}} {}

HostSong HostSong::read(const std::string& path) {
    const ZKPoolScope pool;
    HostSong song;
    HostSongReader delegate(song);
    const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
    reader->setFile(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path)), &delegate);
    try {
        reader->read();
    } catch (ZKException*) {
        if (song._messages.empty())
            throw;
        song._isDamaged = true;
    }
    delegate.finish();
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
