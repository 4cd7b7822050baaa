/*
 * Brings a sound card from its driver's name to a running device and back again. Opening loads the
 * driver, settles buffer size and rate, creates the buffers and only then hands the card to _card,
 * by which the other methods tell whether the device is open. Questions about what the card offers
 * open it on demand. The card's own thread uses the channels, joints and time stamps kept here, so
 * they are prepared before the card starts, and stopping waits for that thread. A reset request
 * closes the card, opens it again and restores what was going on.
 */
#include "ZKAudio/Sound/ZKAudioASIODevice.h"

#include "ZKAudio/SoundFiles/ZKRecordingProblem.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

// How a card is opened, set up and closed.

ZK_DESCRIBE(ZKAudioASIODevice);

namespace {

constexpr int32_t mostDrivers = 32;
constexpr int32_t mostChannels = 64; // of each kind

ZKString* getWillStartPlayingName() { return "ZKAudioTimeManagerWillStartPlayingNotification"_zk; }

// Some cards prefer nonsense.
int32_t getUsableBufferSize(const platform::SoundCard::BufferSizes& sizes) {
    constexpr int32_t usualSize = 512;
    constexpr int32_t greatestSize = 16384;
    // A preferred size of 0 or 20000 gives 512, while 1 and 16384 are still taken as they are.
    return sizes.preferred >= 1 && sizes.preferred <= greatestSize ? sizes.preferred : usualSize;
}

bool contains(ZKList* numbers, double value) {
    const ZKEach<ZKNumber> each(numbers);
    return std::ranges::any_of(each, [=](ZKNumber* number) { return number->getDoubleValue() == value; });
}

} // namespace

ZKAudioASIODevice* ZKAudioASIODevice::createWithDriverName(ZKString* driverName) {
    ZKRef<ZKAudioASIODevice> device = ZKNew<ZKAudioASIODevice>();
    device->_driverName = driverName;
    return device.autorelease();
}

ZKList* ZKAudioASIODevice::getInstalledDriverNames() {
    ZKList* names = ZKNew<ZKList>().autorelease();
    for (const std::string& name : platform::SoundCards::current().names())
        if (names->getCount() < mostDrivers)
            names->addObject(ZKString::createWithUTF8String(name));
    return names;
}

// The inherited setter leaves _chosenBufferSize at 0, so that 4096 does not pass for somebody's
// choice when a card is opened.
ZKAudioASIODevice::ZKAudioASIODevice() { ZKAudioProcessor::setBufferSize(4096); }

void ZKAudioASIODevice::initObject() {
    Inherited::initObject();
    _timeStamp = ZKNew<ZKAudioTimeStamp>();
    _inputTimeStamp = ZKNew<ZKAudioTimeStamp>();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, getResetRequestName(), this);
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, getWillStartPlayingName());
}

void ZKAudioASIODevice::releaseObjects() {
    // The card goes first, because its callbacks hand both time stamps to the time manager and
    // could bring them back after they were forgotten.
    _card = nullptr;
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    timeManager->forgetTimeStamp(_timeStamp);
    // Another device may have put its own stamp there since, and that one has to stay.
    if (timeManager->getStartReferenceSource() == _inputTimeStamp)
        timeManager->setStartReferenceSource(nullptr);
    Inherited::releaseObjects();
}

void ZKAudioASIODevice::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(getResetRequestName()))
        resetAfterRequest();
    else if (notification->getName()->isEqual(getWillStartPlayingName()) && _card)
        _card->measureLatencies(); // a recording may begin
    else
        Inherited::handleNotification(notification);
}

ZKString* ZKAudioASIODevice::getResetRequestName() { return "ZKAudioASIODeviceResetRequestNotification"_zk; }

ZKString* ZKAudioASIODevice::getDeviceName() {
    ZKAssert(_driverName);
    return _driverName;
}

// -- Opening. The card plays silence at first.

void ZKAudioASIODevice::open() {
    // The flag turns away calls that come back here while _card is still null; the scope exit
    // clears it on the early returns, too.
    if (_card || _isOpening)
        return;
    _isOpening = true;
    const ZKScopeExit end([this] { _isOpening = false; });
    clearStatusMessage();
    std::unique_ptr<platform::SoundCard> card = loadDriver();
    if (!card)
        return;
    if (!initStaticData(*card))
        return fail("Cannot initialize static ASIO data.");
    if (!createBuffers(*card))
        return fail("Cannot create ASIO buffers.");
    // The card must be in place before the channels are counted: the count asks isReady(), which
    // would find no open card and answer 0.
    _card = std::move(card);
    takeChannelCounts();
    _nextPosition = 0;
    _clock.restart();
    _isResetPending = false;
    // One joint for each output of the card, also for those not chosen, since silence is written
    // to all of them. This and the lines above come before start(), after which the card's thread
    // uses them.
    _joints.assign(_outputs.size(), {});
    if (!_card->start())
        fail("Cannot Start ASIO Driver");
}

std::unique_ptr<platform::SoundCard> ZKAudioASIODevice::loadDriver() {
    platform::SoundCard::Error error;
    std::unique_ptr<platform::SoundCard> card =
        platform::SoundCards::current().open(getDeviceName()->getUTF8String(), error);
    // Error number 0 means that there is no text from the driver to show. Either way the message
    // is set here, so open() just returns on null.
    if (!card && error.number == 0) {
        fail("Cannot load ASIO driver.");
    } else if (!card) {
        ZKLog("ZKAudioASIODevice::loadDriver(): Cannot initialize ASIO driver: %s (%i).", error.text.c_str(),
              error.number);
        appendStatusMessage(ZKString::createWithFormatString(ZKLocalizedString("%s (%i)", "Audio"),
                                                             ZKString::createWithUTF8String(error.text), error.number));
    }
    return card;
}

void ZKAudioASIODevice::fail(const char* reason) {
    ZKLog("ZKAudioASIODevice::loadDriver(): %s", reason);
    // The English reason is also the key of its translation, so the two have to change together.
    appendStatusMessage(ZKLocalizedString(reason, "Audio"));
}

bool ZKAudioASIODevice::initStaticData(platform::SoundCard& card) {
    ZKLog("ASIO: Channels (inputs: %d, outputs: %d);", card.inputCount(), card.outputCount());
    const std::optional<platform::SoundCard::BufferSizes> sizes = card.bufferSizes();
    if (!sizes || card.inputCount() + card.outputCount() <= 0)
        return false;
    ZKLog("ASIO: BufferSize (min: %d, max: %d, preferred: %d, granularity: %d);", sizes->minimum, sizes->maximum,
          sizes->preferred, sizes->granularity);
    // Size and rate are settled before createBuffers(), which passes getBufferSize() on to the
    // card.
    takeBufferSize(*sizes);
    takeSampleRate(card);
    return true;
}

void ZKAudioASIODevice::takeBufferSize(const platform::SoundCard::BufferSizes& sizes) {
    // The granularity is tested first, as the list is made by a remainder with it. With a minimum
    // of 64 and steps of 64, a choice of 300 leaves 44 and gives way to the card's preferred size.
    const bool isChosen = sizes.granularity > 0 && contains(getSelectableBufferSizes(sizes), _chosenBufferSize);
    const int32_t size = isChosen ? _chosenBufferSize : getUsableBufferSize(sizes);
    if (size == getBufferSize())
        return;
    // Set by the inherited method, so that the choice is kept and tried again at the next opening.
    // The device's buffers still have the old length and must go.
    ZKAudioProcessor::setBufferSize(size);
    freeDeviceBuffers();
}

// A card that refuses the rate runs at its own, and what is played and recorded has that rate, too.
void ZKAudioASIODevice::takeSampleRate(platform::SoundCard& card) {
    // Asked before a rate is set, for only then does it show whether the card kept one of its own.
    _remembersSampleRate = card.sampleRate() > 0;
    // With a card at 48000 the device goes to 48000, too, unless setSampleRate() was called: after
    // a choice of 44100 the card is asked for that, and 48000 returns only if it refuses.
    if (_adoptsDriverSampleRate && _remembersSampleRate)
        ZKAudioProcessor::setSampleRate(card.sampleRate());
    if (card.setSampleRate(getSampleRate()))
        return ZKLog("ASIO: SetSampleRate(%f) done.", getSampleRate());
    ZKLog("ASIO: Cannot set sample rate to %f.", getSampleRate());
    ZKLog("ASIO: GetSampleRate (sampleRate: %f)", card.sampleRate());
    // A rate of 0 is not taken over, since latencies are divided by the rate.
    if (card.sampleRate() > 0)
        ZKAudioProcessor::setSampleRate(card.sampleRate());
    else
        ZKLog("ASIO: Fix zero sample rate.");
}

bool ZKAudioASIODevice::createBuffers(platform::SoundCard& card) {
    const int32_t inputCount = std::clamp(card.inputCount(), 0, mostChannels);
    const int32_t outputCount = std::clamp(card.outputCount(), 0, mostChannels);
    if (!card.createBuffers(inputCount, outputCount, getBufferSize(), *this))
        return false;
    _inputs.clear();
    for (int32_t index = 0; index < inputCount; ++index)
        _inputs.push_back(card.input(index));
    _outputs.clear();
    for (int32_t index = 0; index < outputCount; ++index)
        _outputs.push_back(card.output(index));
    // A card that does not tell its latencies is credited with one buffer each way: 512 frames at
    // 44100 are about 11.6 ms.
    latenciesDidChange(card.latencies().value_or(platform::SoundCardLatencies{getBufferSize(), getBufferSize()}));
    return true;
}

// All channels, unless fewer were chosen.
void ZKAudioASIODevice::takeChannelCounts() {
    const int32_t inputCount = getMaximumInputChannelCount();
    // 0 stands for no choice. A choice of 8 on a card with 2 inputs becomes 2, and stays 2 if a
    // larger card follows.
    if (_inputChannelCount == 0 || _inputChannelCount > inputCount)
        setDeviceInputChannelCount(inputCount);
    const int32_t outputCount = getMaximumOutputChannelCount();
    if (_outputChannelCount == 0 || _outputChannelCount > outputCount)
        setDeviceOutputChannelCount(outputCount);
}

void ZKAudioASIODevice::close() {
    // Stopping comes first, so that the buffer in progress ends and the processors are released
    // while the card still exists.
    if (isRunning())
        stop();
    _card = nullptr;
}

namespace {

// Who plays to what he has in his ears may not notice.
void tellThatRecordingHasEnded(ZKAudioDevice* device) {
    ZKString* message = ZKLocalizedString(
        "The recording has ended, as the sound card had to start anew. Anything recorded until then is kept.", "Audio");
    ZKRecordingProblem{message}.post(device);
}

} // namespace

// A card that went, or that somebody has set up anew. It also does so when the machine was held up for seconds.
void ZKAudioASIODevice::resetAfterRequest() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    // What was going on is noted before stopForChange() and close() end it.
    const bool wasPlaying = timeManager->isPlaying();
    const bool goesOn = timeManager->stopForChange();
    const bool wasOpen = isOpen();
    const bool wasRunning = isRunning();
    _underrunOccurred = false; // greater buffers, as are advised then, would not have kept the card
    close();
    // The rates were tested on the card as it was; the next question tests them anew.
    _sampleRates = nullptr;
    // Each step needs the one before: a card to run, and a running device to play on. open() also
    // clears _isResetPending, until which the card's buffers and further requests are ignored.
    if (wasOpen)
        open();
    if (isOpen() && wasRunning)
        run();
    if (isOpen() && goesOn)
        timeManager->goOnPlaying();
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioDeviceDidChangeConfigurationNotification"_zk,
                                                               this, nullptr, ZKPostNow);
    if (wasOpen && !isOpen())
        tellFailure();
    else if (wasPlaying && !goesOn)
        tellThatRecordingHasEnded(this);
}

// -- Running

void ZKAudioASIODevice::run() {
    if (isRunning())
        return ZKLog("ZKAudioASIODevice::run(): already running.");
    if (!_card)
        return;
    runConnectedProcessors(this, this);
    Inherited::run();
    // Set last, for from the next buffer on the card's thread may call the processors.
    _isProcessing.set(true);
}

void ZKAudioASIODevice::stop() {
    if (!isRunning())
        return;
    _isProcessing.set(false);
    // The old value stays retired as long as processHalf() reads it. Once it is collected, later
    // buffers are silence, and the processors can be disconnected.
    while (_isProcessing.hasRetired()) { // the buffer in progress
        ZKThread::yield();
        _isProcessing.collect();
    }
    Inherited::stop();
    stopConnectedProcessors(this, this);
}

// -- What the card offers

bool ZKAudioASIODevice::isReady() {
    open();
    return isOpen();
}

void ZKAudioASIODevice::setSampleRate(double sampleRate) {
    _adoptsDriverSampleRate = false;
    Inherited::setSampleRate(sampleRate);
}

ZKList* ZKAudioASIODevice::getAvailableSampleRates() {
    // The empty list is not kept, so a later call tries the card again.
    if (_sampleRates || !isReady())
        return _sampleRates ? _sampleRates.get() : ZKNew<ZKList>().autorelease();
    _sampleRates = ZKNew<ZKList>();
    for (ZKNumber* rate : ZKEach<ZKNumber>(Inherited::getAvailableSampleRates()))
        if (_card->canRunAt(rate->getDoubleValue()))
            _sampleRates->addObject(rate);
    return _sampleRates;
}

double ZKAudioASIODevice::getDefaultSampleRate() {
    constexpr double usualRate = 44100;
    if (!_sampleRates || _sampleRates->getCount() == 0 || contains(_sampleRates, usualRate))
        return usualRate;
    // Where a card cannot do 44100, the last rate of the list is taken: 96000 from 48000 and
    // 96000. The card is not opened for this; without a tested list the answer is 44100.
    return _sampleRates->getLastObject<ZKNumber>()->getDoubleValue();
}

void ZKAudioASIODevice::setBufferSize(int32_t frames) {
    _chosenBufferSize = frames;
    Inherited::setBufferSize(frames);
}

ZKList* ZKAudioASIODevice::getAvailableBufferSizes() {
    if (!isReady())
        ZKLog("ASIO: Cannot load driver to get available buffer sizes");
    const std::optional<platform::SoundCard::BufferSizes> sizes = _card ? _card->bufferSizes() : std::nullopt;
    if (!sizes)
        return ZKNew<ZKList>().autorelease();
    // Without a granularity there are no steps to choose from, and the remainder in
    // getSelectableBufferSizes() would divide by 0.
    return sizes->granularity > 0 ? getSelectableBufferSizes(*sizes) : createNumberList({getUsableBufferSize(*sizes)});
}

// Those that all devices have, as far as the card can do them.
ZKList* ZKAudioASIODevice::getSelectableBufferSizes(const platform::SoundCard::BufferSizes& sizes) {
    ZKList* selectable = ZKNew<ZKList>().autorelease();
    for (ZKNumber* size : ZKEach<ZKNumber>(Inherited::getAvailableBufferSizes()))
        if (const int32_t frames = size->getIntValue();
            frames >= sizes.minimum && frames <= sizes.maximum && (frames - sizes.minimum) % sizes.granularity == 0)
            selectable->addObject(size);
    // The preferred size is offered even if the common list lacks it, and goes to the end: 480
    // would follow 1024.
    if (!contains(selectable, getUsableBufferSize(sizes)))
        selectable->addObject(ZKNumber::createWithInt(getUsableBufferSize(sizes)));
    return selectable;
}

int32_t ZKAudioASIODevice::getDefaultBufferSize() {
    if (!isReady()) {
        ZKLog("ASIO: Cannot load driver to get default buffer");
        return 0;
    }
    return getUsableBufferSize(_card->bufferSizes().value_or(platform::SoundCard::BufferSizes()));
}

int32_t ZKAudioASIODevice::getMaximumInputChannelCount() {
    // Counts the channels that were given buffers, so a card with more than 64 answers 64.
    return isReady() ? static_cast<int32_t>(_inputs.size()) : 0;
}

int32_t ZKAudioASIODevice::getMaximumOutputChannelCount() {
    return isReady() ? static_cast<int32_t>(_outputs.size()) : 0;
}

void ZKAudioASIODevice::showControlPanel() {
    if (const int error = isReady() ? _card->showControlPanel() : 0)
        ZKLog("Running the ASIO control panel failed. (%i)", error);
}

double ZKAudioASIODevice::getInputLatency() {
    // Frames become seconds: 256 at 48000 are about 5.3 ms.
    return isRunning() ? _inputLatency / getSampleRate() : Inherited::getInputLatency();
}

double ZKAudioASIODevice::getOutputLatency() {
    return isRunning() ? _outputLatency / getSampleRate() : Inherited::getOutputLatency();
}
