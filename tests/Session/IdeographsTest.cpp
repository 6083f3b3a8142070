// Chinese and Japanese as the library reads them for a host that has no rules of its own for such text.
#include "Images/Cell/ImageRotations.h"
#include "Support/Images/PageImages.h"
#include "Support/Session/RenderedPage.h"

#include <Kestrel/Utf8.h>

#include <gtest/gtest.h>

namespace Kestrel {
namespace {

// The image has one line, which is as high as its ideographs.
std::string ReadLine(const CRLEImage& image, const CRecognizerParams& params, Vsk::CFlags<BlockFlag> flags = {})
{
    const CPageImage page = ToPageImage(image);
    const CRect ink = image.GetBlackBounds();
    const auto session = OpenSession();
    CPageBlock block{ &page, image.Rect(), session->RegisterParams(params) };
    block.lines = { { ink.top - 3, ink.top, ink.bottom, ink.bottom + 3 } };
    block.flags = flags;
    session->RecognizePage({ &block, 1 });
    session->ReleaseParams(block.paramsId);
    return Vsk::ToUtf8(block.text.Text());
}

TEST(Ideographs, LevelBarsInAColumnAreNumbers)
{
    const CTypeface face("wqy-microhei.ttc");
    const CRenderedText column = RenderText(face, U"第\n一\n章\n共\n三\n百\n二\n十\n一\n个\n字", { .lineSpacing = 2 });
    const CRLEImage onItsSide = RotateImage(column.image, Rotation::CounterClockwise);
    EXPECT_EQ(ReadLine(onItsSide, ParamsFor("Chinese"), BlockFlag::Vertical), "第一章共三百二十一个字\n");
}

TEST(Ideographs, AreChineseWhereAJapaneseMarkLooksLikeOne)
{
    const CRenderedText text =
        RenderText(CTypeface("wqy-microhei.ttc"), U"买了一本书，有一口老井", { .pointSize = 16 });
    EXPECT_EQ(ReadLine(text.image, ParamsFor("Chinese")), "买了一本书，有一口老井\n");
}

TEST(Ideographs, StandInPrintedCellsToo)
{
    const CTypeface face("wqy-microhei.ttc");
    CRecognizerParams params = ParamsFor("Japanese");
    params.markedCellCount = 10;
    EXPECT_EQ(ReadLine(RenderText(face, U"東京都新宿区西新宿", { .tracking = 0.3F }).image, params),
              "東京都新宿区西新宿\n");
}

// Where Korean is read too, a mark of its patterns may be a narrow kana, and a space may stand beside its own marks.
TEST(Ideographs, StayJapaneseBesideKorean)
{
    const CTypeface face("wqy-microhei.ttc");
    for (const std::u32string_view text : { U"聞くと安心する", U"三人が来て、すぐ話す。「はい」と答える" })
        EXPECT_EQ(ReadLine(RenderText(face, text).image, ParamsFor("Japanese,Korean")),
                  Vsk::ToUtf8(std::u16string(text.begin(), text.end())) + '\n');
}

} // namespace
} // namespace Kestrel
