/*
 * Translates the calls of a host into calls on a wrapper, which drives the audio processor, and on
 * an editor. Calls that set up, end, store or show the instance go through `enterToEdit`, while
 * rendering and controls do without its lock. A saved chunk is a header, whose first four bytes
 * tell the whole size, followed by the state of the processor. `initialize` has to come first,
 * because until then there is no processor and the bypass is the sole control.
 */
#include "AudioPlugins/RTAS/CTemplateProcessRTAS.h"

#include "AudioPlugins/RTAS/CTemplateGroup.h"
#include "AudioPlugins/RTAS/ZKEditingLock.h"
#include "AudioPlugins/RTAS/ZKPlugInProduct.h"
#include "Platform/UserInterface/WindowSystem.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

constexpr int32_t bypassControl = 1;
constexpr int32_t firstParameterControl = 2;
constexpr int32_t done = 0;
constexpr int32_t unknownChunk = -1;
constexpr int32_t noState = -2;
constexpr int32_t unusableSampleRate = -3;

// The first field of a chunk is its whole size, the least byte first.
void writeSize(std::byte* chunk, int32_t size) {
    // A size of 300, which is 0x12C, becomes the bytes 2C 01 00 00.
    for (int32_t index = 0; index < 4; ++index)
        chunk[index] = static_cast<std::byte>(static_cast<uint32_t>(size) >> 8 * index);
}

int32_t readSize(const std::byte* chunk) {
    uint32_t size = 0;
    for (int32_t index = 0; index < 4; ++index)
        size |= std::to_integer<uint32_t>(chunk[index]) << 8 * index;
    // A set highest bit makes the result negative, which `setChunk` treats like any other size
    // below that of the header.
    return static_cast<int32_t>(size);
}

// The lock is taken before `ZKEnter` and let go after it. It belongs to the process and not to the
// instance, so the work may even delete the instance, as `destroy` does.
template <class Work>
auto enterToEdit(Work&& work) {
    const std::lock_guard turn(ZKGetEditingLock());
    return ZKEnter(work);
}

} // namespace

// The editor keeps a reference to `_wrapper`, which therefore has to be declared, and so made,
// before it.
CTemplateProcessRTAS::CTemplateProcessRTAS(PlugInHost* host, int32_t channelCount)
    : _host(host), _channelCount(channelCount), _wrapper(host),
      _editor(std::make_shared<ZKRTASEditor>(_wrapper, host)) {}

int32_t CTemplateProcessRTAS::initialize() {
    const double sampleRate = _host->getSampleRate();
    // Turns away NaN and infinity as well as 0 and less, since the wrapper later divides by this
    // rate.
    if (!std::isfinite(sampleRate) || sampleRate <= 0)
        return unusableSampleRate;
    enterToEdit([&] { _wrapper.createProcessor(_channelCount, sampleRate); });
    // Success is judged by a processor that exists and runs, not by how the call above ended.
    return _wrapper.getProcessor() && _wrapper.getProcessor()->isRunning() ? done : CTemplateGroup::outOfMemory;
}

void CTemplateProcessRTAS::destroy() {
    enterToEdit([this] {
        // Closing may release a held parameter through the wrapper and the host, so it comes while
        // the instance is whole. An `idle` further up the stack may keep the editor longer than
        // the instance; its destructor then finds no controller and leaves the wrapper alone.
        _editor->close();
        delete this;
    });
}

void CTemplateProcessRTAS::render(const float* const* inputs, float* const* outputs, int32_t frameCount) {
    _wrapper.render(inputs, outputs, frameCount);
}

// -- Controls

int32_t CTemplateProcessRTAS::getParameterOf(int32_t control) {
    // Control 2 is parameter 0. With 10 parameters, the controls 2 to 11 pass the test below.
    const int32_t parameter = control - firstParameterControl;
    const bool isParameter =
        _wrapper.getProcessor() && parameter >= 0 && parameter < _wrapper.getProcessor()->getParameterCount();
    return isParameter ? parameter : -1;
}

int32_t CTemplateProcessRTAS::getControlCount() {
    // The number of the bypass also serves as its count: 10 parameters make 11 controls.
    return bypassControl + (_wrapper.getProcessor() ? _wrapper.getProcessor()->getParameterCount() : 0);
}

uint32_t CTemplateProcessRTAS::getControlId(int32_t control) {
    const int32_t parameter = getParameterOf(control);
    if (parameter < 0)
        return control == bypassControl ? plugInCode("bypa") : 0;
    // The last two letters count in base 26: parameter 0 is "ctaa", 27 is "ctbb" and 675 is
    // "ctzz". The id hangs on the index alone, so a parameter inserted before others shifts their
    // ids.
    return plugInCode("ct\0\0") | static_cast<uint32_t>('a' + parameter / 26) << 8 |
           static_cast<uint32_t>('a' + parameter % 26);
}

const char* CTemplateProcessRTAS::getControlNames(int32_t control) {
    const int32_t parameter = getParameterOf(control);
    if (parameter < 0)
        return control == bypassControl ? "Master Bypass\nMastrByp\nMByp\nByp" : "";
    // Kept in a member so that the pointer outlives this call; the next question for a parameter's
    // name replaces the text.
    _controlNames = ZKEnter([&] { return _wrapper.getParameterName(parameter); });
    return _controlNames.c_str();
}

bool CTemplateProcessRTAS::isControlAutomatable(int32_t control) {
    const int32_t parameter = getParameterOf(control);
    return parameter < 0 ? control == bypassControl : _wrapper.getProcessor()->isParameterAutomatable(parameter);
}

double CTemplateProcessRTAS::getControlValue(int32_t control) {
    const int32_t parameter = getParameterOf(control);
    return parameter < 0 ? _host->isBypassed() : _wrapper.getParameterValue(parameter);
}

// Hosts move controls from the audio thread, too.
void CTemplateProcessRTAS::setControlValue(int32_t control, double value) {
    const int32_t parameter = getParameterOf(control);
    // A value for the bypass is dropped; rendering takes the bypass over from the host instead.
    if (parameter < 0)
        return;
    _wrapper.setParameterValue(parameter, value);
    // This raises an atomic flag and draws nothing, so the audio thread may do it.
    _editor->redrawWhenIdle();
}

void CTemplateProcessRTAS::getControlText(int32_t control, double value, char* text, int32_t size) {
    if (size < 1)
        return;
    const int32_t parameter = getParameterOf(control);
    const std::string whole = parameter < 0 ? std::string(value < 0.5 ? "Off" : "On")
                                            : ZKEnter([&] { return _wrapper.getParameterValueText(parameter, value); });
    // One byte is set aside for the ending zero: with room for 4 bytes "Off" fits, with room for 3
    // it becomes "Of".
    const size_t length = std::min(whole.size(), static_cast<size_t>(size) - 1);
    std::memcpy(text, whole.data(), length);
    text[length] = 0;
}

// -- State

int32_t CTemplateProcessRTAS::getChunkSize(uint32_t id, int32_t* size) {
    if (id != CTemplateGroup::productId)
        return unknownChunk;
    // Kept for `getChunk`, which falls back on it when a newer state doesn't fit the room that
    // this size has led to.
    _state = enterToEdit([this] { return _wrapper.getState(); });
    if (!_state)
        return noState;
    *size = chunkHeaderSize + _state->getLength();
    return done;
}

// The state may have grown since the host was told its size: then it gets the one that it has made room for.
int32_t CTemplateProcessRTAS::getChunk(uint32_t id, void* chunk, int32_t size) {
    if (id != CTemplateGroup::productId)
        return unknownChunk;
    // A chunk of 156 bytes has room for a state of 100. A size below that of the header leaves a
    // negative room, in which nothing fits.
    const auto fits = [=](ZKData* state) { return state && state->getLength() <= size - chunkHeaderSize; };
    ZKRef<ZKData> state = enterToEdit([this] { return _wrapper.getState(); });
    if (!fits(state))
        state = _state;
    if (!fits(state))
        return noState;
    const int32_t length = state->getLength();
    auto* const bytes = static_cast<std::byte*>(chunk);
    writeSize(bytes, chunkHeaderSize + length);
    if (length > 0)
        std::memcpy(bytes + chunkHeaderSize, ZKLockedBytes(state).data(), static_cast<size_t>(length));
    return done;
}

// A full disk or a power failure may have cut the chunk short, or put zeros at its beginning. The processor gets what
// is there, which it won't read: it can keep that, and tell the user.
int32_t CTemplateProcessRTAS::setChunk(uint32_t id, const void* chunk, int32_t size) {
    if (id != CTemplateGroup::productId)
        return unknownChunk;
    const auto* const bytes = static_cast<const std::byte*>(chunk);
    // A header alone, as an empty state produces it, leaves the processor as it is and still
    // counts as success.
    if (size <= chunkHeaderSize)
        return done;
    const int32_t told = readSize(bytes);
    // A told size below 56, such as 0 from zeros, shows that the header is no good, so the bytes
    // are passed on from the very first. Otherwise the smaller size counts: told 156 with 100
    // there passes 44 bytes, told 156 with 200 there passes 100.
    if (told < chunkHeaderSize)
        enterToEdit([&] { _wrapper.setState(bytes, size); });
    else
        enterToEdit([&] { _wrapper.setState(bytes + chunkHeaderSize, std::min(told, size) - chunkHeaderSize); });
    return done;
}

// -- Editor

// The host may take this instance away while the editor waits for the user.
void CTemplateProcessRTAS::idle() {
    enterToEdit([this] {
        // This copy keeps the editor alive if the instance is deleted in between, which is why the
        // last call goes through it and not through `_editor`.
        const std::shared_ptr<ZKRTASEditor> editor = _editor;
        ZKPlugInProduct::getProduct()->idle(_wrapper.getProcessor());
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        editor->idle();
    });
}

void CTemplateProcessRTAS::getEditorSize(int32_t* width, int32_t* height) {
    const ZKSize size = enterToEdit([this] { return _editor->getSize(); });
    const platform::PixelPoint dots = platform::WindowSystem::currentScale().toDots(
        platform::PixelPoint{static_cast<int>(size.width), static_cast<int>(size.height)});
    *width = dots.x;
    *height = dots.y;
}

bool CTemplateProcessRTAS::openEditor(uintptr_t window) {
    // An editor that is already open answers true without a second window.
    return enterToEdit([&] { return _editor->isOpen() || _editor->open(window); });
}

void CTemplateProcessRTAS::closeEditor() {
    enterToEdit([this] { _editor->close(); });
}

void CTemplateProcessRTAS::redrawEditor(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    const platform::ScreenScale scale = platform::WindowSystem::currentScale();
    const platform::PixelPoint first = scale.toPixels(platform::PixelPoint{left, top});
    // The right and bottom edges lie just outside the area, so the last dot inside is converted
    // and the 1 is added back in pixels. At one dot per pixel, 10 to 20 gives the pixels 10 to 19,
    // a width of 10.
    const platform::PixelPoint last = scale.toPixels(platform::PixelPoint{right - 1, bottom - 1});
    const auto toFloat = [](int value) { return static_cast<float>(value); };
    enterToEdit([&] {
        _editor->displayRect(
            {toFloat(first.x), toFloat(first.y), toFloat(last.x - first.x + 1), toFloat(last.y - first.y + 1)});
    });
}
