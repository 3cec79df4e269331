/*
 * Lets a converter write to a scratch path, reads the result into memory and commits it to the
 * target once it has passed the checks.
 */
#include "export/images/converter.h"

#include <filesystem>
#include <optional>

#include "core/files.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

bool write_converted_file(const std::string& name, const char* kind, std::string_view magic,
                          const std::function<bool(const std::string& scratch)>& convert) {
  OutputFile file(name);
  if (!file) return false;
  const std::string scratch = make_temp_name() + "." + string_to_lower(kind);
  std::optional<std::string> content;
  if (std::error_code error; convert(scratch) && std::filesystem::exists(scratch, error))
    content = read_whole_file(scratch);
  // Done before the checks, so that a failed conversion leaves no scratch files either; the
  // content is already in memory.
  remove_temporary_files(scratch);
  if (!content || content->empty() || !content->starts_with(magic))
    return report_failure(text_printf("!no %s was written to `%s'", kind, name.c_str()));
  file.write(*content);
  return file.commit();
}

}  // namespace vortikal
