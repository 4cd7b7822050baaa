#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// A frame around a group of views, with a title above it if there is one.
class ZKBoxView : public ZKView {
    ZK_OBJECT(ZKBoxView, ZKView)
public:
    /// One of the appearance's borders.
    void setBorderStyle(int32_t style);
    int32_t getBorderStyle() const { return _borderStyle; }
    void setTitle(ZKString* title);
    ZKString* getTitle() const { return _title; }
    ZKRect getContentRectForFrame(ZKRect frame) const;

    ZKRect getDrawingFrame() override;
    void drawRect(ZKRect rect) override;
    void drawSubviewsInRect(ZKRect rect) override;
    void applyToSubviews(ZKLocale* locale, ZKString* table) override;

private:
    int32_t _borderStyle = 3;
    ZKRef<ZKImage> _backgroundTile; ///< documents have it, nothing draws it
    ZKRef<ZKString> _title;
    bool _localizesTitle = true;
};
