#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKUserInterface/Application/ZKResponder.h"

/// Completes what is typed into a text view: the rest of the first text that begins like it is inserted and selected,
/// so that typing goes on over it. When there are others, a list below the text view shows them all.
///
/// Only beginnings of known texts can be typed.
class ZKTextAutoCompleter : public ZKResponder {
    ZK_OBJECT(ZKTextAutoCompleter, ZKResponder)
public:
    void releaseObjects() override;

    // -- Items

    virtual void initWithCompletions(ZKList* completions);
    virtual void setItems(ZKList* items) { _items->setList(items); }
    virtual ZKList* getItems() { return _items; }
    virtual void addItem(ZKTextAutoCompleterItem* item);
    virtual void addItems(ZKList* items);
    virtual void removeItem(ZKTextAutoCompleterItem* item);
    virtual void removeItems(ZKList* items);

    // -- Searching

    /// The item with that text, or the one so many places behind it. Abbreviations do not count.
    virtual ZKTextAutoCompleterItem* findItem(ZKString* value, int32_t offset);
    /// Those whose typed text begins so.
    virtual ZKList* getItemsWithPrefix(ZKString* prefix, bool ignoresCase);

    // -- Completing

    /// True when the key has been used.
    virtual bool handleKeyDown(ZKTextView* textView, ZKString* keySequence, int32_t keyFlags);
    /// Replaces the word by the text so many places behind it.
    virtual bool cycleCompletion(ZKTextView* textView, int32_t offset);
    virtual void showAllItems(ZKTextView* textView);
    virtual void hideList();
    bool isListVisible() const;
    /// Sent by the list.
    void chooseCompletion(ZKAction* action);

protected:
    /// Between which words are completed; empty when all of the text is one word.
    virtual ZKString* getSeparators() { return ZKString::getEmptyString(); }
    virtual bool allowsMultipleSelection() { return false; }

private:
    void collectCandidates(ZKList* items);
    bool completeTypedText(ZKString* characters);
    bool closeCompletion();
    void beginNextWord();
    void moveInList(bool isDownwards);
    void openList();
    void showList();
    void applySelectedItem();
    void replaceWord(ZKRange word, ZKString* completion, int32_t unselectedLength);
    ZKRange getCurrentWordRange();
    ZKRange getRangeOfWordBefore(int32_t index);

    ZKListOf<ZKTextAutoCompleterItem> _items;
    ZKListOf<ZKTextAutoCompleterItem> _candidates;
    ZKTextView* _textView = nullptr; ///< while it is completed
    ZKRef<ZKTextCompletionList> _list;
};

/// Completes the text as a whole.
class ZKTextSingleWordAutoCompleter : public ZKTextAutoCompleter {
    ZK_OBJECT(ZKTextSingleWordAutoCompleter, ZKTextAutoCompleter)
public:
    static ZKTextSingleWordAutoCompleter* autoCompleterWithCompletions(ZKList* completions);
};

/// Completes each entry of a list with commas.
class ZKTextMultiWordAutoCompleter : public ZKTextAutoCompleter {
    ZK_OBJECT(ZKTextMultiWordAutoCompleter, ZKTextAutoCompleter)
public:
    static ZKTextMultiWordAutoCompleter* autoCompleterWithCompletions(ZKList* completions);

protected:
    ZKString* getSeparators() override;
    bool allowsMultipleSelection() override { return true; }
};
