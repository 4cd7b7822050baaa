/*
 * Loads a library, lets its entry point make an effect, and wraps a processor around the record
 * that comes back. Calls to the effect run through ask, mostly by way of send: an exception either
 * reaches a caller that holds ExpectedFailures, or is handed to handleFailure and replaced by a
 * zero value. Parameter indices are checked against the record at the time of the call, since the
 * effect may change its count. The effect's code lives in the library, so the effect is closed
 * before the library is let go.
 */
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Runtime/ZKThread.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <mutex>

ZK_DESCRIBE(ZKAudioVSTPlugIn);

namespace {

// From this version of the interface on, every effect sets its output.
constexpr int32_t replacingVersion = 2400;

VstEntryPoint findEntryPoint(const platform::Library& library) {
    for (const char* name : vstEntryPointNames)
        if (void* entryPoint = library.find(name))
            return reinterpret_cast<VstEntryPoint>(entryPoint);
    return nullptr;
}

// A library may hold several effects. Then the identifier ends with the number of one: "-" and eight digits.
uint32_t getNumberInLibrary(ZKString* identifier) {
    constexpr size_t digitCount = 8;
    const std::string_view text = identifier ? identifier->getCStringView() : std::string_view();
    // The last dash counts, so dashes earlier in the identifier do no harm: "my-effect-0000002a"
    // gives 42. "my-effect-2a" and "my-effect-0000002A" give 0, which stands for no particular
    // effect.
    const size_t dash = text.rfind('-');
    if (dash == std::string_view::npos)
        return 0;
    const std::string_view digits = text.substr(dash + 1);
    if (digits.size() != digitCount || digits.find_first_not_of("0123456789abcdef") != std::string_view::npos)
        return 0;
    uint32_t number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
    return number;
}

} // namespace

std::atomic<uint32_t> ZKAudioVSTPlugIn::_wantedEffect{0};

// -- Life

ZKAudioVSTPlugIn* ZKAudioVSTPlugIn::createWithPlugInDescription(ZKAudioPlugInDescription* description) {
    try {
        // Makes ask pass exceptions on while the effect is opened, so that they end in the catch
        // below and the caller gets null instead of a half-opened effect.
        const ExpectedFailures failures;
        return openPlugIn(description).autorelease();
    } catch (...) {
        ZKLog("%@ cannot be opened: %@", description->getTitle(), ZKGetCaughtException()->getReason());
        return nullptr;
    }
}

ZKRef<ZKAudioVSTPlugIn> ZKAudioVSTPlugIn::openPlugIn(ZKAudioPlugInDescription* description) {
    ZKAudioPlugInBinary* binary = description->getBinary();
    if (!binary || !binary->getIdentifier())
        return nullptr;
    platform::Library library = platform::Library::open(binary->getIdentifier()->getUTF8String());
    const VstEntryPoint entryPoint = findEntryPoint(library);
    if (!entryPoint)
        return nullptr;

    // Runs on each way out, also after a throw, but not before openEffect is done, which still
    // reads the number.
    const ZKScopeExit end([] { _wantedEffect = 0; });
    _wantedEffect = getNumberInLibrary(description->getIdentifier());
    AEffect* effect = entryPoint(hostCallback);
    if (!effect || effect->magic != AEffect::expectedMagic)
        return nullptr;

    ZKRef<ZKAudioVSTPlugIn> plugIn = ZKNew<ZKAudioVSTPlugIn>();
    // The plug-in owns the library before openEffect can throw, so releaseObjects can still close
    // the effect while its code is loaded.
    plugIn->_library = std::move(library);
    plugIn->setPlugInDescription(description);
    plugIn->openEffect(effect);
    return plugIn;
}

void ZKAudioVSTPlugIn::openEffect(AEffect* effect) {
    // Has to come first, because send answers 0 as long as there is no effect.
    _effect = effect;
    _vstVersion = static_cast<int32_t>(send(effGetVstVersion));
    // An effect of version 2300 that was picked by number and has the flag counts as replacing;
    // without a number it does not, whatever its flag says.
    _alwaysReplaces = _vstVersion >= replacingVersion || (_wantedEffect != 0 && hasFlag(effFlagsCanReplacing));
    // A negative count would become a huge size in the cast.
    const auto parameterCount = static_cast<size_t>(std::max(effect->numParams, 0));
    // Atomics can be neither copied nor moved, so the vector is built at its full size and then
    // taken over as a whole.
    _movements = std::vector<std::atomic<Movement>>(parameterCount);
    // Stored before effOpen, as the effect may already call its host while it opens.
    effect->resvd1 = reinterpret_cast<intptr_t>(this);
    effect->resvd2 = 0;
    send(effOpen);
}

void ZKAudioVSTPlugIn::initObject() {
    Inherited::initObject();
    joinIdling();
}

void ZKAudioVSTPlugIn::releaseObjects() {
    if (_effect) {
        const std::lock_guard guard(ZKAudioVSTPlugInLock());
        // Under ExpectedFailures send throws, and the steps after this block must still run.
        try {
            send(effClose);
        } catch (...) { // it is on its way out, whatever it throws
            handleFailure();
        }
        _effect = nullptr;
    }
    _library = {};
    leaveIdling();
    Inherited::releaseObjects();
}

// Guards may nest, hence counters: when an inner one ends, the depth falls from 2 to 1 and the
// outer one still holds. Each thread has its own, so a guard changes nothing for the others.
constinit thread_local int32_t ZKAudioVSTPlugIn::ExpectedFailures::_depth = 0;
constinit thread_local int32_t ZKAudioVSTPlugIn::OwnCall::_depth = 0;
// A plain flag: the first Rendering that ends clears it, so they must not be nested on a thread.
constinit thread_local bool ZKAudioVSTPlugIn::Rendering::_isRunning = false;

// The substitute is a value-initialized result of the same type: 0 for numbers, nothing for void.
template <class Ask>
auto ZKAudioVSTPlugIn::ask(Ask&& ask) const {
    try {
        return ask();
    } catch (...) {
        if (ExpectedFailures::areExpected())
            throw;
        handleFailure();
        return decltype(ask())();
    }
}

// In the log it stands once: some fail again and again.
void ZKAudioVSTPlugIn::handleFailure() const {
    // The thread is checked first, so a failure on another thread does not use up the one log
    // entry. Must be called from within a catch block, as the reason comes from the exception
    // being handled.
    if (ZKThread::getCurrentThread()->isMainThread() && !std::exchange(_isFailureLogged, true))
        ZKLog("An effect has failed: %@", ZKGetCaughtException()->getReason());
}

intptr_t ZKAudioVSTPlugIn::send(int32_t opcode, int32_t index, intptr_t value, void* pointer, float opt) const {
    if (!_effect)
        return 0;
    // Optional, so that the mark can be left out and yet last until the call returns. Idling and
    // keys go unmarked, because what the effect changes then may come from the user.
    std::optional<OwnCall> call;
    const bool bringsInput = opcode == effEditIdle || opcode == effEditKeyDown || opcode == effEditKeyUp;
    if (!bringsInput)
        call.emplace();
    return ask([&] { return _effect->dispatcher(_effect, opcode, index, value, pointer, opt); });
}

ZKString* ZKAudioVSTPlugIn::askForText(int32_t opcode, int32_t index) const {
    // Starts zeroed, so an effect that fails or writes nothing gives an empty text. The last byte
    // is set again later, in case the effect has filled the array without an end.
    std::array<char, 256> text{};
    send(opcode, index, 0, text.data());
    text.back() = 0;
    return createText(text.data());
}

// An effect may have fewer parameters than when its window was opened.
ZKString* ZKAudioVSTPlugIn::askForParameterText(int32_t opcode, int32_t index) const {
    ZKAssert(_effect);
    // With 10 parameters, index 10 gets an empty text and the effect is not asked.
    return index >= 0 && index < _effect->numParams ? askForText(opcode, index) : ""_zk;
}

ZKString* ZKAudioVSTPlugIn::createText(const char* bytes) {
    ZKString* text = ZKString::createWithUTF8String(bytes);
    // Text that was UTF-8 comes back unchanged. An "é" in code page 1252 is the single byte E9,
    // which is not valid UTF-8 by itself, so that text is read the other way.
    return text->getUTF8String() == bytes ? text : ZKString::createWithCString(bytes);
}

bool ZKAudioVSTPlugIn::hasFlag(int32_t flag) const { return _effect && (_effect->flags & flag); }

// -- What it is

ZKString* ZKAudioVSTPlugIn::getName() {
    ZKAudioPlugInDescription* description = getPlugInDescription();
    ZKAssert(description);
    return description->getTitle();
}

ZKString* ZKAudioVSTPlugIn::getVendorString() {
    std::array<char, 256> text{};
    const bool isTold = send(effGetVendorString, 0, 0, text.data()) != 0;
    text.back() = 0;
    // The effect must both answer other than 0 and write something; otherwise there is no vendor.
    return isTold && text.front() ? createText(text.data()) : nullptr;
}

ZKString* ZKAudioVSTPlugIn::getEditorControllerClassName() { return "ZKAudioProcessorVSTController"_zk; }

ZKFilePath* ZKAudioVSTPlugIn::getBinaryFilePath() {
    ZKAudioPlugInDescription* description = getPlugInDescription();
    ZKAssertNamed(description, "desc != 0");
    ZKAudioPlugInBinary* binary = description->getBinary();
    ZKAssertNamed(binary, "binary != 0");
    return ZKFilePath::createWithPosixPath(binary->getIdentifier());
}

// -- Parameters

int32_t ZKAudioVSTPlugIn::getParameterCount() {
    ZKAssert(_effect);
    return _effect->numParams;
}

void ZKAudioVSTPlugIn::setParameterValue(float value, int32_t index) {
    ZKAssert(_effect);
    if (std::isnan(value) || index < 0 || index >= _effect->numParams)
        return;
    // The base class gets the value as it came, while the effect gets it clamped: 1.3 arrives
    // there as 1.0.
    Inherited::setParameterValue(value, index);
    setEffectParameter(value, index);
}

// Files and MIDI devices may bring anything.
void ZKAudioVSTPlugIn::setEffectParameter(float value, int32_t index) {
    // This call goes around send, so it has to set the mark itself. The index is not checked here;
    // that is up to the caller.
    const OwnCall call;
    // std::clamp would let NaN through, as comparisons with it are false.
    if (!std::isnan(value))
        ask([&] { _effect->setParameter(_effect, index, std::clamp(value, 0.0f, 1.0f)); });
}

float ZKAudioVSTPlugIn::getParameterValue(int32_t index) {
    ZKAssert(_effect);
    return index >= 0 && index < _effect->numParams ? ask([&] { return _effect->getParameter(_effect, index); }) : 0;
}

ZKString* ZKAudioVSTPlugIn::getParameterName(int32_t index) { return askForParameterText(effGetParamName, index); }

ZKString* ZKAudioVSTPlugIn::getParameterUnit(int32_t index) { return askForParameterText(effGetParamLabel, index); }

ZKString* ZKAudioVSTPlugIn::getParameterCurrentValueText(int32_t index) {
    return askForParameterText(effGetParamDisplay, index);
}

// A missing effect or a failed answer counts as not automatable.
bool ZKAudioVSTPlugIn::isParameterAutomatable(int32_t index) { return send(effCanBeAutomated, index) != 0; }
