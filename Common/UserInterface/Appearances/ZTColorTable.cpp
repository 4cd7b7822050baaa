/*
 * Keeps a list of colours that is looked up by a fraction, and writes it to archives and reads it
 * back. An archive has the reds, the greens and the blues as three blocks of floats, then the
 * count and the flag. The flag is stored apart from the colours: setting a colour doesn't make the
 * table valid, the caller says so when all are in place.
 */
#include "Common/UserInterface/Appearances/ZTColorTable.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"

#include <algorithm>

ZK_DESCRIBE(ZTColorTable);

namespace {

constexpr int32_t defaultCount = 100;

ZKData* makeData(const std::vector<float>& values) {
    ZKData* data = ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(float)));
    data->setUserValue(ZKSwapFloat);
    return data;
}

// Null data gives an empty row. Bytes that don't fill a whole float at the end are dropped, so 10
// bytes give two values.
std::vector<float> readValues(ZKData* data) {
    std::vector<float> values(data ? data->getLength() / sizeof(float) : 0);
    if (!values.empty())
        std::memcpy(values.data(), ZKLockedBytes(data).data(), values.size() * sizeof(float));
    return values;
}

} // namespace

void ZTColorTable::initDefault() {
    _colors.removeAll();
    for (int32_t index = 0; index < defaultCount; ++index)
        _colors.add(ZKColor::blackColor());
    _colorsAreValid = false;
}

// Replaces a colour that is there already, so the table has to be filled before.
void ZTColorTable::setColorAtIndex(ZKColor* color, int32_t index) { _colors->setObjectAtIndex(color, index); }

ZKColor* ZTColorTable::getColorAtFraction(float fraction) const {
    const int32_t count = getNumberOfColors();
    // Of 100 colours a fraction of 0.25 takes the one at index 25. A fraction of 1 would give 100
    // and is clamped to 99. The count is tested first because the clamp needs an upper bound that
    // isn't below 0.
    return count > 0 ? _colors[std::clamp(ZKTruncate(fraction * static_cast<float>(count)), 0, count - 1)] : nullptr;
}

// -- Archives: a row of numbers for each of the three colours

void ZTColorTable::encodeWithCoder(ZKCoder* coder) {
    // The order of the three getters is the order in the archive, and reading relies on it.
    for (float (ZKColor::*getValue)() const : {&ZKColor::getRed, &ZKColor::getGreen, &ZKColor::getBlue}) {
        std::vector<float> values;
        for (const ZKColor* color : _colors)
            values.push_back((color->*getValue)());
        coder->encodeObject(makeData(values));
    }
    coder->encodeInt(getNumberOfColors());
    coder->encodeBool(_colorsAreValid);
}

void ZTColorTable::initWithCoder(ZKCoder* coder) {
    const std::vector<float> red = readValues(coder->decodeObjectOfKind<ZKData>());
    const std::vector<float> green = readValues(coder->decodeObjectOfKind<ZKData>());
    const std::vector<float> blue = readValues(coder->decodeObjectOfKind<ZKData>());
    // A negative count becomes 0 before the cast, which would otherwise make it a huge one.
    const auto count = static_cast<size_t>(std::max(coder->decodeInt(), 0));
    _colorsAreValid = coder->decodeBool();
    _colors.removeAll();
    // The shortest row decides: with a count of 100 and only 80 greens, 80 colours are read and no
    // row is read past its end.
    for (size_t index = 0; index < std::min({count, red.size(), green.size(), blue.size()}); ++index)
        _colors.add(ZKColor::colorWithRGB(red[index], green[index], blue[index]));
}
