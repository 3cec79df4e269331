/*
 * Keeps everything that is attached to beads by number in step with the link. It walks a table of
 * kinds, each a set of functions, for every edit, copy and reset; glue marks, masses and kept
 * numbers stand in it from the start, and `register_belonging` appends others. The overloads of
 * `beads_renumbered` all build one map between old and new numbers and hand it to each kind.
 * Copies are matched to kinds by their place in the table, so kinds may be appended but not moved
 * or removed.
 */
#include "core/belongings.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "core/kept_beads.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

// Glue marks.

struct Glue {
  std::vector<signed char> marks;
  int clusters;
};

/// The neighbours of glued beads may be others now, so they are marked anew.
void glue_follows(int old_bead_count, const NewBeadNumber& number) {
  if (link.cluster_count == 0) return;
  // The marks are collected before the array is cleared, since old and new numbers overlap.
  std::vector<std::pair<int, signed char>> glued;
  int lost = 0;
  for (int b = 0; b < old_bead_count; ++b) {
    if (link.cluster[b] <= 0) continue;
    if (const int now = number(b); now >= 0)
      glued.emplace_back(now, link.cluster[b]);
    else
      ++lost;
  }
  // The larger count is cleared, so that no mark stays behind a shortened link: from 10 beads to
  // 7, entries 0 to 9 go.
  std::fill_n(link.cluster.begin(), std::max(old_bead_count, link.bead_count), 0);
  for (const auto& [bead, id] : glued) mark_glued_bead(bead, id);
  if (glued.empty()) link.cluster_count = 0;
  if (lost) report_message(count_noun(lost, "glue mark") + " dropped: the link has no such beads any more");
}

std::any copy_glue() {
  if (link.cluster_count == 0) return {};
  return Glue{{link.cluster.begin(), link.cluster.begin() + link.bead_count}, link.cluster_count};
}

void add_glue(const std::any& copy, int first_bead) {
  const Glue& glue = std::any_cast<const Glue&>(copy);
  const int before = link.cluster_count;
  // Checked before anything is written, so the added marks are dropped as a whole.
  if (before + glue.clusters > kMostClusters)
    return report_messagef("glue marks dropped: at most %d clusters are possible", kMostClusters);
  // Ids move past the clusters that are already there, and the sign stays: with 3 clusters before,
  // 2 becomes 5, -2 becomes -5 and 0 stays 0.
  std::ranges::transform(glue.marks, link.cluster.begin() + first_bead, [before](int id) {
    return (signed char)(id > 0 ? id + before : id < 0 ? id - before : 0);
  });
  link.cluster_count += glue.clusters;
}

// Reciprocal masses. They stand in the arrays of the link and move with its beads; new beads find 1.

void free_masses_behind_link(int old_bead_count, const NewBeadNumber&) {
  // From 10 beads to 7, entries 7 to 9 are set; a link that grew has nothing to reset here.
  if (old_bead_count > link.bead_count)
    std::fill(link.rmass.change().begin() + link.bead_count, link.rmass.change().begin() + old_bead_count, 1.0);
}

std::any copy_masses() {
  if (!beads_have_masses()) return {};
  return std::vector(link.rmass.begin(), link.rmass.begin() + link.bead_count);
}

void add_masses(const std::any& copy, int first_bead) {
  std::ranges::copy(std::any_cast<const std::vector<double>&>(copy), link.rmass.change().begin() + first_bead);
}

std::vector<Belonging> kinds{{forget_clusters, glue_follows, copy_glue, add_glue},
                             {nullptr, free_masses_behind_link, copy_masses, add_masses},
                             kept_numbers()};

}  // namespace

void register_belonging(const Belonging& kind) {
  // Two matching pointers mark a kind as known, so registering it again adds nothing.
  const auto same = [&](const Belonging& other) { return other.forget == kind.forget && other.copy == kind.copy; };
  if (std::ranges::none_of(kinds, same)) kinds.push_back(kind);
}

void beads_renumbered(const NewBeadNumber& number) {
  for (const Belonging& kind : kinds)
    if (kind.follow) kind.follow(int(number.numbers.size()), number);
}
void beads_renumbered(int old_bead_count, const std::function<int(int)>& number) {
  // `link.bead_count` must be the new count by now, since it sizes `origins`, and each number that
  // the function gives must lie below it.
  NewBeadNumber edit{
      std::vector<int>(std::size_t(old_bead_count)), std::vector<int>(std::size_t(link.bead_count), -1), {}};
  for (int b = 0; b < old_bead_count; ++b)
    if (const int now = edit.numbers[b] = number(b); now >= 0) edit.origins[now] = b;
  beads_renumbered(edit);
}
void beads_renumbered(int old_bead_count, const std::vector<int>& old_numbers) {
  beads_renumbered(new_bead_number(old_bead_count, old_numbers));
}
NewBeadNumber new_bead_number(int old_bead_count, std::vector<int> old_numbers) {
  std::vector<int> now(std::size_t(old_bead_count), -1);
  // It runs backwards so that the first copy is written last and wins: for {0, 1, 1}, old bead 1
  // gets 2 and then 1.
  for (int b = int(old_numbers.size()) - 1; b >= 0; --b)
    if (old_numbers[b] >= 0) now[old_numbers[b]] = b;
  return {std::move(now), std::move(old_numbers), {}};
}

int belonging_edits = 0;
void belongings_change() {
  undo_checkpoint();
  ++belonging_edits;
}
void reorder_beads(int first, const std::vector<int>& from) {
  undo_checkpoint();
  const int count = int(from.size());
  const auto reorder = [&](auto& array) {
    // `from` must hold each number from `first` to first + count - 1 once. The old values are
    // copied, as writing in place would overwrite some before they are read.
    const std::vector old(array.begin() + first, array.begin() + first + count);
    for (int i = 0; i < count; ++i) array[first + i] = old[from[i] - first];
  };
  reorder(link.position);
  reorder(link.velocity);
  reorder(link.rmass.change());
  NewBeadNumber edit;
  edit.numbers.resize(std::size_t(link.bead_count));
  std::iota(edit.numbers.begin(), edit.numbers.end(), 0);
  edit.origins = edit.numbers;
  // With first = 5 and from = {7, 5, 6}, bead 5 has origin 7 and old bead 7 is now number 5. Beads
  // outside the range keep the identity.
  for (int i = 0; i < count; ++i) edit.origins[first + i] = from[i], edit.numbers[from[i]] = first + i;
  beads_renumbered(edit);
}

void forget_belongings() {
  for (const Belonging& kind : kinds)
    if (kind.forget) kind.forget();
}

Belongings copy_belongings() {
  Belongings copies;
  // A kind without a copy still gets an empty entry, which keeps the places aligned.
  for (const Belonging& kind : kinds) copies.push_back(kind.copy ? kind.copy() : std::any());
  return copies;
}

void add_belongings(const Belongings& copies, int first_bead) {
  for (std::size_t i = 0; i < copies.size(); ++i)
    if (copies[i].has_value()) kinds[i].add(copies[i], first_bead);
}

}  // namespace vortikal
