#include "ZKUserInterface/Text/ZKTextAutoCompleterItem.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleter.h"

ZK_DESCRIBE(ZKTextAutoCompleterItem)
    .field<&ZKTextAutoCompleterItem::_title>("_title")
    .field<&ZKTextAutoCompleterItem::_completion>("_completion")
    .toOne<&ZKTextAutoCompleterItem::_completer>("_completer", "ZKTextAutoCompleter")
    .method<&ZKTextAutoCompleterItem::getMenuTitle>("getMenuTitle");

ZKTextAutoCompleterItem* ZKTextAutoCompleterItem::itemWithCompletion(ZKString* completion) {
    ZKAssert(completion);
    ZKRef<ZKTextAutoCompleterItem> item = ZKNew<ZKTextAutoCompleterItem>();
    item->setCompletion(completion);
    return item.autorelease();
}

ZKString* ZKTextAutoCompleterItem::getCompletion() {
    return _targetItem ? _targetItem->getCompletion() : _completion.get();
}
ZKString* ZKTextAutoCompleterItem::getTitle() { return _title ? _title.get() : getCompletion(); }

ZKString* ZKTextAutoCompleterItem::getArrowTitle() { return ZKString::createWithFormat("-> %@", getTitle()); }

ZKString* ZKTextAutoCompleterItem::getMenuTitle() {
    return _targetItem ? ZKString::createWithFormat("%@ %@", _completion, getArrowTitle()) : getTitle();
}

ZKString* ZKTextAutoCompleterItem::getObjectDescription() {
    ZKString* description = ZKString::createWithFormat("%@ %@", Inherited::getObjectDescription(), _completion);
    return _targetItem ? ZKString::createWithFormat("%@ %@", description, getArrowTitle()) : description;
}
