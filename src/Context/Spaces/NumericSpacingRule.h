// Votes on the gaps in and around numbers. Digits stand at an even pitch, so the pitch tells the space in "1 000" from
// the white beside a narrow "1".
#pragma once

#include "Context/Spaces/SpacingRules.h"

namespace Kestrel {

class CNumericSpacingRule : public CSpacingRule {
public:
    void Apply(CSpacingVotes& votes) const override;
};

} // namespace Kestrel
