#pragma once

#include "AudioPlugins/RTAS/ZKRTASEditor.h"
#include "AudioPlugins/RTAS/ZKRTASWrapper.h"

#include <memory>

/// An instance as the host sees it. Nothing that goes wrong here reaches the host: a call that fails does nothing.
class CTemplateProcessRTAS final : public PlugInProcess {
public:
    CTemplateProcessRTAS(PlugInHost* host, int32_t channelCount);

    int32_t initialize() override;
    void destroy() override;
    void render(const float* const* inputs, float* const* outputs, int32_t frameCount) override;

    int32_t getControlCount() override;
    uint32_t getControlId(int32_t control) override;
    const char* getControlNames(int32_t control) override;
    bool isControlAutomatable(int32_t control) override;
    double getControlValue(int32_t control) override;
    void setControlValue(int32_t control, double value) override;
    void getControlText(int32_t control, double value, char* text, int32_t size) override;

    int32_t getChunkSize(uint32_t id, int32_t* size) override;
    int32_t getChunk(uint32_t id, void* chunk, int32_t size) override;
    int32_t setChunk(uint32_t id, const void* chunk, int32_t size) override;

    void idle() override;
    void getEditorSize(int32_t* width, int32_t* height) override;
    bool openEditor(uintptr_t window) override;
    void closeEditor() override;
    void redrawEditor(int32_t left, int32_t top, int32_t right, int32_t bottom) override;

private:
    /// Control 1 is the bypass, which the host keeps. -1 for it, and for numbers that no control has.
    int32_t getParameterOf(int32_t control);

    PlugInHost* _host;
    int32_t _channelCount;
    ZKRTASWrapper _wrapper;
    std::shared_ptr<ZKRTASEditor> _editor; ///< whoever works with it lets it live meanwhile
    std::string _controlNames;
    ZKRef<ZKData> _state; ///< whose size the host was told last
};
