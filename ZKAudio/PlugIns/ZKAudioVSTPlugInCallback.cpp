#include "ZKAudio/PlugIns/ZKAudioVSTHostApplication.h"
#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/Runtime/ZKThread.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// What effects ask of their host.

namespace {

constexpr int32_t hostVersion = 2400;
constexpr int32_t offlineLevel = 4;
constexpr int32_t english = 1;
// What effects have room for.
constexpr size_t greatestTextLength = 63;
constexpr size_t greatestPathLength = 519;

bool canDo(std::string_view text) {
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"sendVstMidiEvent", "sendVstEvents", "shellCategory", "supplyIdle",
                                                "sizeWindow"},
        [text](std::string_view ability) { return text.find(ability) != std::string_view::npos; });
}

// -- About the application

ZKString* getInfo(ZKString* key) { return ZKAudioVSTHostApplication::get()->getInfo(key); }

intptr_t tellInfo(ZKString* key, void* buffer) {
    ZKString* text = getInfo(key);
    const std::string_view chars = text ? text->getCStringView().substr(0, greatestTextLength) : std::string_view();
    *std::ranges::copy(chars, static_cast<char*>(buffer)).out = 0;
    return 1;
}

// "1.5.1.2" is 0x010501.
intptr_t getVendorVersion() {
    ZKString* text = getInfo("ZKVersionInfo"_zk);
    ZKList* numbers = text ? text->getComponentsSeparatedByString("."_zk) : nullptr;
    intptr_t version = 0;
    for (int32_t index = 0; index < 3; ++index) {
        const bool isThere = numbers && index < numbers->getCount();
        version = version << 8 | (isThere ? numbers->getObjectAtIndex<ZKString>(index)->getIntValue() & 0xFF : 0);
    }
    return version;
}

} // namespace

// Effects ask on any thread, most of it while they process a buffer: those answers neither wait nor allocate.
intptr_t ZKAudioVSTPlugIn::hostCallback(AEffect* effect, int32_t opcode, int32_t index, intptr_t value, void* pointer,
                                        float opt) noexcept {
    auto* plugIn = effect ? reinterpret_cast<ZKAudioVSTPlugIn*>(effect->resvd1) : nullptr;
    switch (opcode) {
    case audioMasterVersion: return hostVersion;
    case audioMasterCurrentId: return _wantedEffect;
    case audioMasterIdle: return 1;
    case audioMasterGetTime: return reinterpret_cast<intptr_t>(getTimeInfo(plugIn));
    case audioMasterCanDo: return pointer && canDo(static_cast<const char*>(pointer));
    case audioMasterGetLanguage: return english;
    case audioMasterGetVendorString: return ZKEnter([&] { return tellInfo("ZKVendorInfo"_zk, pointer); });
    case audioMasterGetProductString: return ZKEnter([&] { return tellInfo("ZKTitleInfo"_zk, pointer); });
    case audioMasterGetVendorVersion: return ZKEnter(getVendorVersion);
    case audioMasterNeedIdle:
        if (plugIn)
            plugIn->answerForEditor(opcode, index, value);
        return 1;
    default: return plugIn ? plugIn->answer(opcode, index, value) : 0;
    }
}

// What only a finished effect can ask.
intptr_t ZKAudioVSTPlugIn::answer(int32_t opcode, int32_t index, intptr_t value) {
    switch (opcode) {
    case audioMasterPinConnected: // answers whether it is not
        return index >= (value == 0 ? getInputChannelCount() : getOutputChannelCount());
    case audioMasterGetSampleRate: send(effSetSampleRate, 0, 0, nullptr, static_cast<float>(getSampleRate())); return 0;
    case audioMasterGetBlockSize: send(effSetBlockSize, 0, getBufferSize()); return 0;
    case audioMasterGetCurrentProcessLevel: return isOffline() ? offlineLevel : 0;
    case audioMasterGetDirectory: return ZKEnter([this] { return reinterpret_cast<intptr_t>(tellDirectory()); });
    case audioMasterAutomate: noteMovement(index); return 0;
    case audioMasterBeginEdit:
        _touchedParameter = std::max(index, 0);
        _tellsTouch = true;
        return 0;
    case audioMasterEndEdit:
        _touchedParameter = -1;
        _hasMovementEnded = true;
        return 0;
    case audioMasterUpdateDisplay:
        for (int32_t parameter = 0; parameter < _effect->numParams; ++parameter)
            noteMovement(parameter); // a preset, say, of whose values it tells no more
        if (!OwnCall::isRunning() && !Rendering::isRunning())
            _hasDisplayChanged = true;
        return answerForEditor(opcode, index, value);
    case audioMasterSizeWindow: return answerForEditor(opcode, index, value);
    default: return 0;
    }
}

// Some effects have a thread of their own for their editors. What says most of the user stays.
void ZKAudioVSTPlugIn::noteMovement(int32_t index) {
    if (OwnCall::isRunning() || index < 0 || static_cast<size_t>(index) >= _movements.size())
        return;
    const int32_t touched = _touchedParameter;
    const bool isRendered = Rendering::isRunning();
    Movement noted = isRendered ? Movement::Rendered : Movement::Reported;
    if (_isTakingKey || touched == index || (touched >= 0 && !isRendered))
        noted = Movement::Touched;
    else if (isRendered && _tellsTouch)
        noted = Movement::Along;
    std::atomic<Movement>& movement = _movements[static_cast<size_t>(index)];
    for (Movement present = movement; present < noted && !movement.compare_exchange_weak(present, noted);) {
    }
}

ZKAudioVSTPlugIn::Movement ZKAudioVSTPlugIn::takeMovementOfParameter(int32_t index) {
    const auto place = static_cast<size_t>(index);
    return place < _movements.size() ? _movements[place].exchange(Movement::None) : Movement::None;
}

// The whole path of the library, with the separators that effects expect.
const char* ZKAudioVSTPlugIn::tellDirectory() {
    _directory = getBinaryFilePath()->getPosixPath()->getUTF8String().substr(0, greatestPathLength);
    std::ranges::replace(_directory, '/', '\\');
    return _directory.c_str();
}

// Windows are the main thread's: it does soon what an editor with a thread of its own asks for.
intptr_t ZKAudioVSTPlugIn::answerForEditor(int32_t opcode, int32_t index, intptr_t value) {
    if (!ZKThread::getCurrentThread()->isMainThread()) {
        if (opcode == audioMasterSizeWindow)
            _wantedSize = WantedSize{index, static_cast<int32_t>(value)};
        else if (opcode == audioMasterUpdateDisplay)
            _isRedrawWanted = true;
        return opcode == audioMasterSizeWindow;
    }
    return ZKEnter([&]() -> intptr_t {
        ZKAudioVSTHostApplication& application = *ZKAudioVSTHostApplication::get();
        switch (opcode) {
        case audioMasterSizeWindow: return resizeEditor(index, static_cast<int32_t>(value));
        case audioMasterUpdateDisplay: application.redrawEditor(this); return 0;
        default:
            if (application.canEditorWork(this))
                send(effEditIdle);
            return 0;
        }
    });
}
