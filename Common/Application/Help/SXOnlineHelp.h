#pragma once

#include "ZKUserInterface/Controls/ZKHtmlView.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

class SXSonopticApplication;

/// Shows pages of help. Their links can drive the application: "action://SXNullAction?arrangementName=Demo.sar&play=1"
/// opens a phrase that lies beside the help, and plays it.
class SXOnlineHelp : public ZKWindowController, private ZKHtmlViewDelegate {
    ZK_OBJECT(SXOnlineHelp, ZKWindowController)
public:
    /// The help of the application. Tutorials have windows of their own.
    static SXOnlineHelp* getSharedOnlineHelp();

    /// The page that it begins with.
    void setHomePath(ZKFilePath* path);
    ZKFilePath* getHomePath() const { return _homePath; }
    ZKURL* getHomeURL();
    /// Where the help's phrases lie; null without a page.
    ZKFilePath* getHelpRootDirectory();

    /// The rectangle is for a window that is not seen yet.
    void showWindowWithRect(ZKRect rect);
    /// Those that would cover it, and that the user hasn't placed yet, go to its right as far as there is room. The
    /// former ones stay where they are.
    void moveOtherWindowsAside(ZKList* formerWindows);
    /// What a link asks for.
    void performLinkAction(ZKAction* action);

    void openWindow() override;
    void performAction(ZKAction* action) override;

private:
    bool htmlViewWillHandleLink(ZKHtmlView* view, ZKURL* url) override;
    /// False when the link names a phrase that can't be opened.
    bool openDocuments(SXSonopticApplication& application, ZKDictionary* parameters);
    void changePhrase(SXSonopticApplication& application, ZKDictionary* parameters);
    static void changeTransport(SXSonopticApplication& application, ZKDictionary* parameters);

    ZKRef<ZKHtmlView> _htmlView;
    ZKRef<ZKFilePath> _homePath;
};
