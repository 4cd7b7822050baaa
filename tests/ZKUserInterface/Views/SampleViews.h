#pragma once

#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <functional>

/// A patch of one colour that writes down what happens to it.
class SampleView : public ZKView {
    ZK_OBJECT(SampleView, ZKView)
public:
    static ZKRef<SampleView> make(ZKRect frame, uint32_t rgb = 0xFF0000) {
        ZKRef<SampleView> view = ZKNew<SampleView>();
        view->setFrame(frame);
        const auto channel = [&](int shift) { return static_cast<float>(rgb >> shift & 0xFF) / 255; };
        view->color = ZKColor::colorWithRGB(channel(16), channel(8), channel(0));
        return view;
    }

    bool isOpaque() override { return isOpaqueView; }
    void drawRect(ZKRect rect) override {
        drawnRects.push_back(rect);
        ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
        context->setColor(color);
        context->fillRect(getBounds());
        if (onDraw)
            onDraw();
    }

    bool tracksMouse() override { return followsPointer; }
    void mouseDown(ZKPoint point, int32_t, int32_t clickCount) override { note("down", point, clickCount); }
    void mouseDragged(ZKPoint point, ZKPoint, int32_t) override { note("drag", point, 0); }
    void mouseUp(ZKPoint point, int32_t) override { note("up", point, 0); }
    bool handleKeySequence(ZKString* keys, int32_t flags) override {
        if (!takesKeys)
            return false;
        log += "key " + keys->getUTF8String() + " " + std::to_string(flags) + "; ";
        return true;
    }

    std::string takeLog() { return std::exchange(log, {}); }
    size_t takeDrawCount() { return std::exchange(drawnRects, {}).size(); }

    ZKRef<ZKColor> color;
    std::vector<ZKRect> drawnRects;
    std::function<void()> onDraw;
    std::function<void()> onClick;
    std::string log;
    bool isOpaqueView = true;
    bool followsPointer = true;
    bool takesKeys = false;

private:
    void note(const char* what, ZKPoint point, int32_t count) {
        log += std::string(what) + " " + std::to_string(static_cast<int>(point.x)) + "," +
               std::to_string(static_cast<int>(point.y)) + (count > 1 ? " twice; " : "; ");
        if (onClick)
            onClick();
    }
};

/// A desktop in memory with one window, 200 x 100, whose content begins at (300, 200).
class WindowFixture {
public:
    explicit WindowFixture(int32_t styleMask = ZKWindow::DocumentStyle) {
        platform::WindowSystem::install(&desktop);
        ZKInstallRunLoopObservers();
        window->initWithStyleMask(styleMask);
        window->makeKeyAndOrderFront();
        window->setFrameOrigin({300, 200});
        window->displayIfNeeded();
    }
    ~WindowFixture() {
        if (window && window->isVisible())
            window->close();
        window = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // they keep windows
        pool->drain();
        platform::WindowSystem::install(nullptr);
    }

    platform::Color pixel(int x, int y) const {
        return window->getRootView()->getPlatformWindow()->picture().pixel(x, y);
    }

    platform::MemoryWindowSystem desktop;
    ZKPoolScope pool;
    ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
};
