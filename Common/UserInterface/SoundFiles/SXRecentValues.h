#pragma once

#include <list>
#include <string>
#include <unordered_map>

/// Keeps the values that were used last, each under a text.
template <class Value>
class SXRecentValues {
public:
    explicit SXRecentValues(size_t mostValues) : _mostValues(mostValues) {}

    /// Null when there is none. It counts as used.
    Value* find(const std::string& key) {
        const auto known = _places.find(key);
        if (known == _places.end())
            return nullptr;
        _values.splice(_values.end(), _values, known->second);
        return &known->second->second;
    }
    /// The oldest one goes when there are too many.
    Value& insert(const std::string& key, Value value) {
        if (const auto known = _places.find(key); known != _places.end())
            erase(known->second);
        _values.emplace_back(key, std::move(value));
        _places[key] = std::prev(_values.end());
        if (_values.size() > _mostValues)
            erase(_values.begin());
        return _values.back().second;
    }
    template <class Condition>
    void eraseIf(Condition condition) {
        for (auto place = _values.begin(); place != _values.end();)
            place = condition(place->second) ? erase(place) : std::next(place);
    }
    void clear() {
        _places.clear();
        _values.clear();
    }

private:
    using Values = std::list<std::pair<std::string, Value>>; // the last one was used last

    typename Values::iterator erase(typename Values::iterator place) {
        _places.erase(place->first);
        return _values.erase(place);
    }

    size_t _mostValues;
    Values _values;
    std::unordered_map<std::string, typename Values::iterator> _places;
};
