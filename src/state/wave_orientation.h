// How the computational grid of a wave pass lies on the grid of the files. Waves are always marched along the
// first computational index, so the grid is turned in quarter turns until the offshore boundary comes first.
#pragma once

namespace kor {

struct wave_cell {
    int i = 0, j = 0;
    bool operator==(const wave_cell&) const = default;
};

struct wave_vector {
    float x = 0.0f, y = 0.0f;
};

// The corner of the file's grid that is the origin of the computational grid; also the number of quarter
// turns, anticlockwise, from the file's first axis to the march.
enum origin_corner { lower_left = 0, lower_right = 1, upper_right = 2, upper_left = 3 };

struct wave_orientation {
    int imod = lower_left;
    int ni = 0, nj = 0;  // cells of the file's grid

    bool axes_exchanged() const { return imod % 2 == 1; }
    int ni_c() const { return axes_exchanged() ? nj : ni; }
    int nj_c() const { return axes_exchanged() ? ni : nj; }
    float degrees() const { return 90.0f * float(imod); }  // computational direction + this = file direction

    wave_cell to_comp(wave_cell file) const {
        if (imod == lower_right) return {file.j, ni + 1 - file.i};
        if (imod == upper_right) return {ni + 1 - file.i, nj + 1 - file.j};
        if (imod == upper_left) return {nj + 1 - file.j, file.i};
        return file;
    }
    wave_cell to_file(wave_cell comp) const {
        if (imod == lower_right) return {ni + 1 - comp.j, comp.i};
        if (imod == upper_right) return {ni + 1 - comp.i, nj + 1 - comp.j};
        if (imod == upper_left) return {comp.j, nj + 1 - comp.i};
        return comp;
    }
    wave_vector vec_to_comp(wave_vector file) const { return turned(file, (4 - imod) % 4); }
    wave_vector vec_to_file(wave_vector comp) const { return turned(comp, imod); }

  private:
    static wave_vector turned(wave_vector v, int quarters) {
        if (quarters == 1) return {-v.y, v.x};
        if (quarters == 2) return {-v.x, -v.y};
        if (quarters == 3) return {v.y, -v.x};
        return v;
    }
};

}  // namespace kor
