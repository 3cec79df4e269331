#pragma once

#include <string>

namespace vortikal {

/// 1 and 2: knot files hold the measurements of the loops too.
extern int dna_save_level;

/// A solution is two knot files, NAME followed by I.k and D.k, and a report.
void dna_write_solution(const std::string& name);
void dna_load_solutions(const std::string& name);

/// Solutions whose names are numbers.
struct DnaBrowser {
  int digits = 3, count = 1000, number = 0;
};
extern DnaBrowser dna_browser;
void dna_browse_current();
void dna_browse_step(int step);
void dna_browse_show_range();

void register_dna_files();

}  // namespace vortikal
