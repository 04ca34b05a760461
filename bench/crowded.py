#!/usr/bin/env python3
"""Times runs with two programs while others use the processors: crowded.py OLD NEW [SECONDS]

Each line is a run: its threads, the busy programs that go on beside it, and the seconds that it takes with the old and the new
program, the least and the most of three. A run is ended after 60 SECONDS, or as many as are given.
"""
import os
import subprocess
import sys
import tempfile
import time
from functools import partial
from math import sin
from pathlib import Path

from ordinary import Squares, flow, given, two_programs, write
from ordinary_waves import waves

PROCESSORS = os.cpu_count()


def tide(side, hours, threads=PROCESSORS):
    """Squares of 50 m and steps of ten minutes"""
    grid = Squares(side, side, 50, lambda x, y: 8 + sin(x / 700) + sin(y / 900))
    return flow(grid, hours, 10, given("west", "tide", "0.8 0") + f"NUM_THREADS {threads}")


def sea(side):
    bed = lambda x, y: 18 - 17 * x / (20 * side) + sin(y / 300) / 2
    return waves(side, side, 20, bed, [(1.5, 8, 20), (2, 9, 0)], f"iproc={PROCESSORS}")


HALF = PROCESSORS // 2
# Name, files, the numbers of busy programs, and how many such runs go on at once
ROWS = [
    (f"16,384 cells, {PROCESSORS} threads", partial(tide, 128, 24), (0, 1, 2), 1),
    (f"16,384 cells, {HALF} threads", partial(tide, 128, 24, HALF), (0, PROCESSORS - HALF + 1), 1),
    ("two such runs at once", partial(tide, 128, 24), (0,), 2),
    (f"250,000 cells, {PROCESSORS} threads", partial(tide, 500, 1), (0, 1), 1),
    (f"waves, {PROCESSORS} threads", partial(sea, 700), (0, 1), 1),
]


def seconds(program, files, busy, runs, limit):
    """Until the last of the runs has finished, or None"""
    with tempfile.TemporaryDirectory() as scratch:
        folders = [Path(scratch) / str(n) for n in range(runs)]
        for folder in folders:
            for name, content in files.items():
                write(folder / name, content)
        start = next(name for name in files if name.endswith((".korcards", ".sim")))
        others = [subprocess.Popen([sys.executable, "-c", "while True: pass"]) for _ in range(busy)]
        began, quiet = time.monotonic(), {"stdin": subprocess.DEVNULL, "stdout": subprocess.DEVNULL}
        started = [subprocess.Popen([program, start], cwd=folder, **quiet) for folder in folders]
        try:
            if any(run.wait(max(began + limit - time.monotonic(), 0)) for run in started):
                sys.exit(f"{program} failed")
            return time.monotonic() - began
        except subprocess.TimeoutExpired:
            return None
        finally:
            for process in others + started:
                process.kill()
                process.wait()


def times(program, files, busy, runs, limit):
    found = []
    while len(found) < 3:
        found.append(seconds(program, files, busy, runs, limit))
        if found[-1] is None:
            return f"over {limit:g}"
    return f"{min(found):.1f} to {max(found):.1f}"


def main():
    programs, limit = two_programs(__doc__), float((sys.argv[3:] + [60])[0])
    for name, make, beside, runs in ROWS:
        files = make()
        for busy in beside:
            old, new = (times(program, files, busy, runs, limit) for program in programs)
            print(f"{name:26} {busy} busy  old {old:12} new {new}", flush=True)


if __name__ == "__main__":
    main()
