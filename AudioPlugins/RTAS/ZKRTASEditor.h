#pragma once

#include "ZKAudio/UserInterface/ZKAudioProcessorControllerDelegate.h"
#include "ZKUserInterface/Windows/ZKHostedEditor.h"

#include <atomic>
#include <memory>

class PlugInHost;
class ZKAudioProcessorController;
class ZKRTASWrapper;

/// The editor of one instance, in a window of the host: the view of the controller that the processor names. What the
/// user does to parameters goes to the host, which records it and brings it to the processor.
class ZKRTASEditor final : public std::enable_shared_from_this<ZKRTASEditor>,
                           private ZKAudioProcessorControllerDelegate {
public:
    ZKRTASEditor(ZKRTASWrapper& wrapper, PlugInHost* host) : _wrapper(wrapper), _host(host) {}
    ~ZKRTASEditor() override { close(); }
    ZKRTASEditor(const ZKRTASEditor&) = delete;
    ZKRTASEditor& operator=(const ZKRTASEditor&) = delete;

    /// Nothing for a processor without an editor.
    ZKSize getSize();
    bool open(uintptr_t window);
    void close();
    bool isOpen() const { return _window.isOpen(); }
    void idle();
    /// The host has changed something that it may show. Any thread.
    void redrawWhenIdle() { _needsDisplay = true; }
    void displayRect(ZKRect rect) { _window.displayRect(rect); }

private:
    ZKAudioProcessorController* getController();
    void processorControllerSetParameterValue(ZKAudioProcessorController* controller, float value, int32_t index,
                                              ZKActionPhase phase) override;

    ZKRTASWrapper& _wrapper;
    PlugInHost* _host;
    ZKRef<ZKAudioProcessorController> _controller; ///< from the question for its size on
    ZKHostedEditor _window;
    std::atomic<bool> _needsDisplay{false};
};
