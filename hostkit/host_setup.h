// How a program that is the host sets itself up: settings, customisation flags, the data folder and
// the log. All of it may change between two pages.
#ifndef DORVANE_HOSTKIT_HOST_SETUP_H_
#define DORVANE_HOSTKIT_HOST_SETUP_H_

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

namespace dorvane {

// A setting of the current collection, such as "Kernel.Ocr.DVO.Memorysize" or "sts_EnableSpell".
void SetHostSetting(const std::string& name, int32_t value);

// A customisation flag, such as "dvn_save_veld"; an integer flag takes decimal text.
void SetHostFlag(const std::string& name, const std::string& value);
void ClearHostFlag(const std::string& name);  // back to its default

// Where the recognition data lies; "data" in the current folder unless set.
void SetHostDataFolder(const std::string& folder);

// Logs to a file, or to standard error for "-". False when the file cannot be written.
enum class HostLogDetail { kErrors, kEverything };
bool OpenHostLog(const std::string& path, HostLogDetail detail);
void CloseHostLog();

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_HOST_SETUP_H_
