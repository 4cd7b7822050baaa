#pragma once

#include "ZKUserInterface/Application/ZKResponder.h"

#include "ZKFoundation/Values/ZKGeometry.h"

#include <functional>

class ZKAudioMixer;
class ZKAudioMixerController;
class ZKAudioProcessor;

/// A part of a strip of the mixer's window: it takes its controls out of a UI document, and shows and edits one object
/// of the mixer with them. A strip stacks its parts, and takes away those that are not needed at the moment.
class ZKAudioMixerControllerComponent : public ZKResponder {
    ZK_OBJECT(ZKAudioMixerControllerComponent, ZKResponder)
public:
    void initObject() override;
    ZKList* getPreviousResponders() override;

    /// Raises ZKResourceException when there is no such document, or no window in it.
    virtual void loadComponent();
    virtual ZKString* getUIDocumentName() = 0;
    virtual ZKSize getSize() { return _size; }

    virtual void addToView(ZKView* view);
    virtual void removeFromView();
    virtual bool isInstalled();
    /// Null takes it away from where it is.
    void moveToView(ZKView* view);
    virtual void setComponentFrame(ZKRect frame);

    /// Shows what the model has.
    virtual void update() {}

protected:
    virtual ZKAudioMixerController* getMixerController() = 0;
    ZKAudioMixer* getMixer();
    /// Names the user's action, in his language, for the undo command.
    void nameEdit(const char* name);
    /// Whether a control of the document has sent it.
    static bool isSentByControl(ZKAction* action);
    static bool isNamed(ZKAction* action, const char* name);
    /// The font of names, which are more than labels.
    static void setNameFont(ZKControl* control);
    /// Null where there is none.
    static ZKString* getTitleOfProcessor(ZKAudioProcessor* processor);
    /// Not where there is none, or its plug-in is missing.
    static bool hasEditor(ZKAudioProcessor* processor);

    // -- Plug-ins

    /// Whether there are any in that menu. Before they were searched for, there may be none.
    static bool offersPlugIns(ZKMenu* menu);
    /// The button of a slot for an effect: the effect's name and the menu of all. A click opens the effect's own
    /// window, or the menu while the slot is free.
    void showEffect(ZKPullDownButton* button, ZKAudioProcessor* effect, ZKMenu* menu, const char* toolTipWhenFree);
    /// Puts what was chosen from that menu into the slot. The mixer then has another free one.
    template <class Slot>
    void chooseEffect(ZKAction* action, Slot* slot, const char* editName) {
        const ZKRef<Slot> self = slot;
        const auto setProcessor = [&](ZKAudioProcessor* effect) {
            slot->setProcessor(effect);
            updateFreeSlots();
        };
        if (slot)
            choosePlugIn(action, slot->getProcessor(), setProcessor, editName);
    }
    /// Puts the plug-in that was chosen from a menu in the place of the present one, and opens its window.
    void choosePlugIn(ZKAction* action, ZKAudioProcessor* presentProcessor,
                      const std::function<void(ZKAudioProcessor*)>& setProcessor, const char* editName);
    void updateFreeSlots();

private:
    ZKSize _size;
    ZKRef<ZKWindow> _window; ///< that of the document, while it is loaded
    ZKRef<ZKView> _componentView;
};
