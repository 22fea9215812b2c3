/** From so many days before its end a lease is shown as ending, and its room as free soon. */
export const ENDS_SOON_DAYS = 30
