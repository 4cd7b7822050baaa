#pragma once

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

/// Writes down the values that it is told, with where they stand in a drag.
class SampleTarget : public ZKResponder {
    ZK_OBJECT(SampleTarget, ZKResponder)
public:
    void change(ZKAction* action) {
        log += std::to_string(static_cast<int>(action->getFloatValue() * 100 + 0.5f)) + ":" +
               std::to_string(static_cast<int>(action->getPhase())) + " ";
        if (onChange)
            onChange();
    }
    bool validateAction(ZKString*) override { return isAble; }
    std::string takeLog() { return std::exchange(log, {}); }

    std::string log;
    std::function<void()> onChange;
    bool isAble = true;
};

/// A window with controls that send "change" to one target.
class ControlFixture : public WindowFixture {
public:
    template <class Control>
    ZKRef<Control> add(ZKRect frame) {
        ZKRef<Control> control = ZKNew<Control>();
        control->setFrame(frame);
        control->setActionName("change"_zk);
        control->setResponder(target);
        window->addSubview(control);
        return control;
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleTarget> target = ZKNew<SampleTarget>();
};
