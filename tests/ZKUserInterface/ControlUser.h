/*
 * Turns a tree of views into a list of things that can be done, then does any of them with pointer
 * and key input on a desktop in memory. `findUses` walks views and menus and gives every use a
 * distinct number among those of its name. `perform` chooses the gesture by the menu path first
 * and the control's class after that. For menus, the keys are queued before the press that opens
 * them, so that they are waiting when the menu is up.
 */
#pragma once

#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKCustomCircularSlider.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <map>
#include <string>
#include <vector>

/// Finds the controls of a window, and gives each another value as a person does: by clicking, dragging or typing.
class ControlUser {
public:
    // Holds a reference to its control, so the control stays alive even if its view is taken out
    // of the window in between.
    struct Use {
        std::string name; ///< what the user reads there; of several with the same, a number tells which one
        ZKRef<ZKControl> control;
        std::vector<int32_t> menuPath; ///< to one of its commands
        int number = 1;
    };

    explicit ControlUser(platform::MemoryWindowSystem& desktop) : _desktop(desktop) {}

    /// All that can be done now below that view. Of a long row, such as the twelve notes of an octave, the first ones
    /// do.
    static std::vector<Use> findUses(ZKView* view) {
        constexpr int enough = 4;
        std::vector<Use> uses;
        addUses(view, uses);
        std::map<std::string, int> counts;
        for (Use& use : uses) {
            use.number = ++counts[use.name];
            if (use.number > 1)
                use.name += " (" + std::to_string(use.number) + ")";
        }
        // Of five controls named "Note", the list keeps "Note" and "Note (2)" to "Note (4)"; the
        // fifth is over the limit. Disabled ones go only now, after the numbering, so a disabled
        // second one leaves a gap and the third is still "Note (3)".
        std::erase_if(uses, [](const Use& use) { return use.number > enough || !use.control->getIsEnabled(); });
        return uses;
    }

    void perform(const Use& use) {
        ZKControl* control = use.control;
        // Input goes to a place on the screen, so the control has to be in sight first.
        control->scrollRectToVisible(control->getBounds());
        // Asked before any class, because one pull-down button can have several uses: its plain
        // click with an empty path, and one for each command.
        if (!use.menuPath.empty())
            chooseCommand(control, use.menuPath);
        else if (auto* popUp = ZKCast<ZKPopUpButton>(control))
            chooseOther(popUp);
        else if (auto* field = ZKCast<ZKTextField>(control))
            type(field);
        else if (auto* slider = ZKCast<ZKSlider>(control))
            drag(slider);
        else if (ZKCast<ZKButton>(control))
            _desktop.click(getMiddle(control, control->getBounds()));
        else
            dragBy(getMiddle(control, control->getBounds()), 0, distance);
    }

private:
    static std::string getText(ZKString* string) { return string ? string->getUTF8String() : std::string(); }

    /// Without the value that it shows.
    static std::string getName(ZKControl* control) {
        // The title of a text field or pop-up button is its value. As a name it would change with
        // each use, so it is passed over for the action's name or, failing that, the class name.
        const bool showsValue = ZKCast<ZKTextField>(control) || ZKCast<ZKPopUpButton>(control);
        for (ZKString* text :
             {control->ZKView::getToolTip(), showsValue ? nullptr : control->getTitle(), control->getActionName()})
            if (text && text->getLength() > 0)
                return text->getUTF8String();
        return std::string(control->getClassTable().getName());
    }
    // Labels, progress bars and scrollers offer no use, nor does a text field that can't be
    // edited.
    static bool isChangedByUser(ZKControl* control) {
        const ZKTextField* field = ZKCast<ZKTextField>(control);
        return !ZKCast<ZKLabel>(control) && !ZKCast<ZKProgressBar>(control) && !ZKCast<ZKScroller>(control) &&
               (!field || field->isEditable());
    }
    /// What its title names, by a quick click.
    static bool opensByItself(ZKPullDownButton* pullDown) {
        // Anything but a number under that key, or nothing at all, counts as no.
        auto* opens = ZKCast<ZKNumber>(pullDown->getValueForKey("sendsActionOnClick"_zk));
        return opens && opens->getIntValue();
    }
    // A pull-down button with a menu gives one use for each command, and another for its plain
    // click if it opens by itself. Without a menu it is treated like any other control. The
    // subviews are searched in either case.
    static void addUses(ZKView* view, std::vector<Use>& uses) {
        auto* control = ZKCast<ZKControl>(view);
        auto* pullDown = ZKCast<ZKPullDownButton>(view);
        if (pullDown && pullDown->getMenu() && opensByItself(pullDown))
            uses.push_back({getName(pullDown), pullDown, {}});
        if (pullDown && pullDown->getMenu())
            addCommands(pullDown, pullDown->getMenu(), getName(pullDown), {}, uses);
        else if (control && isChangedByUser(control))
            uses.push_back({getName(control), control, {}});
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            addUses(subview, uses);
    }
    // Goes down into submenus, adding the index to the path and the title to the name. Separators
    // give no use but still count in the index, and `chooseCommand` presses Down by that index.
    static void addCommands(ZKControl* control, ZKMenu* menu, const std::string& name, const std::vector<int32_t>& path,
                            std::vector<Use>& uses) {
        for (int32_t index = 0; index < menu->getNumberOfItems(); ++index) {
            ZKMenuItem* item = menu->getItemAtIndex(index);
            std::vector<int32_t> itemPath = path;
            itemPath.push_back(index);
            const std::string itemName = name + "/" + getText(item->getTitle());
            if (item->hasSubmenu())
                addCommands(control, item->getSubmenu(), itemName, itemPath, uses);
            else if (!item->isSeparatorItem())
                uses.push_back({itemName, control, itemPath});
        }
    }

    static platform::PixelPoint getMiddle(ZKView* view, ZKRect rect) {
        const ZKPoint middle = view->convertPointToScreen({rect.x + rect.width / 2, rect.y + rect.height / 2});
        return {ZKTruncate(middle.x), ZKTruncate(middle.y)};
    }

    // The text is captured as a pointer, so it must last until the key is pressed. String
    // literals, as used here, do.
    void pressKeyLater(platform::Key key, const char16_t* text = u"") {
        _desktop.later([=, this] { _desktop.pressKey(key, text); });
    }
    void openMenu(ZKControl* control) {
        const platform::PixelPoint place = getMiddle(control, control->getBounds());
        _desktop.press(place);
        _desktop.release(place);
    }
    void chooseCommand(ZKControl* control, const std::vector<int32_t>& path) {
        _desktop.later([this] { _desktop.passTime(0.6); }); // a quick click would only open the effect that is there
        for (size_t level = 0; level < path.size(); ++level) {
            // A menu opens with no row marked, so the first Down reaches row 0, while a submenu
            // opened with Right starts on its first row. Path {2, 1} therefore takes three Downs,
            // Right, one Down and Enter.
            for (int32_t row = level > 0 ? 1 : 0; row <= path[level]; ++row)
                pressKeyLater(platform::Key::Down);
            if (level + 1 < path.size())
                pressKeyLater(platform::Key::Right);
        }
        pressKeyLater(platform::Key::Enter, u"\r");
        openMenu(control);
    }
    void chooseOther(ZKPopUpButton* popUp) {
        // Goes to a neighbour, so the value changes: from 3 up to 2, or from 0 down to 1.
        pressKeyLater(popUp->getIntValue() > 0 ? platform::Key::Up : platform::Key::Down);
        pressKeyLater(platform::Key::Enter, u"\r");
        openMenu(popUp);
    }

    void type(ZKTextField* field) {
        // Worked out before the clicks, while the title still holds the old value.
        const std::u16string text = getOtherText(field);
        _desktop.click(getMiddle(field, field->getBounds()), platform::PointerButton::Left, 2);
        _desktop.type(text);
        _desktop.pressKey(platform::Key::Enter, u"\r");
    }
    /// Twice the number that is there, as "8/4" for "4/4", or a longer name.
    static std::u16string getOtherText(ZKTextField* field) {
        const std::string text = getText(field->getTitle());
        // Only the first number changes and the text around it stays. In "4/4" the digits run from
        // 0 to 1, which gives "8" and then "/4". Zero becomes 1, since doubling it would change
        // nothing.
        const size_t start = text.find_first_of("0123456789");
        if (start == text.npos)
            return field->getTitle() ? std::u16string(field->getTitle()->getUniCharsView()) + u"x" : u"x";
        // Where the number ends the text, the search finds nothing and the size of the text stands
        // in.
        const size_t end = std::min(text.find_first_not_of("0123456789", start), text.size());
        // Six digits at most, so that neither `stoi` nor the doubling leaves the range of an int.
        const int number = std::stoi(text.substr(start, std::min<size_t>(end - start, 6)));
        const std::string other =
            text.substr(0, start) + std::to_string(number == 0 ? 1 : 2 * number) + text.substr(end);
        return {other.begin(), other.end()};
    }

    /// Some pixels towards the farther end.
    void drag(ZKSlider* slider) {
        const bool isRound = ZKCast<ZKCustomCircularSlider>(slider);
        // A straight slider is taken by its knob, a round one by its middle.
        const platform::PixelPoint from = getMiddle(slider, isRound ? slider->getBounds() : slider->getKnobRect());
        const int more = slider->getNormalizedValue() < 0.5f ? distance : -distance;
        const bool isHorizontal = !isRound && slider->isHorizontal();
        // Below half the value is to grow, otherwise to shrink, so there is always room to move.
        // Along x, growing means plus. Along y it means plus too, unless the slider is round or
        // reversed: a round one at 0.2 is dragged by -15 in y.
        const int along = isHorizontal || !(isRound || slider->isReversed()) ? more : -more;
        dragBy(from, isHorizontal ? along : 0, isHorizontal ? 0 : along);
    }
    void dragBy(platform::PixelPoint from, int dx, int dy) { _desktop.dragPointer(from, {from.x + dx, from.y + dy}); }

    static constexpr int distance = 15; ///< of a drag

    // Only a reference, so the desktop must outlive this object.
    platform::MemoryWindowSystem& _desktop;
};
