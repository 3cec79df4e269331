/*
 * Prints the string that build_newsud_string makes of the loaded link, or a standard form of it
 * for a single component. One word after the command may choose that form, switch the method used
 * by later calls, or print a sorted list of sample words.
 */
#include "knotio/files/news_command.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "command/command.h"
#include "core/link.h"
#include "core/output.h"
#include "knotio/files/text_formats.h"
#include "knotio/objects/snapshots.h"
#include "lattice/engine/news.h"

namespace vortikal {

namespace {

void print_sorted_words() {
  std::array<std::string, 8> words{"zoik", "pig", "cat", "moon", "apple", "banana", "kiwi", "orange"};
  std::ranges::sort(words);
  output_text("\n\n");
  for (const std::string& word : words) output_text(word + " ");
  output_text("\n");
}

void print_canonical_form() {
  // The mode is switched before the snapshot and the string are made, and it isn't switched back
  // here.
  execute_command("mode cb");
  snapshot_store("canonical");
  const std::optional<std::string> news = build_newsud_string();
  if (!news) return;
  const bool closed = link.component[0].closed;
  // In debug mode the whole list from all_news_strings is shown with its size before the result.
  if (par.Debug) {
    const std::vector<std::string> all = all_news_strings(*news, closed);
    std::printf("\nsorted:\n");
    for (const std::string& text : all) std::printf("%s ", text.c_str());
    std::printf("\n%zu\n", all.size());
  }
  output_text(newsstand(*news, false, closed) + "\n");
}

void news_command(const CommandWords& line) {
  // With two or more words the command acts as if there were none.
  const std::string& word = line.count() == 1 ? line.word(1) : std::string();
  if (word == "test") return print_sorted_words();
  // Only sets the method, which lasts for later calls; the test below then returns without
  // printing. Unknown words end there too.
  if (word == "new" || word == "old") old_newsud_method = word == "old";
  const bool canonical = word == "canon" || word == "canonical" || word == "stan" || word == "standard";
  if (!word.empty() && !canonical) return;
  if (link.component_count == 0) return output_text("nothing loaded\n");
  if (canonical && link.component_count > 1) return output_text("only implemented for prime knots\n");
  if (canonical) return print_canonical_form();
  if (const std::optional<std::string> news = build_newsud_string()) output_text(*news + "\n");
}

}  // namespace

void register_news_command() {
  register_command("getnews,getnewsud", news_command);
}

}  // namespace vortikal
