#include "ZKUserInterface/Text/ZKTextAutoCompleter.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleterItem.h"
#include "ZKUserInterface/Text/ZKTextCompletionList.h"
#include "ZKUserInterface/Text/ZKTextView.h"

ZK_DESCRIBE(ZKTextAutoCompleter)
    .toMany<&ZKTextAutoCompleter::_items>("_items", "ZKTextAutoCompleterItem")
    .method<&ZKTextAutoCompleter::chooseCompletion>("chooseCompletion");

ZK_DESCRIBE(ZKTextSingleWordAutoCompleter);
ZK_DESCRIBE(ZKTextMultiWordAutoCompleter);

namespace {

template <class Completer>
Completer* makeCompleter(ZKList* completions) {
    ZKRef<Completer> completer = ZKNew<Completer>();
    completer->initWithCompletions(completions);
    return completer.autorelease();
}

// Abbreviations come first.
int32_t compareItems(ZKObject* first, ZKObject* second, void*) {
    auto* a = static_cast<ZKTextAutoCompleterItem*>(first);
    auto* b = static_cast<ZKTextAutoCompleterItem*>(second);
    if (!a->getTargetItem() != !b->getTargetItem())
        return a->getTargetItem() ? -1 : 1;
    return a->getTypedCompletion()->compare(b->getTypedCompletion());
}

bool isOneOf(char16_t character, std::u16string_view characters) {
    return characters.find(character) != characters.npos;
}

} // namespace

ZKTextSingleWordAutoCompleter* ZKTextSingleWordAutoCompleter::autoCompleterWithCompletions(ZKList* completions) {
    return makeCompleter<ZKTextSingleWordAutoCompleter>(completions);
}

ZKTextMultiWordAutoCompleter* ZKTextMultiWordAutoCompleter::autoCompleterWithCompletions(ZKList* completions) {
    return makeCompleter<ZKTextMultiWordAutoCompleter>(completions);
}

ZKString* ZKTextMultiWordAutoCompleter::getSeparators() { return ","_zk; }

void ZKTextAutoCompleter::releaseObjects() {
    hideList();
    for (ZKTextAutoCompleterItem* item : _items)
        if (item->getCompleter() == this)
            item->setCompleter(nullptr);
    Inherited::releaseObjects();
}

// -- Items

void ZKTextAutoCompleter::initWithCompletions(ZKList* completions) {
    ZKAssert(completions);
    for (ZKString* completion : ZKEach<ZKString>(completions))
        addItem(ZKTextAutoCompleterItem::itemWithCompletion(completion));
}

void ZKTextAutoCompleter::addItem(ZKTextAutoCompleterItem* item) {
    if (!item || _items.contains(item))
        return;
    _items.add(item);
    item->setCompleter(this);
}

void ZKTextAutoCompleter::addItems(ZKList* items) {
    for (ZKTextAutoCompleterItem* item : ZKEach<ZKTextAutoCompleterItem>(items))
        addItem(item);
}

void ZKTextAutoCompleter::removeItem(ZKTextAutoCompleterItem* item) {
    const ZKRef<ZKTextAutoCompleterItem> removed = item;
    if (item && _items.remove(item))
        removed->setCompleter(nullptr);
}

void ZKTextAutoCompleter::removeItems(ZKList* items) {
    for (ZKTextAutoCompleterItem* item : ZKEach<ZKTextAutoCompleterItem>(ZKList::createWithList(items)))
        removeItem(item);
}

// -- Searching

ZKTextAutoCompleterItem* ZKTextAutoCompleter::findItem(ZKString* value, int32_t offset) {
    ZKAssert(value);
    const int32_t count = _items.getCount();
    if (count == 0)
        return nullptr;
    if (value->getLength() == 0 && offset != 0)
        return offset > 0 ? _items.getFirst() : _items.getLast();
    int32_t index = 0;
    while (index < count && (_items[index]->getTargetItem() || !value->isEqual(_items[index]->getCompletion())))
        ++index;
    if (index == count)
        return nullptr;
    const int32_t start = index;
    const int32_t step = offset < 0 ? -1 : 1;
    const auto wrap = [count](int32_t place) { return place < 0 ? count - 1 : place >= count ? 0 : place; };
    for (index = wrap(index + offset); _items[index]->getTargetItem() && index != start;)
        index = wrap(index + step);
    return _items[index];
}

ZKList* ZKTextAutoCompleter::getItemsWithPrefix(ZKString* prefix, bool ignoresCase) {
    ZKAssert(prefix);
    ZKRef<ZKList> items = ZKNew<ZKList>();
    ZKString* wanted = ignoresCase ? prefix->getLowercaseString() : prefix;
    for (ZKTextAutoCompleterItem* item : _items)
        if (ZKString* text = item->getTypedCompletion())
            if ((ignoresCase ? text->getLowercaseString() : text)->hasPrefix(wanted))
                items->addObject(item);
    return items.autorelease();
}

void ZKTextAutoCompleter::collectCandidates(ZKList* items) {
    _candidates->setList(items);
    _candidates->sortUsingFunction(compareItems);
}

// -- Words

ZKRange ZKTextAutoCompleter::getRangeOfWordBefore(int32_t index) {
    const ZKRange range = _textView->getRangeToSeparator(getSeparators(), ZKTextView::Backwards, index);
    const std::u16string_view text = _textView->getString()->getUniCharsView();
    int32_t start = range.location;
    while (start < index && isOneOf(text[static_cast<size_t>(start)], u" \t\n\r"))
        ++start;
    return {start, index - start};
}

ZKRange ZKTextAutoCompleter::getCurrentWordRange() {
    const int32_t index = _textView->getSelectedRange().location;
    const int32_t start = getRangeOfWordBefore(index).location;
    const ZKRange behind = _textView->getRangeToSeparator(getSeparators(), ZKTextView::Forwards, index);
    const std::u16string_view text = _textView->getString()->getUniCharsView();
    int32_t end = behind.location + behind.length;
    while (end > start && isOneOf(text[static_cast<size_t>(end - 1)], u" \t\n\r"))
        --end;
    return {start, end - start};
}

// -- Completing

bool ZKTextAutoCompleter::handleKeyDown(ZKTextView* textView, ZKString* keySequence, int32_t keyFlags) {
    ZKAssert(textView);
    const ZKRef<ZKTextAutoCompleter> self = this;
    _textView = textView;
    if (keyFlags & (ZKEvent::UpKey | ZKEvent::DownKey)) {
        moveInList(keyFlags & ZKEvent::DownKey);
        return true;
    }
    if (!keySequence || keySequence->getLength() == 0)
        return false;
    const char16_t key = keySequence->getCharacterAtIndex(0);
    if (getSeparators()->containsUniChar(key)) {
        beginNextWord();
        return true;
    }
    if (isOneOf(key, u"\n\r\x1B"))
        return closeCompletion();
    return key >= ' ' && completeTypedText(keySequence);
}

// The first key ends the completing, the next one the editing.
bool ZKTextAutoCompleter::closeCompletion() {
    const ZKRange all{0, _textView->getString()->getLength()};
    const bool isClosed = !isListVisible() && _textView->getSelectedRange() == all;
    hideList();
    _textView->setSelectedRange(all.location, all.length);
    return !isClosed;
}

void ZKTextAutoCompleter::beginNextWord() {
    ZKString* text = _textView->getString();
    if (!text->hasSuffix(", "_zk))
        _textView->replaceCharactersInRange(text->getLength(), 0, ", "_zk);
    _textView->setSelectedRange(_textView->getString()->getLength(), 0);
}

// What is typed takes the letters of the text that begins like it. A key that leads to none of them is dropped.
bool ZKTextAutoCompleter::completeTypedText(ZKString* characters) {
    const ZKRange selection = _textView->getSelectedRange();
    const ZKRange before = getRangeOfWordBefore(selection.location);
    const ZKRef<ZKString> word = ZKNew<ZKString>();
    word->setString(_textView->getString()->getSubstringWithRange(before));
    word->appendString(characters);
    ZKList* items = getItemsWithPrefix(word, false);
    if (items->getCount() == 0)
        items = getItemsWithPrefix(word, true);
    if (items->getCount() == 0)
        return true;
    collectCandidates(items);
    replaceWord({before.location, before.length + selection.length}, _candidates.getFirst()->getCompletion(),
                word->getLength());
    if (_candidates.getCount() > 1)
        showList();
    else
        hideList();
    return true;
}

void ZKTextAutoCompleter::replaceWord(ZKRange word, ZKString* completion, int32_t unselectedLength) {
    const ZKRange inserted = _textView->replaceCharactersInRange(word.location, word.length, completion);
    const int32_t unselected = std::min(unselectedLength, inserted.length);
    _textView->setSelectedRange(inserted.location + unselected, inserted.length - unselected);
}

bool ZKTextAutoCompleter::cycleCompletion(ZKTextView* textView, int32_t offset) {
    _textView = textView;
    const ZKRange word = getCurrentWordRange();
    ZKTextAutoCompleterItem* item = findItem(textView->getString()->getSubstringWithRange(word), offset);
    if (!item)
        return false;
    replaceWord(word, item->getCompletion(), 0);
    return true;
}

// -- The list of what can be typed

bool ZKTextAutoCompleter::isListVisible() const { return _list && _list->isVisible(); }

void ZKTextAutoCompleter::hideList() {
    if (_list)
        _list->hide();
}

// It stands below the text field, if there is one.
void ZKTextAutoCompleter::showList() {
    if (!_list) {
        _list = ZKNew<ZKTextCompletionList>();
        _list->setAllowsMultipleSelection(allowsMultipleSelection());
    }
    ZKView* field = _textView->isEmbedded() ? _textView->getSuperview()->getSuperview() : nullptr;
    _list->showBelowView(ZKCast<ZKTextField>(field) ? field : _textView, _candidates, this);
}

void ZKTextAutoCompleter::showAllItems(ZKTextView* textView) {
    _textView = textView;
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    for (ZKTextAutoCompleterItem* item : _items)
        if (!item->getTargetItem())
            items->addObject(item);
    collectCandidates(items);
    showList();
}

void ZKTextAutoCompleter::moveInList(bool isDownwards) {
    if (!isListVisible())
        return openList();
    _list->moveSelection(isDownwards ? 1 : -1);
    applySelectedItem();
}

void ZKTextAutoCompleter::openList() {
    if (_items.isEmpty())
        return;
    const ZKRange word = getCurrentWordRange();
    ZKTextAutoCompleterItem* item = findItem(_textView->getString()->getSubstringWithRange(word), 0);
    showAllItems(_textView);
    if (!item)
        return applySelectedItem();
    _list->selectItem(item);
    _textView->setSelectedRange(word.location, word.length);
}

// What was typed stays unselected when the text begins like it.
void ZKTextAutoCompleter::applySelectedItem() {
    ZKTextAutoCompleterItem* item = _list->getSelectedItem();
    if (!item)
        return;
    const ZKRange selection = _textView->getSelectedRange();
    const ZKRange before = getRangeOfWordBefore(selection.location);
    ZKString* completion = item->getCompletion();
    const bool isBeginning = completion->hasPrefix(_textView->getString()->getSubstringWithRange(before));
    replaceWord({before.location, before.length + selection.length}, completion, isBeginning ? before.length : 0);
}

void ZKTextAutoCompleter::chooseCompletion(ZKAction*) {
    const ZKRef<ZKTextAutoCompleter> self = this;
    applySelectedItem();
    hideList();
}
