#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A picture with a title, either of which may be missing.
class ZKIconsViewItem : public ZKObject {
    ZK_OBJECT(ZKIconsViewItem, ZKObject)
public:
    void setTitle(ZKString* title) { _title = title; }
    ZKString* getTitle() const { return _title; }
    void setImage(ZKImage* image) { _image = image; }
    ZKImage* getImage() const { return _image; }

private:
    ZKRef<ZKString> _title;
    ZKRef<ZKImage> _image;
};
