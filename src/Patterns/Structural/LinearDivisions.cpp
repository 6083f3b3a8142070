/*
 * Keeps a fixed table of grapheme names and turns it, at the first call, into a list of grapheme
 * numbers that later calls share. The rows are converted one by one and keep their order. Callers
 * get a view of the list and not a copy.
 */
#include "Patterns/Structural/LinearDivisions.h"

#include <vector>

namespace Kestrel {

namespace {

// In the order of the fields of CLinearDivision.
constexpr std::string_view Rows[][5] = {
    { "r", "n", "m", "merge_r_n", "merge_m" },  { "r", "i", "m", "merge_r_i", "merge_m" },
    { "i", "n", "m", "merge_i_n", "merge_m" },  { "l1", "n", "m", "merge_l1_n", "merge_m" },
    { "l", "n", "m", "merge_l_n", "merge_m" },  { "r", "r", "m", "merge_r_r", "merge_m" },
    { "n", "i", "m", "merge_n_i", "merge_m" },  { "n", "|", "m", "merge_n_|", "merge_m" },
    { "n", "l", "m", "merge_n_|", "merge_m" },  { "n", "I", "m", "merge_n_|", "merge_m" },
    { "r", "i", "n", "merge_r_i", "merge_n" },  { "i", "i", "n", "merge_i_i", "merge_n" },
    { "c", "l", "d", "merge_c_l", "merge_d" },  { "c", "i", "d", "merge_c_i", "merge_d" },
    { "c", "t", "d", "merge_c_t", "merge_d" },  { "r", "t", "d", "merge_r_t", "merge_d" },
    { "t", "i", "d", "merge_t_i", "merge_d" },  { "t", "l", "d", "merge_t_l", "merge_d" },
    { "o", "l", "d", "merge_o_l", "merge_d" },  { "i", "l", "d", "merge_i_l", "merge_d" },
    { "r", "f", "d", "merge_r_f", "merge_d" },  { "c", "t", "a", "merge_c_t", "merge_a" },
    { "l", "l", "U", "merge_l_l", "merge_u" },  { "I", "l", "U", "merge_I_l", "merge_u" },
    { "L", "|", "U", "merge_L_|", "merge_u" },  { "L", "i", "U", "merge_L_i", "merge_u" },
    { "k", "l", "U", "merge_k_l", "merge_u" },  { "L", "I", "U", "merge_L_I", "merge_u" },
    { "l", "i", "U", "merge_l_i", "merge_u" },  { "l", "l", "u1", "merge_l_l", "merge_u" },
    { "I", "l", "u1", "merge_I_l", "merge_u" }, { "L", "|", "u1", "merge_L_|", "merge_u" },
    { "L", "i", "u1", "merge_L_i", "merge_u" }, { "k", "l", "u1", "merge_k_l", "merge_u" },
    { "L", "I", "u1", "merge_L_I", "merge_u" }, { "l", "i", "u:", "merge_l_i", "merge_u" },
    { "t", "i", "h", "merge_t_i", "merge_h" },  { "l", "t", "h", "merge_l_t", "merge_h" },
    { "f", "t", "h", "merge_f_t", "merge_h" },  { "l", "i", "b", "merge_l_i", "merge_b" },
    { "v", "v", "w", "merge_v_v", "merge_w" },  { "\\", "v", "w", "merge_\\_v", "merge_w" },
    { "v", "/", "w", "merge_v_/", "merge_w" },  { "v", "i", "w", "merge_v_i", "merge_w" },
    { "T", "T", "w", "merge_T_T", "merge_w" },
};

} // namespace

std::span<const CLinearDivision> GetLinearDivisions()
{
    // The initializer of a local static runs once, even when several threads make the first call
    // together; the others wait until the list is complete.
    static const std::vector<CLinearDivision> divisions = [] {
        std::vector<CLinearDivision> list;
        // The columns are bound by position and have one type, so a row with two names exchanged
        // would still compile. The first row gives left r, right n and whole m, then the two
        // merges.
        for (const auto& [left, right, whole, mergeOfParts, mergeOfWhole] : Rows)
            list.push_back({ GetGridByName(left), GetGridByName(right), GetGridByName(whole),
                             GetGridByName(mergeOfParts), GetGridByName(mergeOfWhole) });
        return list;
    }();
    // The vector is not changed after it was built, so the view stays valid until the statics are
    // destroyed at exit.
    return divisions;
}

} // namespace Kestrel
