#pragma once

namespace vortikal {

// What the buttons of the two DNA pages do, and the figures that they make of a solution.

enum DnaAction {
  kShowDnaDisplay = 1,
  kShowDnaSearch = 2,
  kSetSpar = 3,
  kSetIpar = 4,
  kSetAndSearch = 5,
  kSearchLoops = 102,
  kMakePre = 103,
  kMakePost = 104,
  kFetchInverse = 105,
  kFetchDirect = 106,
  kStopSearch = 107,
  kShowAcn = 108,
  kRemakeLoops = 109,
  kMakeJunction = 110
};
void dna_panel_action(int action);

/// Joins the loops through the protein as they are before or after recombination: kPreRecombination or
/// kPostRecombination of DnaLoopType.
void dna_make_pre_post(int which);

}  // namespace vortikal
