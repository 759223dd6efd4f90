#pragma once

#include <stdint.h>

// What an installation program, in C or C++, calls to keep groups of programs in the user's start menu. Texts
// are Windows-1252, those in quotes may hold commas.
//
// Groups belong to the user who calls, and only he sees them: call as the user who is to have them, not as
// root.
//
// Each call answers 1 when the program manager got the command, whatever it made of it. It answers 0, and
// sends nothing, without a program manager; for a missing name; for a text with control characters or with
// the end of a command, ")]"; and for more than 255 characters in all.

#ifdef __cplusplus
extern "C" {
#endif

// Makes the group, if it isn't there, and chooses it for the items that follow. The file may be null.
int pmCreateGroup(const char* name, const char* file);
// Chooses a group that is there.
int pmShowGroup(const char* name, uint32_t showCommand);
int pmDeleteGroup(const char* name);
int pmReload(const char* name);

// Icon and working folder may be null.
int pmAddItem(const char* commandLine, const char* name, const char* icon, uint32_t iconNumber,
              const char* workingFolder);
int pmDeleteItem(const char* name);
// Deletes the item; the next one that is added takes its place.
int pmReplaceItem(const char* name);

int pmExit(int saveGroups);

// The names of all groups, one a line, with a zero at the end. The caller frees it with free(). Null when
// there is no program manager.
char* pmGetGroups(void);

#ifdef __cplusplus
}  // extern "C"
#endif
