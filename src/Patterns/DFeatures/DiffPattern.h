// A difference pattern is a trained linear rule whose sign decides between two readings of a cell. It weighs the cell's
// character features, a few D-features and what the classifiers have said.
#pragma once

#include "Patterns/DFeatures/DFeature.h"
#include "Patterns/Features/CharacterFeatures.h"

namespace Kestrel {

// Files of older versions store D-features in a longer record.
enum class TermForm { Current, Old };

struct CDiffPattern {
    // Only trained and tuned patterns decide. Pattern files store these values.
    enum class State : uint8_t { Trained, Edited, Disabled, Rejected, Tuned };
    static constexpr int HeadSize = 9 + CCharacterFeatures::Count;

    int16_t bias = 0;
    // The value of the rule is its sum in percent of this.
    int16_t divisor = 1;
    int16_t omnifontStepWeight = 0;
    int16_t rasterStepWeight = 0;
    State state = State::Trained;
    // Four bits that are kept for the tools that wrote them.
    uint8_t toolFlags = 0;
    std::array<int8_t, CCharacterFeatures::Count> featureWeights{};
    std::vector<CDFeature> terms;

    // What a store files under a new key. It decides nothing until it has been trained.
    static CDiffPattern Untrained() { return { .divisor = -1, .state = State::Edited }; }
    // After either of these the pattern must be trained again.
    void AddTerm(const CDFeature& term);
    void RemoveTerms(int first, int count);

    bool CanDecide() const { return state == State::Trained || state == State::Tuned; }
    // The steps say by how much the classifiers prefer the second reading, from -15 to 15.
    int Evaluate(const CRecognizerImage& cell, const COmnifontPatterns* partPatterns, int omnifontStep = 0,
                 int rasterStep = 0) const;

    // Each store puts the key of a pattern in a place of its own, so the head and the terms are read apart.
    void ReadHead(Vsk::CArchive& archive);
    void WriteHead(Vsk::CArchive& archive) const;
    void ReadTerms(Vsk::CArchive& archive, TermForm form);
    static void SkipTerms(Vsk::CArchive& archive, TermForm form);
    void WriteTerms(Vsk::CArchive& archive) const;
};

} // namespace Kestrel
