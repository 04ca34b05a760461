#pragma once

#include <cstdio>
#include <sstream>
#include <string>
#include <vector>

namespace kor {

// What a run reports of each step: the values of largest size, and the cells where they are.
struct step_line {
    double time = 0.0;  // s
    int level_cell = 0, u_cell = 0, v_cell = 0;
    double level = 0.0, u = 0.0, v = 0.0;
};

inline std::vector<step_line> step_lines(const std::string& console) {
    std::vector<step_line> steps;
    std::istringstream lines(console);
    step_line next;
    for (std::string line; std::getline(lines, line);) {
        if (const auto at = line.rfind("time="); line.starts_with("ntime=") && at != std::string::npos)
            next.time = std::stod(line.substr(at + 5));
        if (std::sscanf(line.c_str(), " WSE( %d)= %lf, U( %d)= %lf, V( %d)= %lf", &next.level_cell,
                        &next.level, &next.u_cell, &next.u, &next.v_cell, &next.v) == 6)
            steps.push_back(next);
    }
    return steps;
}

// The balance that the run adds up, m3: the volume that the water gained, and what left through boundaries.
struct volume_balance {
    double gained = 0.0, out = 0.0;
};
inline volume_balance last_volume_balance(const std::string& console) {
    volume_balance balance;
    const auto at = console.rfind(" Cumulative  ", console.rfind(" Cumulative  ") - 1);
    if (at != std::string::npos)
        std::sscanf(console.c_str() + at, " Cumulative %lf %lf", &balance.gained, &balance.out);
    return balance;
}

}  // namespace kor
