#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Sends its action when it is clicked. Its type says whether it stays on.
class ZKButton : public ZKControl {
    ZK_OBJECT(ZKButton, ZKControl)
public:
    enum Type : int32_t {
        Momentary = 0,
        Toggle = 1,
        PressAndRelease = 2, ///< acts when it is pressed and again when it is let go
    };

    ZKButton();

    virtual void setButtonType(int32_t type);
    int32_t getButtonType() const { return _type; }
    void _editButtonType(int32_t type);

    // -- Images, which take the place of the title

    void setImage(ZKImage* image);
    ZKImage* getImage() const { return _image; }
    /// Shown while the button is on, or pressed.
    void setAlternateImage(ZKImage* image);
    void setDisabledImage(ZKImage* image);
    /// Those of the appearance, or else the application's.
    void setImageName(ZKString* name);
    ZKString* getImageName() const;
    void setAlternateImageName(ZKString* name);
    ZKString* getAlternateImageName() const;
    void setDisabledImageName(ZKString* name);
    ZKString* getDisabledImageName() const;

    void setIsBordered(bool isBordered);
    bool getIsBordered() const { return _isBordered; }
    void setBorderStyle(int32_t style);
    int32_t getBorderStyle() const { return _borderStyle; }
    void setForegroundColor(ZKColor* color);

    void setObjectValue(ZKObject* object) override;
    ZKObject* getObjectValue() override;
    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;
    void handleNotification(ZKNotification* notification) override;

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

protected:
    /// As that kind of control, with the title beside it.
    void drawAsKind(int32_t kind, bool isFocused);
    /// In the middle, in place of a title.
    void drawImage();

private:
    void trackPointer(ZKEvent* event);
    ZKImage* getShownImage();
    /// Images with a name may look otherwise in another appearance.
    void observeAppearance();

    ZKRef<ZKImage> _image;
    ZKRef<ZKImage> _alternateImage;
    ZKRef<ZKImage> _disabledImage;
    bool _isBordered = true;
    int32_t _type = Momentary;
    bool _isDefaultButton = false;
    int32_t _borderStyle = 5;
    ZKRef<ZKColor> _foregroundColor;
    bool _isObservingAppearance = false;
};

/// A check box.
class ZKSwitchButton : public ZKButton {
    ZK_OBJECT(ZKSwitchButton, ZKButton)
public:
    ZKSwitchButton();
    void drawRect(ZKRect rect) override;
};

class ZKRadioButton : public ZKButton {
    ZK_OBJECT(ZKRadioButton, ZKButton)
public:
    ZKRadioButton();
    void drawRect(ZKRect rect) override;
};
