/*
 * Feeds a desktop in memory with input drawn from one seeded generator. doAndFinish wraps a single
 * act: while the program waits inside it, a callback supplies further input, and afterwards the
 * remaining steps are processed and buttons and modifiers are let go. Subclasses steer it by
 * overriding pickPoint, doSomethingMeanwhile and leave. Each draw advances the same generator, so
 * a draw that is added, removed or moved changes what a seed does from there on.
 */
#pragma once

#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <cstdio>
#include <cstdlib>
#include <random>
#include <utility>

/// Somebody without a plan in front of a desktop: clicks, drags, types and turns the wheel anywhere. The same seed does
/// the same.
class RandomPerson {
public:
    // Only a reference to the desktop is kept; it must outlive this object.
    RandomPerson(platform::MemoryWindowSystem& desktop, uint32_t seed) : _desktop(desktop), _random(seed) {}
    virtual ~RandomPerson() = default;

    /// Does something, and answers whatever comes of it.
    template <class Act>
    void doAndFinish(Act act) {
        constexpr int stepsBeforeLeaving = 4;
        int step = 0;
        // The callback refers to the local step counter, so it must be taken off the desktop
        // before this method returns.
        _desktop.whenWaitedFor([this, &step] {
            // Ends a wait that never finishes: with 0.05 passed in each step, 1000 steps let at
            // least 50 go by.
            if (++step > 1000) {
                std::fputs("The program waits for something that nobody can do.\n", stderr);
                std::abort();
            }
            _desktop.passTime(0.05);
            if (step <= stepsBeforeLeaving)
                return doSomethingMeanwhile();
            // Steps 1 to 4 are aimless; from the fifth on, each step lets go of the buttons and
            // then tries to leave.
            releaseButtons();
            leave();
        });
        act();
        while (_desktop.hasStepsLeft())
            _desktop.processInput(platform::Milliseconds(0));
        // Between 0 and 3 further moves after the act is over, still with the callback in place in
        // case one of them makes the program wait.
        for (int more = pick(stepsBeforeLeaving); more > 0; --more)
            doSomethingMeanwhile();
        // The next act must not begin with a button or a modifier held.
        releaseButtons();
        _desktop.holdModifiers(0);
        _desktop.whenWaitedFor(nullptr);
    }

    void doAnything() {
        // Of eight equal chances three click, two drag, and typing, the wheel and waiting have one
        // each.
        switch (pick(8)) {
        case 0:
        case 1:
        case 2: return click();
        case 3:
        case 4: return drag();
        case 5: return type();
        case 6: return turnWheel();
        default: return wait();
        }
    }

    void click() {
        // Three zeros among six entries leave half the clicks without a modifier. What is held
        // stays so until another call or the end of doAndFinish changes it.
        constexpr uint8_t modifiers[] = {
            0, 0, 0, platform::ShiftModifier, platform::ControlModifier, platform::AltModifier};
        _desktop.holdModifiers(modifiers[pick(std::size(modifiers))]);
        const bool isRight = pick(6) == 0;
        _desktop.press(pickPoint(), isRight ? platform::PointerButton::Right : platform::PointerButton::Left,
                       1 + pick(2));
    }
    void drag() {
        const platform::PixelPoint from = pickPoint();
        // Queued before the press, so that the move is already there if the press starts a loop
        // that waits for it. Its target is drawn only when the step runs.
        _desktop.later([this] { _desktop.movePointer(pickPoint()); });
        _desktop.press(from);
    }
    /// Out of another program.
    void dropFile(const std::string& path) {
        const auto files = std::make_shared<platform::TransferData>();
        files->setFiles({path});
        _desktop.dropFromOutside(pickPoint(), files);
    }
    // From -4 to 4, with 0 among them.
    void turnWheel() { _desktop.turnWheel(pickPoint(), pick(9) - 4, toss()); }
    void wait() { _desktop.passTime(pick(3)); }

    void type() {
        using Key = platform::Key;
        static constexpr std::pair<Key, const char16_t*> keys[] = {
            {Key::Up, u""},     {Key::Down, u""},        {Key::Left, u""},     {Key::Right, u""},
            {Key::Tab, u"\t"},  {Key::Enter, u"\r"},     {Key::Space, u" "},   {Key::Escape, u"\x1B"},
            {Key::Delete, u""}, {Key::Backspace, u"\b"}, {Key::PageDown, u""}, {Key::Home, u""},
        };
        _desktop.holdModifiers(pick(5) == 0 ? platform::ShiftModifier : 0);
        // Half the calls type a short text with a letter outside ASCII; the others press one key
        // of the table.
        if (toss())
            return _desktop.type(u"aé4");
        const auto& [key, text] = keys[pick(std::size(keys))];
        _desktop.pressKey(key, text);
    }

    // -- Chance

    int32_t pick(size_t count) { return static_cast<int32_t>(_random() % count); }
    bool toss() { return pick(2) != 0; }
    /// On one of the windows; menus and alerts among them.
    virtual platform::PixelPoint pickPoint() {
        // Asked anew each time, since menus and alerts come and go between two draws.
        const std::vector<platform::Window*> windows = _desktop.visibleWindows();
        if (windows.empty())
            return {pick(1000), pick(800)};
        const platform::PixelRect frame = windows[static_cast<size_t>(pick(windows.size()))]->frame();
        // A window without width or height still gets a count of 1, which keeps the divisor in
        // pick from being 0.
        return {frame.x + pick(static_cast<size_t>(std::max(frame.width, 1))),
                frame.y + pick(static_cast<size_t>(std::max(frame.height, 1)))};
    }

    /// Most things are dragged only a little.
    platform::PixelPoint pickPointNearby() {
        // 121 values less 60 give -60 to 60 in each direction. Nothing holds the result inside a
        // window.
        const platform::PixelPoint place = _desktop.pointerPosition();
        return {place.x + pick(121) - 60, place.y + pick(121) - 60};
    }

    /// One that lies below it, or the view itself.
    ZKView* pickView(ZKView* view) {
        // With subviews there, it goes one level deeper in seven of eight draws, so the view
        // itself comes back once in eight.
        while (view->getSubviews()->getCount() > 0 && pick(8) > 0)
            view = view->getSubviews()->getObjectAtIndex<ZKView>(pick(view->getSubviews()->getCount()));
        return view;
    }
    platform::PixelPoint pickPointIn(ZKView* view) { return pickPointIn(view, view->getVisibleRect()); }
    // Works in hundredths from 0 to 0.99, so the far edges are not reached: a width of 200 and a
    // draw of 50 give 100. The rectangle is in the view's own coordinates, the result in those of
    // the screen.
    platform::PixelPoint pickPointIn(ZKView* view, ZKRect rect) {
        const ZKPoint place = view->convertPointToScreen({rect.x + rect.width * static_cast<float>(pick(100)) / 100,
                                                          rect.y + rect.height * static_cast<float>(pick(100)) / 100});
        return {ZKTruncate(place.x), ZKTruncate(place.y)};
    }

protected:
    /// While a menu, a drag or an alert waits.
    virtual void doSomethingMeanwhile() {
        // One chance in six each to pass time and to release, two for a move nearby and two for
        // one anywhere.
        switch (pick(6)) {
        case 0: return _desktop.passTime(0.7);
        case 1: return _desktop.release(_desktop.pointerPosition());
        case 2:
        case 3: return _desktop.movePointer(pickPointNearby());
        default: return _desktop.movePointer(pickPoint());
        }
    }

    /// Out of a menu or a drag.
    virtual void leave() { _desktop.pressKey(platform::Key::Escape, u"\x1B"); }

private:
    // Releases both without asking which is down, at the place where the pointer already is.
    void releaseButtons() {
        _desktop.release(_desktop.pointerPosition());
        _desktop.release(_desktop.pointerPosition(), platform::PointerButton::Right);
    }

    platform::MemoryWindowSystem& _desktop;
    std::mt19937 _random;
};
