// What a reading that has won teaches the rest of the page: the shapes of its letters and its unknown words.
#pragma once

#include "Hypotheses/PageContext.h"

namespace Kestrel {

struct CWordContext;

// Labels the user patterns of the reading's cells with what its words made of them.
void TeachUserPatterns(const CNormalHypothesis& reading);
// Tells the text layer of the page, if there is one, what its glyphs were read as.
void FeedPageClassifier(const CNormalHypothesis& reading);

// Leaves every word of the readings of one line with its final text and spaces.
void SettleLine(const CReadingList& readings, const std::optional<CWordContext>& lineContext);

// For a settled reading: notes on its user patterns which characters they turned out to be.
void ConfirmUserPatterns(const CNormalHypothesis& reading);
// For a settled reading: its well-read words that no dictionary holds will be known when they come again.
void FeedSpellerCache(const CNormalHypothesis& reading);

} // namespace Kestrel
