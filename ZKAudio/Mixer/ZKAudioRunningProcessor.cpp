/*
 * Starts a processor with its settings and hands out shared handles that keep it running; when the
 * last handle goes, it stops. A table of weak references lets a later caller find a run that is
 * still held and share it if the settings are equal. The table itself keeps nothing running.
 */
#include "ZKAudio/Mixer/ZKAudioRunningProcessor.h"

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <mutex>
#include <unordered_map>

namespace {

class Run {
public:
    Run(ZKAudioProcessor* processor, const ZKAudioProcessorSettings& settings)
        : _processor(processor), _settings(settings) {
        processor->stop(); // somebody may have run it for himself
        processor->setSampleRate(settings.sampleRate);
        processor->setBufferSize(settings.bufferSize);
        processor->setInputChannelFormat(settings.inputChannelFormat);
        processor->setOutputChannelFormat(settings.outputChannelFormat);
        processor->run();
    }
    ~Run();
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

    const ZKAudioProcessorSettings& getSettings() const { return _settings; }

private:
    ZKRef<ZKAudioProcessor> _processor;
    ZKAudioProcessorSettings _settings;
};

// All runs, so that whoever wants a processor that is still held elsewhere finds it.
struct Runs {
    std::mutex lock;
    std::unordered_map<ZKAudioProcessor*, std::weak_ptr<Run>> all;
};

// Never deleted, so that a run which ends while the program exits still finds the lock and the
// table.
Runs& getRuns() {
    static Runs& runs = *new Runs;
    return runs;
}

Run::~Run() {
    // The entry goes only after the processor has stopped. Who asks in between finds a reference
    // that has expired and gets null, instead of starting a processor that is still stopping.
    _processor->stop();
    const std::lock_guard guard(getRuns().lock);
    getRuns().all.erase(_processor);
}

} // namespace

ZKAudioRunningProcessor ZKAudioRunProcessor(ZKAudioProcessor* processor, const ZKAudioProcessorSettings& settings) {
    Runs& runs = getRuns();
    {
        const std::lock_guard guard(runs.lock);
        if (const auto known = runs.all.find(processor); known != runs.all.end()) {
            const std::shared_ptr<Run> run = known->second.lock(); // null while the processor stops
            const bool fits = run && run->getSettings() == settings;
            // The handle points to the processor but counts as an owner of the run, so letting go
            // of it ends in ~Run.
            return fits ? ZKAudioRunningProcessor(run, processor) : nullptr;
        }
    }
    const auto run = std::make_shared<Run>(processor, settings);
    const std::lock_guard guard(runs.lock);
    runs.all[processor] = run;
    return {run, processor};
}
