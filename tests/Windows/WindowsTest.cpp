// kestrel-train as a person uses it.

#include "Batch.h"
#include "Input/ImageFile.h"
#include "Support/Images/Picture.h"
#include "Support/ScopedSetting.h"
#include "Support/Session/TrainingSamples.h"
#include "Support/TemporaryFolder.h"
#include "SymbolGrid.h"
#include "TrainingImageView.h"
#include "TrainingWindows.h"
#include "Windows/Person.h"

#include <Kestrel/Utf8.h>

#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QTreeView>

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;
using testing::Pair;

// The letters here need no teaching: the test that prints this text finds no named patterns
// afterwards, only learned ones.
constexpr std::u32string_view OrdinaryText = U"There was nothing so very remarkable in that";

// Drags a corner out to the edge of the line, and until the frame is so many pixels of the page wide.
CAction DragTo(int width, FrameEdge corner, const CAction& beforeRelease = nullptr)
{
    // Measures the frame when the action runs, so drags in one script build on each other. The
    // page width is converted to view pixels and only its difference from the present width is
    // moved, so the grip's 2 pixels outside the corner cancel out. The 100 pixels up or down are
    // meant to overshoot; the tracker stops at the edge of the line. `beforeRelease` runs with the
    // button still down.
    return [=](QDialog& dialog) {
        auto& view = Find<CTrainingImageView>(dialog);
        const CRect frame = view.GetTracker().Rect();
        const bool isTop = corner == FrameEdge::Top;
        const QPoint grip(frame.right + 2, isTop ? frame.top - 2 : frame.bottom + 2);
        const QPoint goal =
            grip + QPoint(view.ImageToClient({ 0, 0, width, 1 }).Width() - frame.Width(), isTop ? -100 : 100);
        QTest::mousePress(&view, Qt::LeftButton, {}, grip);
        QTest::mouseMove(&view, goal);
        if (beforeRelease)
            beforeRelease(dialog);
        QTest::mouseRelease(&view, Qt::LeftButton, {}, goal);
    };
}

// The grid must hold the symbol, because only a match ends the loop over the rows.
CAction PickSymbol(char16_t symbol)
{
    return [=](QDialog& dialog) {
        auto& grid = Find<CSymbolGrid>(dialog);
        const QModelIndex cell = [&] {
            for (int row = 0;; ++row)
                for (int column = 0; column < grid.model()->columnCount(); ++column)
                    if (grid.model()->index(row, column).data() == QString(QChar(symbol)))
                        return grid.model()->index(row, column);
        }();
        // Has to come before the clicks: visualRect gives viewport coordinates, and a cell that is
        // scrolled away has its centre outside the viewport.
        grid.scrollTo(cell);
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.visualRect(cell).center());
        QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, grid.visualRect(cell).center());
    };
}

// Runs the training and editing windows in this process while a CPerson answers them from timers,
// and starts the real programs through the shell where a separate process matters. Each test gets
// a new fixture, hence a new folder and no pattern file until something saves one.
class Windows : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        // Must be set before the QApplication is built, which is when Qt picks its platform. The
        // programs that Shell starts inherit both variables.
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("QT_LOGGING_RULES", "default.warning=false");
        // Static because QApplication keeps a reference to the count for as long as it lives.
        static int argumentCount = 0;
        application = new QApplication(argumentCount, nullptr);
    }
    static void TearDownTestSuite() { delete application; }

    // Numbers the files page1.pbm, page2.pbm and so on, so that several pages of one test do not
    // overwrite each other.
    std::string Print(std::u32string_view text, float tracking = 0)
    {
        const std::string path = folder / ("page" + std::to_string(++pageCount) + ".pbm");
        DumpImage(RenderText(CTypeface("PTF55F.ttf"), text, { .tracking = tracking, .margin = 60 }).image, path);
        return path;
    }

    // What kestrel-train does with these images. Returns the text.
    std::string Train(const std::vector<std::string>& images, std::deque<CAction> script,
                      const CAction& otherwise = Click("Skip"))
    {
        CTrainingWindows windows;
        // Declared after the windows and so destroyed before them. Its destructor fails the test
        // if scripted actions are left over. Dialogs beyond the script get `otherwise`, which by
        // default skips the letter, so a script needs to cover only the letters it cares about.
        const CPerson person(std::move(script), otherwise);
        const COptions options{
            .images = images, .params = TeachingParams(file), .output = folder / "text.txt", .trainingHost = &windows
        };
        EXPECT_EQ(RunBatch(options), ExitCode::AllRead);
        return ReadFile(options.output);
    }

    // Unlike in Train, there is no fallback here: a dialog that is still open after the last
    // action makes CPerson throw, so the script itself has to close the editor.
    void Edit(std::deque<CAction> script)
    {
        const CPerson person(std::move(script));
        EditUserPatternsFile(file);
    }

    // The exit code, and all that was written.
    std::pair<int, std::string> Shell(const std::string& command)
    {
        // Both output streams go into one file, so expected texts must allow for error messages
        // too. std::system returns a wait status, from which WEXITSTATUS takes the exit code.
        const int status = std::system((command + " >" + folder / "out" + " 2>&1").c_str());
        return { WEXITSTATUS(status), ReadFile(folder / "out") };
    }

    std::string ReadWithFile(std::u32string_view text)
    {
        CRecognizerParams params = ParamsFor("English");
        params.userPatternsFile = file;
        return CRenderedPage(text).Read(params);
    }

    // Pairs letters and names by position: U"жф" with u"eg" saves ж as e and ф as g. There must be
    // a name for every letter, and each name is a single UTF-16 unit.
    void SavePatterns(std::u32string_view letters, std::u16string_view names)
    {
        const auto patterns = OpenUserPatterns();
        for (size_t index = 0; index < letters.size(); ++index)
            patterns->AddPatterns(ScanLetters(letters.substr(index, 1)), names.substr(index, 1));
        patterns->Save(file);
    }

    // Reads the file afresh and leaves out learned patterns, which are loaded only with
    // PatternFileFlag::WithLearned.
    std::vector<std::string> SavedNames() const { return NamesIn(*OpenUserPatterns(file)); }

    static inline QApplication* application = nullptr;
    // Must stay above `file`, which is initialised from it.
    const CTemporaryFolder folder;
    const std::string file = folder / "book.ptn";
    int pageCount = 0;
};

TEST_F(Windows, AnotherProcessReadsALetterThatWasTaughtWithTheKeyboard)
{
    // Alt+Q belongs to no button. If it answered the question all the same, Enter("e") would no
    // longer meet the ж.
    const CAction pressNoButton = Press(Qt::Key_Q, Qt::AltModifier);
    EXPECT_EQ(Train({ Print(U"ж is the letter that is used most") }, { pressNoButton, Enter("e") }),
              "e is the letter that is used most\n");
    const std::string readOddPage = "'" KESTREL_PROGRAM "' " + Print(OddPage);
    EXPECT_THAT(Shell(readOddPage + " --user-patterns " + file), Pair(0, OddPageText));
    // The counterpart to the line above: without the pattern file the word is not read, so it was
    // the taught letter that made the difference.
    EXPECT_THAT(Shell(readOddPage), Pair(0, testing::Not(testing::HasSubstr("green"))));
}

TEST_F(Windows, ADragOverTwoTouchingLettersTeachesALigature)
{
    constexpr float Touching = -0.15f;
    constexpr int Width = 60;
    // Escape comes while the button is down and the release follows it. The frame is compared
    // after both, so the release must not bring the abandoned drag back.
    const auto dragAndEscape = [](QDialog& dialog) {
        const auto& view = Find<CTrainingImageView>(dialog);
        const CRect before = view.GetTracker().Rect();
        DragTo(Width, FrameEdge::Top, Press(Qt::Key_Escape))(dialog);
        EXPECT_EQ(view.GetTracker().Rect(), before);
    };
    // By the time of the second full drag the frame has its width already, so that drag mainly
    // moves the bottom edge.
    EXPECT_THAT(
        Train({ Print(U"яф the words", Touching) }, { dragAndEscape, DragTo(Width, FrameEdge::Top),
                                                      DragTo(Width, FrameEdge::Bottom), Enter("of"), Click("Yes") }),
        testing::StartsWith("of "));
    EXPECT_THAT(SavedNames(), ElementsAre("of"));
    EXPECT_THAT(Shell("'" KESTREL_PROGRAM "' --user-patterns " + file + ' ' + Print(U"one яф them", Touching)),
                Pair(0, "one of them\n"));
}

TEST_F(Windows, BackTakesAWrongNameOutOfTheFile)
{
    const auto expectNoWayBack = [](QDialog& dialog) { EXPECT_FALSE(FindButton(dialog, "Back").isEnabled()); };
    // The ж is named z, Back is clicked at the ф, and the ж is asked about again, now as the first
    // letter with no way back. It becomes e, and the ф falls to Train's default and is skipped.
    Train({ Print(U"жф is the word") }, { expectNoWayBack, Enter("z"), Click("Back"), expectNoWayBack, Enter("e") });
    EXPECT_THAT(SavedNames(), ElementsAre("e"));
}

TEST_F(Windows, StoppingSavesOnlyAfterYes)
{
    SavePatterns(U"я", u"a");
    const std::string before = ReadFile(file);
    // "No" has to come first, since it leaves the file as it was for the second round to start
    // from.
    for (const char* const choice : { "No", "Yes" }) {
        CTrainingWindows windows;
        const auto session = OpenSession();
        session->SetTrainingHost(&windows);
        // Stopping is asked for twice: Escape is withdrawn with Cancel, then Stop is answered with
        // the choice. No fallback is given, so a further question about the remaining ф and ж, or
        // while saving, would throw.
        const CPerson person({ Enter("e"), Press(Qt::Key_Escape), Click("Cancel"), Click("Stop"), Click(choice) });
        CRenderedPage page(U"ж and ф\nфж in the end");
        EXPECT_EQ(page.Recognize(*session, session->RegisterParams(TeachingParams(file))), PageFlag::TrainingCancelled);
        EXPECT_THAT(page.Text(), testing::EndsWith(" in the end\n"));
        session->SaveUserPatterns();
        // True on both sides for "No" and false on both for "Yes". The string_view makes this a
        // comparison of text and not of pointers.
        EXPECT_EQ(ReadFile(file) == before, choice == std::string_view("No"));
    }
    EXPECT_THAT(SavedNames(), ElementsAre("a", "e"));
}

TEST_F(Windows, AfterAStopTheOtherPagesAreReadWithoutAskingOrLearning)
{
    SavePatterns(U"я", u"a");
    const std::string before = ReadFile(file);
    const auto closeWindow = [](QDialog& dialog) { dialog.close(); };
    // Records the failure and still skips the letter, so that the run can come to its end.
    const auto askedAgain = [](QDialog& dialog) { ADD_FAILURE(), Click("Skip")(dialog); };
    EXPECT_THAT(Train({ Print(U"ж is the letter"), Print(U"ж is the last") }, { closeWindow, Click("No") }, askedAgain),
                testing::HasSubstr("is the last"));
    EXPECT_EQ(ReadFile(file), before);
}

TEST_F(Windows, ImagesThatTheFinderGroupsAreTaughtTogetherAndRenamedFromTheSymbolGrid)
{
    const auto images = ScanLetters(U"жжфxжKж");
    const std::vector<int> similar =
        Vsk::CreateObject<ISimilarImagesFinder>(ISimilarImagesFinder::ClassName)->FindSimilarImages(*images[0], images);
    // The letters at 0, 1, 4 and 6 are the ж; ф, x and K are left out. The sample itself is in the
    // result, and the highest index comes first.
    ASSERT_THAT(similar, ElementsAre(6, 4, 1, 0));
    std::vector<Vsk::CPtr<ITrainingImage>> group;
    for (const int index : similar)
        group.push_back(images[index]);
    const auto patterns = OpenUserPatterns();
    patterns->AddPatterns(group, u"e");
    patterns->Save(file);
    EXPECT_EQ(ReadWithFile(OddPage), OddPageText);

    // The renamed pattern moves to the top, so the next one is always in the last row.
    std::deque<CAction> renaming;
    for (size_t count = patterns->GetItems().size(); count > 0; --count) {
        renaming.insert(renaming.end(), { Press(Qt::Key_End), Press(Qt::Key_Space), Press(Qt::Key_Return),
                                          Click("Symbol"), PickSymbol(u'a'), Click("OK") });
    }
    // Cancel goes first because it must leave the file alone: ж is still read as e. The same
    // renaming confirmed with OK then turns it into a.
    for (const auto& [button, text] : { std::pair("Cancel", "wee tree\n"), { "OK", "waa traa\n" } }) {
        std::deque<CAction> script = renaming;
        script.push_back(Click(button));
        Edit(script);
        EXPECT_EQ(ReadWithFile(U"wжж trжж"), text);
    }
}

TEST_F(Windows, TheEditorRenamesRestylesSortsAndDeletes)
{
    // Starts outside the table view, so that Click("Table") has something to switch and the
    // setting checked at the end proves that the choice was kept.
    const CScopedSetting view("PatternsIsReportView", "false");
    SavePatterns(U"жфяю", u"egao");
    const auto expectRows = [](const std::string& expected) {
        return [=](QDialog& dialog) {
            const QAbstractItemModel& model = *Find<QTreeView>(dialog).model();
            std::string rows;
            for (int row = 0; row < model.rowCount(); ++row) {
                rows += ' ' + model.index(row, 0).data().toString().toStdString();
                for (int column = 1; column < model.columnCount(); ++column)
                    rows.append(model.index(row, column).data(Qt::CheckStateRole) == Qt::Checked, " */_^"[column]);
            }
            EXPECT_EQ(rows, expected);
        };
    };
    const auto clickBox = [](int row, int column) {
        return [=](QDialog& dialog) {
            auto& table = Find<QTreeView>(dialog);
            const QRect cell = table.visualRect(table.model()->index(row, column));
            // Aims 8 pixels inside the left edge, where the tick box is; the middle of a wide cell
            // would miss it.
            QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, { cell.left() + 8, cell.center().y() });
        };
    };
    const auto clickBoldHeader = [](QDialog& dialog) {
        const QHeaderView& header = *Find<QTreeView>(dialog).header();
        QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, { header.sectionViewportPosition(1) + 20, 5 });
    };
    // Uses up one turn of the script, so that the window can deal with the last key before the
    // next action looks for the front dialog.
    const CAction wait = [](QDialog&) {};
    // Renaming a to z moves it to the end. In row 2, ticking column 4 clears column 3, so o shows
    // only ^. The first click on the header puts the bold g first and the second puts it last,
    // while e, o and z keep their order both times; a plain reversal would give z, o, e.
    Edit({ Click("Table"), expectRows(" a e g o"),
           // A name that is refused is asked for again.
           Press(Qt::Key_F2), Enter("t h"), wait, Click("OK"), Enter("z"), wait, expectRows(" e g o z"), clickBox(1, 1),
           clickBox(2, 3), clickBox(2, 4), expectRows(" e g* o^ z"),
           // Styles in which the patterns differ stay as they are.
           Press(Qt::Key_A, Qt::ControlModifier), Click("Properties"), Click("Italic"), Click("OK"),
           expectRows(" e/ g*/ o/^ z/"), clickBoldHeader, expectRows(" g*/ e/ o/^ z/"), clickBoldHeader,
           expectRows(" e/ o/^ z/ g*/"), Press(Qt::Key_Home), Press(Qt::Key_Delete), Click("Yes"), Click("OK") });
    // The e was in the first row when Home and Delete were pressed. The rest come back as g, o, z,
    // although the table last showed o, z, g.
    EXPECT_THAT(SavedNames(), ElementsAre("g", "o", "z"));
    EXPECT_EQ(Vsk::GetSetting("PatternsIsReportView"), "true");
}

TEST_F(Windows, TheEditorKeepsTheFocusedPatternInSightWhenItSorts)
{
    const CScopedSetting view("PatternsIsReportView", "true");
    SavePatterns(U"жфяюгдлщ", u"abcdefgh");
    const auto sortFromTheEnd = [](QDialog& dialog) {
        // Asks for less height than the window can have, so that the eight rows do not all fit and
        // sorting could move the focus out of sight.
        dialog.resize(dialog.width(), 1);
        auto& table = Find<QTreeView>(dialog);
        QTest::keyClick(&table, Qt::Key_End);
        // The names were ascending, so this click turns them round and h goes from the last row to
        // row 0. The focus must go with the pattern and not stay at the row number.
        QTest::mouseClick(table.header()->viewport(), Qt::LeftButton, {}, { 20, 5 });
        const QModelIndex focus = table.currentIndex();
        EXPECT_EQ(focus.row(), 0);
        EXPECT_TRUE(table.viewport()->rect().contains(table.visualRect(focus).center()));
    };
    Edit({ sortFromTheEnd, Click("Cancel") });
}

TEST_F(Windows, WhatWasLearnedWhileReadingStaysInTheFile)
{
    EXPECT_EQ(Shell("'" KESTREL_PROGRAM "' --user-patterns " + file + ' ' + Print(OrdinaryText)).first, 0);
    EXPECT_THAT(SavedNames(), ElementsAre());
    const auto countPatterns = [&] {
        const auto patterns = OpenUserPatterns();
        patterns->Load(file, PatternFileFlag::WithLearned);
        return patterns->GetItems().size();
    };
    const size_t learnedCount = countPatterns();
    // With nothing learned, the later comparisons would prove nothing.
    ASSERT_GT(learnedCount, 0u);

    Train({ Print(U"ж is the letter that is used most") }, { Enter("e") });
    EXPECT_GT(countPatterns(), learnedCount);
    const size_t count = countPatterns();
    const CAction wait = [](QDialog&) {};
    Edit({ Press(Qt::Key_F2), Enter("Z"), wait, Click("OK") });
    // Renaming in the editor saves the file again; an equal count shows that the learned patterns,
    // which the editor's names do not include, were written back.
    EXPECT_EQ(countPatterns(), count);
    EXPECT_THAT(SavedNames(), ElementsAre("Z"));
}

TEST_F(Windows, TheSymbolGridHoldsWhatTheLanguageAllows)
{
    const auto choose = [](QDialog& dialog) {
        auto& grid = Find<CSymbolGrid>(dialog);
        auto& blocks = Find<QComboBox>(dialog);
        EXPECT_EQ(grid.GetSelectedChar(), u'x');
        // Here '?' stands for no selection. Delete drops x and steps to y, Insert takes y and
        // steps to z, and Space takes z in place of y, then drops it again, without moving.
        for (const auto& [key, selected, focus] : { std::tuple(Qt::Key_Delete, u'?', u'y'),
                                                    { Qt::Key_Insert, u'y', u'z' },
                                                    { Qt::Key_Space, u'z', u'z' },
                                                    { Qt::Key_Space, u'?', u'z' } }) {
            QTest::keyClick(&grid, key);
            EXPECT_EQ(grid.GetSelectedChar().value_or(u'?'), selected);
            EXPECT_EQ(grid.GetFocusChar(), focus);
        }
        EXPECT_EQ(blocks.currentText(), "Basic Latin");
        // Cyrillic is not offered, even though the letter being named is a ж.
        EXPECT_EQ(blocks.findText("Cyrillic"), -1);
        // Typing in the list jumps to the block and moves only the focus. The symbol counts as
        // chosen after Space, and must stay so when the resize lays the grid out anew.
        QTest::keyClicks(&blocks, "Currency");
        EXPECT_EQ(grid.GetFocusChar(), u'€');
        EXPECT_EQ(grid.GetSelectedChar(), std::nullopt) << "nobody has chosen it";
        QTest::keyClick(&grid, Qt::Key_Space);
        dialog.resize(dialog.size() / 2);
        EXPECT_EQ(grid.GetSelectedChar(), u'€');
    };
    const auto typeX = [](QDialog& dialog) {
        QTest::keyClicks(dialog.focusWidget(), "x");
        // Selects the typed x so that the symbol replaces it; otherwise the saved name would not
        // be € alone.
        Press(Qt::Key_A, Qt::ControlModifier)(dialog);
    };
    Train({ Print(U"ж is the sign") }, { typeX, Click("Symbol"), choose, Click("OK"), Enter("") });
    EXPECT_THAT(SavedNames(), ElementsAre("€"));
}

TEST_F(Windows, TheFrameNeverTurnsInsideOutAndTheViewMayBeTiny)
{
    const CLeftBoundedRectTracker tracker({ 10, 20, 40, 50 }, { 10, 5, 70, 65 }, 3);
    // The point lies on the left edge, which cannot be gripped.
    EXPECT_FALSE(tracker.HitTest({ 10, 35 }));
    const CTrackerHandle corner = tracker.HitTest({ 42, 52 }).value();
    // However far the corner is pulled inwards, 3 pixels remain each way: 10 + 3 and 20 + 3.
    EXPECT_EQ(tracker.Dragged(corner, { -99, -99 }), CRect(10, 20, 13, 23));
    // Moving 5 to the right makes the width 35, which goes to 36, the nearest multiple of 3, so
    // the right edge is 46. The bottom stops at the limit of 65.
    EXPECT_EQ(tracker.Dragged(corner, { 5, 99 }), CRect(10, 20, 46, 65));

    CTrainingImageView view;
    view.resize(3, 100);
    view.SetImage(QImage(9, 2, QImage::Format_RGB32), { 4, 0, 5, 2 }, { 4, 0, 9, 2 });
    // Two image rows make 80 pixels, a scale of 40, so the height sets it. Fitting 9 columns into
    // a width of 3 would leave less than a pixel for each.
    EXPECT_EQ(view.GetTracker().Rect().Height(), 80);
}

TEST_F(Windows, TheProgramSaysInOneLineWhatItLacks)
{
    // Takes away the offscreen platform inherited from SetUpTestSuite as well as the display
    // variables. Commands below that lack this prefix run offscreen.
    const std::string program = "env -u DISPLAY -u WAYLAND_DISPLAY -u QT_QPA_PLATFORM '" KESTREL_TRAIN_PROGRAM "' ";
    const auto oneLineWith = [](const std::string& words) {
        // MatchesRegex has to match the whole output, so a second line or a missing prefix fails.
        // The words are part of the pattern, and empty words accept any message.
        return testing::MatchesRegex("kestrel-train: [^\n]*" + words + "[^\n]*\n");
    };
    EXPECT_THAT(Shell(program + "--edit " + file), Pair(1, oneLineWith("no display")));
    // Wrong arguments give 2 even with no display, so they are checked before a window is needed.
    EXPECT_THAT(Shell(program + "page.png"), Pair(2, oneLineWith("--user-patterns")));
    EXPECT_THAT(Shell(program + "--edit " + file + " page.png"), Pair(2, oneLineWith("")));
    EXPECT_THAT(Shell("'" KESTREL_TRAIN_PROGRAM "' --edit " + file), Pair(1, oneLineWith("book.ptn")));
    EXPECT_THAT(Shell("'" KESTREL_TRAIN_PROGRAM "' " + Print(U"ж") + " --user-patterns " + folder / "missing/book.ptn"),
                Pair(1, oneLineWith("missing/book.ptn")));
    // Ctrl+C while it waits for an answer.
    const std::string interrupted = "timeout --preserve-status -s INT -k 30 1 '" KESTREL_TRAIN_PROGRAM "' ";
    EXPECT_EQ(Shell(interrupted + Print(U"ж") + " --user-patterns " + file).first, 130);
    EXPECT_THAT(Shell("'" KESTREL_PROGRAM "' --version"), Pair(0, testing::MatchesRegex("Kestrel [0-9.]+\n")));
}

} // namespace
} // namespace Kestrel
