/** What stands in the row of a guardian who is to be forgotten. */
export const forgottenGuardian = {
  name: 'Wali dihapus',
  phone: null,
  relation_note: null,
  track_code: null,
  paused_until: null,
}
