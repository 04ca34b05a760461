// How many threads a run takes. They wait for each other some ten thousand times a second: where another
// program has the processor of one of them, all wait, and the run nearly stands still. So it leaves busy
// processors to others, and tries now and then whether it can have them back.
#pragma once

namespace kor {

// From now on parallel regions have so many threads; fewer while processors are busy, where the caller allows
// it.
void take_threads(int most, bool may_be_fewer);

// Changes their number where that helps. To be called between parallel regions, as often as one likes
void leave_busy_processors();

// The decision behind it
class thread_choice {
  public:
    explicit thread_choice(int most = 1) : most_(most), threads_(most) {}

    // The threads to go on with, so many seconds after the last call. `lost` is the number of processors that
    // the run lacked in that time: the seconds that its threads, all together, stood ready to go on without
    // one, to a second.
    int next(double seconds, double lost);

  private:
    int most_, threads_;
    double since_change_ = 0, until_next_try_ = 0;  // s
    double crowded_for_ = 0;                        // s, up to the last call
    bool added_last_ = false;                       // the last change was a thread more
};

}  // namespace kor
