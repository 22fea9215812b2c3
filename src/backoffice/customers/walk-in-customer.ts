import otherBusinesses from '../../catalog/other-businesses.json'

/** Stands for everybody who buys without giving a name; all phones share this one record. */
export const walkInCustomer = otherBusinesses.vehicles.walkInCustomer
