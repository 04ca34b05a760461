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
from math import sin
from pathlib import Path

from ordinary import Squares, flow, given, write
from ordinary_waves import waves

PROCESSORS = os.cpu_count()


def tide(side, hours, threads=PROCESSORS):
    """Squares of 50 m and steps of ten minutes"""
    grid = Squares(side, side, 50, lambda x, y: 8 + sin(x / 700) + sin(y / 900))
    return flow(grid, hours, 10, given("west", "tide", "0.8 0") + f"NUM_THREADS {threads}")


def sea(side):
    bed = lambda x, y: 18 - 17 * x / (20 * side) + sin(y / 300) / 2
    return waves(side, side, 20, bed, [(1.5, 8, 20), (2, 9, 0)], f"iproc={PROCESSORS}", name="case")


HALF = PROCESSORS // 2
# Name, files, busy programs, and how many such runs go on at once
ROWS = [(f"16,384 cells, {PROCESSORS} threads", tide(128, 24), busy, 1) for busy in (0, 1, 2)]
ROWS += [(f"16,384 cells, {HALF} threads", tide(128, 24, HALF), busy, 1) for busy in (0, PROCESSORS - HALF + 1)]
ROWS += [("two such runs at once", tide(128, 24), 0, 2)]
ROWS += [(f"250,000 cells, {PROCESSORS} threads", tide(500, 1), busy, 1) for busy in (0, 1)]
ROWS += [(f"waves, {PROCESSORS} threads", sea(700), busy, 1) for busy in (0, 1)]


def seconds(program, files, busy, runs, limit):
    """Until the last of the runs has finished, or None"""
    with tempfile.TemporaryDirectory() as scratch:
        folders = [Path(scratch) / str(n) for n in range(runs)]
        for folder in folders:
            for name, content in files.items():
                write(folder / name, content)
        start = next(name for name in files if name in ("case.korcards", "case.sim"))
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


def main():
    if not all(map(os.path.isfile, (sys.argv[1:3] + ["", ""])[:2])):
        sys.exit(__doc__)
    programs, limit = [os.path.abspath(path) for path in sys.argv[1:3]], float((sys.argv[3:] + [60])[0])
    for name, files, busy, runs in ROWS:
        columns = []
        for program in programs:
            times = []
            while len(times) < 3 and None not in times:
                times.append(seconds(program, files, busy, runs, limit))
            columns.append(f"over {limit:g}" if None in times else f"{min(times):.1f} to {max(times):.1f}")
        print(f"{name:26} {busy} busy  old {columns[0]:12} new {columns[1]}", flush=True)


if __name__ == "__main__":
    main()
