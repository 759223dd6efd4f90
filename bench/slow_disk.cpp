// Loaded before the system's library by fetch_bench.py: a flush takes as long as FLUSH_MILLISECONDS says.

#include <chrono>
#include <cstdlib>
#include <thread>

extern "C" int fsync(int) {
  static const std::chrono::duration<double, std::milli> time{std::atof(std::getenv("FLUSH_MILLISECONDS"))};
  std::this_thread::sleep_for(time);
  return 0;
}
