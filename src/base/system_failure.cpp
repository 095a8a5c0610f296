#include "base/system_failure.h"

#include <system_error>

std::unexpected<Error> system_failure(int code) {
    switch (code) {
        case ENOSPC:
        case EDQUOT: return fail(tr("the disk is full"));
        case EFBIG: return fail(tr("the disk takes no files of this size"));
        case EROFS: return fail(tr("the disk is read-only"));
        case EIO: return fail(tr("the disk cannot be read or written"));
        case ENOENT:
        case ENOTDIR: return fail(no_such_file);
        case EISDIR: return fail(tr("this is a folder"));
        case EACCES:
        case EPERM: return fail(tr("you have no permission for this file or folder"));
        case ENAMETOOLONG: return fail(tr("the name is too long"));
        default: return fail(std::generic_category().message(code));
    }
}
