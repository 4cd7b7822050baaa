#pragma once

#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKSetting.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <functional>
#include <initializer_list>
#include <type_traits>
#include <vector>

/// What an object does when others tell of something. Each row has the name of a notification and the function that
/// answers it, and between them a sender where no other is to be heard. A setting stands for its change by the user.
///
///     const ZKNotificationTable<SXPanel>& SXPanel::getNotifications() {
///         static const ZKNotificationTable<SXPanel> notifications = {
///             {"ZKAppearanceChangedNotification"_zk, &SXPanel::redraw},
///             {"ZKSplitViewDidResizeNotification"_zk, &SXPanel::_splitView, &SXPanel::panesDidResize},
///             {SXSettings::showsToolTips, &SXPanel::updateToolTips},
///         };
///         return notifications;
///     }
///
/// The object observes once it wants to hear, and its `handleNotification` asks the table to answer.
template <class Object>
class ZKNotificationTable {
public:
    class Row {
    public:
        /// The function may take the notification, or nothing.
        template <class Answer>
        Row(ZKString* name, Answer answer) : _name(name), _answer(takeNotification(answer)) {}
        /// The sender is a member of the object, or a function that gets it.
        template <class Sender, class Answer>
        Row(ZKString* name, Sender sender, Answer answer) : Row(name, answer) {
            _getSender = sender;
        }
        template <class Value, class Answer>
        Row(const ZKSetting<Value>& setting, Answer answer) : Row(ZKGetSettingDidChangeName(), answer) {
            _settingKey = setting.key;
        }

    private:
        friend ZKNotificationTable;

        template <class Answer>
        static auto takeNotification(Answer answer) {
            if constexpr (std::is_invocable_v<Answer, Object&>)
                return [answer](Object& object, ZKNotification*) { std::invoke(answer, object); };
            else
                return answer;
        }
        bool isFor(Object& object, ZKNotification* notification) const {
            return notification->getName()->isEqual(_name) &&
                   (!_settingKey || ZKIsChangeOfSetting(notification, _settingKey)) &&
                   (!_getSender || _getSender(object) == notification->getSender());
        }

        ZKString* _name; ///< a text of the program
        const char* _settingKey = nullptr;
        std::function<ZKObject*(Object&)> _getSender;
        std::function<void(Object&, ZKNotification*)> _answer;
    };

    ZKNotificationTable(std::initializer_list<Row> rows) : _rows(*new std::vector<Row>(rows)) {}

    /// From now on the object hears of what is listed, except from senders that are not there.
    void observe(Object* object) const {
        for (const Row& row : _rows) {
            ZKObject* sender = row._getSender ? row._getSender(*object) : nullptr;
            if (sender || (!row._getSender && isFirstForAllSenders(row)))
                ZKNotificationCenter::getDefaultCenter()->addObserver(object, row._name, sender);
        }
    }

    /// The object hears no more of what is listed, whoever sends it.
    void ignore(Object* object) const {
        for (const Row& row : _rows)
            ZKNotificationCenter::getDefaultCenter()->removeObserver(object, row._name);
    }

    /// Calls the function of the first row that the notification is for. False when there is none.
    bool answer(Object* object, ZKNotification* notification) const {
        for (const Row& row : _rows)
            if (row.isFor(*object, notification)) {
                row._answer(*object, notification);
                return true;
            }
        return false;
    }

private:
    /// The changes of all settings are told by one name, and each is to be heard once.
    bool isFirstForAllSenders(const Row& row) const {
        return &row == &*std::ranges::find_if(_rows, [&](const Row& other) {
            return !other._getSender && other._name->isEqual(row._name);
        });
    }

    const std::vector<Row>& _rows; ///< live for ever: the last notifications come when the program ends
};
