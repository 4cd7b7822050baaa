/*
 * Turns a collection of SVG drawings into TIFF images, in the colours that the caller gives.
 * writeImages stacks the drawings on one sheet, below a style sheet made from the colours, and
 * writeParts has rsvg-convert draw that sheet, once in plain size and once doubled. Each drawing
 * is then cut out at the place noted for it and encoded by encodeTIFF. The sheet and its picture
 * are temporary files in the target folder, so two runs must not share a folder at the same time.
 */
#include "tools/Artwork.h"

#include "Platform/Processes.h"
#include "Platform/UserInterface/ScreenScale.h"
#include "Platform/UserInterface/Surface.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <sstream>
#include <thread>
#include <vector>

namespace fs = std::filesystem;

namespace {

std::string read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator(file), {}};
}

/// Where a drawing stands on the sheet that holds them all.
struct Place {
    std::string name;
    platform::PixelRect rect;
};

// The whole number that an attribute of the outermost element has.
int findNumber(const std::string& svg, const std::string& attribute) {
    // The search starts at "<svg" to pass over an XML header, and the space in front keeps "width"
    // from being found in "stroke-width". The 3 stands for the space, the equals sign and the
    // quote. What is missing gives 0, which writeImages refuses.
    const size_t place = svg.find(" " + attribute + "=\"", svg.find("<svg"));
    return place == std::string::npos ? 0 : std::atoi(svg.c_str() + place + attribute.size() + 3);
}

std::string makeStyle(const Artwork::Colors& colors) {
    // "accent" with "FF8800" gives ".accent{fill:#FF8800}.s-accent{fill:none;stroke:#FF8800}".
    std::string style;
    for (const auto& [name, rgb] : colors)
        style += "." + name + "{fill:#" + rgb + "}.s-" + name + "{fill:none;stroke:#" + rgb + "}";
    return style;
}

bool run(const std::string& program, std::vector<std::string> arguments) {
    platform::Process process = platform::Process::start({.program = program, .arguments = std::move(arguments)});
    // Waits for the end by asking each millisecond, since the exit code is needed and the picture
    // must be complete before it is read.
    while (process && process.isRunning())
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return process.exitCode() == 0;
}

// -- TIFF: red, green, blue and alpha one after the other, each packed row by row

void put(std::string& bytes, size_t value, int size) {
    // The lowest byte goes first: 258 in two bytes becomes 2, 1. Higher bytes that don't fit the
    // size are dropped, which packChannel makes use of.
    for (int i = 0; i < size; ++i)
        bytes += static_cast<char>(value >> 8 * i & 0xFF);
}

// Repeated bytes as one with its count, others as they are.
std::string packRow(std::string_view row) {
    constexpr size_t longest = 128;
    std::string packed;
    for (size_t start = 0; start < row.size();) {
        // A run ends after 128 bytes, the most that a count can express, or at the end of the row,
        // since TIFF wants each row packed by itself.
        const size_t room = std::min(longest, row.size() - start);
        size_t length = 1;
        while (length < room && row[start + length] == row[start])
            ++length;
        if (length > 1) {
            // Three equal bytes get the count 254 and the longest run of 128 gets 129. Counts of
            // 127 or less remain for bytes that differ.
            put(packed, 257 - length, 1);
            packed += row[start];
        } else {
            // Stops at the second of two equal bytes. "abcc" becomes 2, "abc" and then 0, "c",
            // because the first c has already been taken.
            while (length < room && row[start + length] != row[start + length - 1])
                ++length;
            put(packed, length - 1, 1);
            packed += row.substr(start, length);
        }
        start += length;
    }
    return packed;
}

// The shift chooses the channel: 16 is red, 8 green, 0 blue and 24 alpha. put keeps only the
// lowest byte of what is shifted down.
std::string packChannel(const platform::Surface& sheet, const platform::PixelRect& part, int shift) {
    std::string packed;
    for (int y = part.y; y < part.y + part.height; ++y) {
        std::string row;
        for (int x = part.x; x < part.x + part.width; ++x)
            put(row, sheet.pixel(x, y) >> shift, 1);
        packed += packRow(row);
    }
    return packed;
}

std::string encodeTIFF(const platform::Surface& sheet, const platform::PixelRect& part) {
    constexpr size_t channelCount = 4;
    constexpr size_t entryCount = 11;
    // Everything before the pixels has a fixed size, so the offsets are known beforehand: depths
    // at 146, offsets at 154, lengths at 170 and pixels at 186. Whoever adds an entry has to raise
    // entryCount, or these places no longer fit.
    constexpr size_t depths = 8 + 2 + 12 * entryCount + 4; // behind the directory
    constexpr size_t offsets = depths + 2 * channelCount;
    constexpr size_t lengths = offsets + 4 * channelCount;
    constexpr size_t pixels = lengths + 4 * channelCount;
    constexpr int shortNumber = 3;
    constexpr int longNumber = 4;
    // TIFF wants the tags in ascending order. A single number stands in the entry itself; four of
    // them don't fit into its four bytes, so the entry says where they are.
    const struct {
        int tag, type;
        size_t count, value;
    } entries[entryCount] = {
        {256, longNumber, 1, static_cast<size_t>(part.width)},
        {257, longNumber, 1, static_cast<size_t>(part.height)},
        {258, shortNumber, channelCount, depths},
        {259, shortNumber, 1, 32773}, // packed bytes
        {262, shortNumber, 1, 2},     // red, green and blue
        {273, longNumber, channelCount, offsets},
        {277, shortNumber, 1, channelCount},
        {278, longNumber, 1, static_cast<size_t>(part.height)},
        {279, longNumber, channelCount, lengths},
        {284, shortNumber, 1, 2}, // one channel after the other
        {338, shortNumber, 1, 2}, // alpha, by which the colours are not multiplied
    };
    // "II" says that low bytes come first. The sign '*' is 42 and makes the format's number
    // together with the zero after it. The directory follows at byte 8.
    std::string bytes = "II*";
    put(bytes, 0, 1);
    put(bytes, 8, 4);
    put(bytes, entryCount, 2);
    for (const auto& entry : entries) {
        put(bytes, static_cast<size_t>(entry.tag), 2);
        put(bytes, static_cast<size_t>(entry.type), 2);
        put(bytes, entry.count, 4);
        put(bytes, entry.value, 4);
    }
    // No further directory follows.
    put(bytes, 0, 4);
    // Packed before the offsets are written, because each offset depends on the size of the
    // channels before it. Alpha must come last, as it is the extra channel that tag 338 describes.
    const std::array channels = {packChannel(sheet, part, 16), packChannel(sheet, part, 8), packChannel(sheet, part, 0),
                                 packChannel(sheet, part, 24)};
    for (size_t channel = 0; channel < channelCount; ++channel)
        put(bytes, 8, 2);
    size_t offset = pixels;
    for (const std::string& channel : channels) {
        put(bytes, offset, 4);
        offset += channel.size();
    }
    for (const std::string& channel : channels)
        put(bytes, channel.size(), 4);
    for (const std::string& channel : channels)
        bytes += channel;
    return bytes;
}

// Once more with twice as many dots in each direction, for fine screens.
bool writeParts(const fs::path& sheetPath, const std::vector<Place>& places, const std::string& ending, int zoom) {
    const fs::path folder = sheetPath.parent_path();
    const fs::path picturePath = folder / "sheet.png";
    const bool isDrawn = run("rsvg-convert", {"--zoom", std::to_string(zoom), "--output", picturePath, sheetPath});
    const std::string picture = read(picturePath);
    // Removed before the result is checked, so that it doesn't stay behind after a failure either.
    fs::remove(picturePath);
    const auto sheet = isDrawn ? platform::Surface::decode(std::as_bytes(std::span(picture))) : nullptr;
    if (!sheet) {
        std::fprintf(stderr, "rsvg-convert can't draw what belongs to %s\n", folder.c_str());
        return false;
    }
    for (const Place& place : places) {
        std::ofstream image(folder / (place.name + ending + ".tif"), std::ios::binary);
        image << encodeTIFF(*sheet, platform::ScreenScale{zoom}.toDots(place.rect));
        // Flushing shows errors, such as a full disk, that would go unnoticed if the stream wrote
        // its rest on destruction.
        if (!image.flush())
            return false;
    }
    return true;
}

} // namespace

void Artwork::addFolder(const fs::path& folder) {
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
        if (entry.path().extension() == ".svg")
            _drawings.try_emplace(entry.path().stem(), read(entry.path()));
}

void Artwork::addColoredDrawings(const Artwork& other) {
    for (const auto& [name, svg] : other._drawings)
        if (svg.find(" class=") != std::string::npos)
            _drawings.try_emplace(name, svg);
}

// All on one sheet, so that they are drawn in one go.
bool Artwork::writeImages(const fs::path& folder, const Colors& colors) const {
    std::vector<Place> places;
    std::ostringstream drawings;
    int width = 1;
    int height = 0;
    for (const auto& [name, svg] : _drawings) {
        // Each drawing begins where the one before ended: after heights of 16 and 24, the third
        // stands at 40.
        const platform::PixelRect rect{0, height, findNumber(svg, "width"), findNumber(svg, "height")};
        const size_t start = svg.find("<svg");
        if (start == std::string::npos || rect.isEmpty()) {
            std::fprintf(stderr, "%s.svg has no size\n", name.c_str());
            return false;
        }
        // The drawing becomes an element within the sheet. What precedes its "<svg" is left out,
        // since an XML header may only stand at the start of a document, and y is put in front of
        // its own attributes.
        drawings << "<svg y=\"" << rect.y << '"' << svg.substr(start + 4);
        places.push_back({name, rect});
        width = std::max(width, rect.width);
        height += rect.height;
    }
    const fs::path sheetPath = folder / "sheet.svg";
    // The stream is a temporary, so the file is closed at the end of this statement and complete
    // when rsvg-convert opens it.
    std::ofstream(sheetPath) << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" << width << "\" height=\""
                             << height << "\"><style>" << makeStyle(colors) << "</style>" << drawings.str() << "</svg>";
    const bool isWritten = writeParts(sheetPath, places, "", 1) && writeParts(sheetPath, places, "@2x", 2);
    fs::remove(sheetPath);
    return isWritten;
}
