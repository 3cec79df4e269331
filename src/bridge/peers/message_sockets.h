#pragma once

#include <string>
#include <utility>
#include <vector>

namespace vortikal {

/// What running programs of this user tell each other: a name and any number of keys with their values.
struct Notification {
  std::string name;
  std::vector<std::pair<std::string, std::string>> entries;

  /// The first value of that key; null when there is none.
  const std::string* find(const std::string& key) const;
};

/// Sends to every other program that listens. A message is one connection to each of the sockets in the folder
/// `messages` of the preferences folder, which only the user may enter; its texts, in the order name, key, value, key,
/// value, end with a zero byte, and in front of them stands their length in bytes as a text of the same kind. False
/// when nobody listens.
bool post_notification(const Notification& notification);

/// Makes this program one that listens; false after a message.
bool open_message_socket();
void close_message_socket();
/// What has arrived completely since the last call.
std::vector<Notification> take_notifications();

}  // namespace vortikal
