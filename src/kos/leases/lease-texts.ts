import { moduleCatalog } from '../../catalog/module-catalog'

/** A status that only newer phones know reads as it is stored. */
export const leaseStatusLabel = (status: string) =>
  moduleCatalog.kos.leaseStatuses.find(({ code }) => code === status)?.label ?? status
