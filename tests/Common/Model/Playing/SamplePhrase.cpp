/*
 * Makes a recording playable without an analysis: its samples go into a sound file, its known
 * pitch and note starts into the tables of a segment. The constructor hands that segment to a
 * processor, starts it and calls run. From then on play cuts a request into buffers, and
 * playBuffer sets the song time for each and moves it on, so one call continues where the last one
 * ended.
 */
#include "SamplePhrase.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "tests/ZKFoundation/Files/Bytes.h"

namespace {

// Table frames in one second of the recording; at 44100 Hz one of them spans 100 samples.
constexpr double frameRate = 441;

ZKRef<ZKSoundFile> makeSoundFile(const SampleRecording& recording) {
    // Lasts until the process ends, so the files outlive the phrases that play them.
    static const TestFolder folder;
    static int32_t number = 0;
    const std::string path = folder / ("recording" + std::to_string(++number) + ".wav");
    const auto channelCount = static_cast<int32_t>(recording.channels.size());
    ZKSoundFile* written = ZKSoundFile::soundFileForWriting(pathOf(path), ZKSoundFileWAVE, channelCount,
                                                            recording.sampleRate, ZKAudioFloat32);
    std::vector<float*> buffers;
    SampleChannels channels = recording.channels;
    for (auto& channel : channels)
        buffers.push_back(channel.data());
    // The first channel sets the length, so no other may be shorter.
    written->appendSamples(buffers.data(), static_cast<int32_t>(channels[0].size()));
    written->close();
    return ZKSoundFile::soundFileWithPath(pathOf(path));
}

// Holds count + 1 values, so the very end has an entry too: 3 seconds give 1324.
template <class Value>
SXPlayTable<Value> makeTable(int32_t count, const std::function<double(int32_t)>& getValue) {
    auto table = std::make_shared<std::vector<Value>>();
    for (int32_t i = 0; i <= count; ++i)
        table->push_back(static_cast<Value>(getValue(i)));
    return table;
}

// Two counts, then six values for each note and for the end. One note in 3 seconds gives 1.5 twice
// and two entries, 14 values. Pitches are read 0.01 seconds inside a note, past any change at its
// start.
SXPlayTable<double> makeNotes(const SampleRecording& recording) {
    const double count = static_cast<double>(recording.noteStarts.size()) + 0.5;
    std::vector<double> list{count, count};
    const auto add = [&](double time, double pitch) { list.insert(list.end(), {time, time, 0, 1, pitch, time}); };
    for (double start : recording.noteStarts)
        add(start, recording.getPitch(start + 0.01));
    add(recording.getDuration(), recording.getPitch(recording.getDuration() - 0.01));
    return std::make_shared<const std::vector<double>>(list);
}

SXPlayTable<uint8_t> makeSharpAttacks(size_t noteCount) {
    return std::make_shared<const std::vector<uint8_t>>(SXPlaySegment::onsetBinCount * noteCount, uint8_t{3});
}

} // namespace

SamplePhrase::SamplePhrase(const SampleRecording& recording, int32_t playMode)
    : _soundFile(makeSoundFile(recording)), _segment(ZKNew<SXPlaySegStruct>()),
      _processor(ZKNew<SXSonopticProcessor>()), _timeManager(ZKNew<ZKAudioTimeManager>()),
      _timeStamp(ZKAudioTimeStamp::createWithSongTime(0)) {
    // Rounded down, so the map's rate is taken from the count: 0.1 seconds give 44 frames and a
    // rate of 440, not 441.
    const auto frameCount = static_cast<int32_t>(recording.getDuration() * frameRate);
    const auto getPitch = [&](int32_t frame) { return recording.getPitch(frame / frameRate); };
    // In samples: 100 Hz at 44100 gives 441.
    const auto getPeriod = [&](int32_t frame) { return recording.sampleRate / getPitch(frame); };
    _segment->change([&](SXPlaySegment& segment) {
        segment.soundFile = _soundFile;
        segment.isStereo = recording.channels.size() > 1;
        segment.sampleCount = static_cast<int32_t>(recording.channels[0].size());
        segment.sampleRate = recording.sampleRate;
        segment.activeEnd = segment.fadeOutStart = recording.getDuration();
        segment.timeMapCount = frameCount;
        segment.timeMapRate = frameCount / recording.getDuration();
        segment.timeMap = makeTable<double>(frameCount, [&](int32_t i) { return i / double(frameCount); });
        segment.segmentTableA = makeTable<float>(frameCount, [](int32_t) { return 1; });
        segment.segmentTableB = makeTable<float>(frameCount, getPitch);
        segment.segmentTableC = segment.sourceCurveA = makeTable<float>(frameCount, getPeriod);
        segment.sourceCurveB = segment.sourceCurveC = segment.segmentTableA;
        segment.timeList = makeNotes(recording);
        segment.segmentTableE = makeSharpAttacks(recording.noteStarts.size());
        segment.playMode = playMode;
        segment.isEnabled = true;
        segment.melodyValues = _melodyValues;
    });
    _timeManager->setCurrentTimeStamp(_timeStamp);
    _processor->setTimeManagerForSegments(_timeManager);
    _processor->addSegment(_segment);
    _segment->start(0);
    run(static_cast<int32_t>(recording.channels.size()));
}

// Members go in reverse order, the time stamp and time manager before the processor, so it has to
// be stopped first.
SamplePhrase::~SamplePhrase() { _processor->stop(); }

void SamplePhrase::run(int32_t channelFormat, double sampleRate) {
    _processor->stop();
    _processor->setSampleRate(sampleRate);
    _processor->setBufferSize(4096);
    _processor->setOutputChannelFormat(channelFormat);
    _processor->run();
}

void SamplePhrase::playBuffer(float** out, int32_t frameCount) {
    // Song seconds, not real ones: at tempo 2, 512 frames at 44100 Hz cover 23.2 ms instead of
    // 11.6.
    const double duration = frameCount / _processor->getSampleRate() * tempo;
    _timeStamp->setSongTime(songTime);
    _timeManager->setReferenceTime(duration);
    _processor->process(out, out, frameCount);
    songTime += duration;
}

SampleChannels SamplePhrase::play(int32_t frameCount) {
    SampleChannels sound(static_cast<size_t>(_processor->getOutputChannelCount()),
                         std::vector<float>(static_cast<size_t>(frameCount)));
    // The last buffer takes what is left: 1200 frames are played as 512, 512 and 176.
    for (int32_t frame = 0; frame < frameCount; frame += bufferSize) {
        std::vector<float*> out;
        for (auto& channel : sound)
            out.push_back(channel.data() + frame);
        playBuffer(out.data(), std::min(bufferSize, frameCount - frame));
    }
    return sound;
}
