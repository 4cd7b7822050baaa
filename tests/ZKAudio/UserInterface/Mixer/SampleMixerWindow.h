#pragma once

#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/UserInterface/ZKAudioUserInterface.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "tests/ZKAudio/Mixer/SampleMixer.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <memory>

/// A sound card with four inputs and four outputs, which plays when it is told to.
class SampleSoundCard : public ZKAudioNullDevice {
    ZK_OBJECT(SampleSoundCard, ZKAudioNullDevice)
public:
    int32_t getMaximumInputChannelCount() override { return 4; }
    int32_t getMaximumOutputChannelCount() override { return 4; }
    bool isOffline() override { return false; }
    void processDeviceBuffer() override;
    /// Of the last buffer.
    float getOutput(int32_t channel) const { return _deviceOutputBuffers[channel][0]; }

    float input = 0; ///< what all inputs hear
};

/// An effect or an instrument, which adds the value of its first parameter to what it gets.
class SamplePlugIn : public SampleProcessor {
    ZK_OBJECT(SamplePlugIn, SampleProcessor)
public:
    SamplePlugIn() { _canProcessInPlace = true; }
    ZKString* getName() override { return "Sample"_zk; }
};

/// The mixer's window on a desktop in memory, with a mixer that plays through a sound card.
///
///     window.addTrack("Bass", 0.5f);
///     window.show();
///     window.click(window.find(0, "Mute"));
class SampleMixerWindow {
public:
    SampleMixerWindow();
    ~SampleMixerWindow();

    /// Plays a constant level.
    ZKAudioMixerTrack* addTrack(const char* title, float level = 0, int32_t type = ZKAudioMixerAudioTrack,
                                int32_t channelFormat = ZKAudioStereo);
    /// A SamplePlugIn, which the menus offer from now on.
    ZKAudioPlugInDescription* addPlugIn(const char* title, int32_t type, int32_t input, int32_t output);
    void show();
    /// What follows every event.
    void finishEvent();
    /// Plays some buffers, and lets the meters and the flags of the equalizers be read.
    void play();
    void passTime(double seconds);

    // -- Hands and eyes

    ZKView* getStripsView() const;
    ZKView* getStrip(int32_t index) const;
    ZKView* getMasterStrip() const;
    /// By its tool tip.
    ZKControl* find(ZKView* view, std::string_view toolTip) const;
    ZKControl* find(int32_t strip, std::string_view toolTip) const { return find(getStrip(strip), toolTip); }
    /// All of that class below the view, in the order in which they are drawn.
    template <class T>
    static std::vector<T*> findAll(ZKView* view) {
        std::vector<T*> found;
        if (auto* it = ZKCast<T>(view))
            found.push_back(it);
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            for (T* below : findAll<T>(subview))
                found.push_back(below);
        return found;
    }
    static platform::PixelPoint placeOf(ZKView* view, float x, float y);
    /// The middle of a view that can be clicked from now on.
    static platform::PixelPoint reach(ZKView* view);
    void click(ZKView* view);
    /// From the middle of the view.
    void drag(ZKView* view, int dx, int dy);
    /// Where the item is in the menu that has opened last.
    platform::PixelPoint findMenuItem(std::string_view title);
    /// Opens the menu of a button and takes the item at the end of that way, as "Internal/Others/Reverb".
    void choose(ZKView* button, std::string_view path) { chooseAt(reach(button), path); }
    void chooseAt(platform::PixelPoint place, std::string_view path);
    void undo();
    /// What undo would take back.
    std::string getEditName();
    void keep(const std::string& name) const;

    platform::MemoryWindowSystem desktop;
    ZKPoolScope pool;
    SampleProductFolder product;
    std::unique_ptr<ProductLook> look;
    ZKRef<SampleDocument> document = ZKNew<SampleDocument>();
    ZKRef<SampleSoundCard> soundCard = ZKNew<SampleSoundCard>();
    ZKRef<ZKAudioMixer> mixer;
    ZKRef<ZKList> plugIns = ZKNew<ZKList>();
    ZKRef<ZKAudioMixerController> controller = ZKNew<ZKAudioMixerController>();
};
