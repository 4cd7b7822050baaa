#pragma once

#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <algorithm>
#include <memory>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

/// The elements of a data object, held in place for as long as this lives. There are none without data.
template <class T>
class SXElements {
public:
    SXElements() = default;
    /// The elements from an index on. An index beyond the last one leaves none.
    explicit SXElements(ZKData* data, int32_t firstIndex = 0) : _data(data) {
        if (!data)
            return;
        data->lockBytes();
        auto* bytes = static_cast<T*>(data->getLength() > 0 ? data->bytes() : nullptr);
        const std::span<T> all(bytes, static_cast<size_t>(data->getLength()) / sizeof(T));
        _elements = all.subspan(std::min(static_cast<size_t>(std::max(firstIndex, 0)), all.size()));
    }
    SXElements(SXElements&& other) noexcept
        : _data(std::move(other._data)), _elements(std::exchange(other._elements, {})) {}
    SXElements& operator=(SXElements other) noexcept {
        std::swap(_data, other._data);
        std::swap(_elements, other._elements);
        return *this;
    }
    ~SXElements() {
        if (_data)
            _data->unlockBytes();
    }

    explicit operator bool() const { return !_elements.empty(); }
    int32_t getCount() const { return static_cast<int32_t>(_elements.size()); }
    T& operator[](int32_t index) const { return _elements[static_cast<size_t>(index)]; }
    T* data() const { return _elements.data(); }
    auto begin() const { return _elements.begin(); }
    auto end() const { return _elements.end(); }

private:
    ZKRef<ZKData> _data;
    std::span<T> _elements;
};

/// An array of numbers that knows which of them are out of date, as one range that covers them all.
///
/// A table may have more elements than its count says: whoever makes it gives both. Whoever has changed elements says
/// `validate`.
class SXData : public ZKData {
    ZK_OBJECT(SXData, ZKData)
public:
    /// A table of zeros that is out of date as a whole. Without a count it counts all its elements.
    template <class T>
    static ZKRef<SXData> createTable(int32_t elementCount, int32_t count = 0) {
        return createTable(elementCount, sizeof(T), getElementKind<T>(), count);
    }

    /// The count becomes the number of bytes: set the length first and the unit size after it.
    void setLength(int32_t length) override;
    /// Without a count it is as many units as the bytes hold.
    void setUnitSize(int32_t unitSize, int32_t count = 0);
    int32_t getUnitSize() const { return _unitSize; }
    int32_t getCount() const { return _count; }

    // -- What is out of date

    void invalidateAll();
    void invalidateRange(ZKRange range);
    void validate();
    bool isValid() const { return _invalidRange.location == ZKInvalidCharacterRangeLocation; }
    bool isCompletelyInvalid() const { return _invalidRange == ZKRange{0, _count}; }
    ZKRange getInvalidRange() const { return _invalidRange; }

    /// The elements as they are now, for readers on other threads. They are copied once for each `validate`.
    template <class T>
    std::shared_ptr<const std::vector<T>> share() {
        if (!_sharedElements) {
            const SXElements<T> elements(this);
            _sharedElements = std::make_shared<const std::vector<T>>(elements.begin(), elements.end());
        }
        return std::static_pointer_cast<const std::vector<T>>(_sharedElements);
    }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    template <class T>
    static constexpr int32_t getElementKind() {
        static_assert(sizeof(T) == 1 || std::is_same_v<T, int32_t> || std::is_floating_point_v<T>);
        return sizeof(T) == 1 ? 0 : std::is_same_v<T, int32_t> ? 1 : sizeof(T) == sizeof(float) ? 2 : 4;
    }
    static ZKRef<SXData> createTable(int32_t elementCount, int32_t unitSize, int32_t elementKind, int32_t count);

    ZKRange _invalidRange{ZKInvalidCharacterRangeLocation, 0};
    int32_t _unitSize = 1;
    int32_t _count = 1;
    std::shared_ptr<const void> _sharedElements;
};
