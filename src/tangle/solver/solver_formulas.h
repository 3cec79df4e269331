#pragma once

#include "tangle/solver/whole.h"

namespace vortikal {

// The solutions of the two equations of the tangle solver, as the search finds their candidates.

/// A family with one free parameter h: a rational tangle, or a sum of two that is twisted by h. T and P are above 0,
/// and T P (P B - A Q) is Z - s A, which isn't 0.
void SolveU(Whole Z, Whole V, Whole A, Whole s, Whole B, Whole T, Whole P, Whole Q);
/// A family of rational tangles with two free parameters i and k.
void PrintRat(Whole Z, Whole V, Whole Vs, Whole A, Whole B, Whole b1, Whole b2, Whole Y);

}  // namespace vortikal
