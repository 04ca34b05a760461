// Grid location and the mark of local coordinates on a dataset group.
#include "datafile/dataset_reference.h"

namespace kor {

zl_id zlWriteDatasetLocationIJ(zl_id dataset, int i, int j) {
    const zl_id status = write_attribute_value(dataset, "DatasetLocationI", i);
    return status < 0 ? status : write_attribute_value(dataset, "DatasetLocationJ", j);
}

zl_id zlWriteDatasetLocationIJK(zl_id dataset, int i, int j, int k) {
    const zl_id status = zlWriteDatasetLocationIJ(dataset, i, j);
    return status < 0 ? status : write_attribute_value(dataset, "DatasetLocationK", k);
}

zl_id zlReadDatasetLocationIJ(zl_id dataset, int& i, int& j) {
    const zl_id status = read_attribute_value(dataset, "DatasetLocationI", i);
    return status < 0 ? status : read_attribute_value(dataset, "DatasetLocationJ", j);
}

zl_id zlReadDatasetLocationIJK(zl_id dataset, int& i, int& j, int& k) {
    const zl_id status = zlReadDatasetLocationIJ(dataset, i, j);
    return status < 0 ? status : read_attribute_value(dataset, "DatasetLocationK", k);
}

zl_id zlWriteLocalCoords(zl_id dataset) { return write_attribute_value(dataset, "LocalCoords", 1); }

zl_id zlReadLocalCoords(zl_id dataset, int& flag) {
    int stored = 0;
    const zl_id status = read_attribute_value(dataset, "LocalCoords", stored);
    flag = status >= 0 && stored == 1 ? 1 : 0;
    return status;
}

}  // namespace kor
