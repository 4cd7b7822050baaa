#include "Platform/Clock.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInActivation.h"
#include "ZKAudio/PlugIns/ZKAudioVSTHostApplication.h"
#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKTimerService.h"

#include <mutex>
#include <vector>

// The editor that an effect brings along, in a window of ours.

namespace {

constexpr double idleInterval = 0.075;
// For an editor that does not tell its size.
constexpr float usualEditorSize = 600;

ZKSize getSizeInWindow(int32_t width, int32_t height) {
    return ZKAudioVSTHostApplication::get()->getSizeInWindow({static_cast<float>(width), static_cast<float>(height)});
}

struct LivePlugIns {
    std::vector<ZKAudioVSTPlugIn*> all;
    ZKRepeatingCall idling;
};

LivePlugIns& getLivePlugIns() {
    static LivePlugIns& plugIns = *new LivePlugIns;
    return plugIns;
}

} // namespace

// -- Idling

ZKLock& ZKAudioVSTPlugIn::ZKAudioVSTPlugInLock() {
    static ZKLock* const lock = ZKNew<ZKLock>().detach();
    return *lock;
}

void ZKAudioVSTPlugIn::joinIdling() {
    const std::lock_guard guard(ZKAudioVSTPlugInLock());
    LivePlugIns& plugIns = getLivePlugIns();
    plugIns.all.push_back(this);
    if (!plugIns.idling.isRunning())
        plugIns.idling.start(idleInterval, idleEditors);
}

void ZKAudioVSTPlugIn::leaveIdling() {
    const std::lock_guard guard(ZKAudioVSTPlugInLock());
    LivePlugIns& plugIns = getLivePlugIns();
    std::erase(plugIns.all, this);
    if (plugIns.all.empty())
        plugIns.idling.stop();
}

// Who has the lock may be held, too: an editor that waits for the thread that has crashed. All is saved by now.
void ZKAudioVSTPlugIn::findCrashedEffect() {
    constexpr double beginning = 10; // seconds
    constexpr platform::Milliseconds longestBuffer{200};
    for (ZKAudioVSTPlugIn* plugIn : getLivePlugIns().all) {
        const int64_t frames = plugIn->_processedFrames;
        if (!plugIn->_isProcessing || static_cast<double>(frames) > beginning * plugIn->getSampleRate())
            continue;
        platform::sleepFor(longestBuffer);
        if (plugIn->_isProcessing && plugIn->_processedFrames == frames)
            ZKAudioPlugInActivation::blame(plugIn->getPlugInDescription());
    }
}

void ZKAudioVSTPlugIn::idleEditors() {
    if (!ZKAudioVSTPlugInLock().tryLock())
        return; // an effect is being opened or closed: there is a next time
    const std::lock_guard guard(ZKAudioVSTPlugInLock(), std::adopt_lock);
    const std::vector<ZKAudioVSTPlugIn*>& plugIns = getLivePlugIns().all;
    for (size_t index = 0; index < plugIns.size(); ++index) // an editor may make effects, or let some go
        plugIns[index]->idle();
}

void ZKAudioVSTPlugIn::idle() {
    tellWhetherItFails();
    if (const WantedSize size = _wantedSize.exchange({}); size.width > 0 && size.height > 0)
        resizeEditor(size.width, size.height);
    if (_isRedrawWanted.exchange(false))
        ZKAudioVSTHostApplication::get()->redrawEditor(this);
    if (_isEditorOpen && ZKAudioVSTHostApplication::get()->canEditorWork(this))
        send(effEditIdle);
}

// -- The editor

bool ZKAudioVSTPlugIn::hasEditor() {
    ZKAssert(_effect);
    if (!_hasEditor)
        _hasEditor = hasFlag(effFlagsHasEditor) && askForEditorFrame();
    return *_hasEditor;
}

bool ZKAudioVSTPlugIn::askForEditorFrame() {
    ERect* rect = nullptr;
    if (!send(effEditGetRect, 0, 0, &rect) || !rect)
        return false;
    const ZKSize size = getSizeInWindow(rect->right - rect->left, rect->bottom - rect->top);
    const auto limit = [](float side) { return side > 1 ? side : usualEditorSize; };
    _editorFrame = {static_cast<float>(rect->left), static_cast<float>(rect->top), limit(size.width),
                    limit(size.height)};
    return true;
}

ZKRect ZKAudioVSTPlugIn::getEditorFrame() {
    ZKAssert(hasEditor());
    return _editorFrame;
}

void ZKAudioVSTPlugIn::openEditor(uintptr_t parentWindow) {
    ZKAssert(_effect);
    ZKAssert(hasEditor());
    const std::lock_guard guard(ZKAudioVSTPlugInLock());
    _touchedParameter = -1;
    _wantedSize = WantedSize{};
    send(effEditOpen, 0, 0, reinterpret_cast<void*>(parentWindow)); // some throw here, and work all the same
    _isEditorOpen = true;
    ERect* rect = nullptr;
    send(effEditGetRect, 0, 0, &rect);
    if (!rect)
        return;
    const ZKSize size = getSizeInWindow(rect->right - rect->left, rect->bottom - rect->top);
    if (size.width > 0)
        _editorFrame.width = size.width;
    if (size.height > 0)
        _editorFrame.height = size.height;
}

void ZKAudioVSTPlugIn::closeEditor() {
    ZKAssert(_effect);
    ZKAssert(hasEditor());
    const std::lock_guard guard(ZKAudioVSTPlugInLock());
    if (std::exchange(_isEditorOpen, false))
        send(effEditClose);
}

bool ZKAudioVSTPlugIn::editorKeyDown(int32_t character, int32_t virtualKey, float modifiers) {
    return sendKey(effEditKeyDown, character, virtualKey, modifiers);
}

bool ZKAudioVSTPlugIn::editorKeyUp(int32_t character, int32_t virtualKey, float modifiers) {
    return sendKey(effEditKeyUp, character, virtualKey, modifiers);
}

bool ZKAudioVSTPlugIn::sendKey(int32_t opcode, int32_t character, int32_t virtualKey, float modifiers) {
    const std::lock_guard guard(ZKAudioVSTPlugInLock());
    const ZKScopeExit end([this] { _isTakingKey = false; });
    _isTakingKey = true;
    return _isEditorOpen && send(opcode, character, virtualKey, nullptr, modifiers) != 0;
}

// While it opens, an editor need not ask: whoever opens it looks at its frame afterwards.
bool ZKAudioVSTPlugIn::resizeEditor(int32_t width, int32_t height) {
    if (!_isEditorOpen || _isResizingEditor)
        return false;
    _isResizingEditor = true; // some effects ask again when their window has changed
    const ZKScopeExit end([this] { _isResizingEditor = false; });
    const ZKSize size = getSizeInWindow(width, height);
    const ZKSize growth{size.width - _editorFrame.width, size.height - _editorFrame.height};
    if (!ZKAudioVSTHostApplication::get()->growEditor(this, growth))
        return false;
    _editorFrame.width = size.width;
    _editorFrame.height = size.height;
    return true;
}
