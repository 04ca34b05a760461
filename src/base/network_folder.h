// Folders on other computers. To ask for their kind takes a message to the server.
#pragma once

#include <string>

namespace kor {

// Here any lock keeps all others from writing, and a file that someone has open cannot be replaced.
bool is_in_windows_folder(const std::string& file);

// Here other computers see a file that stays open half a minute late, unless it is sent (written_file.h).
bool is_in_nfs_folder(const std::string& file);

}  // namespace kor
