#pragma once

#include "Platform/UserInterface/Surface.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A picture: one of the resources, which is never changed, or an offscreen one, which is drawn on between `lockFocus`
/// and `unlockFocus`. Archives hold the names of resources and no pixels.
class ZKImage : public ZKObject {
    ZK_OBJECT(ZKImage, ZKObject)
public:
    enum Operation : int32_t { Copy = 1, SourceOver = 2, HalfTransparent = 3 };

    // -- Resources. Null when there is none of that name, or it can't be read.

    /// The appearance's image, or else the application's.
    static ZKImage* imageNamed(ZKString* name);
    static ZKImage* imageWithResourceNamed(ZKString* name);
    static ZKImage* createWithResourceFilePath(ZKFilePath* path);
    /// By the numbers that images had once.
    static ZKImage* imageWithLegacyResourceId(int32_t number);
    static ZKImage* imageWithResourceId(int32_t number, ZKColor* transparentColor);
    static ZKImage* createWithLegacyResourceId(int32_t number);
    static void releaseCaches();

    /// These raise ZKResourceException.
    void initWithResourceNamed(ZKString* name);
    void initWithResourceFilePath(ZKFilePath* path);
    /// The system's own format: uncompressed, from the bottom row to the top.
    void initWithTBFData(ZKData* data);

    // -- Offscreen images; they begin cleared

    static ZKImage* createWithSize(float width, float height);
    void initWithSize(float width, float height) { initOffscreenImage(width, height, -1, true); }
    void initOpaqueWithSize(float width, float height) { initOffscreenImage(width, height, 32, false); }
    void initOffscreenImage(float width, float height, int32_t bitsPerPixel, bool hasAlpha);
    void initClearedOffscreenImage(float width, float height, int32_t bitsPerPixel, bool hasAlpha);
    /// A copy of what the current context shows there: in a window the place goes by the view that draws, in an image
    /// by its pixels.
    void initWithFocusedRect(ZKRect rect);

    void lockFocus();
    void unlockFocus();
    /// All of it, whatever the rectangle is.
    void clearRect(ZKRect rect);

    // -- What it is

    ZKSize getSize() const { return _size; }
    ZKRect getBounds() const { return {0, 0, _size.width, _size.height}; }
    bool isOpaque() const { return _isOpaque; }
    void setOpaque(bool isOpaque) { _isOpaque = isOpaque; }
    ZKString* getResourceName() const { return _resourceName; }
    void setResourceName(ZKString* name) { _resourceName = name; }
    int32_t getResourceId();
    ZKGraphicsContext* getGraphicsContext() const { return _graphicsContext; }
    /// This colour is not drawn; an opaque image is cleared with it.
    void setTransparentColor(ZKColor* color);
    platform::Surface* getSurface() const { return _surface.get(); }

    // -- Drawing it

    /// The size at which the whole image is drawn.
    ZKSize getDrawingSize() const;
    void setDrawingSize(ZKSize size);
    void resetDrawingSize() { _drawingSize = {}; }
    /// Makes it smaller where it is larger.
    void scaleToFitSize(float maxWidth, float maxHeight);
    void compositeRectToPointWithOperation(ZKRect rect, ZKPoint point, int32_t operation);
    void compositeToPoint(ZKPoint point, int32_t operation) {
        compositeRectToPointWithOperation(getBounds(), point, operation);
    }
    void compositeRectToPoint(ZKRect rect, ZKPoint point) {
        compositeRectToPointWithOperation(rect, point, SourceOver);
    }
    void drawAtPoint(ZKPoint point) { compositeToPoint(point, SourceOver); }
    /// Side by side over an area of that size, as far as the rectangle needs them.
    void drawTiles(ZKSize area, ZKRect rect);
    ZKImage* imageWithBitsPerPixel(int32_t bits);

    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    /// Keyed archives ask for the attributes, of which there is one.
    bool hasInstanceVariables() override { return true; }
    void encodeAttributesWithCoder(ZKCoder* coder) override;
    void decodeAttributesWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void releaseObjects() override;

private:
    void useSurface(std::unique_ptr<platform::Surface> surface);
    const platform::Surface& getVisibleSurface();
    void countMemory(int32_t sign);

    std::unique_ptr<platform::Surface> _surface;
    std::unique_ptr<platform::Surface> _withoutTransparentColor; ///< null until it is drawn
    ZKRef<ZKGraphicsContext> _graphicsContext;
    ZKRef<ZKColor> _transparentColor;
    ZKRef<ZKString> _resourceName;
    ZKSize _size;
    ZKSize _drawingSize;
    bool _isOffscreen = false;
    bool _isOpaque = false;
};
