#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKResponder.h"

/// A link of a chain that knows two actions, of which one fails.
class SampleResponder : public ZKResponder {
    ZK_OBJECT(SampleResponder, ZKResponder)
public:
    void play(ZKAction* action) {
        ++playCount;
        tag = action->getTag();
    }
    void fail(ZKAction*) {
        ++failCount;
        ZKRaiseException("SampleException", "out of paper");
    }
    ZKResponder* getNextResponder() override { return next; }
    bool validateAction(ZKString* name) override {
        return respondsToSelector(name->getCString()) || Inherited::validateAction(name);
    }
    ZKList* getSelectedObjects() override { return selection ? selection.get() : Inherited::getSelectedObjects(); }

    ZKResponder* next = nullptr;
    ZKRef<ZKList> selection;
    int playCount = 0;
    int failCount = 0;
    int32_t tag = 0;
};

/// Knows one action more, and must not lose it because another class lacks it.
class SamplePanel : public SampleResponder {
    ZK_OBJECT(SamplePanel, SampleResponder)
public:
    void open(ZKAction*) { ++openCount; }

    int openCount = 0;
};
