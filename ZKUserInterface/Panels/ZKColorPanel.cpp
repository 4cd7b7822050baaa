#include "ZKUserInterface/Panels/ZKColorPanel.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Panels/ZKColorPicker.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(ZKColorPanel)
    .method<&ZKColorPanel::takePickedColor>("takePickedColor")
    .method<&ZKColorPanel::takeChannels>("takeChannels")
    .method<&ZKColorPanel::keepColor>("keepColor")
    .method<&ZKColorPanel::performCancel>("performCancel")
    .method<&ZKColorPanel::performOK>("performOK");

namespace {

constexpr float margin = 12;
constexpr ZKSize panelSize{ZKColorPicker::size.width + 2 * margin, 228};

enum Answer : int32_t { Cancelled, Chosen };

} // namespace

ZKColor* ZKColorPanel::run(ZKColor* initialColor) {
    const ZKRef<ZKView> view = ZKNew<ZKView>();
    view->setFrame({0, 0, panelSize.width, panelSize.height});
    addPicker(view, initialColor);
    addChannelFields(view);
    addButtons(view);
    view->chainSubviewsAsKeyViews();
    takePickedColor(nullptr);

    const ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    window->setTitle(ZKLocalizedString("Color", "UserInterface"));
    window->setWidthSizable(false);
    window->setHeightSizable(false);
    window->initWithStyleMask(ZKWindow::Panel | ZKWindow::Floating);
    window->setContentSize(panelSize);
    window->addSubview(view);
    if (!window->getRootView()->getPlatformWindow())
        return nullptr;
    window->center();
    window->makeKeyAndOrderFront();
    const ZKScopeExit end([&] { window->close(); });
    window->makeFirstResponder(_picker);
    window->setDefaultFirstResponder(_picker);
    if (ZKApplication::getApplication()->runModalForWindow(window) != Chosen)
        return nullptr;
    return ZKRef<ZKColor>(_picker->getColor()).autorelease();
}

// -- Its controls

void ZKColorPanel::addPicker(ZKView* view, ZKColor* color) {
    _picker = ZKNew<ZKColorPicker>();
    _picker->setFrame({margin, margin, ZKColorPicker::size.width, ZKColorPicker::size.height});
    _picker->setColor(color);
    _picker->setFormerColor(color);
    _picker->setActionName("takePickedColor"_zk);
    _picker->setResponder(this);
    view->addSubview(_picker);
}

void ZKColorPanel::addChannelFields(ZKView* view) {
    float y = margin + 52;
    for (const char* name : {"Red", "Green", "Blue"}) {
        const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
        label->setTitle(ZKLocalizedString(name, "UserInterface"));
        label->setFrame({margin + 212, y, 32, 18});
        label->setTextAlignment(0);
        view->addSubview(label);
        const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
        field->setFrame({margin + 246, y, 30, 18});
        field->setActionName("takeChannels"_zk);
        field->setResponder(this);
        view->addSubview(field);
        _channelFields.add(field);
        y += 26;
    }
}

void ZKColorPanel::addButtons(ZKView* view) {
    struct Button {
        const char* title;
        const char* actionName;
        float x, y, width;
    };
    const float bottom = panelSize.height - margin - 22;
    const float right = panelSize.width - margin;
    for (const Button& description : {Button{"Keep", "keepColor", margin + 212, margin + 144, 64},
                                      Button{"Cancel", "performCancel", right - 136, bottom, 66},
                                      Button{"OK", "performOK", right - 66, bottom, 66}}) {
        const ZKRef<ZKButton> button = ZKNew<ZKButton>();
        button->setTitle(ZKLocalizedString(description.title, "UserInterface"));
        button->setFrame({description.x, description.y, description.width, 22});
        button->setActionName(ZKString::createStaticWithConstCString(description.actionName));
        button->setResponder(this);
        view->addSubview(button);
    }
}

// -- Actions

void ZKColorPanel::takePickedColor(ZKAction*) {
    const ZKColor* color = _picker->getColor();
    int32_t index = 0;
    for (const float channel : {color->getRed(), color->getGreen(), color->getBlue()})
        _channelFields[index++]->setIntValue(ZKTruncate(channel * 255.0 + 0.5));
}

void ZKColorPanel::takeChannels(ZKAction*) {
    const auto getChannel = [this](int32_t index) {
        // A little more, since channels are cut and not rounded.
        return (static_cast<float>(std::clamp(_channelFields[index]->getIntValue(), 0, 255)) + 0.01f) / 255;
    };
    _picker->setColor(ZKColor::colorWithRGB(getChannel(0), getChannel(1), getChannel(2)));
    takePickedColor(nullptr);
}

void ZKColorPanel::keepColor(ZKAction*) { _picker->keepColor(); }
void ZKColorPanel::performCancel(ZKAction*) { ZKApplication::getApplication()->stopModal(Cancelled); }
void ZKColorPanel::performOK(ZKAction*) { ZKApplication::getApplication()->stopModal(Chosen); }
