#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A text that can be completed. With a target item it is an abbreviation: this one is typed, the target's is inserted.
class ZKTextAutoCompleterItem : public ZKObject {
    ZK_OBJECT(ZKTextAutoCompleterItem, ZKObject)
public:
    static ZKTextAutoCompleterItem* itemWithCompletion(ZKString* completion);

    virtual void setCompletion(ZKString* completion) { _completion = completion; }
    /// What is inserted.
    virtual ZKString* getCompletion();
    /// What is typed.
    ZKString* getTypedCompletion() const { return _completion; }
    virtual void setTitle(ZKString* title) { _title = title; }
    virtual ZKString* getTitle();
    virtual void setCompleter(ZKTextAutoCompleter* completer) { _completer = completer; }
    virtual ZKTextAutoCompleter* getCompleter() { return _completer; }
    virtual void setTargetItem(ZKTextAutoCompleterItem* item) { _targetItem = item; }
    virtual ZKTextAutoCompleterItem* getTargetItem() { return _targetItem; }
    /// How the list shows it: "ab -> Absolute" for an abbreviation.
    virtual ZKString* getMenuTitle();

    ZKString* getObjectDescription() override;

private:
    ZKString* getArrowTitle();

    ZKRef<ZKString> _title;
    ZKRef<ZKString> _completion;
    ZKTextAutoCompleter* _completer = nullptr;
    ZKRef<ZKTextAutoCompleterItem> _targetItem;
};
