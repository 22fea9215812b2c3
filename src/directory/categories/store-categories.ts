import { directoryCatalog } from '../../catalog/directory-catalog'

const { storeCategories, storeCategoriesExtra, storeCategoriesLodging } = directoryCatalog

export interface StoreCategoryType {
  /** "makan.warung-makan" */
  code: string
  group: string
  label: string
  keywords: readonly string[]
}

export interface StoreCategoryGroup {
  /** "makan" */
  code: string
  label: string
  types: readonly StoreCategoryType[]
}

const laterTypes = [...storeCategoriesExtra.types, ...storeCategoriesLodging.types]

/** What a place on the public map can be, in the order in which people choose. */
export const storeCategoryGroups: readonly StoreCategoryGroup[] = storeCategories.groups.map(
  ({ code, labels, types }) => ({
    code,
    label: labels.id,
    types: [...types, ...laterTypes.filter(({ group }) => group === code)].map((type) => ({
      code: type.code,
      group: type.group,
      label: type.labels.id,
      keywords: type.keywords,
    })),
  }),
)

export const storeCategoryTypes = storeCategoryGroups.flatMap(({ types }) => types)

const groupsByCode = new Map(storeCategoryGroups.map((group) => [group.code, group]))
const typesByCode = new Map(storeCategoryTypes.map((type) => [type.code, type]))

export const storeCategoryGroupByCode = (code: string | null | undefined) =>
  groupsByCode.get(code ?? '')

export const storeCategoryTypeByCode = (code: string) => typesByCode.get(code)

/** What people read for a type or a group; an unknown code stands for itself. */
export const storeCategoryLabel = (code: string) =>
  (typesByCode.get(code) ?? groupsByCode.get(code))?.label ?? code

type OptionList = 'serviceModes' | 'classFormats' | 'amenities'

export const storeCategoryOptionCodes = (list: OptionList) =>
  storeCategories[list].map(({ code }) => code)

/** As choices on a screen. */
export const storeCategoryOptions = (list: OptionList) =>
  storeCategories[list].map(({ code, label }) => ({ value: code, label }))

export const storeCategoryGroupOptions = storeCategoryGroups.map(({ code, label }) => ({
  value: code,
  label,
}))

const defaults = new Map(Object.entries(storeCategories.defaultByBusinessType))

/** What a business of that kind most likely is. */
export function defaultStoreCategoryForBusinessType(businessType: string | null | undefined) {
  const type = typesByCode.get(defaults.get(businessType ?? '') ?? '')
  return type && { group: type.group, type: type.code }
}

const excludedTypes: readonly string[] = storeCategories.directoryExcludedBusinessTypes

/** Nobody looks for a debt book on a map. */
export const isDirectoryExcludedType = (businessType: string) =>
  excludedTypes.includes(businessType)
