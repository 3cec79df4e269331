/*
 * Finds, reads and writes files for the rest of the program. A name is looked up in folders that
 * depend on its use, and while `only_plain_files()` holds, `may_be_read` also limits what may be
 * opened. `OutputFile` normally collects its output in a temporary file and replaces the old one
 * only in `commit`, so output given up before then leaves the old file alone; appends, devices and
 * pipes are written directly. `GrowingFile` writes to its final place all along. Scratch files
 * share one folder, which is made at first need.
 */
#include "core/files.h"

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/output.h"
#include "core/parameters.h"
#include "core/plain_files.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

namespace fs = std::filesystem;

Slot<bool()> writing_allowed;

namespace {

constexpr std::size_t kPiece = 65'536, kLargestStream = 1 << 30, kLargestFromDevice = 1 << 24;

bool is_file(const std::string& path) {
  struct stat facts;
  // `stat` follows links, so a link counts as what it leads to. Devices and pipes pass only while
  // plain files are not demanded.
  return ::stat(path.c_str(), &facts) == 0 && (only_plain_files() ? S_ISREG(facts.st_mode) : !S_ISDIR(facts.st_mode));
}
/// The way from the folder to the file meets neither ".." nor a hidden name.
bool leads_into(const fs::path& folder, const fs::path& file) {
  // This compares text and resolves no links. From /a to /a/b the way is "b"; to /c it is "../c",
  // which the leading dot rules out. Paths that cannot be related give an empty way and fail.
  const fs::path way = folder.empty() ? fs::path() : file.lexically_relative(folder);
  return !way.empty() && std::none_of(way.begin(), way.end(), [](const fs::path& name) {
    return name != "." && name.string().starts_with('.');
  });
}
bool has_own_place(std::string_view name) {
  return name.starts_with("/") || name.starts_with("./") || name.starts_with("../");
}
std::string in_preferences(std::string_view name) {
  // Drops the leading `&`, which callers have checked for: `&x` becomes x in the preferences
  // folder.
  return program.preferences + "/" + std::string(name.substr(1));
}

}  // namespace

std::vector<std::string> search_folders(FileUse use) {
  std::vector<std::string> folders;
  auto add_list = [&](const char* variable) {
    if (const char* list = std::getenv(variable))
      for (const std::string& folder : string_split(list, ":")) folders.push_back(folder);
  };
  // The order decides which of several files with one name is found. This assignment replaces the
  // list, so it has to come before the additions.
  if (use == FileUse::Read || use == FileUse::Text) folders = {program.temporary, "."};
  if (use != FileUse::Execute) {
    add_list("VORTIKAL_PATH");
    folders.push_back(program.preferences);
    folders.push_back(program.home);
    folders.push_back(program.home + "/knots");
  } else {
    folders.push_back(program.preferences);
    std::error_code error;
    folders.push_back(
        fs::read_symlink("/proc/self/exe", error).parent_path().string());  // the small programs of our own
    add_list("PATH");
    folders.push_back(program.home + "/macOS");
  }
  // An unset folder or an empty item in a list would turn into "/name" and search the root.
  std::erase(folders, "");
  return folders;
}

bool is_shipped(const std::string& path) {
  return leads_into(program.home, path);
}
bool may_be_read(const std::string& path, FileUse use) {
  if (!only_plain_files() || use == FileUse::Own || use == FileUse::Execute || is_shipped(path)) return true;
  std::error_code error;
  const fs::path file = fs::canonical(path, error);
  // `search_folders` lists the preferences as well, so this refusal must come before the folders
  // are tried.
  if (leads_into(fs::canonical(program.preferences, error), file)) return false;
  // Text has to carry the extension .vxc or lie in the temporary folder.
  if (use == FileUse::Text && !has_extension(".vxc", file.string()) && !leads_into(program.temporary, path))
    return false;
  const std::vector<std::string> folders = search_folders(use);
  return std::any_of(folders.begin(), folders.end(), [&](const std::string& folder) {
    // A link may lead out of the folder.
    return leads_into(folder, path) && leads_into(fs::canonical(folder, error), file);
  });
}

std::string find_file_path(std::string_view name, FileUse use) {
  if (name.empty()) return {};
  const auto is_there = [use](const std::string& path) { return is_file(path) && may_be_read(path, use); };
  // Names with `&` or a place of their own are tried just there and never fall through to the
  // search.
  if (name.starts_with('&')) return is_there(in_preferences(name)) ? in_preferences(name) : "";
  if (has_own_place(name)) return is_there(std::string(name)) ? std::string(name) : "";
  for (const std::string& folder : search_folders(use)) {
    // The current folder adds no "./", so the path stays as the user wrote it.
    const std::string path = folder == "." ? std::string(name) : folder + "/" + std::string(name);
    // A file that cannot be executed is passed over, and a later folder may still supply the
    // program.
    if (is_there(path) && (use != FileUse::Execute || ::access(path.c_str(), X_OK) == 0)) return path;
  }
  return {};
}
std::string find_file_or_complain(std::string_view name, FileUse use) {
  std::string path = find_file_path(name, use);
  if (path.empty()) report_messagef("!can't open file `%s'", std::string(name).c_str());
  return path;
}
File open_found_file(std::string_view name) {
  const std::string path = find_file_or_complain(name);
  if (path.empty()) return {};
  File file(std::fopen(path.c_str(), "rb"));
  if (!file) report_messagef("!can't open file `%s'", path.c_str());
  return file;
}
std::optional<std::string> read_whole_file(const std::string& path) {
  if (path.empty()) return {};
  const auto fail = [&](const char* format) {
    report_messagef(format, path.c_str());
    return std::nullopt;
  };
  // Without O_NONBLOCK, opening a pipe that has no writer would hang here, where no interrupt is
  // checked.
  const int descriptor = is_file(path) ? ::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC) : -1;
  const File file(descriptor < 0 ? nullptr : ::fdopen(descriptor, "rb"));
  if (!file) return fail("!can't open file `%s'");
  struct stat facts = {};
  ::fstat(descriptor, &facts);
  // Pipes and devices tell no size; a file may grow meanwhile.
  const bool endless = !S_ISREG(facts.st_mode);
  // Both limits hold for endless sources alone: 16 MiB from a character device, 1 GiB from a pipe.
  // A regular file is read whole.
  const std::size_t most = S_ISCHR(facts.st_mode) ? kLargestFromDevice : kLargestStream;
  // The spare byte lets the read that meets the end fit in: a file of 100 bytes fills 100 of 101,
  // and the next read returns 0 without growing the buffer.
  std::string content(std::size_t(facts.st_size) + 1, '\0');
  for (std::size_t size = 0;;) {
    if (size == content.size()) content.resize(2 * size + kPiece);
    if (endless) {
      if (size > most) return fail("!file `%s' is too large");
      end_if_interrupted();
      pollfd source{descriptor, POLLIN, 0};
      // Waits at most 100 ms at a time, so that the interrupt check above comes round again.
      if (::poll(&source, 1, 100) <= 0) continue;  // nobody writes yet
    }
    const ssize_t n = ::read(descriptor, content.data() + size, content.size() - size);
    if (n < 0 && errno != EAGAIN && errno != EINTR) return fail("!can't read file `%s'");
    if (n > 0) size += std::size_t(n);
    // Only a read of 0 bytes is the end. After data, or an error that merely asks to try again,
    // the loop goes on.
    if (n != 0) continue;
    content.resize(size);
    return content;
  }
}
std::string path_for_writing(std::string_view name) {
  return name.starts_with('&') ? in_preferences(name) : std::string(name);
}

OutputFile::OutputFile(std::string_view name, bool append) : path_(path_for_writing(name)) {
  // Each early return leaves `stream_` null, which turns writing into nothing and makes `commit`
  // return false.
  if (writing_allowed && !writing_allowed()) return;
  if (path_.empty()) {
    report_message("!the file needs a name");
    return;
  }
  struct stat facts;
  const bool exists = ::stat(path_.c_str(), &facts) == 0;
  const bool scratch = path_.starts_with(program.preferences + "/__");  // the program's own
  // This holds for appending too: with `noclobber` set, an existing file is refused unless it is
  // scratch.
  if (exists && par.noclobber && !scratch) {
    report_messagef("!file `%s' already exists, ignoring save...", path_.c_str());
    return;
  }
  // Replacing a file needs no right to write it, but its user may have protected it.
  if (exists && ::access(path_.c_str(), W_OK) != 0) {
    report_messagef("!can't write file `%s': %s", path_.c_str(), std::strerror(errno));
    return;
  }
  const bool regular = !exists || S_ISREG(facts.st_mode);
  if (append || !regular) {  // devices and pipes are written in place
    stream_ = std::fopen(path_.c_str(), append ? "abe" : "wbe");
    // What taking back means: an appended file is cut to its old length, and one that was not
    // there is removed.
    if (regular) undo_ = exists ? Undo::Truncate : Undo::Remove;
    if (exists) old_size_ = facts.st_size;
    written_ = path_;
  } else {
    // A link is followed, so that it stays a link.
    std::error_code error;
    if (fs::is_symlink(path_, error)) {
      // From here on `path_` names the target, so the later rename replaces that file and not the
      // link.
      const fs::path target = fs::weakly_canonical(path_, error);
      if (!error) path_ = target.string();
    }
    const auto create_in = [this](const fs::path& folder) {
      written_ = (folder / ".vortikal-XXXXXX").string();
      return ::mkostemp(written_.data(), O_CLOEXEC);
    };
    // The temporary file goes beside its target because a rename works only within one file
    // system. If that folder takes no new files, the scratch folder serves, but only for an
    // existing file, which `commit` can overwrite in place.
    int descriptor = create_in(fs::path(path_).parent_path());
    if (descriptor < 0 && exists) descriptor = create_in(temporary_folder());
    if (descriptor >= 0) {
      // The mask can be read only by setting it, so it is put back at once. `mkostemp` makes a
      // private file; an existing file's rights are carried over, and a new one gets the usual
      // ones, such as 0644 with mask 022.
      const mode_t mask = ::umask(0);
      ::umask(mask);
      ::fchmod(descriptor, exists ? facts.st_mode & 0777 : 0666 & ~mask);
      stream_ = ::fdopen(descriptor, "wb");
    }
    // This removes `written_`, the temporary file, and not the one at `path_`.
    undo_ = Undo::Remove;
    replaces_ = exists;
  }
  if (!stream_) report_messagef("!can't open file `%s': %s", path_.c_str(), std::strerror(errno));
}
OutputFile::~OutputFile() {
  // After `commit` the stream is null and nothing is left to do; otherwise the output was given up
  // and is taken back.
  if (!stream_) return;
  std::fclose(stream_);
  take_back();
}
void OutputFile::take_back() {
  if (undo_ == Undo::Remove) ::unlink(written_.c_str());
  if (undo_ == Undo::Truncate && ::truncate(written_.c_str(), old_size_) != 0)
    report_messagef("!can't restore file `%s'", path_.c_str());
}
void OutputFile::write(std::string_view bytes) {
  if (stream_) std::fwrite(bytes.data(), 1, bytes.size(), stream_);
}
void OutputFile::printf(const char* format, ...) {
  if (!stream_) return;
  va_list arguments;
  va_start(arguments, format);
  std::vfprintf(stream_, format, arguments);
  va_end(arguments);
}
/// For a file that may be written, in a folder where nothing may be renamed.
bool OutputFile::write_in_place() {
  // The old content is read before the file is opened for writing, which empties it, so that it
  // can be put back if the new content does not fit.
  const std::optional<std::string> content = read_whole_file(written_), old = read_whole_file(path_);
  if (!content || !old) return false;
  const auto put = [this](const std::string& bytes) {
    std::FILE* const file = std::fopen(path_.c_str(), "wbe");
    const bool written = file && std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    // `fclose` stands before `written`, so the file is closed even after a short write.
    return file && std::fclose(file) == 0 && written;
  };
  const bool good = put(*content);
  // Kept for the message in `commit`, since the calls below may change `errno`.
  const int error = errno;
  if (good)
    ::unlink(written_.c_str());
  else
    put(*old);
  errno = error;
  return good;
}
bool OutputFile::commit() {
  if (!stream_) return false;
  // The stream remembers an earlier failed write, but `errno` may be 0 by now; EIO then stands in,
  // so that the failure is not lost.
  int error = !std::ferror(stream_) ? 0 : errno ? errno : EIO;
  const auto check = [&error](bool good) {
    // The first error is kept, as later ones tend to follow from it.
    if (!good && !error) error = errno;
  };
  check(std::fflush(stream_) == 0);
  // The new content must be on the disk before the old one goes.
  if (replaces_) check(::fsync(::fileno(stream_)) == 0);
  check(std::fclose(stream_) == 0);
  stream_ = nullptr;
  // The paths are equal for output written directly, which needs no rename. If a rename fails,
  // only an existing file is tried in place; success there leaves `error` at 0.
  if (!error && written_ != path_ && std::rename(written_.c_str(), path_.c_str()) != 0)
    check(replaces_ && write_in_place());
  if (!error) return true;
  report_messagef("!can't write file `%s': %s", path_.c_str(), std::strerror(error));
  note_lost_output();
  take_back();
  return false;
}
bool write_whole_file(std::string_view name, std::string_view content) {
  OutputFile file(name);
  if (!file) return false;
  file.write(content);
  return file.commit();
}
bool nothing_to_write(std::size_t pieces) {
  if (pieces == 0) report_message("!nothing to output");
  return pieces == 0;
}

GrowingFile::GrowingFile(std::string_view name) : name_(name) {
  // Creating the file empty through `OutputFile` applies its checks and clears old content. Only
  // then is it opened for appending.
  if (!write_whole_file(name, "")) return;
  stream_.reset(std::fopen(path_for_writing(name).c_str(), "abe"));
  if (!stream_) report_messagef("!can't open file `%s': %s", name_.c_str(), std::strerror(errno));
}
void GrowingFile::write(std::string_view bytes) {
  if (stream_) std::fwrite(bytes.data(), 1, bytes.size(), stream_.get());
}
bool GrowingFile::flush() {
  if (!stream_) return false;
  if (std::fflush(stream_.get()) == 0 && !std::ferror(stream_.get())) return true;
  report_messagef("!can't write file `%s': %s", name_.c_str(), std::strerror(errno));
  // Cleared so that later writes are judged afresh; `whole_` stays false, as something is missing
  // already.
  std::clearerr(stream_.get());
  whole_ = false;
  note_lost_output();
  return false;
}

bool has_extension(std::string_view suffix, std::string_view name) {
  // The length is compared first, since the subtraction would wrap for a name shorter than the
  // suffix.
  return name.size() >= suffix.size() &&
         match_abbrev_min(name.substr(name.size() - suffix.size()), suffix, int(suffix.size()));
}
std::string add_extension(std::string_view suffix, std::string_view name) {
  const bool nameless = name.empty() || name.ends_with('/');  // an extension alone would make a hidden file
  return nameless || has_extension(suffix, name) ? std::string(name) : std::string(name).append(suffix);
}
bool find_dot_near_end(std::string_view name) {
  // Looks at the last four characters, or at fewer in a short name: "knot.vxc" has a dot there,
  // "knot.data" has not.
  return name.substr(name.size() - std::min<std::size_t>(4, name.size())).find('.') != name.npos;
}

std::vector<std::string> list_directory(const std::string& folder) {
  std::vector<std::string> out;
  std::error_code error;
  // With an error code, a folder that cannot be read ends the loop and is reported below instead
  // of throwing.
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    std::string path = entry->path().string();
    if (entry->path().filename().string().starts_with('.') || !is_file(path)) continue;
    std::replace(path.begin(), path.end(), '\\', '/');
    if (path.starts_with("./")) path.erase(0, 2);
    out.push_back(path);
  }
  if (error) report_messagef("!can't read folder `%s'", folder.c_str());
  return out;
}

std::string temporary_folder() {
  if (program.temporary.empty()) {
    const char* base = std::getenv("TMPDIR");
    // Constructors name their files in command lines, where no word can hold a quotation mark or a line end.
    const bool usable = base && *base && !std::strpbrk(base, "\"\n\r");
    std::string folder = std::string(usable ? base : "/tmp") + "/vortikal-XXXXXX";
    // `mkdtemp` fills in the X's and creates the folder. After a failure the name stays empty, so
    // "." is used and the next call tries again.
    if (::mkdtemp(folder.data()))
      program.temporary = folder;
    else
      report_message("!Warning: no scratch directory found!");
  }
  return program.temporary.empty() ? "." : program.temporary;
}
std::string make_temp_name() {
  static int counter = 0;
  // The process number and the counter keep names apart, also between calls that create no file.
  return text_printf("%s/vortikal-%d-%02d", temporary_folder().c_str(), int(::getpid()), counter++);
}
void remove_temporary_files(const std::string& name) {
  if (par.Debug >= 101) return report_messagef("!Not removing temporary file `%s'.", name.c_str());
  std::error_code error;
  const fs::path start(name);
  std::vector<fs::path> found;
  // Everything in the folder whose name begins with this one goes, so files with added extensions
  // are caught. They are gathered first, so that deleting does not disturb the walk through the
  // folder.
  for (fs::directory_iterator entry(start.parent_path().empty() ? "." : start.parent_path(), error), end;
       !error && entry != end; entry.increment(error))
    if (entry->path().filename().string().starts_with(start.filename().string())) found.push_back(entry->path());
  for (const fs::path& path : found) ::unlink(path.c_str());
}
void remove_temporary_folder() {
  std::error_code error;
  if (!program.temporary.empty() && par.Debug < 101) fs::remove_all(program.temporary, error);
  // Forgotten even when debugging keeps the folder on disk; the next scratch file then makes a new
  // one.
  program.temporary.clear();
}

}  // namespace vortikal
