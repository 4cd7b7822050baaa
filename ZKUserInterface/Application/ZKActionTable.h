#pragma once

#include "ZKFoundation/Text/ZKString.h"
#include "ZKUserInterface/Application/ZKAction.h"

#include <functional>
#include <initializer_list>
#include <optional>
#include <string_view>
#include <type_traits>
#include <unordered_map>

/// The test of an action that is always enabled.
inline constexpr auto ZKAlways = [](const auto&) { return true; };

/// What an object does with actions that bring more than themselves, such as the value of a control. See below.
template <class Object, class Sent>
class ZKSentActionTable {
public:
    class Row {
    public:
        template <class Perform, class Test = std::nullptr_t>
        Row(std::string_view name, Perform perform, Test isEnabled = nullptr) : name(name), isEnabled(isEnabled) {
            if constexpr (!std::is_null_pointer_v<Perform>)
                this->perform = [perform](Object& object, Sent sent) { call(perform, object, sent); };
        }
        /// The object names the step with its `finishUndoStep`, unless the function answers that nothing has changed.
        template <class Perform, class Test>
        Row(std::string_view name, Perform perform, Test isEnabled, const char* undoTitle)
            : name(name), isEnabled(isEnabled) {
            this->perform = [perform, undoTitle](Object& object, Sent sent) {
                if (call(perform, object, sent))
                    object.finishUndoStep(undoTitle);
            };
        }

        std::string_view name;
        std::function<void(Object&, Sent)> perform;
        std::function<bool(Object&)> isEnabled;

    private:
        template <class Perform>
        static bool call(const Perform& perform, Object& object, Sent sent) {
            const auto invoke = [&] {
                if constexpr (std::is_invocable_v<Perform, Object&>)
                    return std::invoke(perform, object);
                else
                    return std::invoke(perform, object, sent);
            };
            if constexpr (std::is_same_v<decltype(invoke()), bool>)
                return invoke();
            invoke();
            return true;
        }
    };

    ZKSentActionTable(std::initializer_list<Row> rows) {
        for (const Row& row : rows)
            add(row);
    }
    /// All rows of several tables, for a class that has one for each subject.
    ZKSentActionTable(std::initializer_list<const ZKSentActionTable*> subjects) {
        for (const ZKSentActionTable* subject : subjects)
            _rows.insert(subject->_rows.begin(), subject->_rows.end());
    }

    /// Takes the place of a row of the same name.
    void add(const Row& row) { _rows.insert_or_assign(row.name, row); }

    /// Null for a name that is not listed.
    const Row* find(ZKString* name) const {
        const auto found = name ? _rows.find(name->getCStringView()) : _rows.end();
        return found == _rows.end() ? nullptr : &found->second;
    }

    /// False when the action is for somebody else.
    bool perform(Object* object, ZKString* name, Sent sent) const {
        const Row* row = find(name);
        if (!row || !row->perform)
            return false;
        row->perform(*object, sent);
        return true;
    }

    /// Nothing where the table does not say.
    std::optional<bool> isEnabled(Object* object, ZKString* name) const {
        const Row* row = find(name);
        return row && row->isEnabled ? std::optional(row->isEnabled(*object)) : std::nullopt;
    }

private:
    std::unordered_map<std::string_view, Row> _rows;
};

/// What an object does when somebody sends it an action. Each row has the name of the action and the function that
/// performs it; then, where there is one, the test that says when it is enabled, and the title of the step that it
/// makes for undo.
///
///     const ZKActionTable<SXPanel>& SXPanel::getActions() {
///         static const ZKActionTable<SXPanel> actions = {
///             {"ZKCopy", &SXPanel::copy, &SXPanel::hasSelection},
///             {"SXShowFolderAction", &SXPanel::showFolder, ZKAlways},
///         };
///         return actions;
///     }
///
/// The functions get the object and, if they take it, the action. The object's `performAction` and `validateAction` ask
/// the table, and whoever comes next in the responder chain for what that leaves open: a row without a test does not
/// say when its action is enabled, and one without a function only says that.
template <class Object>
class ZKActionTable : public ZKSentActionTable<Object, ZKAction*> {
public:
    using ZKSentActionTable<Object, ZKAction*>::ZKSentActionTable;

    /// False when the action is for somebody else.
    bool perform(Object* object, ZKAction* action) const {
        return ZKSentActionTable<Object, ZKAction*>::perform(object, action->getName(), action);
    }
};
