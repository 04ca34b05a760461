#!/usr/bin/env python3
"""Draws the results of the run beside this script into picture.png. Needs h5py and matplotlib."""
from pathlib import Path

import h5py
import matplotlib.pyplot as plt
import numpy as np
from matplotlib.collections import PolyCollection

HERE = Path(__file__).resolve().parent

x, y, width = np.loadtxt(HERE / "sandy_inlet.tel", skiprows=2, usecols=(1, 2, 3), unpack=True)
corners = [np.c_[x + a * width / 2, y + b * width / 2] for a, b in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
cells = np.stack(corners, axis=1) / 1000


def field(group, dataset, hour):
    with h5py.File(HERE / f"sandy_inlet_{group}.h5") as file:
        return np.ma.masked_equal(file[f"Inlet/{dataset}/Values"][hour], -999)


panels = [
    ("Wave height in the storm, m", field("wave", "Wave_Height", 24), "viridis", (0, 2)),
    ("Ebb in the storm, m/s", field("vel", "Current_Magnitude", 24), "magma", (0, 1.2)),
    ("Bed change in two days, m", field("morph", "Morphology_Change", 48), "RdBu_r", (-0.15, 0.15)),
    ("Salinity at the end, ppt", field("salt", "Salinity", 48), "YlGnBu", (0, 35)),
]
figure, axes = plt.subplots(1, 4, figsize=(11, 3.3), sharey=True, layout="constrained")
for axis, (title, values, colours, limits) in zip(axes, panels):
    shown = axis.add_collection(PolyCollection(cells, array=values, cmap=colours, clim=limits, antialiased=False))
    axis.set(title=title, xlim=(0, 3.2), ylim=(0, 4), aspect=1, facecolor="tan", xlabel="km")
    figure.colorbar(shown, shrink=0.8)
figure.savefig(HERE / "picture.png", dpi=80)
