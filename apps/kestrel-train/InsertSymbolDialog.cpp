/*
 * Lets the person pick one character of an allowed set from a grid and puts it into a text field.
 * InsertSymbol notes the field's selection, runs the dialog and restores the selection, so that
 * the character takes its place. Inside the dialog everything follows the grid's focus: when it
 * moves, the large character, its code and the block list are updated, and a choice in the block
 * list works by moving that focus.
 */
#include "InsertSymbolDialog.h"

#include "SymbolGrid.h"

#include <Kestrel/Training.h>

#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>

namespace Kestrel {
namespace {

constexpr int CurrentCharPointSize = 24;

// The blocks that hold any of the characters.
std::vector<CUnicodeBlock> FindBlocksOf(const Vsk::CUnicodeSet& characters)
{
    std::vector<CUnicodeBlock> blocks;
    // Both the blocks and the characters must ascend, as the search goes on from where the last
    // block left it. If the only character is 00E9, the block 0000–007F finds it beyond its end
    // and is skipped, and 0080–00FF then meets the same character and is kept.
    auto character = characters.begin();
    for (CUnicodeBlock& block : ListUnicodeBlocks()) {
        character = std::find_if(character, characters.end(), [&](char16_t unit) { return unit >= block.first; });
        if (character != characters.end() && *character <= block.last)
            blocks.push_back(std::move(block));
    }
    return blocks;
}

class CInsertSymbolDlg final : public QDialog {
public:
    CInsertSymbolDlg(const Vsk::CUnicodeSet& allowed, QWidget* parent);

    CSymbolGrid& Grid() const { return *grid_; }

private:
    void LayOut();
    void ShowCurrentSymbol();

    // Held by reference, so the set must outlive the dialog. InsertSymbol sees to that by running
    // the dialog to its end before it returns.
    const Vsk::CUnicodeSet& allowed_;
    // The entries of blockList_ stand in this same order, so an index in one is an index in the
    // other.
    const std::vector<CUnicodeBlock> blocks_;
    CSymbolGrid* grid_;
    QComboBox* blockList_ = new QComboBox;
    QLabel* currentChar_ = new QLabel;
    QLabel* code_ = new QLabel;
    QDialogButtonBox* buttons_ = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
};

CInsertSymbolDlg::CInsertSymbolDlg(const Vsk::CUnicodeSet& allowed, QWidget* parent)
    : QDialog(parent), allowed_(allowed), blocks_(FindBlocksOf(allowed)), grid_(new CSymbolGrid(allowed))
{
    setWindowTitle("Insert a symbol");
    for (const CUnicodeBlock& block : blocks_)
        blockList_->addItem(QString::fromStdString(block.name));
    LayOut();

    // This is the one way to accept the dialog. Without a selected character OK does nothing, and
    // InsertSymbol can therefore take the value after acceptance without a check.
    const auto acceptSelected = [this] {
        if (grid_->GetSelectedChar())
            accept();
    };
    grid_->onFocusChanged = [this] { ShowCurrentSymbol(); };
    // The activated signal comes only from the person's choice, so ShowCurrentSymbol can set the
    // index without moving the grid's focus in turn.
    connect(blockList_, &QComboBox::activated, [this](int index) {
        const auto isInBlock = [&](char16_t character) { return character >= blocks_[index].first; };
        // The search cannot run off the end: FindBlocksOf kept only blocks that hold an allowed
        // character, and the first one from block.first on is in the block.
        grid_->SetFocusChar(*std::ranges::find_if(allowed_, isInBlock), CSymbolGrid::PositionAtTop);
    });
    connect(grid_, &CSymbolGrid::doubleClicked, acceptSelected);
    connect(buttons_, &QDialogButtonBox::accepted, acceptSelected);
    connect(buttons_, &QDialogButtonBox::rejected, this, &QDialog::reject);
    grid_->setFocus();
}

void CInsertSymbolDlg::LayOut()
{
    auto* const blockLabel = new QLabel("&Block:");
    blockLabel->setBuddy(blockList_);
    currentChar_->setFont(QFont(font().family(), CurrentCharPointSize));
    currentChar_->setTextFormat(Qt::PlainText);
    currentChar_->setAlignment(Qt::AlignCenter);
    currentChar_->setFrameShape(QFrame::StyledPanel);
    // A square of one and a half line heights, 60 for a font height of 40. It is measured after
    // the large font is set, and being fixed it does not resize with each character.
    currentChar_->setFixedSize(QSize(3, 3) * currentChar_->fontMetrics().height() / 2);

    auto* const cells = new QGridLayout(this);
    cells->addWidget(blockLabel, 0, 0);
    cells->addWidget(blockList_, 0, 1, 1, 2);
    cells->addWidget(grid_, 1, 0, 1, 3);
    cells->addWidget(currentChar_, 2, 0);
    cells->addWidget(code_, 2, 1);
    cells->addWidget(buttons_, 2, 2, Qt::AlignBottom);
    cells->setColumnStretch(1, 1);
    resize(QSize(28, 19) * grid_->fontMetrics().height());
}

void CInsertSymbolDlg::ShowCurrentSymbol()
{
    // Without a focus the character is 0, and the labels go blank unless the set has it.
    const char16_t character = grid_->GetFocusChar().value_or(0);
    const bool isOffered = allowed_.Has(character);
    currentChar_->setText(isOffered ? QString(QChar(character)) : QString());
    code_->setText(isOffered ? QString::asprintf("%04X", character) : QString());
    // Finds the first block that does not end before the character, which may still start after
    // it. With 0000–007F and 0400–04FF listed, 00E9 leads to the second, whose start is too high,
    // so the index becomes -1 and the list shows no block.
    const auto block = std::ranges::lower_bound(blocks_, character, {}, &CUnicodeBlock::last);
    const bool isListed = block != blocks_.end() && block->first <= character;
    blockList_->setCurrentIndex(isListed ? static_cast<int>(block - blocks_.begin()) : -1);
}

} // namespace

void InsertSymbol(const Vsk::CUnicodeSet& allowed, QLineEdit& field)
{
    // A field forgets its selection when it loses the focus.
    const int start = field.hasSelectedText() ? field.selectionStart() : field.cursorPosition();
    const QString selected = field.selectedText();

    CInsertSymbolDlg dialog(allowed, field.window());
    // Starts the grid at the character to be replaced. A longer selection matches no single cell.
    if (selected.size() == 1)
        dialog.Grid().keyboardSearch(selected);
    const bool isPicked = dialog.exec() == QDialog::Accepted;

    // This is done after Cancel too, so the field is left as it was found. With the b of "abc"
    // selected, start and length are both 1, and picking é gives "aéc". A length of 0 only puts
    // the cursor back.
    field.setFocus();
    field.setSelection(start, static_cast<int>(selected.size()));
    if (isPicked)
        field.insert(QChar(dialog.Grid().GetSelectedChar().value()));
}

} // namespace Kestrel
