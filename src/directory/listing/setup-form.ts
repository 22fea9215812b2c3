/*
 * Holds the listing questions asked during store setup and turns the answers into a full listing.
 * A form starts from the usual category of the business type, changes group through withGroup, and
 * is finally read into a listing whose unasked fields come from emptyListing.
 */
import {
  defaultStoreCategoryForBusinessType,
  storeCategoryOptionCodes,
} from '../categories/store-categories'
import type { RegionPick } from '../regions/region-pick'
import { type DirectoryListing, emptyListing } from './directory-listing'
import { type PointForm, readPoint } from './listing-form'

/** The least that the public map needs, asked while the store is set up. */
export interface SetupListingForm extends PointForm {
  /**
   * While false, readSetupListing ignores all other answers.
   */
  wanted: boolean
  group: string | null
  types: string[]
  region: RegionPick | null
  serviceModes: string[]
}

export function newSetupListing(businessType: string): SetupListingForm {
  // A business type without a usual category starts with no group and no types.
  const category = defaultStoreCategoryForBusinessType(businessType)
  return {
    wanted: true,
    group: category?.group ?? null,
    types: category ? [category.type] : [],
    region: null,
    location: '',
    fix: null,
    serviceModes: ['IN_STORE'],
  }
}

/** Back in the group where such businesses usually belong, their usual type is chosen again. */
export function withGroup(form: SetupListingForm, group: string, businessType: string) {
  // Returning the form itself keeps types that were already changed within this group.
  if (group === form.group) return form
  const category = defaultStoreCategoryForBusinessType(businessType)
  // Types belong to one group, so those of the former group cannot stay.
  return { ...form, group, types: category?.group === group ? [category.type] : [] }
}

/** undefined: "Nanti saja". */
export function readSetupListing(form: SetupListingForm): DirectoryListing | undefined {
  if (!form.wanted) return undefined
  // Without a region the empty object leaves all four undefined, and they become null below.
  const { region, city, area, subArea } = form.region ?? {}
  // Order matters: emptyListing comes first so that the answers override it. Service modes are
  // filtered out of the catalogue's list, which gives its order and drops unknown codes.
  return {
    ...emptyListing,
    listed: true,
    group: form.group,
    types: form.types,
    serviceModes: storeCategoryOptionCodes('serviceModes').filter((code) =>
      form.serviceModes.includes(code),
    ),
    countryCode: 'ID',
    region: region ?? null,
    city: city ?? null,
    area: area ?? null,
    subarea: subArea ?? null,
    ...readPoint(form, 'ID'),
  }
}
