/*
 * Computes the value of a linear rule and moves the rule to and from an archive. Changing the
 * terms marks the pattern as edited, which stops CanDecide() until the state is set again. The
 * head has a fixed size, while the terms follow a count and come in one of two record sizes.
 */
#include "Patterns/DFeatures/DiffPattern.h"

#include "Platform/Vsk/Archive.h"

namespace Kestrel {
namespace {

constexpr int StateBits = 4;

int GetTermSize(TermForm form)
{
    return form == TermForm::Old ? CDFeature::OldRecordSize : CDFeature::RecordSize;
}

} // namespace

void CDiffPattern::AddTerm(const CDFeature& term)
{
    terms.push_back(term);
    state = State::Edited;
}

void CDiffPattern::RemoveTerms(int first, int count)
{
    // Removing nothing leaves the state alone, so a trained pattern goes on deciding.
    if (count == 0)
        return;
    VSK_ASSERT(first >= 0 && count > 0 && first + count <= std::ssize(terms));
    terms.erase(terms.begin() + first, terms.begin() + first + count);
    state = State::Edited;
}

int CDiffPattern::Evaluate(const CRecognizerImage& cell, const COmnifontPatterns* partPatterns, int omnifontStep,
                           int rasterStep) const
{
    // Leaves room to negate the value and keeps it apart from the value that means no answer.
    constexpr int64_t Limit = INT32_MAX - 1;
    // Untrained() sets the divisor to -1, so a caller has to ask CanDecide() first.
    VSK_ASSERT(divisor >= 1);
    const CCharacterFeatures& features = GetFeatures(cell);
    int64_t sum = bias + omnifontStepWeight * omnifontStep + rasterStepWeight * rasterStep;
    for (size_t i = 0; i < features.size(); ++i)
        sum += featureWeights[i] * features[i];
    for (const CDFeature& term : terms)
        sum += term.weight * CalculateDFeature(term, cell, partPatterns);
    // The division drops the fraction, so a small sum can lose its sign: with divisor 200, -7
    // gives -700 / 200 = -3, but -1 gives 0.
    return static_cast<int>(std::clamp(sum * 100 / divisor, -Limit, Limit));
}

void CDiffPattern::ReadHead(Vsk::CArchive& archive)
{
    for (int16_t* field : { &bias, &divisor, &omnifontStepWeight, &rasterStepWeight })
        *field = archive.Read<int16_t>();
    const auto flags = archive.Read<uint8_t>();
    // The low four bits are the state and the high four the tool flags: 0x24 gives state 4, which
    // is Tuned, and flags 2.
    state = static_cast<State>(flags % (1 << StateBits));
    toolFlags = flags >> StateBits;
    std::ranges::copy(archive.ReadBytes(featureWeights.size()), featureWeights.begin());
    // A divisor below 1 passes if the pattern cannot decide, so that an untrained one survives
    // being stored.
    archive.Require(state <= State::Tuned && (divisor >= 1 || !CanDecide()));
}

void CDiffPattern::WriteHead(Vsk::CArchive& archive) const
{
    for (const int16_t field : { bias, divisor, omnifontStepWeight, rasterStepWeight })
        archive.Write<int16_t>(field);
    archive.Write<uint8_t>(static_cast<uint8_t>(toolFlags << StateBits | static_cast<int>(state)));
    archive.WriteArray<int8_t>(featureWeights);
}

void CDiffPattern::ReadTerms(Vsk::CArchive& archive, TermForm form)
{
    terms.resize(archive.CheckCount(archive.Read<int16_t>(), GetTermSize(form)));
    for (CDFeature& term : terms)
        term = form == TermForm::Old ? CDFeature::ReadOldRecord(archive) : CDFeature::ReadRecord(archive);
}

void CDiffPattern::SkipTerms(Vsk::CArchive& archive, TermForm form)
{
    archive.ReadBytes(size_t{ archive.Read<uint16_t>() } * GetTermSize(form));
}

// Takes no form: terms that were read from old records go out through WriteRecord like the others.
void CDiffPattern::WriteTerms(Vsk::CArchive& archive) const
{
    archive.Write<int16_t>(static_cast<int16_t>(terms.size()));
    for (const CDFeature& term : terms)
        term.WriteRecord(archive);
}

} // namespace Kestrel
