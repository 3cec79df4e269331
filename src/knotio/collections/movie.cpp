/*
 * Keeps whole links as frames of named movies and plays them through the scene. The command finds
 * a handler in a table of option words; handlers that take a movie name pass it to `choose`, which
 * leaves the movie in `current` for `show` and `add`. `play` copies name and timing into
 * `playback` and installs an idle function, which looks the movie up again by name on each call
 * and so notices when it was cleared or replaced. Playing ends through `stop_playing`; when the
 * frames have run out, the movie's stored command line runs after that.
 */
#include "knotio/collections/movie.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/time.h"
#include "dynamics/relax/relax.h"
#include "knotio/files/object_file.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/snapshots.h"

namespace vortikal {

namespace {

struct Movie {
  std::vector<Knot> frames;
  StoredLine at_end;
  double seconds = 5;  ///< for one pass through all frames
  bool tween = false;  ///< shows shapes between the frames

  int count() const { return int(frames.size()); }
  // The divisor is at least 1, so a movie without frames divides by nothing worse. 5 seconds for
  // 20 frames make 0.25 seconds each.
  double frame_seconds() const { return seconds / std::max(count(), 1); }
};
std::map<std::string, Movie> movies;
// Points into `movies`. A map leaves its entries in place when others are added or assigned anew,
// so the pointer holds until the map is cleared, and `movie_reset` sets it to null then.
std::map<std::string, Movie>::value_type* current = nullptr;
int new_movies = 0;

struct Playback {
  std::string name;  ///< empty: nothing is playing
  bool backward = false;
  int frame = 0;  ///< the next one to show; between frames, the one behind
  double changed = 0, frame_seconds = 0;
  Knot between;
};
Playback playback;

bool choose(const std::string& name) {
  if (movies.empty()) {
    output_text("no movies loaded\n");
    return false;
  }
  // An empty name means the first movie in the order of names, not the current one. When the name
  // is unknown, `current` stays as it was.
  const auto found = name.empty() ? movies.begin() : movies.find(name);
  if (found == movies.end()) return report_failure(text_printf("!movie `%s' not found", name.c_str()));
  current = &*found;
  output_text("current movie set to `" + current->first + "'\n");
  return true;
}
bool has_current() {
  if (!current) output_text("no current movie\n");
  return current;
}

// Playing. The idle work of the view window shows one frame after the other.

void stop_playing() {
  // `playback` is not emptied here; that is left to the second function that `play` hands over
  // with the idle function.
  if (!playback.name.empty()) set_idle_function(nullptr);
}
constexpr Borrower kPlaying{.give_back = stop_playing, .ends_at = kNewLink};

void end_of_movie(const Movie& movie) {
  // The line is copied and runs last because it may clear the movies, which destroys `movie`, or
  // start another one, which a later stop would end at once.
  const StoredLine line = movie.at_end;
  stop_playing();
  line.run();
}
void show(const Knot& knot) {
  // Playing is marked to end at a new link, yet every frame brings one, so the loading is done
  // under the movie's own name. The frames also belong to the one undo step that `play` began.
  const OwnWork own(&kPlaying);
  const SameUndoStep of_movie;
  knot_to_scene(knot);
  display_view();
}
/// The main loop asks again at once; so the time up to the next frame is slept away, in pieces too short to notice.
void wait_a_little(double seconds) {
  std::this_thread::sleep_for(std::chrono::duration<double>(std::clamp(seconds, 0., 0.005)));
}
/// The movie that plays. One that was taken away, or lost its frames, ends.
const Movie* playing_movie() {
  const auto found = movies.find(playback.name);
  if (found != movies.end() && found->second.count() >= 2) return &found->second;
  stop_playing();
  return nullptr;
}

void play_frames() {
  const Movie* movie = playing_movie();
  if (!movie) return;
  const double now = elapsed_seconds(), due = playback.changed + playback.frame_seconds;
  if (now < due) return wait_a_little(due - now);
  // The next frame is timed from now and not from when this one was due: a slow display lengthens
  // the movie, but skips no frame.
  playback.changed = now;
  // The movie may have been replaced by a shorter one of the same name since the last call.
  playback.frame = std::clamp(playback.frame, 0, movie->count() - 1);
  show(movie->frames[playback.frame]);
  playback.frame += playback.backward ? -1 : 1;
  // The last frame is not waited out. 10 frames of 0.5 seconds end 4.5 seconds after the first was
  // shown.
  if (playback.frame < 0 || playback.frame >= movie->count()) end_of_movie(*movie);
}

void play_between_frames() {
  const Movie* movie = playing_movie();
  if (!movie) return;
  double passed = elapsed_seconds() - playback.changed;
  // However much time has passed, only one frame is stepped over and the clock starts again from
  // this moment. The time runs over the gaps, one fewer than the frames: 5 frames at 1 second take
  // 4 seconds.
  if (passed >= playback.frame_seconds) {
    ++playback.frame;
    playback.changed += passed;
    passed = 0;
  }
  if (playback.frame + 1 >= movie->count()) {
    show(movie->frames.back());  // what is measured afterwards is no shape in between
    return end_of_movie(*movie);
  }
  // The share of the gap that has passed, from 0 to just below 1: 0.1 of 0.4 seconds gives 0.25.
  // `play` has made sure that the divisor is above 0.
  if (knot_interpolate(playback.between, movie->frames[playback.frame], movie->frames[playback.frame + 1],
                       passed / playback.frame_seconds))
    return show(playback.between);
  report_message("!tween failure!!\n");
  end_of_movie(*movie);
}

void play(const std::string& name, bool backward) {
  if (!choose(name)) return;
  const Movie& movie = current->second;
  if (movie.count() < 2) return report_message("!movie needs at least 2 frames");
  // Backward playing goes from frame to frame even when the movie asks for shapes in between.
  const bool tween = movie.tween && !backward;
  // Written as a negation so that a time that is not a number is refused too.
  if (tween && !(movie.frame_seconds() > 0))
    return report_messagef("!bad value of %f for seconds per frame!", movie.frame_seconds());
  undo_checkpoint();
  // Whatever held the scene has to end before `playback` is filled, since the end of a movie still
  // playing empties it.
  end_borrowing();
  relax_stop();
  borrow_scene(kPlaying);
  playback.name = current->first;
  playback.backward = backward;
  playback.frame = backward ? movie.count() - 1 : 0;
  playback.frame_seconds = movie.frame_seconds();
  // Without tweening the clock is set back by one frame time, so the first idle call shows a frame
  // without waiting. With tweening it starts at 0 passed, which is the first frame itself.
  playback.changed = elapsed_seconds() - (tween ? 0 : playback.frame_seconds);  // the first frame is due
  if (tween) playback.between = movie.frames[0];
  set_idle_function(tween ? play_between_frames : play_frames, [] {
    playback = {};
    end_borrowing(kPlaying);
  });
}

// The words of `movie`. Word 1 is the first one behind them.

void load_movie(const CommandWords& line) {
  const std::string& file = line.word(1);
  const std::optional<std::string> content = read_whole_file(find_file_or_complain(file));
  if (!content) return;
  output_text("loading movie " + file + "\n");
  Movie movie;
  ByteReader in(*content);
  // Blanks and line ends behind the last frame don't count as another, damaged one.
  const auto more = [&] { return content->find_first_not_of(" \r\n", in.position()) != content->npos; };
  while (more()) {
    Knot frame;
    if (!knot_read_binary(in, frame)) {
      // The frames read so far are kept, and the movie is still accepted if there are at least
      // two.
      if (movie.count() > 0) report_messagef("!`%s' is damaged behind frame %d", file.c_str(), movie.count());
      break;
    }
    movie.frames.push_back(std::move(frame));
  }
  if (movie.count() < 2) return report_messagef("!movie `%s' needs at least two frames", file.c_str());
  output_textf("movie `%s' read with %d frames\n", file.c_str(), movie.count());
  const std::string name = line.count() == 2 ? line.word(2) : "movie";
  // The map is touched only after all checks, so a failed load leaves an older movie of that name
  // alone. A successful one replaces it together with its time, tweening and end command.
  if (name == playback.name) return report_messagef("!a movie named `%s' is currently playing", name.c_str());
  movies[name] = std::move(movie);
}
void save_movie(const CommandWords& line) {
  if (!choose(line.word(2)) || nothing_to_write(current->second.frames.size())) return;
  OutputFile file(line.word(1));
  for (const Knot& frame : current->second.frames) file.write(knot_write_binary(frame));
  file.commit();
}
void show_frame(const CommandWords& line) {
  if (!has_current()) return;
  const int n = line.integer(1);
  if (n < 1 || n > current->second.count()) return report_messagef("!invalid frame number %d", n);
  // Users count frames from 1, the vector from 0.
  knot_to_scene(current->second.frames[n - 1]);
}
void list_movies(const CommandWords&) {
  for (const auto& [name, movie] : movies) {
    std::string range = "too few frames";
    // The largest serial number is sought only here, because an empty range has no maximum.
    if (movie.count() >= 2)
      range = text_printf("%u:%u", movie.frames[0].serial, std::ranges::max(movie.frames, {}, &Knot::serial).serial);
    output_textf("%s:   %s  %d  %d  %.1f\n", name.c_str(), range.c_str(), movie.count(), movie.tween, movie.seconds);
  }
}
void list_names(const CommandWords&) {
  std::string names;
  for (const auto& [name, movie] : movies) names += (names.empty() ? "" : " ") + name;
  output_text(names.empty() ? "none\n" : names + "\n");
}
void set_end_command(const CommandWords& line) {
  if (!choose(line.word(1))) return;
  // Runs when the frames have run out, or when tweening fails, but not after `movie stop`.
  current->second.at_end = line.word(2);
  if (par.verbose >= 2) output_text("set atend to `" + line.word(2) + "'\n");
}
void set_time(const CommandWords& line, bool of_one_frame) {
  if (line.count() < 2) return report_messagef("!usage: movie %s NAME SECONDS", line.word(0).c_str());
  const double seconds = line.real(2);
  if (!choose(line.word(1))) return;
  Movie& movie = current->second;
  // Only the time of the whole pass is stored. 0.2 seconds a frame with 10 frames become 2
  // seconds; frames added later share these 2 seconds and get shorter.
  movie.seconds = seconds * (of_one_frame ? std::max(movie.count(), 1) : 1);
  output_textf("time set to %.1fs (frame time %.1fs)\n", movie.seconds, movie.frame_seconds());
}
void new_movie(const CommandWords& line) {
  // The counter moves on only when no name is given: m0, m1 and so on. An existing movie of the
  // same name is replaced by an empty one.
  const std::string name = line.count() >= 1 ? line.word(1) : "m" + std::to_string(new_movies++);
  Movie movie;
  if (line.count() >= 2) movie.seconds = line.real(2);
  movie.tween = line.integer(3) != 0;
  movies[name] = std::move(movie);
  // Makes it the current movie, to which `movie add` appends.
  choose(name);
}
void add_frame(const CommandWords&) {
  if (!has_current()) return;
  if (link.component_count == 0) return report_message("!nothing to add");
  current->second.frames.push_back(knot_from_scene());
}
void movie_reset() {
  // Playing stops first, while the movies still exist.
  stop_playing();
  movies.clear();
  current = nullptr;
  new_movies = 0;
}

const OptionWord<> kWords[] = {
    {"load", load_movie},
    {"set", [](const CommandWords& line) { choose(line.word(1)); }},
    {"show", show_frame},
    {"play", [](const CommandWords& line) { play(line.word(1), false); }},
    {"rplay", [](const CommandWords& line) { play(line.word(1), true); }},
    {"list", list_movies},
    {"clist", list_names},
    {"atend", set_end_command},
    {"time", [](const CommandWords& line) { set_time(line, false); }},
    {"ftime", [](const CommandWords& line) { set_time(line, true); }},
    {"tween",
     [](const CommandWords& line) {
       if (line.count() < 2) return report_message("!usage: movie tween NAME 0|1");
       const bool tween = line.integer(2) != 0;
       if (choose(line.word(1))) current->second.tween = tween;
     }},
    {"init", [](const CommandWords&) { movie_reset(); }},
    {"stop", [](const CommandWords&) { stop_playing(); }},
    {"new", new_movie},
    {"add", add_frame},
    {"save", save_movie},
};

void movie_command(const CommandWords& line) {
  if (!windows_exist_for("movie")) return;
  // The handlers get the line shifted by one word, so that in `movie time A 3` word 1 is A and
  // word 2 is 3.
  if (const CommandHandler* run = find_option(kWords, line.word(1), match_whole)) return (*run)(line.behind(1));
  report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

void register_movie_commands() {
  add_reset_hook(ResetStep::Collections, movie_reset);
  register_command("movie", movie_command);
}

}  // namespace vortikal
