#pragma once

#include <filesystem>
#include <map>
#include <string>

/// The drawings (*.svg) of a folder and what becomes of them: images (*.tif) with an alpha channel.
///
/// A drawing wears plain attributes, and classes named after colours: "accent" fills with that colour, "s-accent" draws
/// lines in it. So every appearance gets the same drawings in its own colours.
class Artwork {
public:
    using Colors = std::map<std::string, std::string>; ///< name and "RRGGBB"

    /// With the folders in it. Where two have the same name, the first one stays.
    void addFolder(const std::filesystem::path& folder);
    /// Those that look different in other colours.
    void addColoredDrawings(const Artwork& other);
    bool isEmpty() const { return _drawings.empty(); }
    /// False when a drawing can't be read or an image written.
    bool writeImages(const std::filesystem::path& folder, const Colors& colors) const;

private:
    std::map<std::string, std::string> _drawings; ///< name and text
};
