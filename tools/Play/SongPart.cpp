#include "tools/Play/SongPart.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiFileReader.h"
#include "ZKFoundation/ZKFoundation.h"

#include <array>

namespace {

/// Each channel begins as its first note finds it.
class PartReader : public ZKMidiFileReaderDelegate {
public:
    void midiMessage(ZKMidiFileReader*, uint8_t status, uint8_t data1, uint8_t data2) override {
        SongPart& part = _parts[status & 0xF];
        if ((status & 0xF0) == ZKMidiEvent::NoteOn && data2 > 0) {
            if (part.keys.empty())
                part.name = _trackName;
            part.keys.insert(data1 & 0x7F);
        }
        if (!part.keys.empty())
            return;
        if ((status & 0xF0) == ZKMidiEvent::ProgramChange)
            part.instrument = data1 & 0x7F;
        else if ((status & 0xF0) == ZKMidiEvent::ControlChange)
            takeController(part, data1, data2 & 0x7F);
    }
    void text(ZKMidiFileReader* reader, uint8_t type, int32_t, const char* text) override {
        constexpr uint8_t trackName = 3;
        if (type == trackName)
            _trackName = text;
    }
    void endOfTrack(ZKMidiFileReader*) override { _trackName.clear(); }

    std::vector<SongPart> takeParts() {
        std::vector<SongPart> parts;
        for (int32_t channel = 0; SongPart & part : _parts) {
            part.channel = channel++;
            if (!part.keys.empty())
                parts.push_back(std::move(part));
        }
        return parts;
    }

private:
    static void takeController(SongPart& part, uint8_t controller, int32_t value) {
        enum Controller : uint8_t { Volume = 7, Pan = 10 };
        if (controller == Volume)
            part.volume = static_cast<float>(value * value) / (100 * 100);
        else if (controller == Pan)
            part.pan = static_cast<float>(value - 64) / 64;
    }

    std::array<SongPart, 16> _parts;
    std::string _trackName;
};

} // namespace

std::vector<SongPart> SongPart::read(const std::string& path) {
    const ZKPoolScope pool;
    PartReader parts;
    const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
    reader->setFile(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path)), &parts);
    reader->read();
    return parts.takeParts();
}
