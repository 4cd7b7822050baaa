#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Shows an image, perhaps on a colour and within a border. A named image follows the appearance. The user may drag it
/// away, or drop another one.
class ZKImageView : public ZKControl {
    ZK_OBJECT(ZKImageView, ZKControl)
public:
    enum ImageScaling : int32_t { NaturalSize = 0, ShrinksToFit = 1, Stretches = 3 };

    void setImage(ZKImage* image);
    ZKImage* getImage() const { return _image; }
    /// That of the appearance or of the application; empty for none.
    void setImageName(ZKString* name);
    ZKString* getImageName() const;
    void setImageScaling(int32_t scaling);
    void setBorderStyle(int32_t style);
    void setBackgroundColor(ZKColor* color);
    void setDragEnabled(bool isEnabled) { _dragEnabled = isEnabled; }
    void setDropEnabled(bool isEnabled) { _dropEnabled = isEnabled; }
    /// Within the border.
    ZKRect getContentRect();

    void setObjectValue(ZKObject* object) override;
    ZKObject* getObjectValue() override;
    void drawRect(ZKRect rect) override;
    bool tracksMouse() override;
    void mouseDown(ZKPoint point, int32_t keyFlags, int32_t clickCount) override;
    int32_t dragEntered(ZKDraggingInfo* info) override;
    int32_t dragUpdated(ZKDraggingInfo* info) override;
    bool prepareDrop(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;
    void breakResponderChain() override;

    void initObject() override;
    void handleNotification(ZKNotification* notification) override;

private:
    void drawImage(ZKRect content);
    bool canTakeDrop(ZKDraggingInfo* info) const;

    ZKRef<ZKImage> _image;
    int32_t _imageAlignment = 0; ///< kept for documents that have it
    int32_t _imageScaling = ShrinksToFit;
    int32_t _borderStyle = 0;
    ZKRef<ZKColor> _backgroundColor;
    bool _dragEnabled = false;
    bool _dropEnabled = false;
};
