#pragma once

#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/hooks.h"

namespace vortikal {

struct FileCloser {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, FileCloser>;

/// `Read` is for a name that the user gave, `Text` for one of a file whose text will be shown or run. `Own` is for the
/// scripts, prologs and tables that the program opens by itself: they never come from the current folder, which may
/// hold what others made.
enum class FileUse { Read, Text, Own, Execute };

/// Where files of a use are looked for, in order.
std::vector<std::string> search_folders(FileUse use);

/// The file is one of the installation's.
bool is_shipped(const std::string& path);
/// False for a file or folder that is not for the eyes of a stranger, while a line of his runs. He may read what lies
/// in the search folders, but no preferences, nothing hidden, and as text only scripts and what is shipped. The finders
/// below ask it themselves.
bool may_be_read(const std::string& path, FileUse use = FileUse::Read);

/// The full path of an existing file, searched along the list of its use; empty when there is none. Names that begin
/// with "/", "./" or "../" are taken as they are, "&NAME" lies in the preferences folder.
std::string find_file_path(std::string_view name, FileUse use = FileUse::Read);
/// The same, with the message "!can't open file `%s'".
std::string find_file_or_complain(std::string_view name, FileUse use = FileUse::Read);
/// Opens a found file for reading; empty after the message.
File open_found_file(std::string_view name);
/// The whole file, or nothing after a message. The empty path of a file that wasn't found gives nothing without one.
std::optional<std::string> read_whole_file(const std::string& path);
/// Where a file of this name is written: the current folder, or the preferences folder for "&NAME".
std::string path_for_writing(std::string_view name);

/// A file that is written beside the old one and replaces it in one step. Nothing is lost when the writing fails or is
/// given up. Refuses with a message while `noclobber` forbids it, a folder is missing or writing is not allowed.
class OutputFile {
 public:
  explicit OutputFile(std::string_view name, bool append = false);
  ~OutputFile();  ///< gives the file up unless commit() was called
  OutputFile(const OutputFile&) = delete;
  OutputFile& operator=(const OutputFile&) = delete;
  explicit operator bool() const { return stream_ != nullptr; }
  std::FILE* stream() const { return stream_; }
  void write(std::string_view bytes);
  void printf(const char* format, ...) __attribute__((format(printf, 2, 3)));
  /// True when every byte has reached the file; else a message, and the old file is as it was.
  bool commit();
  const std::string& path() const { return path_; }
  /// What is written follows an old content.
  bool continues() const { return undo_ == Undo::Truncate && old_size_ > 0; }

 private:
  enum class Undo { Nothing, Remove, Truncate };
  void take_back();
  bool write_in_place();

  std::string path_, written_;  ///< the file as the user knows it, and the one that is being written
  std::FILE* stream_ = nullptr;
  Undo undo_ = Undo::Nothing;
  long old_size_ = 0;
  bool replaces_ = false;
};
/// Asked before any file is written; false refuses, after a message of its own.
extern Slot<bool()> writing_allowed;
/// Writes it all; false after a message.
bool write_whole_file(std::string_view name, std::string_view content);
/// Asked by every writer with the number of pieces (faces, points, records) that it has made, before it commits. True
/// after a message when there are none: a good file shall not be replaced by an empty model.
bool nothing_to_write(std::size_t pieces);

/// A record that is written bit by bit while the program runs, and can be read meanwhile.
class GrowingFile {
 public:
  GrowingFile() = default;
  /// Begins an empty file, or refuses as OutputFile does.
  explicit GrowingFile(std::string_view name);
  explicit operator bool() const { return stream_ != nullptr; }
  void write(std::string_view bytes);
  /// What was written so far reaches the file; false after a message.
  bool flush();
  /// False once something was lost.
  bool whole() const { return whole_; }
  const std::string& name() const { return name_; }

 private:
  File stream_;
  std::string name_;
  bool whole_ = true;
};

bool has_extension(std::string_view suffix, std::string_view name);  ///< letter case ignored
std::string add_extension(std::string_view suffix,
                          std::string_view name);  ///< unless it is there or the name is missing
/// One of the last four characters is a dot.
bool find_dot_near_end(std::string_view name);
/// Files of a folder in its own order, without hidden ones and folders; nothing after a message when it can't be read.
std::vector<std::string> list_directory(const std::string& folder);

/// The folder of this process for scratch files, which only the user may enter; made at the first call, removed at
/// exit.
std::string temporary_folder();
std::string make_temp_name();
void remove_temporary_files(const std::string& name);  ///< all that begin with it; with `Debug` at 101 none
void remove_temporary_folder();

}  // namespace vortikal
