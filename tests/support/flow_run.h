#pragma once

#include <functional>
#include <iosfwd>
#include <optional>
#include <string>

#include "support/temp_folder.h"

namespace kor {

// A run of the flow model in the process of a test or benchmark, without card file and output. Make a grid
// first, then construct one of these, change settings, start it and take steps.
class flow_run {
  public:
    explicit flow_run(float dt);
    ~flow_run();  // leaves all records at their defaults
    flow_run(const flow_run&) = delete;
    flow_run& operator=(const flow_run&) = delete;

    // Before the start: opens the southern or northern edge of a test grid, with the cards of its forcing.
    enum class edge { south, north };
    void add_boundary(edge where, const std::string& forcing);
    std::string string_card(edge where);  // that names the edge in a block

    // From a water level, m, and a current, m/s, as functions of the place in the grid's own frame.
    using field = std::function<double(double x, double y)>;
    void start(const field& level, const field& u = still, const field& v = still);
    void step(int n = 1);

    double volume() const;  // of the water in the active cells, m3

  private:
    static double still(double, double) { return 0.0; }

    std::streambuf* console_;
    std::optional<temp_folder> folder_;  // for the strings
};

}  // namespace kor
