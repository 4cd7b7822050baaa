#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include "ZKFoundation/Archives/ZKTypedStream.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKTruncate.h"

#include <algorithm>

ZKString* ZKAudioProcessor::getParameterName(int32_t index) { return ""_zk; }

ZKString* ZKAudioProcessor::getParameterUnit(int32_t index) { return ""_zk; }

ZKString* ZKAudioProcessor::getParameterValueText(int32_t index, float value) {
    switch (getParameterType(index)) {
    case OnOffParameter: return value == 0 ? "No"_zk : "Yes"_zk;
    case ListParameter: {
        ZKList* values = getParameterValueList(index);
        const int32_t entry = ZKTruncate<int32_t>(value);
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
    for (int32_t index = 0; index < count && stream->readFloat(&value); ++index)
        setParameterValue(value, index);
}

// -- Observers
//
// An editor may give its storage to another processor while the audio thread still writes into the flags. So the flags
// live as long as somebody may write them, and the storage only points there.

void ZKAudioProcessor::addParameterObserver(ZKStorage* storage) {
    removeParameterObserver(storage);
    const int32_t count = std::max(0, getObservedParameterCount());
    auto flags = std::make_shared<ParameterFlags>(static_cast<size_t>(count));
    storage->removeAllElements();
    storage->setRefersToElements(true);
    storage->setElementSize(sizeof(ParameterFlags::value_type));
    storage->setCapacity(count);
    for (auto& flag : *flags)
        storage->addElement(&flag);
    _parameterObservers.change([&](std::vector<ParameterObserver>& observers) {
        observers.push_back({storage, std::move(flags)});
    });
}

void ZKAudioProcessor::removeParameterObserver(ZKStorage* storage) {
    const auto isIt = [storage](const ParameterObserver& observer) { return observer.storage == storage; };
    if (std::none_of(_parameterObservers.get().begin(), _parameterObservers.get().end(), isIt))
        return;
    storage->removeAllElements();
    _parameterObservers.change([&](std::vector<ParameterObserver>& observers) { std::erase_if(observers, isIt); });
}

bool ZKAudioProcessor::takeParameterChange(ZKStorage* flags, int32_t index) {
    if (index < 0 || index >= flags->getCount())
        return false;
    return flags->getElementAtIndex<ParameterFlags::value_type>(index)->exchange(false, std::memory_order_acquire);
}

void ZKAudioProcessor::notifyParameterObservers(int32_t index, bool flag) {
    const auto observers = _parameterObservers.read();
    for (const ParameterObserver& observer : *observers)
        if (index >= 0 && static_cast<size_t>(index) < observer.flags->size())
            (*observer.flags)[static_cast<size_t>(index)].store(flag, std::memory_order_release);
}
