/*
 * Moves settings between the preferences and a device, lists the values to choose from, and
 * carries out changes. Each change first stops the device, then announces itself, sets the value
 * and announces the result. Changes of sample rate and buffer size may also close the device, and
 * end in goOn, which brings back the state from before. Changes of channel counts leave the device
 * stopped. Underrun handling and the permission to select channel counts are shared by all
 * devices.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKModelObjectChangeKind.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <optional>

// What a user chooses: sample rate, buffer size, channels, and what becomes of buffers that come late.

namespace {

// While this is false, stored channel counts are neither used nor overwritten, and devices load
// with their greatest counts.
bool isChannelCountSelectionAllowed = false;

// Nothing where the preference is missing or no number.
std::optional<double> readPreference(ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKNumber* number = preferences ? ZKCast<ZKNumber>(preferences->getObjectForKey(key)) : nullptr;
    return number ? std::optional(number->getDoubleValue()) : std::nullopt;
}

void writePreference(ZKObject* value, ZKString* key) {
    // Without default preferences the value is dropped silently, and the setting lasts only as
    // long as the device keeps it.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(value, key);
}

// The user goes on with this one, which may stand in for another. Where nothing is new, another program may have chosen
// one since.
void writeDeviceNameIfChanged(ZKString* name) {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKeyIfChanged(name, "ZKDefaultAudioDeviceName"_zk);
}

bool contains(ZKList* numbers, double value) {
    const ZKEach<ZKNumber> each(numbers);
    // Compares exactly, with integers as doubles: a stored 512.0 matches the entry 512, but
    // 44100.5 does not match 44100.
    return std::ranges::any_of(each, [=](ZKNumber* number) { return number->getDoubleValue() == value; });
}

// The stored channel count, if it is the user's to choose, or the greatest.
int32_t chooseChannelCount(ZKString* key, int32_t maximum) {
    const std::optional<double> stored = readPreference(key);
    // A stored 0 counts as a choice, unlike a missing value. The range is not checked here,
    // because the setters clamp: a stored 6 on a device with 2 channels becomes 2.
    return stored && ZKAudioDevice::allowsChannelCountSelection() ? ZKTruncate(*stored) : maximum;
}

// Not yet read from the preferences: -1.
std::atomic<int32_t> ignoresUnderruns{-1};

} // namespace

// -- The user's choice

void ZKAudioDevice::loadPreferences() {
    // A rate that the driver sets is left alone. Otherwise a stored rate counts only if this
    // device offers it: 50000 is not in the standard list and gives the default rate.
    if (!isSampleRateSetByDriver()) {
        const std::optional<double> sampleRate = readPreference("ZKDefaultAudioSampleRate"_zk);
        setSampleRate(sampleRate && contains(getAvailableSampleRates(), *sampleRate) ? *sampleRate
                                                                                     : getDefaultSampleRate());
    }
    // The same rule as for the rate: a stored size of 300 is not in the standard list, so the
    // default size is taken.
    const std::optional<double> bufferSize = readPreference("ZKDefaultAudioBufferSize"_zk);
    chooseBufferSize(bufferSize && contains(getAvailableBufferSizes(), *bufferSize) ? ZKTruncate(*bufferSize)
                                                                                    : getDefaultBufferSize());
    setDeviceInputChannelCount(chooseChannelCount("ZKDefaultAudioInputChannelCount"_zk, getMaximumInputChannelCount()));
    setDeviceOutputChannelCount(
        chooseChannelCount("ZKDefaultAudioOutputChannelCount"_zk, getMaximumOutputChannelCount()));
}

void ZKAudioDevice::savePreferences() {
    writePreference(getDeviceName(), "ZKDefaultAudioDeviceName"_zk);
    saveSampleRate();
    saveBufferSize();
    // Without selection the device runs with its greatest counts. Writing those would overwrite
    // what the user chose while selection was allowed.
    if (!allowsChannelCountSelection())
        return;
    writePreference(ZKNumber::createWithInt(getDeviceInputChannelCount()), "ZKDefaultAudioInputChannelCount"_zk);
    writePreference(ZKNumber::createWithInt(getDeviceOutputChannelCount()), "ZKDefaultAudioOutputChannelCount"_zk);
}

void ZKAudioDevice::saveSampleRate() {
    // The name goes along with the value, so that the next start finds the device for which the
    // value was chosen.
    writeDeviceNameIfChanged(getDeviceName());
    writePreference(ZKNumber::createWithDouble(getSampleRate()), "ZKDefaultAudioSampleRate"_zk);
}

void ZKAudioDevice::saveBufferSize() {
    writeDeviceNameIfChanged(getDeviceName());
    writePreference(ZKNumber::createWithInt(getBufferSize()), "ZKDefaultAudioBufferSize"_zk);
}

bool ZKAudioDevice::allowsChannelCountSelection() { return isChannelCountSelectionAllowed; }
void ZKAudioDevice::setAllowsChannelCountSelection(bool isAllowed) { isChannelCountSelectionAllowed = isAllowed; }

bool ZKAudioDevice::getIgnoresBufferUnderrunsPreference() {
    // The preference is read once and then kept for all devices, so a later change made directly
    // in the preferences goes unnoticed. Missing counts as 0, which means that underruns are not
    // ignored.
    if (ignoresUnderruns < 0)
        ignoresUnderruns = readPreference("ZKDefaultAudioIgnoreBufferUnderruns"_zk).value_or(0) > 0;
    return ignoresUnderruns;
}

void ZKAudioDevice::setIgnoresBufferUnderrunsPreference(bool ignores) {
    writePreference(ZKNumber::createWithBool(ignores), "ZKDefaultAudioIgnoreBufferUnderruns"_zk);
    // Replaces the kept value too, since the getter does not read the preference again.
    ignoresUnderruns = ignores;
}

// -- What there is to choose from

ZKList* ZKAudioDevice::createNumberList(std::initializer_list<double> numbers) {
    // Each call makes a new list, so callers may add to it, as getSelectableInputChannelCounts
    // does. The list is autoreleased: whoever wants to keep it must retain it.
    ZKList* list = ZKNew<ZKList>().autorelease();
    for (const double number : numbers)
        list->addObject(ZKNumber::createWithDouble(number));
    return list;
}

// The type of the numbers in the braces picks the overload: {64, 128} comes here, {22050.0,
// 44100.0} goes to the one above.
ZKList* ZKAudioDevice::createNumberList(std::initializer_list<int32_t> numbers) {
    ZKList* list = ZKNew<ZKList>().autorelease();
    for (const int32_t number : numbers)
        list->addObject(ZKNumber::createWithInt(number));
    return list;
}

ZKList* ZKAudioDevice::getAvailableSampleRates() {
    // A subclass may offer other rates, as ZKAudioNullDevice does with 11025. The checks in
    // loadPreferences and setSampleRate go by the list of the actual device.
    return createNumberList({22050.0, 44100.0, 48000.0, 88200.0, 96000.0, 192000.0});
}

ZKList* ZKAudioDevice::getAvailableBufferSizes() {
    return createNumberList({64, 128, 256, 512, 1024, 2048, 4096, 8192});
}

ZKList* ZKAudioDevice::getSelectableInputChannelCounts() {
    ZKList* counts = createNumberList({0});
    // Single steps up to 4, then pairs: a maximum of 8 gives 0, 1, 2, 3, 4, 6, 8. With a maximum
    // of 5 the list ends at 4.
    for (int32_t count = 1; count <= getMaximumInputChannelCount(); count += count < 4 ? 1 : 2)
        counts->addObject(ZKNumber::createWithInt(count));
    return counts;
}

ZKList* ZKAudioDevice::getSelectableOutputChannelCounts() {
    if (getMaximumOutputChannelCount() == 0)
        return createNumberList({0});
    ZKList* counts = ZKNew<ZKList>().autorelease();
    // Outputs come in pairs, and 0 is offered only by a device that has none. A maximum of 6 gives
    // 2, 4, 6.
    for (int32_t count = 2; count <= getMaximumOutputChannelCount(); count += 2)
        counts->addObject(ZKNumber::createWithInt(count));
    return counts;
}

// Made at the first call and the same object from then on, so the announcements before and after a
// change carry the identical kind. The getters below work alike.
ZKModelObjectChangeKind* ZKAudioDevice::getSampleRateChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("sampleRateChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioDevice::getBufferSizeChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("bufferSizeChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioDevice::getInputChannelCountChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("inputChannelCountChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioDevice::getOutputChannelCountChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("outputChannelCountChangeKind"_zk);
    return kind;
}

// -- Changes

void ZKAudioDevice::setSampleRate(double sampleRate) {
    if (sampleRate == getSampleRate())
        return;
    // All three are taken before willChangeSampleRate, which stops the device and may close it.
    // Read later, the first two would no longer tell goOn what to bring back.
    const bool wasRunning = isRunning();
    const bool wasOpen = isOpen();
    const bool isAvailable = contains(getAvailableSampleRates(), sampleRate);
    willChangeSampleRate();
    // The rate that results may differ from the one asked for, so callers should read it back with
    // getSampleRate.
    Inherited::setSampleRate(isAvailable ? sampleRate : getDefaultSampleRate());
    didChangeSampleRate();
    goOn(wasOpen, wasRunning);
}

void ZKAudioDevice::willChangeSampleRate() {
    // Stops the device first, so the processors hear of the change when it no longer runs.
    prepareForChange(mustCloseToChangeSampleRate());
    propagateAudioDeviceWillChange(this, this, getSampleRateChangeKind());
}

void ZKAudioDevice::didChangeSampleRate() {
    propagateAudioDeviceDidChange(this, this, getSampleRateChangeKind());
    postConfigurationChange();
}

void ZKAudioDevice::setBufferSize(int32_t frames) {
    if (frames == getBufferSize())
        return;
    // Taken before willChangeBufferSize stops or closes the device, as in setSampleRate.
    const bool wasRunning = isRunning();
    const bool wasOpen = isOpen();
    const bool isAvailable = contains(getAvailableBufferSizes(), frames);
    willChangeBufferSize();
    Inherited::setBufferSize(isAvailable ? frames : getDefaultBufferSize());
    didChangeBufferSize();
    goOn(wasOpen, wasRunning);
}

void ZKAudioDevice::willChangeBufferSize() {
    prepareForChange(mustCloseToChangeBufferSize());
    propagateAudioDeviceWillChange(this, this, getBufferSizeChangeKind());
}

void ZKAudioDevice::didChangeBufferSize() {
    // Processing takes its frame count from getBufferSize(). Buffers made for 256 frames must
    // therefore be gone before goOn runs the device with 1024.
    propagateAudioDeviceDidChange(this, this, getBufferSizeChangeKind());
    freeDeviceBuffers(); // the next run makes them in the new size
    postConfigurationChange();
}

void ZKAudioDevice::prepareForChange(bool mustClose) {
    // Stopping comes before closing, so no device is closed while it runs.
    if (isRunning())
        stop();
    if (mustClose && isOpen())
        close();
}

void ZKAudioDevice::postConfigurationChange() {
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioDeviceDidChangeConfigurationNotification"_zk,
                                                               this, nullptr, ZKPostNow);
}

void ZKAudioDevice::goOn(bool wasOpen, bool wasRunning) {
    // Opening may fail, and then the device is not run. One that was closed before the change
    // stays closed. One that ran and had to close is opened first and then run.
    if (wasOpen && !isOpen())
        open();
    if (wasRunning && isOpen())
        run();
}

void ZKAudioDevice::setDeviceInputChannelCount(int32_t count) {
    // Clamped before the comparison: asking for 6 where 2 is the maximum does nothing if there are
    // 2 already, and the device runs on. The maximum must not be negative, since std::clamp needs
    // ordered limits.
    count = std::clamp(count, 0, getMaximumInputChannelCount());
    if (count == _inputChannelCount)
        return;
    // Must come before the new count is stored. Processing walks the buffers by
    // _inputChannelCount, and going from 2 to 4 would reach for channels that the old buffers
    // lack.
    willChangeInputChannelCount();
    _inputChannelCount = count;
    propagateAudioDeviceDidChange(this, this, getInputChannelCountChangeKind());
}

void ZKAudioDevice::willChangeInputChannelCount() {
    // Stops but does not close. The buffers may be freed only after that, because a running device
    // still uses them.
    prepareForChange(false);
    propagateAudioDeviceWillChange(this, this, getInputChannelCountChangeKind());
    freeDeviceBuffers();
}

void ZKAudioDevice::setDeviceOutputChannelCount(int32_t count) {
    count = std::clamp(count, 0, getMaximumOutputChannelCount());
    if (count == _outputChannelCount)
        return;
    // The same order as for the input: stop, announce, free the buffers, and only then store the
    // count.
    willChangeOutputChannelCount();
    _outputChannelCount = count;
    propagateAudioDeviceDidChange(this, this, getOutputChannelCountChangeKind());
}

void ZKAudioDevice::willChangeOutputChannelCount() {
    prepareForChange(false);
    propagateAudioDeviceWillChange(this, this, getOutputChannelCountChangeKind());
    freeDeviceBuffers();
}
