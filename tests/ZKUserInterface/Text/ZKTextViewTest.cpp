#include "ZKUserInterface/Text/ZKTextView.h"

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Text/ZKParagraphLayout.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKTextViewTest : public Test, protected WindowFixture {
protected:
    ZKRef<ZKTextView> add(ZKRect frame) {
        ZKRef<ZKTextView> view = ZKNew<ZKTextView>();
        view->setEditable(true);
        view->setSelectable(true);
        view->setDrawsBackground(true);
        view->setFrame(frame);
        window->addSubview(view);
        return view;
    }
    void keep(const char* name) {
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
};

TEST_F(ZKTextViewTest, Types) {
    const auto view = add({10, 10, 180, 80});
    desktop.click({320, 220});
    desktop.type(u"Hello wörld, this is a 😀 longer text that wraps.");
    EXPECT_EQ(view->getString()->getUTF8String(), "Hello wörld, this is a 😀 longer text that wraps.");
    keep("text-typed");
    desktop.click({330, 215}, platform::PointerButton::Left, 2);
    keep("text-word");
    EXPECT_EQ(view->getSelectedRange(), (ZKRange{0, 5}));
}

TEST_F(ZKTextViewTest, Field) {
    const auto field = ZKNew<ZKTextField>();
    field->setFrame({10, 10, 120, 20});
    field->setTitle("Some text"_zk);
    window->addSubview(field);
    keep("field-idle");
    desktop.click({330, 220});
    keep("field-editing");
    desktop.type(u"1");
    keep("field-typed");
    desktop.pressKey(platform::Key::Enter, u"\r");
    keep("field-done");
    EXPECT_EQ(field->getTitle()->getUTF8String(), "1");
}

} // namespace
