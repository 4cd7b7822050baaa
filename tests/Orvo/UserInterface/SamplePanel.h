#pragma once

#include "Orvo/UserInterface/OrvoUserInterface.h"
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Views/ZKAtomicRootView.h"
#include "ZKUserInterface/Windows/ZKHostedEditor.h"
#include "tests/Orvo/Engine/SampleInstrument.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <string>
#include <vector>

/// Two soundbanks, made once for all tests:
///
///     Beats     Riffs/{Deep, High, Middle}, Shakers/Soft/{One, Two}
///     Melodies  {Rise, Fall}
class SampleSoundbanks {
public:
    static const SampleSoundbanks& get();

    /// In the place of those that the user has.
    void registerAll() const;
    ZKFilePath* pathOf(const std::string& name) const;

private:
    SampleSoundbanks();

    TestFolder _folder;
};

/// The instrument's panel in the window of a host, on a desktop in memory.
///
///     panel.click(panel.find<ZKButton>("Setup"));
///     panel.idle();
class SamplePanel : public ZKAudioProcessorControllerDelegate, private platform::WindowHandler {
public:
    SamplePanel();
    ~SamplePanel() override;

    void open();
    void close();
    /// What a host does between the buffers: the panel hears what has changed in the instrument.
    void idle();
    /// The same with some sound in between.
    std::vector<float> play(int32_t frames = 2048);

    // -- Hands and eyes

    /// By what stands on it.
    template <class T = ZKButton>
    T* find(std::string_view title) const {
        return findViewWithTitle<T>(editor.getRootView(), title);
    }
    /// The first one of that class.
    template <class T>
    T* find() const {
        return findView<T>(editor.getRootView());
    }
    template <class T>
    static T* findView(ZKView* view) {
        if (auto* found = ZKCast<T>(view))
            return found;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (T* below = findView<T>(subview))
                return below;
        return nullptr;
    }
    static platform::PixelPoint placeOf(ZKView* view, float x, float y);
    static platform::PixelPoint middleOf(ZKView* view);
    void click(ZKView* view, int clickCount = 1);
    void selectTab(int32_t index);
    /// As the keys of the edit menu do, such as "ZKCut".
    void sendCommand(const char* name);
    void keep(const std::string& name) const;

    /// What the host has heard of the automation, as in "2 0.50 began".
    std::vector<std::string> gestures;

    // In the order in which they are needed.
    platform::MemoryWindowSystem desktop;
    ZKPoolScope pool;
    SampleProductFolder product;
    std::unique_ptr<ProductLook> look;
    SampleFileChooser files;
    SampleInstrument instrument;
    ZKRef<OVProcessorController> controller;
    ZKHostedEditor editor;

private:
    void processorControllerSetParameterValue(ZKAudioProcessorController* panel, float value, int32_t index,
                                              ZKActionPhase phase) override;
    bool handleInput(const platform::InputEvent&) override { return false; }

    std::unique_ptr<platform::Window> _window;
};
