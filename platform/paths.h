#pragma once

#include <string>
#include <string_view>

namespace lark {

// Everything above this layer writes paths as "C:\home\ann\Mail\InBox\"; here they become host paths. Drive C
// is the host's root. Each component is looked up without regard to case when the exact name isn't there; a
// component that doesn't exist keeps its spelling. Relative paths start at the current folder.

// The host's spelling, in UTF-8. Empty, which no file has for a name, for what lies on no disk: another
// drive, a server, a text with a zero byte.
std::string HostPath(std::string_view path);

// The same without a look at the disk: every name keeps its spelling, which mostly is the one on the disk.
// For those who notice when nothing is there, and turn to HostPath only then.
std::string HostPathAsWritten(std::string_view path);

// Whether a host path leads to anything, be it a link to nowhere.
bool IsThere(const std::string& hostPath);

// The reverse of HostPath: "C:\..." in Windows-1252. Names that would look the same in there get different
// texts, which lead back to them as long as the process lives.
std::string PathFromHost(std::string_view hostPath);

// Special folders, without a backslash at the end unless said otherwise. They exist after the call. While the
// environment names a LARK_HOME, all of them lie in there.
std::string GetWindowsDirectory();  // settings, log and current-user file
std::string GetSystemDirectory();
std::string GetTempPath();  // ends in a backslash
std::string GetApplicationDataFolder();
std::string GetMenuFolder();  // what programs add to the user's application menu

// Where named objects and window sockets lie: a host path, mode 0700. Throws std::runtime_error when another
// user has taken its place.
std::string RuntimeFolder();
// The same, but empty instead of an exception.
std::string FindRuntimeFolder();

// Path of the running program's file, and the folder that it lies in.
std::string GetModuleFileName();
std::string GetProgramFolder();

std::string GetCurrentDirectory();
bool SetCurrentDirectory(std::string_view path);

// Logon name of the user who runs the program; his number when the system knows no name.
std::string GetUserName();

}  // namespace lark
