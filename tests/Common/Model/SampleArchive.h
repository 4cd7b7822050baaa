#pragma once

#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <deque>
#include <variant>
#include <vector>

/// The values of one object in the order of its archive, as any version of the class has written them: put them in and
/// let the object read them, or let it write and look at what it has written.
///
///     ZKRef<SampleArchive> archive = SampleArchive::create(1, {1.5f, 2.5f});
///     object->initWithCoder(archive);
class SampleArchive : public ZKCoder {
public:
    using Value = std::variant<bool, int32_t, float, double, ZKPoint, ZKRef<ZKObject>>;

    static ZKRef<SampleArchive> create(int32_t version = 0, const std::vector<Value>& values = {}) {
        ZKRef<SampleArchive> archive = ZKNew<SampleArchive>();
        archive->version = version;
        archive->_values.assign(values.begin(), values.end());
        return archive;
    }

    void add(const Value& value) { _values.push_back(value); }
    const std::deque<Value>& getValues() const { return _values; }
    /// True when all was read, and each value as what it is.
    bool isReadToItsEnd() const { return _values.empty() && !_wasMisread; }

    int32_t getVersionForClassname(ZKString* classname) override { return version; }
    void setVersionForClassname(ZKString* classname, int32_t newVersion) override { version = newVersion; }

    void encodeBool(bool value) override { _values.emplace_back(value); }
    void encodeInt(int32_t value) override { _values.emplace_back(value); }
    void encodeFloat(float value) override { _values.emplace_back(value); }
    void encodeDouble(double value) override { _values.emplace_back(value); }
    void encodeObject(ZKObject* object) override { _values.emplace_back(ZKRef<ZKObject>(object)); }
    void encodeObjectReference(ZKObject* object) override { encodeObject(object); }

    bool decodeBool() override { return take<bool>(); }
    int32_t decodeInt() override { return take<int32_t>(); }
    float decodeFloat() override { return take<float>(); }
    double decodeDouble() override { return take<double>(); }
    ZKPoint decodePoint() override { return take<ZKPoint>(); }
    ZKObject* decodeObject() override { return take<ZKRef<ZKObject>>().autorelease(); }

    int32_t version = 0;

private:
    template <class T>
    T take() {
        const bool isRight = !_values.empty() && std::holds_alternative<T>(_values.front());
        _wasMisread = _wasMisread || !isRight;
        T value = isRight ? std::get<T>(_values.front()) : T();
        if (!_values.empty())
            _values.pop_front();
        return value;
    }

    std::deque<Value> _values;
    bool _wasMisread = false;
};
