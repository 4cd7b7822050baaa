#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

#include <string>
#include <vector>

/// The window with the user's preferences. It shows one group of them at a time, chosen by the button at its top.
///
///     panel->addControllerToGroup("Sound"_zk, controller);
///     panel->showPanel();
///
/// A last group "Expert" is offered only to those who have typed the word for it.
class ZKPreferencesPanel : public ZKWindowController {
    ZK_OBJECT(ZKPreferencesPanel, ZKWindowController)
public:
    static ZKPreferencesPanel* getSharedPreferencesPanel();

    /// The first controller of a group makes it.
    void addControllerToGroup(ZKString* groupTitle, ZKPreferenceController* controller);
    /// Whether the user can make the window higher while it shows that group.
    void setGroupResizable(ZKString* groupTitle, bool isResizable);
    void setPanelWidth(float width) { _panelWidth = width; }
    void setLabelWidth(float width) { _labelWidth = width; }
    /// The column that controllers leave for the titles of their rows.
    float getLabelWidth() const { return _labelWidth; }

    void showPanel() { showWindow(); }
    void selectGroupWithTitle(ZKString* title);
    /// What is free at the right of the button with the groups.
    ZKRect getAccessoryRect() const;

    void openWindow() override;
    /// The groups stay, for another window.
    void breakResponderChain() override;
    ZKSize windowWillResize(ZKSize size) override;
    void performAction(ZKAction* action) override;
    bool handleKeySequence(ZKString* keySequence, int32_t keyFlags) override;

private:
    struct Group {
        ZKRef<ZKString> title;
        std::vector<ZKRef<ZKPreferenceController>> controllers;
    };

    int32_t getIndexOfGroup(ZKString* title) const;
    void selectGroupAtIndex(int32_t index);
    void showGroupAtIndex(int32_t index);
    void removeGroupControls(int32_t index);
    void resizeWindow(float height, bool isResizable);
    void updateGroupTitles();

    std::vector<Group> _groups;
    ZKRef<ZKList> _resizableGroups = ZKNew<ZKList>();
    int32_t _currentGroup = 0;
    ZKRef<ZKPopUpButton> _popUpButton;
    ZKRef<ZKBoxView> _boxView;
    float _panelWidth = 300;
    float _labelWidth = 100;
    bool _isExpert = false;
    std::string _typedText; ///< the end of it
};
