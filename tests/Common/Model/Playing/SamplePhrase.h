#pragma once

#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"

#include <functional>
#include <string>
#include <vector>

using SampleChannels = std::vector<std::vector<float>>;

/// A recording whose pitch is known, as an analysis would tell it.
struct SampleRecording {
    SampleChannels channels;
    double sampleRate = 44100;
    /// In hertz, at a time of the recording.
    std::function<double(double)> getPitch = [](double) { return 100; };
    std::vector<double> noteStarts = {0};

    double getDuration() const { return static_cast<double>(channels[0].size()) / sampleRate; }
};

/// A track that plays a recording from song time 0 on, and what it sounds like.
class SamplePhrase {
public:
    explicit SamplePhrase(const SampleRecording& recording, int32_t playMode = 2);
    ~SamplePhrase();

    int32_t bufferSize = 512;
    double tempo = 1; ///< seconds of the song in one second
    double songTime = 0;

    SXPlaySegStruct* getSegment() const { return _segment; }
    SXSonopticProcessor* getProcessor() const { return _processor; }
    ZKAudioTimeManager* getTimeManager() const { return _timeManager; }
    const std::shared_ptr<SXMelodyPlayValues>& getMelodyValues() const { return _melodyValues; }

    void run(int32_t channelFormat, double sampleRate = 44100);
    /// The next buffers, up to a number of frames.
    SampleChannels play(int32_t frameCount);
    void playBuffer(float** out, int32_t frameCount);

private:
    ZKRef<ZKSoundFile> _soundFile;
    ZKRef<SXPlaySegStruct> _segment;
    ZKRef<SXSonopticProcessor> _processor;
    ZKRef<ZKAudioTimeManager> _timeManager;
    ZKRef<ZKAudioTimeStamp> _timeStamp;
    std::shared_ptr<SXMelodyPlayValues> _melodyValues = std::make_shared<SXMelodyPlayValues>();
};
