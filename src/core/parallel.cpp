#include "core/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include <pthread.h>

#include "core/program.h"

namespace vortikal {

namespace {

/// Threads that sleep until there is work. The caller works too and waits only for those that have joined in, so
/// nothing depends on them: after a fork, which copies no threads, it works alone until new ones have started.
class Helpers {
 public:
  Helpers() {
    ::pthread_atfork([] { all().mutex_.lock(); }, [] { all().mutex_.unlock(); }, [] { all().forget_threads(); });
  }
  ~Helpers() {
    {
      const std::lock_guard lock(mutex_);
      ending_ = true;
      ++job_;
    }
    job_.notify_all();
    for (std::thread& thread : threads_) thread.join();
  }
  static Helpers& all() {
    static Helpers helpers;
    return helpers;
  }

  void run(int count, const std::function<void(int)>& body) {
    {
      const std::lock_guard lock(mutex_);
      if (!started_) start_threads();
      body_ = &body;
      count_ = count;
      next_ = 0;
      ++job_;
    }
    job_.notify_all();
    work(body, count);
    {
      const std::lock_guard lock(mutex_);
      body_ = nullptr;
    }
    for (int busy; (busy = busy_) != 0;) wait_for_change(busy_, busy);
    if (error_) std::rethrow_exception(std::exchange(error_, nullptr));
  }

 private:
  /// Loops of short jobs follow each other closely, and waking a thread takes longer than looking again for a while.
  static void wait_for_change(const std::atomic<int>& value, int old) {
    for (int i = 0; i < 200; ++i) {
      if (value != old) return;
      std::this_thread::yield();
    }
    value.wait(old);
  }
  void start_threads() {
    started_ = true;
    const int most = int(std::min(std::thread::hardware_concurrency(), 64u)) - 1;
    for (int i = 0; i < most; ++i) threads_.emplace_back([this] { help(); });
  }
  void forget_threads() {
    for (std::thread& thread : threads_) thread.detach();
    threads_.clear();
    started_ = false;
    mutex_.unlock();
  }
  void work(const std::function<void(int)>& body, int count) {
    try {
      for (int i; (i = next_.fetch_add(1)) < count;) {
        end_if_interrupted();
        body(i);
      }
    } catch (...) {
      const std::lock_guard lock(mutex_);
      error_ = std::current_exception();
      next_ = count;
    }
  }
  void help() {
    for (int seen = 0;;) {
      wait_for_change(job_, seen);
      std::unique_lock lock(mutex_);
      if (ending_) return;
      seen = job_;
      if (!body_) continue;
      const auto& body = *body_;
      const int count = count_;
      ++busy_;
      lock.unlock();
      work(body, count);
      if (--busy_ == 0) busy_.notify_one();
    }
  }

  std::mutex mutex_;
  std::vector<std::thread> threads_;
  std::exception_ptr error_;  ///< of a call that failed
  const std::function<void(int)>* body_ = nullptr;
  int count_ = 0;
  std::atomic<int> next_ = 0, busy_ = 0, job_ = 0;
  bool started_ = false, ending_ = false;
};

}  // namespace

void parallel_for(int count, const std::function<void(int)>& body, bool worth_it) {
  if (worth_it && count > 1) return Helpers::all().run(count, body);
  for (int i = 0; i < count; ++i) {
    end_if_interrupted();
    body(i);
  }
}

}  // namespace vortikal
