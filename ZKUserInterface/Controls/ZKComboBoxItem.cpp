/*
 * Holds one entry of a combo box and moves it to and from an archive.
 */
#include "ZKUserInterface/Controls/ZKComboBoxItem.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKComboBoxItem)
    .field<&ZKComboBoxItem::_title>("_title")
    .toOne<&ZKComboBoxItem::_identifier>("_identifier", "ZKObject")
    .field<&ZKComboBoxItem::_enabled>("_enabled")
    .toMany<&ZKComboBoxItem::_shortCuts>("_shortCuts", "ZKString");

ZKComboBoxItem* ZKComboBoxItem::itemWithTitle(ZKString* title) {
    ZKRef<ZKComboBoxItem> item = ZKNew<ZKComboBoxItem>();
    // The result is autoreleased, so a caller that wants to keep it has to hold a reference, as a
    // list of items does.
    item->setTitle(title);
    return item.autorelease();
}

void ZKComboBoxItem::initObject() {
    Inherited::initObject();
    // A new item has an empty title, not a null one.
    _title = ""_zk;
}

void ZKComboBoxItem::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // Read back by position in initWithCoder(); a change here needs the same change there.
    coder->encodeObject(_title);
    coder->encodeObject(_identifier);
    coder->encodeBool(_enabled);
    coder->encodeObject(_shortCuts);
}

void ZKComboBoxItem::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _title = coder->decodeObjectOfKind<ZKString>();
    _identifier = coder->decodeObject();
    _enabled = coder->decodeBool();
    _shortCuts = coder->decodeObjectOfKind<ZKList>();
}
