/*
 * Keeps the parameter values of a processor and tells observers which of them were set. Values are
 * plain floats that are accessed atomically, so one thread may set them while another reads. Each
 * observer has one byte per parameter: setParameterValue() stores the value and then raises the
 * byte, and takeParameterChange() reads and clears it. The state of all parameters is written and
 * restored through the same getters and setters.
 */
#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include "ZKFoundation/Archives/ZKTypedStream.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <cmath>

ZKAudioProcessor::ZKAudioProcessor(std::span<const ZKAudioParameter> parameters)
    : _parameters(parameters), _parameterValues(std::make_unique<float[]>(parameters.size())) {
    // Defaults are copied as they are; getParameterValue() limits them when they are read.
    std::ranges::transform(parameters, _parameterValues.get(), &ZKAudioParameter::defaultValue);
}

const ZKAudioParameter& ZKAudioProcessor::getParameter(int32_t index) const {
    // Static, because a reference to it is returned for an index that does not exist.
    static constexpr ZKAudioParameter unknown;
    return hasParameter(index) ? _parameters[static_cast<size_t>(index)] : unknown;
}

float* ZKAudioProcessor::getParameterField(int32_t index) {
    return hasParameter(index) ? &_parameterValues[static_cast<size_t>(index)] : nullptr;
}

void ZKAudioProcessor::setParameterValue(float value, int32_t index) {
    // NaN changes nothing: the old value stays and no observer hears of it.
    if (std::isnan(value))
        return;
    if (float* field = getParameterField(index))
        std::atomic_ref(*field).store(getParameter(index).limit(value), std::memory_order_relaxed);
    // Must follow the store: whoever then sees the flag also sees the new value. The flag is
    // raised even if the value is the same as before.
    notifyParameterObservers(index, true);
}

float ZKAudioProcessor::getParameterValue(int32_t index) {
    float* field = getParameterField(index);
    return field ? getParameter(index).limit(std::atomic_ref(*field).load(std::memory_order_relaxed)) : 0;
}

void ZKAudioProcessor::setDefaultParameterValues() {
    // The qualified call uses the setter of this class, even where a subclass has its own.
    for (int32_t index = 0; hasParameter(index); ++index)
        ZKAudioProcessor::setParameterValue(getParameter(index).defaultValue, index);
}

ZKString* ZKAudioProcessor::getParameterName(int32_t index) {
    return ZKString::createStaticWithConstCString(getParameter(index).name);
}

ZKString* ZKAudioProcessor::getParameterUnit(int32_t index) {
    return ZKString::createStaticWithConstCString(getParameter(index).unit);
}

ZKString* ZKAudioProcessor::getParameterValueText(int32_t index, float value) {
    switch (getParameterType(index)) {
    case OnOffParameter: return value == 0 ? "No"_zk : "Yes"_zk;
    case ListParameter: {
        ZKList* values = getParameterValueList(index);
        // A value of 2.7 picks entry 2. Without a list, or outside of it, the text is empty.
        const int32_t entry = ZKTruncate(value);
        return values && entry >= 0 && entry < values->getCount() ? values->getObjectAtIndex<ZKString>(entry) : ""_zk;
    }
    default: return ZKString::createWithFormat("%0.2f", value);
    }
}

ZKString* ZKAudioProcessor::getParameterCurrentValueText(int32_t index) {
    return getParameterValueText(index, getParameterValue(index));
}

// -- All values

ZKData* ZKAudioProcessor::getParameterState() {
    ZKData* state = ZKNew<ZKData>().autorelease();
    const ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    stream->initForWritingWithData(state);
    const int32_t count = getParameterCount();
    // The count comes first, then the values by index, which is the order that setParameterState()
    // reads.
    stream->writeInt(count);
    for (int32_t index = 0; index < count; ++index)
        stream->writeFloat(getParameterValue(index));
    stream->finishWriting();
    return state;
}

void ZKAudioProcessor::setParameterState(ZKData* state) {
    if (!state)
        return;
    const ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    stream->initForReadingWithData(state);
    int32_t count = 0;
    stream->readInt(&count);
    float value;
    // Ends at the first float that cannot be read, so a state that is too short leaves the
    // remaining parameters as they were. An unreadable count stays 0 and sets nothing.
    for (int32_t index = 0; index < count && stream->readFloat(&value); ++index)
        setParameterValue(value, index);
}

// -- Observers
//
// An editor may give its storage to another processor while the audio thread still sets a flag there. So the bytes that
// the audio thread knows stay behind, as long as it may write them, and the storage gets others.

namespace {

ZKRef<ZKStorage> newFlags(int32_t count) {
    ZKRef<ZKStorage> flags = ZKNew<ZKStorage>();
    flags->setRefersToElements(false);
    flags->setElementSize(1);
    flags->setCount(count);
    return flags;
}

} // namespace

void ZKAudioProcessor::addParameterObserver(ZKStorage* storage) {
    // Keeps a storage from being entered twice, and ends its observation of this processor's older
    // flags.
    removeParameterObserver(storage);
    const int32_t count = getObservedParameterCount();
    storage->exchangeElementsWithStorage(newFlags(count));
    // Taken after the exchange, as it must point to the new bytes. The keeper in the entry is a
    // second set, which waits for the removal.
    const std::span flags(static_cast<uint8_t*>(storage->getBytes()), static_cast<size_t>(count));
    _parameterObservers.change([&](std::vector<ParameterObserver>& observers) {
        observers.push_back({storage, newFlags(count), flags});
    });
}

void ZKAudioProcessor::removeParameterObserver(ZKStorage* storage) {
    const std::vector<ParameterObserver>& observers = _parameterObservers.get();
    const auto isIt = [storage](const ParameterObserver& observer) { return observer.storage == storage; };
    const auto found = std::find_if(observers.begin(), observers.end(), isIt);
    if (found == observers.end())
        return;
    // Swaps the two sets: the storage leaves with the unused bytes, and those the audio thread may
    // still write stay with the keeper. It has to happen while the entry still exists.
    storage->exchangeElementsWithStorage(found->keeper);
    _parameterObservers.change([&](std::vector<ParameterObserver>& remaining) { std::erase_if(remaining, isIt); });
}

bool ZKAudioProcessor::takeParameterChange(ZKStorage* flags, int32_t index) {
    if (index < 0 || index >= flags->getCount())
        return false;
    // Reading and clearing are one operation, so a change that arrives in between is not lost. The
    // acquire pairs with the release in notifyParameterObservers().
    return std::atomic_ref(*flags->getElementAtIndex<uint8_t>(index)).exchange(0, std::memory_order_acquire);
}

void ZKAudioProcessor::notifyParameterObservers(int32_t index, bool flag) {
    const size_t place = static_cast<size_t>(index); // a negative one lies beyond all flags
    const auto observers = _parameterObservers.read();
    for (const ParameterObserver& observer : *observers)
        if (place < observer.flags.size())
            std::atomic_ref(observer.flags[place]).store(flag, std::memory_order_release);
}
