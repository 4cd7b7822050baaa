/*
 * Plays a whole song through a mixer with files, a group, an instrument and a reverb, and compares
 * the sound sample by sample across buffer sizes. Song reads a MIDI file into messages at song
 * frames and, as the transport's delegate, moves the position and sends the messages that fall
 * into each buffer. They reach the instrument through the track's queue, and SongDevice collects
 * what the mixer puts out. The fixture drives device, timers and edits by hand in one loop, so
 * that nothing depends on real time.
 */
#include "tests/Platform/TestFolder.h"
#include "tests/ZKAudio/Instruments/SampleInstrument.h"
#include "tests/ZKAudio/SoundFiles/SampleSounds.h"

#include <gmock/gmock.h>

using namespace std::string_literals;
using namespace testing;

namespace {

constexpr double sampleRate = 44100;

// A song in a MIDI file, at the tempo that the file tells. It goes with the transport, also around its cycle, and
// sends its notes to whoever is connected.
class Song : public ZKMidiSender, public ZKAudioTimeManagerDelegate, public ZKMidiFileReaderDelegate {
    ZK_OBJECT(Song, ZKMidiSender)
public:
    void read(const std::string& bytes) {
        const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
        // The reader calls tempo() and midiMessage() of this object during read(), so the messages
        // are complete when it returns.
        reader->setData(dataOf(bytes), this);
        reader->read();
    }

    // From the file.

    void tempo(ZKMidiFileReader* reader, uint32_t microsecondsPerQuarter) override {
        // Has to come first: getTime() still needs the start and the length of a tick of the tempo
        // that ends here. At 120 beats a minute, a change at beat 2 lies at 1 second, whatever
        // tempo follows.
        _tempoStartTime = getTime(reader);
        _tempoStartTicks = reader->getTicks();
        _secondsPerTick = microsecondsPerQuarter / 1e6 / reader->getDivision();
    }
    void midiMessage(ZKMidiFileReader* reader, uint8_t status, uint8_t data1, uint8_t data2) override {
        ZKMidiEvent* event = ZKMidiEvent::createWithBytes(status, data1, data2);
        // Stores the frame in the song, so 1 second becomes 44100. The time of the packet is 0 for
        // now and is set whenever it is sent.
        _notes.push_back({std::llround(getTime(reader) * sampleRate), ZKMidiEventPacket::createWithEvent(event, 0)});
    }

    // With the transport, on the audio thread.

    void audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* transport, int32_t frames) override {
        _position = _nextPosition;
        const int64_t cycleEnd = std::llround(transport->getCycleEnd()->getSongTime() * sampleRate);
        // The jump needs a buffer that begins exactly at the end of the cycle. The song's cycle
        // ends at 40960, which is a multiple of each buffer size in use, the largest being 2048.
        if (transport->getCycleMode() == 1 && _position == cycleEnd)
            _position = std::llround(transport->getCycleStart()->getSongTime() * sampleRate);
        _nextPosition = _position + frames;
        transport->getTimeStamp()->setSongTime(static_cast<double>(_position) / sampleRate);
    }
    void timeManagerWillProcessBuffer(ZKAudioTimeManager* transport, int32_t frames) override {
        // Uses the span that audioTimeManagerWillProcessBuffer() has set. Its end is not part of
        // it, so a message on the border of two buffers is sent once. In buffers of 512, frame
        // 44100 falls into the one from 44032 and gets the time of 68.5 frames.
        for (const Note& note : _notes)
            if (note.frame >= _position && note.frame < _nextPosition) {
                // The null device's buffers sound at 0. The middle of the frame is safe from rounding.
                note.packet->setTimeStamp((static_cast<double>(note.frame - _position) + 0.5) / sampleRate);
                sendPacket(note.packet);
            }
    }

private:
    struct Note {
        int64_t frame;
        ZKRef<ZKMidiEventPacket> packet;
    };

    double getTime(ZKMidiFileReader* reader) const {
        // Counts from the last change of tempo, since ticks before it had another length. Until a
        // first tempo is told a tick lasts 0 seconds, and everything lies at the start.
        return _tempoStartTime + (reader->getTicks() - _tempoStartTicks) * _secondsPerTick;
    }

    std::vector<Note> _notes;
    double _tempoStartTime = 0;
    uint32_t _tempoStartTicks = 0;
    double _secondsPerTick = 0;
    int64_t _position = 0;
    int64_t _nextPosition = 0;
};
ZK_DESCRIBE(Song);

// Keeps what it is given, and has buffers of uncommon sizes.
class SongDevice : public ZKAudioNullDevice {
    ZK_OBJECT(SongDevice, ZKAudioNullDevice)
public:
    ZKList* getAvailableBufferSizes() override { return createNumberList({32, 64, 512, 2048}); }
    void processDeviceBuffer() override {
        // The base class goes first, as the output buffers hold this buffer's sound only
        // afterwards.
        ZKAudioNullDevice::processDeviceBuffer();
        for (int32_t channel = 0; channel < 2; ++channel)
            _heard[channel].insert(_heard[channel].end(), _deviceOutputBuffers[channel],
                                   _deviceOutputBuffers[channel] + getBufferSize());
    }

    // One list for each channel. The index is the frame since the device began to run.
    std::vector<float> _heard[2];
};
ZK_DESCRIBE(SongDevice);

// One note at 120 beats a minute, a beat long, and from beat 2 on another one at half the tempo.
const std::string midiFile = "MThd\0\0\0\x06\0\0\0\x01\0\x60"
                             "MTrk\0\0\0\x22"
                             "\0\xFF\x51\x03\x07\xA1\x20"
                             "\0\x90\x3C\x40"
                             "\x60\x80\x3C\0"
                             "\x60\xFF\x51\x03\x0F\x42\x40"
                             "\0\x90\x3E\x20"
                             "\x60\x80\x3E\0"
                             "\0\xFF\x2F\0"s;

class ZKAudioSongTest : public Test {
protected:
    ZKAudioSongTest() {
        ZKTimerService::installService(&timers);
        // Files are read within the call that needs them, so no late refill can leave a gap that
        // differs between runs.
        ZKSoundFile::setSynchronousCacheRefill(true);
        const auto constant = [](int32_t value, int32_t frames) {
            return std::vector<int32_t>(static_cast<size_t>(frames), value);
        };
        // Constant levels make it irrelevant where a file is or when it loops: 8192 / 32768 = 0.25
        // for the voice, and 0.125 on the left and -0.125 on the right for the rain.
        writeSampleSound({16, 44100, {constant(8192, 150000)}}, folder / "Voice.wav", ZKSoundFileWAVE, ZKAudioInt16);
        writeSampleSound({16, 44100, {constant(4096, 30000), constant(-4096, 30000)}}, folder / "Rain.aif",
                         ZKSoundFileAIFF, ZKAudioInt16);
    }
    // Takes back both global settings before the timers, a member, are destroyed.
    ~ZKAudioSongTest() override {
        ZKSoundFile::setSynchronousCacheRefill(false);
        ZKTimerService::installService(nullptr);
    }

    static ZKAudioMixerTrack* addTrack(ZKAudioMixer* mixer, int32_t type, int32_t channelFormat, const char* title) {
        const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
        track->setType(type);
        track->setChannelFormat(channelFormat);
        track->setTitle(ZKString::createWithCString(title));
        mixer->_addTrack(track);
        return track;
    }
    ZKAudioMixerTrack* addFileTrack(ZKAudioMixer* mixer, int32_t channelFormat, const char* fileName) {
        const ZKRef<ZKAudioFilePlayer> player = ZKNew<ZKAudioFilePlayer>();
        player->setSoundFile(ZKSoundFile::soundFileWithPath(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / fileName))));
        // Both files are shorter than the 178176 frames that are played, and would otherwise fall
        // silent on the way.
        player->setLoops(true);
        ZKAudioMixerTrack* track = addTrack(mixer, ZKAudioMixerAudioTrack, channelFormat, fileName);
        track->setOutProcessor(player);
        // Finds the group by its title, so "Files" has to be in the mixer before.
        track->setOutChannelStringValue("Files"_zk);
        return track;
    }

    // Plays the song, works at the mixer meanwhile, and answers what the device has got.
    ZKRef<SongDevice> play(int32_t bufferSize) {
        ZKPoolScope pool;
        const ZKRef<SongDevice> device = ZKNew<SongDevice>();
        device->setBufferSize(bufferSize);
        device->open();
        const ZKRef<ZKAudioMixer> mixer = ZKNew<ZKAudioMixer>();
        mixer->setDevice(device);
        ZKAudioMixerTrack* files = addTrack(mixer, ZKAudioMixerGroupTrack, ZKAudioStereo, "Files");
        files->setGainFloatValue(0.5f);
        ZKAudioMixerTrack* voice = addFileTrack(mixer, ZKAudioMono, "Voice.wav");
        ZKAudioMixerTrack* rain = addFileTrack(mixer, ZKAudioStereo, "Rain.aif");
        ZKAudioMixerTrack* piano = addTrack(mixer, ZKAudioMixerInstrumentTrack, ZKAudioStereo, "Piano");
        const ZKRef<SampleInstrument> instrument = ZKNew<SampleInstrument>();
        instrument->createVoices();
        piano->setOutProcessor(instrument);
        const ZKRef<ZKAudioMixerAux> aux = ZKNew<ZKAudioMixerAux>();
        aux->setProcessor(ZKNew<ZKSimpleReverb>());
        mixer->_addAux(aux);

        ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
        const auto at = [](int64_t frame) { return ZKAudioTimeStamp::createWithSongTime(frame / sampleRate); };
        const ZKRef<Song> song = ZKNew<Song>();
        song->read(midiFile);
        const ZKRef<ZKMidiConnection> connection = ZKMidiConnection::connect(song, piano->getMidiQueue());
        transport->setDelegate(song);
        // The song ends at 3 seconds. The cycle ends before beat 2 at frame 44100, so the second
        // note is heard only after the cycle has been switched off.
        transport->setPlayRange(at(0), at(132300));
        transport->setCycleRange(at(0), at(40960));
        transport->setCycleMode(1);

        // The keys are frames of the device. The transport starts after 2048 frames of silence,
        // and all keys are multiples of 2048, so each of them is the start of a buffer at every
        // size that is tested.
        const std::map<int32_t, std::function<void()>> actions = {
            {2048, [&] { transport->play(ZKAudioTimeManager::Asynchronous); }},
            {2048 + 8192, [&] { voice->setPanFloatValue(1); }},
            {2048 + 16384, [&] { rain->changeIsMuted(true); }},
            {2048 + 24576, [&] { piano->changeIsSolo(true); }},
            {2048 + 32768, [&] { piano->changeIsSolo(false), rain->changeIsMuted(false); }},
            {2048 + 53248, [&] { transport->setCycleMode(0); }},
            {2048 + 122880, [&] { piano->setAuxGainFloatValueAtIndex(1, 0); }},
            {2048 + 143360, [&] { files->changeIsMuted(true); }},
            {2048 + 172032, [&] { EXPECT_FALSE(transport->isStopNeeded()); }}, // the song ends soon
        };
        device->run();
        for (int32_t frame = 0; frame < 2048 + 176128; frame += bufferSize) {
            // Acts before the buffer is rendered, so that the change belongs to its first frame.
            if (const auto action = actions.find(frame); action != actions.end())
                action->second();
            device->renderNextBuffer();
            // The timers keep pace with the sound and not with the clock on the wall.
            timers.advance(bufferSize / sampleRate);
        }
        // One pass through the cycle puts the end of the song 40960 frames later, at 132300 +
        // 40960 = 173260. That lies between the check at 172032 and the end of the loop at 176128.
        EXPECT_TRUE(transport->isStopNeeded());
        transport->stop();
        device->stop();
        connection->disconnect();
        // The default transport outlives this call, and the song doesn't have to.
        transport->setDelegate(nullptr);
        mixer->setDevice(nullptr);
        return device;
    }

    const TestFolder folder;
    ZKPoolScope pool;
    ZKManualTimerService timers;
};

TEST_F(ZKAudioSongTest, SoundsAsItShouldWithBuffersOfAnySize) {
    const ZKRef<SongDevice> device = play(512);
    // At frame 0 the piano gives 0.5, the voice 0.25 / 2 on both sides and the rain 0.125 / 2 with
    // opposite signs: 0.5 + 0.125 + 0.0625 = 0.6875 on the left and 0.5 + 0.125 - 0.0625 = 0.5625
    // on the right. Beat 2 is at 40960 + 44100 = 85060, after one pass through the cycle.
    const struct {
        int32_t frame; // since the transport plays
        float left, right;
    } moments[] = {
        {-1, 0, 0},
        {0, 0.6875f, 0.5625f},      // the piano, and half of voice and rain
        {8191, 0.6875f, 0.5625f},   //
        {8192, 0.5625f, 0.5625f},   // the voice is on the right
        {16384, 0.5f, 0.625f},      // no rain
        {22049, 0.5f, 0.625f},      //
        {22066, 0, 0.125f},         // the note has ended
        {24576, 0, 0},              // only the piano
        {32768, 0.0625f, 0.0625f},  // all again
        {40959, 0.0625f, 0.0625f},  //
        {40960, 0.5625f, 0.5625f},  // the cycle begins anew
        {63026, 0.0625f, 0.0625f},  //
        {85059, 0.0625f, 0.0625f},  // behind the cycle, beat 2
        {85060, 0.3125f, 0.3125f},  //
        {122879, 0.3125f, 0.3125f}, // beat 3 comes late in the slower tempo
    };
    for (const auto& [frame, left, right] : moments) {
        const auto index = static_cast<size_t>(2048 + frame);
        // Exact comparison is possible because the levels are sums of powers of two, which a float
        // holds without rounding.
        EXPECT_EQ(device->_heard[0][index], left) << frame;
        EXPECT_EQ(device->_heard[1][index], right) << frame;
    }
    // The reverb rings when nothing else is left.
    const std::vector<float>& left = device->_heard[0];
    // The files have just been muted and the second note is over, but the piano has fed the reverb
    // since frame 122880.
    EXPECT_THAT(std::vector(left.begin() + 2048 + 143360, left.begin() + 2048 + 143400), Each(Ne(0)));

    for (const int32_t bufferSize : {32, 64, 2048}) {
        const ZKRef<SongDevice> other = play(bufferSize);
        // Compares all samples, not just the moments above. A failure tells the buffer size and
        // doesn't print the samples.
        EXPECT_TRUE(other->_heard[0] == device->_heard[0] && other->_heard[1] == device->_heard[1]) << bufferSize;
    }
}

} // namespace
