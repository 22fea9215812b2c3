/** At a report, and again each time it is finished. */
export const MAX_TICKET_PHOTOS = 3

export const MAX_INTERNAL_NOTE = 500
export const MAX_TENANT_NOTE = 600
