// Process-wide state of the data-file library: storage types, the list that collects HDF5's failure messages
// in place of HDF5's own printing, and the upkeep of identifiers left open.

#include "datafile/library.h"

#include <algorithm>
#include <cstdio>

#include "datafile/hdf5_support.h"

namespace kor {
namespace {

constexpr std::size_t most_messages = 256, longest_message = 255;

struct library_state {
    bool initialized = false;
    zl_id float_type = 0, double_type = 0;
    std::vector<std::string> messages;
    std::int64_t read_piece_size = 2000000;
} library;

std::string error_text(hid_t message) {
    char text[longest_message + 1] = "";
    H5Eget_msg(message, nullptr, text, sizeof text);
    return text;
}

herr_t zlpErrorWalkCallback(unsigned entry, const H5E_error2_t* error, void*) {
    char line[longest_message + 1];
    std::snprintf(line, sizeof line, "%*s#%03u: %s line %u in %s(): %s\n", 2, "", entry, error->file_name,
                  error->line, error->func_name, error->desc);
    zlpAddErrorMessage(line);
    const auto add = [&](const char* kind, hid_t number) {
        std::snprintf(line, sizeof line, "%*s%s(%02lld): %s\n", 4, "", kind, static_cast<long long>(number),
                      error_text(number).c_str());
        zlpAddErrorMessage(line);
    };
    add("major", error->maj_num);
    add("minor", error->min_num);
    return 0;
}

herr_t zlpErrorHandler(hid_t stack, void*) {
    if (library.messages.size() < most_messages)
        H5Ewalk2(stack, H5E_WALK_UPWARD, zlpErrorWalkCallback, nullptr);
    return 0;
}

void close_identifier(const zlIdentifierInfo& record) {
    switch (record.type) {
        case H5I_FILE:
            H5Fclose(record.id);
            break;
        case H5I_GROUP:
            H5Gclose(record.id);
            break;
        case H5I_DATATYPE:
            H5Tclose(record.id);
            break;
        case H5I_DATASPACE:
            H5Sclose(record.id);
            break;
        case H5I_DATASET:
            H5Dclose(record.id);
            break;
        case H5I_ATTR:
            H5Aclose(record.id);
            break;
        default:
            break;
    }
}

}  // namespace

zl_id zlInitialize() { return zlInitializeByteOrder(false); }

zl_id zlInitializeByteOrder(bool big_endian) {
    H5open();
    library.float_type = big_endian ? H5T_IEEE_F32BE : H5T_IEEE_F32LE;
    library.double_type = big_endian ? H5T_IEEE_F64BE : H5T_IEEE_F64LE;
    library.initialized = true;
    return 0;
}

zl_id zlCloseLibrary() {
    H5close();
    library.initialized = false;  // the storage types ended with HDF5
    return 0;
}

zl_id zlGetFloatType() { return library.float_type; }
zl_id zlGetDoubleType() { return library.double_type; }

template <>
zl_id stored_real_type<float>() {
    return library.float_type;
}
template <>
zl_id stored_real_type<double>() {
    return library.double_type;
}

void zlpPrepareForFile() {
    if (!library.initialized) zlInitialize();
    zlpClearErrorList();
    H5Eset_auto2(H5E_DEFAULT, zlpErrorHandler, nullptr);
}

void zlpAddErrorMessage(const std::string& text) {
    if (library.messages.size() < most_messages) library.messages.push_back(text.substr(0, longest_message));
}

void zlpClearErrorList() { library.messages.clear(); }

zl_id zlGetNumErrorMessages(int& count) { return count = static_cast<int>(library.messages.size()); }

zl_id zlGetErrorMessages(int count, std::vector<std::string>& texts) {
    if (library.messages.empty() || count != static_cast<int>(library.messages.size())) return zl_failed;
    texts = library.messages;
    return 1;
}

zl_id zlGetNumOpenIdentifiers(zl_id file, int& count) {
    return count = static_cast<int>(H5Fget_obj_count(file, H5F_OBJ_ALL));
}

zl_id zlGetOpenIdentifiersInfo(zl_id file, int count, std::vector<zlIdentifierInfo>& records) {
    int now = 0;
    if (zlGetNumOpenIdentifiers(file, now) != count || count < 0) return zl_identifiers_changed;
    std::vector<hid_t> ids(count);
    if (const zl_id status = H5Fget_obj_ids(file, H5F_OBJ_ALL, ids.size(), ids.data()); status < 0)
        return status;
    records.assign(count, {});
    for (int i = 0; i < count; ++i) {
        records[i].id = ids[i];
        const ssize_t length = H5Iget_name(ids[i], nullptr, 0);
        if (length < 0) return length;
        records[i].name.resize(length);
        H5Iget_name(ids[i], records[i].name.data(), length + 1);
        records[i].type = H5Iget_type(ids[i]);
        if (records[i].type == H5I_BADID) return zl_unknown_identifier;
    }
    return 1;
}

zl_id zlCloseOpenIdentifiers(zl_id file) {
    int count = 0;
    if (zlGetNumOpenIdentifiers(file, count) < 0) return zl_identifiers_changed;
    std::vector<zlIdentifierInfo> records;
    if (count > 0) {
        if (const zl_id status = zlGetOpenIdentifiersInfo(file, count, records); status < 0) return status;
    }
    for (const zlIdentifierInfo& record : records) close_identifier(record);
    zlpClearErrorList();
    return 1;
}

zl_id zlpUnlinkGroupMembers(zl_id group) {
    hsize_t members = 0;
    if (const zl_id status = H5Gget_num_objs(group, &members); status < 0) return status;
    // Unlinking shifts the members behind, so that the next one is always the first.
    for (; members > 0; --members) {
        const ssize_t length = H5Gget_objname_by_idx(group, 0, nullptr, 0);
        if (length < 0) return length;
        std::string name(length, '\0');
        H5Gget_objname_by_idx(group, 0, name.data(), length + 1);
        H5Ldelete(group, name.c_str(), H5P_DEFAULT);
    }
    return 1;
}

std::int64_t zlpGetReadPieceSize() { return library.read_piece_size; }

void zlpSetReadPieceSize(std::int64_t size) {
    if (size >= 1) library.read_piece_size = size;
}

h5_type string_type(std::size_t size) {
    h5_type type(H5Tcopy(H5T_C_S1));
    H5Tset_size(type, size);
    H5Tset_strpad(type, H5T_STR_NULLTERM);
    return type;
}

int descriptor_of(zl_id file) {
    const h5_properties access(H5Fget_access_plist(file));
    void* handle = nullptr;
    if (H5Pget_driver(access) != H5FD_SEC2 || H5Fget_vfd_handle(file, access, &handle) < 0) return -1;
    return *static_cast<int*>(handle);
}

}  // namespace kor
