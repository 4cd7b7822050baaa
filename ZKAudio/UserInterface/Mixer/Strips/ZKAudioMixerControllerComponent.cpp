/*
 * Lets a part of a strip live without the window of its UI document: loadComponent reads the
 * document, moves the subviews of its window into _componentView and drops the window. From then
 * on the strip places that view with moveToView and setComponentFrame. Controls that the document
 * leaves unconnected send their action here, and subclasses recognize it with isSentByControl.
 * Slots for plug-ins share showEffect, which fills the button, and choosePlugIn, which swaps the
 * processor behind it.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerControllerComponent.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInActivation.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKAudio/UserInterface/Mixer/ZKMixerControllerEffectMenuItem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <optional>

ZK_DESCRIBE(ZKAudioMixerControllerComponent).toOne<&ZKAudioMixerControllerComponent::_window>("_window", "ZKWindow");

namespace {

ZKString* controlActionName() { return "ZKAudioMixerControllerComponentAction"_zk; }

} // namespace

void ZKAudioMixerControllerComponent::initObject() {
    Inherited::initObject();
    _componentView = ZKNew<ZKView>();
    _componentView->setFrame({0, 0, 100, 800});
}

ZKList* ZKAudioMixerControllerComponent::getPreviousResponders() {
    return _componentView ? ZKList::createWithObjects(_componentView) : nullptr;
}

// -- Its controls

void ZKAudioMixerControllerComponent::loadComponent() {
    ZKString* name = getUIDocumentName();
    {
        // The window only carries the controls, so it isn't realized. The flag holds for all
        // windows, hence its former value is put back as soon as the block ends.
        const bool didRealize = ZKWindow::realizesWindows();
        const ZKScopeExit restore([=] { ZKWindow::setRealizesWindows(didRealize); });
        ZKWindow::setRealizesWindows(false);
        if (!ZKUIDLoader::loadUserInterfaceWithOwner(name, this))
            ZKRaiseException("ZKResourceException", "%@ not found.", name);
    }
    // Emptying _window leaves this local as the component's only hold on the window, which ends
    // with the method.
    const ZKRef<ZKWindow> window = std::exchange(_window, nullptr);
    if (!window)
        ZKRaiseException("ZKResourceException", "%@: window not connected.", name);
    _size = window->getContentSize();
    // Done before the move, so that the subviews arrive in a view of the size they were laid out
    // for.
    _componentView->setFrame(window->getRootView()->getBounds());
    window->getRootView()->moveSubviewsToView(_componentView);
    // A responder that was set in the document stays. The shared action name is what
    // isSentByControl looks for later.
    for (ZKControl* control : ZKEach<ZKControl>(_componentView->getSubviews()))
        if (!control->getResponder()) {
            control->setResponder(this);
            control->setActionName(controlActionName());
        }
}

void ZKAudioMixerControllerComponent::setNameFont(ZKControl* control) {
    if (control->getFont() != ZKFont::getUserFont())
        control->setFont(ZKFont::getUserFont());
}

// -- Its place

void ZKAudioMixerControllerComponent::addToView(ZKView* view) {
    ZKAssert(_componentView);
    ZKAssert(!_componentView->getSuperview());
    view->addSubview(_componentView);
}

void ZKAudioMixerControllerComponent::removeFromView() {
    ZKAssert(_componentView);
    ZKAssert(_componentView->getSuperview());
    _componentView->removeFromSuperview();
}

bool ZKAudioMixerControllerComponent::isInstalled() { return _componentView && _componentView->getSuperview(); }

void ZKAudioMixerControllerComponent::moveToView(ZKView* view) {
    // Only a change between shown and hidden does anything. A part that is already in some view
    // stays there, even if another one is given.
    if (isInstalled() && !view)
        removeFromView();
    else if (!isInstalled() && view)
        addToView(view);
}

void ZKAudioMixerControllerComponent::setComponentFrame(ZKRect frame) {
    if (_componentView->getFrame() != frame)
        _componentView->setFrame(frame);
}

// -- What its actions have in common

ZKAudioMixer* ZKAudioMixerControllerComponent::getMixer() {
    ZKAudioMixerController* controller = getMixerController();
    return controller ? controller->getMixer() : nullptr;
}

void ZKAudioMixerControllerComponent::updateFreeSlots() { getMixer()->updateFreeSlots(); }

void ZKAudioMixerControllerComponent::nameEdit(const char* name) {
    getMixerController()->setUndoActionName(ZKLocalizedString(name, "AudioMixer"));
}

bool ZKAudioMixerControllerComponent::isNamed(ZKAction* action, const char* name) {
    return action->getName() && action->getName()->isEqualToCString(name);
}

bool ZKAudioMixerControllerComponent::isSentByControl(ZKAction* action) {
    return action->getControl() && action->getName() && action->getName()->isEqual(controlActionName());
}

// -- Plug-ins

ZKString* ZKAudioMixerControllerComponent::getTitleOfProcessor(ZKAudioProcessor* processor) {
    if (!processor)
        return nullptr;
    // The title of the plug-in goes first; a processor without a description, or with one that has
    // no title, shows its name.
    const ZKAudioPlugInDescription* description = processor->getPlugInDescription();
    return description && description->getTitle() ? description->getTitle() : processor->getName();
}

bool ZKAudioMixerControllerComponent::hasEditor(ZKAudioProcessor* processor) {
    return processor && !ZKCast<ZKAudioMissingPlugIn>(processor);
}

// The first item stands for none.
bool ZKAudioMixerControllerComponent::offersPlugIns(ZKMenu* menu) { return menu && menu->getNumberOfItems() > 1; }

void ZKAudioMixerControllerComponent::showEffect(ZKPullDownButton* button, ZKAudioProcessor* effect, ZKMenu* menu,
                                                 const char* toolTipWhenFree) {
    if (!button)
        return;
    ZKString* title = getTitleOfProcessor(effect);
    button->setTitle(title ? title : ""_zk);
    if (!title)
        button->setToolTip(ZKString::createWithUTF8String(toolTipWhenFree));
    else if (ZKCast<ZKAudioMissingPlugIn>(effect))
        button->setToolTip(ZKString::createWithFormatString(ZKLocalizedString("%@ is missing.", "AudioMixer"), title));
    else if (effect->hasFailed())
        button->setToolTip(ZKString::createWithFormatString(ZKLocalizedString("%@ has failed.", "AudioMixer"), title));
    else
        button->setToolTip(title);
    button->setMenu(menu);
    // A taken slot stays enabled even without plug-ins to offer. A free one needs a menu of at
    // least two items: with one, which is none, it is disabled.
    button->setIsEnabled(title || offersPlugIns(menu));
    button->setResponder(this);
    button->setActionName("ZKAudioMixerEditPlugIn"_zk);
    // Without an editor to open, as in a free slot, a click sends no action.
    button->setSendsActionOnClick(hasEditor(effect));
}

void ZKAudioMixerControllerComponent::choosePlugIn(ZKAction* action, ZKAudioProcessor* presentProcessor,
                                                   const std::function<void(ZKAudioProcessor*)>& setProcessor,
                                                   const char* editName) {
    const ZKRef<ZKAudioMixerControllerComponent> self = this; // the strips follow every step
    const auto* item = ZKCast<ZKMixerControllerEffectMenuItem>(action->getMenuItem());
    const ZKRef<ZKAudioPlugInDescription> description = item ? item->getPlugInDescription() : nullptr;
    // An item without a description stands for none. Choosing it empties a taken slot and does
    // nothing in a free one.
    if (!description && !presentProcessor)
        return;
    // Spans creating the processor, putting it in the slot and opening its panel; being optional,
    // it can end early, before the alert runs.
    std::optional<ZKAudioPlugInActivation> activation(std::in_place, description);
    const ZKRef<ZKAudioProcessor> processor = description ? description->createProcessor() : nullptr;
    if (description && !processor) {
        activation.reset();
        ZKApplication::getApplication()->runAlertPanel(
            nullptr, ZKString::createWithFormatString(ZKLocalizedString("%@ can't be opened.", "AudioPlugInHosting"),
                                                      description->getTitle()));
        // The slot keeps what it had, and no edit is named.
        return;
    }
    // The old panel closes while its processor is still in the slot, the new one opens once its
    // own is there. If a taken slot is set to none, its panel closes, setProcessor gets null and
    // no panel opens.
    getMixerController()->closeProcessorPanel(presentProcessor);
    setProcessor(processor);
    nameEdit(editName);
    if (processor)
        getMixerController()->openProcessorPanel(processor);
}
