import { isObject, type JsonObject } from '../../values/json'

/** What stores of other kinds keep in their settings, read value by value: any of them may be missing. */
export const objectIn = (value: unknown): JsonObject => (isObject(value) ? value : {})

export const wholeNumber = (value: unknown, least: number, most: number, otherwise: number) =>
  isWholeNumber(value, least, most) ? value : otherwise

export const isWholeNumber = (value: unknown, least: number, most: number): value is number =>
  Number.isInteger(value) && least <= (value as number) && (value as number) <= most

/** In the order of the catalogue. */
export const chosenOf = (value: unknown, codes: readonly string[]) =>
  Array.isArray(value) ? codes.filter((code) => value.includes(code)) : []

export const oneOfCodes = <Code extends string>(
  value: unknown,
  codes: readonly Code[],
  otherwise: Code,
) => codes.find((code) => code === value) ?? otherwise

/** Trimmed; what is longer is left out. */
export const shortTexts = (values: readonly unknown[], longest: number) =>
  values
    .flatMap((value) => (typeof value === 'string' ? value.trim() : []))
    .filter((text) => text !== '' && text.length <= longest)

/** How the services of each category of items are sold. */
export const categoriesIn = (
  value: unknown,
  types: readonly string[],
  isFlag: Readonly<Record<string, (flag: unknown) => boolean>>,
) => {
  const categories = objectIn(value)
  return Object.fromEntries(
    Object.keys(categories)
      .sort()
      .flatMap((key) => {
        const category = categories[key]
        if (key === '' || !isObject(category)) return []
        const flags = objectIn(category.flags)
        const known = Object.keys(isFlag)
          .filter((name) => Object.hasOwn(flags, name) && isFlag[name]!(flags[name]))
          .map((name) => [name, flags[name]])
        const type = types.find((code) => code === category.type) ?? null
        return [[key, { type, flags: Object.fromEntries(known) }]]
      }),
  )
}

export const isSwitch = (flag: unknown) => typeof flag === 'boolean'
