#pragma once

#include "ZKFoundation/ZKFoundation.h"

#include <cstdio>
#include <map>
#include <span>
#include <string>
#include <vector>

/// All that an object would write into an archive, as a text that two states can be compared by: each object on a line,
/// with its values and the numbers of the objects that it knows.
class ArchivedText : public ZKCoder {
public:
    /// A value that doesn't count; a negative place is one from the end.
    struct Omission {
        std::string_view classname;
        int32_t place;
    };

    static std::string of(ZKObject* root, std::span<const Omission> omissions = {}) {
        const ZKRef<ArchivedText> coder = ZKNew<ArchivedText>();
        coder->encodeObject(root);
        std::string text;
        for (size_t index = 0; index < coder->_owned.size(); ++index) {
            ZKObject* object = coder->_owned[index];
            const std::string_view classname = object->getClassTable().getName();
            coder->_values.clear();
            object->encodeWithCoder(coder);
            for (const Omission& omission : omissions)
                if (omission.classname == classname)
                    coder->_values.end()[omission.place < 0 ? omission.place : omission.place - coder->getCount()] =
                        "?";
            text.append(classname).append(" " + std::to_string(coder->_numbers[object]) + ':');
            for (const std::string& value : coder->_values)
                text += ' ' + value;
            text += '\n';
        }
        return text;
    }
    /// The first lines that differ, or nothing.
    static std::string findDifference(const std::string& before, const std::string& after) {
        if (before == after)
            return {};
        const size_t place = static_cast<size_t>(std::ranges::mismatch(before, after).in1 - before.begin());
        const size_t start = before.rfind('\n', place) + 1;
        return before.substr(start, before.find('\n', place) - start) + "\nis now\n" +
               after.substr(start, after.find('\n', place) - start);
    }

    void encodeBool(bool value) override { add(value ? "yes" : "no"); }
    void encodeChar(char value) override { encodeInt(value); }
    void encodeInt(int32_t value) override { add(std::to_string(value)); }
    void encodeInt64(int64_t value) override { add(std::to_string(value)); }
    void encodeFloat(float value) override { encodeDouble(value); }
    /// Without the last digits, which depend on the way to a value.
    void encodeDouble(double value) override {
        char text[32];
        std::snprintf(text, sizeof text, "%.9g", value + 0.0);
        add(text);
    }
    void encodePoint(ZKPoint value) override { encodeNumbers({value.x, value.y}); }
    void encodeSize(ZKSize value) override { encodeNumbers({value.width, value.height}); }
    void encodeRect(ZKRect value) override { encodeNumbers({value.x, value.y, value.width, value.height}); }
    /// What is no letter stands as its number.
    void encodeBytes(const void* bytes, int32_t length) override {
        std::string text;
        for (const uint8_t byte : std::span(static_cast<const uint8_t*>(bytes), static_cast<size_t>(length))) {
            constexpr char digits[] = "0123456789abcdef";
            if (byte > ' ' && byte < 0x7F)
                text += static_cast<char>(byte);
            else
                text.append({'\\', digits[byte >> 4], digits[byte & 15]});
        }
        add(text);
    }
    /// Equal texts and numbers are one, whether they are the same object or not.
    void encodeObject(ZKObject* object) override {
        if (ZKCast<ZKString>(object) || ZKCast<ZKNumber>(object) || ZKCast<ZKData>(object))
            return object->encodeWithCoder(this);
        encodeObjectReference(object);
        if (object && std::exchange(_isOwned[object], true) == false)
            _owned.emplace_back(object);
    }
    void encodeObjectReference(ZKObject* object) override {
        const int32_t next = static_cast<int32_t>(_numbers.size()) + 1;
        add(object ? '#' + std::to_string(_numbers.try_emplace(object, next).first->second) : "none");
    }
    void setVersionForClassname(ZKString*, int32_t) override {}

private:
    int32_t getCount() const { return static_cast<int32_t>(_values.size()); }
    void add(const std::string& value) { _values.push_back(value); }
    void encodeNumbers(std::initializer_list<float> numbers) {
        for (const float number : numbers)
            encodeFloat(number);
    }

    std::vector<std::string> _values; ///< of the present object
    std::vector<ZKRef<ZKObject>> _owned;
    std::map<ZKObject*, int32_t> _numbers;
    std::map<ZKObject*, bool> _isOwned;
};
