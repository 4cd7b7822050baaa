/*
 * Declares an appearance that reads its fonts, colours and pictures from a description file and
 * then draws controls with them. loadDescription comes first; it builds a whole Description before
 * that takes the place of the old one. The getters and drawing methods work on _description and on
 * images found through _files. Subclasses can hook in through descriptionDidChange and the virtual
 * colour methods.
 */
#pragma once

#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Appearances/ZKControlPicture.h"

#include <array>

/// An appearance that lies in a folder: its "Info.plist" names fonts, colours and the images of controls. What the
/// description leaves out looks as in the simple appearance.
class ZKBitmapAppearance : public ZKAppearance {
    ZK_OBJECT(ZKBitmapAppearance, ZKAppearance)
public:
    /// Raises ZKAppearanceException when the description cannot be used; then nothing has changed.
    void loadDescription(ZKFilePath* path) override;
    // Reads the description again from the remembered path, so later changes to it take effect. A
    // ZKException is shown as an alert and does not reach the caller.
    void becomeCurrent() override;
    ZKString* getTitle() override { return _description.title; }
    ZKString* getIdentifier() override { return _description.identifier; }

    ZKFont* getSystemFont() override;
    ZKFont* getSmallSystemFont() override;
    ZKFont* getUserFont() override;
    ZKFont* getFixedWidthFont() override;

    ZKColor* getBlackColor() override;
    ZKColor* getWhiteColor() override;
    ZKColor* getDarkGrayColor() override;
    ZKColor* getLightGrayColor() override;
    ZKColor* getColorForKey(ZKString* key) override;
    /// A colour of the description, or null.
    virtual ZKColor* getNamedColor(ZKString* name);
    /// "1C2220", or red, green, blue and perhaps alpha from 0 to 1: "0.11,0.13,0.13".
    virtual ZKColor* colorFromString(ZKString* string);
    ZKColor* getTextColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    ZKColor* getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    ZKColor* getSelectedTextBackgroundColor(int32_t kind, bool isEnabled) override;
    ZKColor* getSelectedTextColor(int32_t kind, bool isEnabled) override;
    ZKColor* getDraggingDestinationIndicatorColor() override;
    ZKColor* getHeaderBackgroundColor() override { return nullptr; }

    /// An image of the folder, with or without the extension of its file.
    ZKImage* imageNamed(ZKString* name) override;
    void drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style, int32_t state,
                     bool isEnabled, int32_t highlighted, bool isFocused) override;
    void drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion, bool isEnabled,
                  int32_t highlighted, bool isFocused) override;
    void drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) override;
    void drawWindowBackground(ZKGraphicsContext* context, ZKRect rect, ZKRect updateRect) override;

    ZKRect getDrawingRect(int32_t kind, ZKRect rect) override;
    ZKRect getKnobRect(int32_t kind, ZKRect rect, float value, float proportion) override;
    ZKSize getMenuItemSize(ZKString* title, ZKFont* font, bool hasCheckMarkColumn) override;
    ZKSize getPressedTitleOffset() override { return {}; }
    bool hasScrollerButtons() override { return false; }
    bool drawsWindowBackground() override { return true; }

    void initObject() override;

protected:
    /// For what a subclass makes of it.
    virtual void descriptionDidChange() {}

private:
    // Indexes Description::fonts; FontRoleCount is the size of that array and not a role.
    enum FontRole { SystemFont, SmallSystemFont, UserFont, FixedWidthFont, FontRoleCount };
    // FontWell has to stay the highest kind: the picture arrays are sized by it, and findPicture
    // gives null from kindCount on.
    static constexpr int32_t kindCount = FontWell + 1;
    using Pictures = std::array<std::shared_ptr<const ZKControlPicture>, kindCount>;

    // Copied, filled and moved as one value by readDescription. A copy shares the objects behind
    // its references, so the readers put new objects in place and leave those they find unaltered.
    struct Description {
        ZKRef<ZKString> title;
        ZKRef<ZKString> identifier;
        std::array<ZKRef<ZKFont>, FontRoleCount> fonts;
        ZKRef<ZKDictionary> colors;
        ZKRef<ZKImage> windowImage;
        Pictures controls;
        // Filled from types that end in "Knob", under the kind named before that ending.
        Pictures knobs;
    };

    void readDescription();
    // baseCount is the number of "basedOn" steps that led to path; the outermost call passes 0.
    ZKDictionary* readInfo(ZKFilePath* path, int32_t baseCount);
    void readFonts(ZKDictionary* fonts, Description& description);
    void bringMissingFonts(ZKDictionary* fonts);
    ZKFont* readFont(ZKDictionary* entry, FontRole role);
    ZKDictionary* readColors(ZKDictionary* colors);
    void readControls(ZKObject* controls, Description& description);
    std::shared_ptr<const ZKControlPicture> readPicture(ZKDictionary* entry);
    ZKImage* findImage(ZKObject* name);

    ZKFont* getFont(FontRole role);
    ZKColor* getNamedColorOr(const char* name, ZKColor* other);
    static const ZKControlPicture* findPicture(const Pictures& pictures, int32_t kind);
    static int32_t getScrollerKind(int32_t kind, ZKRect rect);

    // The description file itself, not its folder; base appearances and font files are found from
    // it.
    ZKRef<ZKFilePath> _path;
    // The appearance's own files followed by those of its bases, which is the order of search.
    ZKRef<ZKList> _files;
    ZKRef<ZKDictionary> _images;
    Description _description;
};
