/** What stands in the place of a name once somebody's data was erased. */
export const erasedTenant = 'Penghuni dihapus'
export const erasedGuardian = 'Wali dihapus'
export const erasedGuest = 'Tamu'
