/*
 * Runs the structural checks on small drawn images and short lists of variants, with a mocked
 * expert behind them. Each test fills the result, states the expert calls that it expects, and
 * gets its checks from On, which sets the mode and draws the image. The checks then change the
 * result in place or answer yes or no. Result, request and reference carry over from step to step
 * within a test.
 */
#include "Recognizers/Omnifont/StructuralChecks.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::_;
using testing::Return;

class CMockExpert : public IStructuralExpert {
public:
    MOCK_METHOD(StructuralPatternKind, FindPattern, (GridId), (const, override));
    MOCK_METHOD(void, ApplyPattern, (CRecVariant&, const CStructuralSubject&), (const, override));
    MOCK_METHOD(void, SortLeaders, (CRecResult&, const CStructuralSubject&, const std::optional<CStructuralSortHints>&),
                (const, override));
    MOCK_METHOD(std::optional<bool>, CallPredicate, (const CScriptProcedureName&, const CStructuralSubject&),
                (const, override));
    MOCK_METHOD(std::optional<CFixedNumber>, CallFunction, (const CScriptProcedureName&, const CStructuralSubject&),
                (const, override));
    MOCK_METHOD(std::optional<CFixedNumber>, CallFunctionOfPieces,
                (const CScriptProcedureName&, const CStructuralSubject&, const CRecognizerImage&,
                 const CRecognizerImage&),
                (const, override));
    MOCK_METHOD(std::optional<int>, CompareGraphemes, (GridId, GridId, const CStructuralSubject&), (const, override));
};

class StructuralChecks : public testing::Test {
protected:
    // Strict, so an unexpected call is a failure. Steps without an expectation of their own rest
    // on this: they pass only if the expert is left alone.
    testing::StrictMock<CMockExpert> expert;
    CCellRequest request{ .alphabet = &CGridSet::AllValid(), .stores = { .structural = &expert } };
    CRecResult result;
    CRecVariant reference;
    std::optional<CRecognizerImage> image;

    // Emplacing destroys the image of the previous call, so get fresh checks for each step and do
    // not keep an earlier object.
    CStructuralChecks On(RecognizerModes mode, const std::vector<CRect>& strokes = { { 0, 0, 20, 30 } })
    {
        request.mode = mode;
        image.emplace(CreateMetricImageAtOrigin(PictureOfRects(20, 30, strokes), 30, 20));
        return { *image, request, result, reference };
    }
};

TEST_F(StructuralChecks, ARejectedLeaderLosesTenAndPushesTheOthersDown)
{
    // The rejected 50 falls by 10 to 40. The 45 would now lead, so it is pushed to 39, one below;
    // 20 is already lower and stays.
    result = { CRecVariant("b"_grid, 50), CRecVariant("h"_grid, 45), CRecVariant("k"_grid, 20) };
    EXPECT_CALL(expert, FindPattern("b"_grid)).WillOnce(Return(StructuralPatternKind::MayReject));
    EXPECT_CALL(expert, ApplyPattern).WillOnce([](CRecVariant& variant, auto&) {
        variant.verdict = StructuralVerdict::Rejected;
    });
    On(RecognizerMode::StructuralPatterns).ApplyPatterns();
    EXPECT_EQ(std::vector({ +result[0].quality, +result[1].quality, +result[2].quality }), std::vector({ 40, 39, 20 }));

    // Neither a leader that an earlier pass has judged nor one that the cache confirms is asked about.
    request.previousGrapheme = "b"_grid;
    On(RecognizerMode::StructuralPatterns).ApplyPatterns();
    reference = CRecVariant("b"_grid, 45);
    On({ RecognizerMode::StructuralPatterns, RecognizerMode::StructuralOnlyIfSuspicious }).ApplyPatterns();
}

TEST_F(StructuralChecks, OnlyCloseLeadersAreSorted)
{
    // The gap of 50 - 19 = 31 is too wide to ask the expert, and 50 - 20 = 30 is just close
    // enough. The expectation is set between the two steps, so a call in the first one fails.
    result = { CRecVariant("b"_grid, 50), CRecVariant("h"_grid, 19) };
    On(RecognizerMode::StructuralDifferences).SortLeaders();
    result[1].quality = 20;
    EXPECT_CALL(expert, SortLeaders);
    On(RecognizerMode::StructuralDifferences).SortLeaders();
}

TEST_F(StructuralChecks, AMergeIsRejectedOnlyByAScriptThatSaysNo)
{
    result = { CRecVariant("m"_grid, 50) };
    EXPECT_CALL(expert, CallPredicate(testing::Field(&CScriptProcedureName::module, u"check_merge_m"), _))
        .WillOnce(Return(false))
        .WillOnce(Return(true))
        .WillOnce(Return(std::nullopt))
        .WillOnce(testing::Throw(Vsk::CException("script")));
    // The four outcomes pair with the four answers queued above. Only a plain false rejects; no
    // answer and an exception both let the merge stand.
    for (const bool isRejected : { true, false, false, false })
        EXPECT_EQ(On(RecognizerMode::CheckMerge).CheckMerge(), isRejected);
}

TEST_F(StructuralChecks, CommasAndOnesAreToldByTheirShape)
{
    result = { CRecVariant(","_grid, 40) };
    // A stroke 2 wide passes at 6 high but not at 4, and a 6 by 6 square fails.
    EXPECT_TRUE(On({}, { { 0, 0, 2, 6 } }).CheckComma());
    EXPECT_FALSE(On({}, { { 0, 0, 2, 4 } }).CheckComma());
    EXPECT_FALSE(On({}, { { 0, 0, 6, 6 } }).CheckComma());

    result = { CRecVariant("1"_grid, 40) };
    const CRect stem(6, 0, 10, 24);
    const CRect flag(0, 4, 6, 7);
    EXPECT_TRUE(On({}, { stem, flag }).CheckHelveticOne());
    // Unlike for a merge, a missing answer counts as a refusal here, while an exception falls back
    // on the shape, which has just been accepted without a script.
    EXPECT_CALL(expert, CallPredicate)
        .WillOnce(Return(false))
        .WillOnce(Return(std::nullopt))
        .WillOnce(testing::Throw(Vsk::CException("script")));
    EXPECT_FALSE(On(RecognizerMode::CheckHelveticOne, { stem, flag }).CheckHelveticOne()) << "the script says no";
    EXPECT_FALSE(On(RecognizerMode::CheckHelveticOne, { stem, flag }).CheckHelveticOne()) << "there is no script";
    EXPECT_TRUE(On(RecognizerMode::CheckHelveticOne, { stem, flag }).CheckHelveticOne()) << "the script fails";
    EXPECT_FALSE(On({}, { stem, flag, { 0, 22, 16, 24 } }).CheckHelveticOne());
    // The same shape is refused once a second variant stands at 31 against 40.
    result.emplace_back("T-"_grid, 31);
    EXPECT_FALSE(On({}, { stem, flag }).CheckHelveticOne());
}

TEST_F(StructuralChecks, AScriptTellsTheOcrBZeroFromTheLetter)
{
    request.textType = TextType::OcrB;
    result = { CRecVariant("O"_grid, 50) };
    EXPECT_CALL(expert, CallFunction).WillOnce(Return(CFixedNumber(1)));
    On(RecognizerMode::CheckOcrBZero).CheckOcrBZeroO();
    EXPECT_EQ(result[0].grid, "ocra_0"_grid);
}

} // namespace
} // namespace Kestrel
