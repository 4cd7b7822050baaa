#include "ZKAudio/Mixer/ZKAudioRunningProcessor.h"

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <mutex>
#include <unordered_map>

namespace {

/// All that run, so that whoever wants one that is still held elsewhere finds it. Never for the audio thread.
struct RunningProcessors {
    std::mutex lock;
    std::unordered_map<ZKAudioProcessor*, std::weak_ptr<ZKAudioRunningProcessor>> all;
};

RunningProcessors& getRunningProcessors() {
    static RunningProcessors& processors = *new RunningProcessors;
    return processors;
}

} // namespace

std::shared_ptr<ZKAudioRunningProcessor> ZKAudioRunningProcessor::run(ZKAudioProcessor* processor,
                                                                      const Settings& settings) {
    RunningProcessors& processors = getRunningProcessors();
    {
        const std::lock_guard guard(processors.lock);
        if (const auto known = processors.all.find(processor); known != processors.all.end()) {
            std::shared_ptr<ZKAudioRunningProcessor> running = known->second.lock(); // null while it stops
            return running && running->_settings == settings ? running : nullptr;
        }
    }
    auto running = std::make_shared<ZKAudioRunningProcessor>(processor, settings);
    const std::lock_guard guard(processors.lock);
    processors.all[processor] = running;
    return running;
}

ZKAudioRunningProcessor::ZKAudioRunningProcessor(ZKAudioProcessor* processor, const Settings& settings)
    : _processor(processor), _settings(settings) {
    processor->stop(); // somebody may have run it for himself
    processor->setSampleRate(settings.sampleRate);
    processor->setBufferSize(settings.bufferSize);
    processor->setInputChannelFormat(settings.inputChannelFormat);
    processor->setOutputChannelFormat(settings.outputChannelFormat);
    processor->run();
}

ZKAudioRunningProcessor::~ZKAudioRunningProcessor() {
    _processor->stop();
    RunningProcessors& processors = getRunningProcessors();
    const std::lock_guard guard(processors.lock);
    processors.all.erase(_processor);
}
