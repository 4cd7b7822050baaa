#pragma once

#include "ZKAudio/Processing/ZKAudioParameter.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKFoundation/Model/ZKModelObject.h"

#include <span>

class ZKAudioPlugInDescription;
class ZKAudioProcessorEvent;
class ZKAudioTimeEnvironment;
class ZKAudioTimeStamp;

/// A node of the audio engine: it produces, changes or consumes sound, buffer by buffer. Samples are floats, with one
/// buffer a channel.
///
/// The editing side sets a processor up while it stands still, links it with its neighbours and runs it. From then on a
/// driver on the audio thread does this for each buffer:
///
///     const platform::FlushToZero mode;            // so that sounds fade to silence, and quickly
///     processor->setTimeStamp(...);                // as far as the processor asks for them
///     processor->setTimeEnvironment(...);
///     processor->setCurrentEventList(events);
///     processor->applyQueuedEvents();
///     processor->process(in, out, frames);         // or renderOutput, which asks the source for the input first
///
/// What is marked "audio thread" below never waits, allocates or frees. Who overrides it keeps to that.
class ZKAudioProcessor : public ZKModelObject {
    ZK_OBJECT(ZKAudioProcessor, ZKModelObject)
public:
    /// The parameters are described in a table that stays for good.
    explicit ZKAudioProcessor(std::span<const ZKAudioParameter> parameters = {});
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    bool hasSuperobject() override { return _superobject != nullptr; }
    ZKModelObject* getSuperobject() override { return _superobject; }
    /// Not retained.
    virtual void setSuperobject(ZKModelObject* superobject);

    /// The name for people; that of the class, if a subclass gives no other.
    virtual ZKString* getName();
    /// The class of the controller that shows the processor to the user.
    virtual ZKString* getEditorControllerClassName();

    // -- Settings: only while the processor stands still

    virtual void setSampleRate(double sampleRate);
    virtual double getSampleRate() { return _sampleRate; }
    /// The greatest number of frames of a buffer.
    virtual void setBufferSize(int32_t frames);
    virtual int32_t getBufferSize() { return _bufferSize; }

    void setInputChannelFormat(int32_t channelFormat);
    void setOutputChannelFormat(int32_t channelFormat);
    int32_t getInputChannelFormat() const { return _inputChannelFormat; }
    int32_t getOutputChannelFormat() const { return _outputChannelFormat; }
    int32_t getInputChannelCount() const { return ZKAudioGetChannelCount(_inputChannelFormat); }
    int32_t getOutputChannelCount() const { return ZKAudioGetChannelCount(_outputChannelFormat); }
    virtual bool supportsChannelFormats(int32_t input, int32_t output);

    /// The channels in the groups that a user connects: dictionaries with a "channelFormat" and a "name".
    virtual ZKList* getInputChannelGroups();
    virtual ZKList* getOutputChannelGroups();
    /// Null for no channels.
    static ZKList* channelGroupsForFormat(int32_t channelFormat);

    // -- Running

    virtual void run();
    /// Only when no driver renders the processor any more.
    virtual void stop();
    virtual bool isRunning() { return _isRunning; }
    /// Whether it has given up since it was run, as what others have made may. The sound then goes through unchanged.
    virtual bool hasFailed() { return false; }
    /// Makes all that `process` needs. Subclasses call the inherited one first.
    virtual void prepare();
    /// Frees what `prepare` has made. Subclasses call the inherited one last.
    virtual void unprepare();
    /// Forgets the sound so far: filters, delays, voices. The driver calls it between two buffers, on the audio thread:
    /// an override never waits, allocates, frees or logs.
    virtual void reset() {}

    // -- Links: sound goes from the source through this processor to the destination. They may change while buffers are
    // rendered, but a processor that joins then must run already.

    virtual void setSourceProcessor(ZKAudioProcessor* processor) { setLink(_sourceProcessor, processor); }
    virtual ZKAudioProcessor* getSourceProcessor() { return _sourceProcessor.get(); }
    virtual void setDestinationProcessor(ZKAudioProcessor* processor) { setLink(_destinationProcessor, processor); }
    virtual ZKAudioProcessor* getDestinationProcessor() { return _destinationProcessor.get(); }

    // These go through all linked processors; the caller is where they come from. A device starts them with itself.

    /// Runs them with the model's buffer size and sample rate.
    virtual void runConnectedProcessors(ZKAudioProcessor* model, ZKAudioProcessor* caller);
    virtual void runWithSettingsOf(ZKAudioProcessor* model);
    virtual void stopConnectedProcessors(ZKAudioProcessor* model, ZKAudioProcessor* caller);
    virtual void stopWith(ZKAudioProcessor* model);
    virtual void propagateAudioDeviceWillChange(ZKAudioProcessor* device, ZKAudioProcessor* caller,
                                                ZKModelObjectChangeKind* kind);
    virtual void audioDeviceWillChange(ZKAudioProcessor* device, ZKModelObjectChangeKind* kind) {}
    virtual void propagateAudioDeviceDidChange(ZKAudioProcessor* device, ZKAudioProcessor* caller,
                                               ZKModelObjectChangeKind* kind);
    virtual void audioDeviceDidChange(ZKAudioProcessor* device, ZKModelObjectChangeKind* kind) {}

    // -- Processing: audio thread

    /// The work of one buffer. Without an override the output is the input.
    virtual void process(float** in, float** out, int32_t frames);
    /// Whether `in` and `out` of `process` may be the same buffers.
    virtual bool canProcessInPlace() { return false; }
    /// Fills the output: takes the input from the source, or silence, and processes it.
    virtual void renderOutput(float** out, int32_t frames);
    /// Lets a chain work whose output nobody takes, such as one that ends in a recorder or a meter.
    virtual void drive(int32_t frames, double sampleRate, int32_t channelFormat, ZKAudioProcessor* device);
    /// Whether nobody takes the output of this chain, so that the device must drive it.
    virtual bool needsDriving();
    /// Whether the input needs buffers of its own.
    virtual bool needsWorkBuffers();

    /// The frames of the last buffer that hold sound.
    virtual void setRenderedRange(int32_t location, int32_t length) { _renderedRange = {location, length}; }
    virtual ZKRange getRenderedRange() { return _renderedRange; }

    /// Input of a device, for one buffer.
    virtual bool acceptsDeviceInput() { return false; }
    virtual void receiveDeviceInput(float** buffers, int32_t frames, double sampleRate, int32_t channelFormat,
                                    ZKAudioProcessor* device) {}
    /// Whether a device hands out its input through `receiveRecordingInput` alone.
    virtual bool deliversInputDirectly() { return false; }
    virtual void receiveRecordingInput(float** buffers, int32_t frames, int32_t inputIndex, int32_t reserved,
                                       ZKAudioTimeStamp* timeStamp) {}

    /// When the buffer sounds, and the music around it. Neither is retained: the driver keeps them for good.
    void setTimeStamp(ZKAudioTimeStamp* timeStamp) { _timeStamp = timeStamp; }
    virtual ZKAudioTimeStamp* getTimeStamp() { return _timeStamp; }
    void setTimeEnvironment(ZKAudioTimeEnvironment* timeEnvironment) { _timeEnvironment = timeEnvironment; }
    virtual ZKAudioTimeEnvironment* getTimeEnvironment() { return _timeEnvironment; }

    // -- How it behaves

    /// In seconds: how long it sounds on after its input has ended, and how much later than its input it sounds.
    virtual double getTailTime() { return 0; }
    virtual double getLatency() { return 0; }

    virtual void setBypass(bool isBypassed) { _isBypassed.store(isBypassed, std::memory_order_relaxed); }
    virtual bool isBypassed() { return _isBypassed.load(std::memory_order_relaxed); }

    /// Whether the sound goes into a file, so that there is time. The transport knows it for all, unless this processor
    /// is to know by itself.
    virtual bool isOffline();
    virtual void setOffline(bool isOffline) { _isOffline.store(isOffline, std::memory_order_relaxed); }
    void setUsesSharedOfflineState(bool usesSharedState) {
        _usesSharedOfflineState.store(usesSharedState, std::memory_order_relaxed);
    }
    /// The shared time manager installs itself here. Not retained: it stays until the process ends.
    static void setTransport(ZKAudioProcessor* transport);

    // -- Parameters: numbers that a user or a host changes, known by their index. All that a class usually says of them
    // stands in its table; it overrides what it wants to tell in another way.

    enum ParameterType : int32_t { ContinuousParameter, OnOffParameter, ListParameter };

    virtual int32_t getParameterCount() { return static_cast<int32_t>(_parameters.size()); }
    /// Any thread. The value is limited to the parameter's range, and what is no number changes nothing: so the sound
    /// is safe from what hosts and files say. Observers hear of it. On a running processor editors send an event
    /// instead, by `enqueueEvent`.
    virtual void setParameterValue(float value, int32_t index);
    virtual float getParameterValue(int32_t index);
    virtual float getParameterMinValue(int32_t index) { return getParameter(index).minValue; }
    virtual float getParameterMaxValue(int32_t index) { return getParameter(index).maxValue; }
    virtual ZKString* getParameterName(int32_t index);
    virtual ZKString* getParameterUnit(int32_t index);
    /// The value as the user reads it, without the unit.
    virtual ZKString* getParameterValueText(int32_t index, float value);
    virtual ZKString* getParameterCurrentValueText(int32_t index);
    virtual bool isParameterAutomatable(int32_t index) { return true; }
    virtual int32_t getParameterType(int32_t index) { return ContinuousParameter; }
    /// What a list parameter chooses from.
    virtual ZKList* getParameterValueList(int32_t index) { return nullptr; }

    /// All values, to be kept and set again.
    virtual ZKData* getParameterState();
    virtual void setParameterState(ZKData* state);

    // An observer is a storage with one byte for each parameter. The audio thread sets it to 1; the editor clears it
    // when it has time, and then reads the value.

    /// Gives the storage its bytes, all 0. It must keep that size while it is here.
    virtual void addParameterObserver(ZKStorage* flags);
    virtual void removeParameterObserver(ZKStorage* flags);
    /// Whether the parameter has changed since the last call.
    static bool takeParameterChange(ZKStorage* flags, int32_t index);
    /// The number of flags: a processor may tell of more than its parameters.
    virtual int32_t getObservedParameterCount() { return getParameterCount(); }
    /// Any thread.
    void notifyParameterObservers(int32_t index, bool flag);

    // -- Events

    /// Sends a parameter's value or a MIDI message to the audio thread, for the next buffer. Any thread but that one.
    /// Messages reach only a processor whose driver gives it event lists.
    void enqueueEvent(ZKAudioProcessorEvent* event);

    // The rest is for the audio thread.

    /// The events of the next buffer, in the order of their frames. They stay the driver's, who keeps list and events
    /// for good and fills them anew for each buffer: the processor only reads them.
    void setCurrentEventList(ZKList* events);
    /// Once a buffer: sets the parameters that its events change, queued events first.
    virtual void applyQueuedEvents();
    /// The next event of this buffer, or null: queued ones first. Parameters that are applied do not come again.
    ZKAudioProcessorEvent* getNextEvent();

    // -- Archives

    // Whether the archive holds the links and the parameters.
    virtual bool encodesDestinationLink() { return true; }
    virtual bool encodesSourceLink() { return true; }
    virtual bool encodesParameterValues() { return true; }

    /// Processors of plug-ins know what they were made from, and are archived by these two alone: as the plug-in's
    /// identifier and the parameters. A ZKAudioMissingPlugIn keeps them when the plug-in is not there.
    static void encodePlugInProcessor(ZKAudioProcessor* processor, ZKCoder* coder);
    static ZKAudioProcessor* decodePlugInProcessor(ZKCoder* coder);
    void setPlugInDescription(ZKAudioPlugInDescription* description) { _plugInDescription = description; }
    ZKAudioPlugInDescription* getPlugInDescription() const { return _plugInDescription; }

protected:
    /// The row of the table; beyond it, one that says nothing.
    const ZKAudioParameter& getParameter(int32_t index) const;
    bool hasParameter(int32_t index) const { return static_cast<size_t>(index) < _parameters.size(); }
    void setDefaultParameterValues();
    /// Where the value is kept; null beyond the table. A class whose archives know the value by a key has a field of
    /// its own for it, which may hold anything. All threads share it: it is read and written as an atomic.
    virtual float* getParameterField(int32_t index);

    /// Buffers for the input, or null when `needsWorkBuffers` is false.
    float** getWorkBuffers() const { return _workBuffers.get(); }

    /// The links for the audio thread: they stay there as long as the answer lives.
    using Link = ZKPublished<ZKRef<ZKAudioProcessor>>;
    Link::Reader readSourceProcessor() const noexcept { return _sourceProcessor.read(); }
    Link::Reader readDestinationProcessor() const noexcept { return _destinationProcessor.read(); }

private:
    using Events = ZKMailbox<ZKRef<ZKAudioProcessorEvent>>;
    struct ParameterObserver {
        ZKRef<ZKStorage> storage;
        ZKRef<ZKStorage> keeper; ///< takes over the flags when the observer goes
        std::span<uint8_t> flags;
    };

    static void setLink(Link& link, ZKAudioProcessor* processor);
    template <class Function>
    void forEachNeighbour(ZKAudioProcessor* caller, Function&& function);
    ZKAudioProcessorEvent* peekNextEvent() const;
    void skipNextEvent();

    Link _destinationProcessor;
    Link _sourceProcessor;
    ZKAudioTimeEnvironment* _timeEnvironment = nullptr;
    ZKAudioTimeStamp* _timeStamp = nullptr;
    ZKModelObject* _superobject = nullptr;
    ZKAudioChannels _workBuffers;
    std::atomic<bool> _isRunning{false};
    int32_t _bufferSize = 0;
    double _sampleRate = 0;
    int32_t _inputChannelFormat = ZKAudioNoChannels;
    int32_t _outputChannelFormat = ZKAudioNoChannels;
    ZKRef<ZKAudioPlugInDescription> _plugInDescription;
    ZKRange _renderedRange;
    std::atomic<bool> _isBypassed{false};
    std::atomic<bool> _isOffline{false};
    std::atomic<bool> _usesSharedOfflineState{true};

    const std::span<const ZKAudioParameter> _parameters;
    const std::unique_ptr<float[]> _parameterValues;
    ZKPublished<std::vector<ParameterObserver>> _parameterObservers;

    Events _eventQueue;
    /// The queued events of the present buffer, and the next of them.
    Events::Letters _queuedEvents;
    Events::Letters::Iterator _nextQueuedEvent;
    ZKRef<ZKList> _eventList;
    int32_t _nextEventIndex = 0;
    bool _areParametersApplied = false;
};
