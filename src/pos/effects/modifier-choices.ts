import { isObject, isText, readJsonList } from '../../values/json'
import { roundMoney } from '../../values/rounding'

/** What was chosen for a sold dish or article, such as "extra egg". */
export interface ModifierChoice {
  optionId: string
  groupName: string
  name: string
  priceDelta: number
  /** What it takes from stock for one unit of the line; null: nothing. */
  componentVariantId: string | null
  componentQtyMilli: number
}

/** Choices that can't be read count as none. */
export function parseModifierChoices(json: string | null): ModifierChoice[] {
  const choices = readJsonList(json, 'modifiers_json').map(choiceOf)
  return choices.every((choice) => choice !== undefined) ? choices : []
}

function choiceOf(value: unknown): ModifierChoice | undefined {
  if (!isObject(value) || !isText(value.optionId)) return undefined
  const { optionId, groupName, name, priceDelta, componentVariantId, componentQtyMilli } = value
  return {
    optionId,
    groupName: isText(groupName) ? groupName : '',
    name: isText(name) ? name : '',
    priceDelta: wholeNumber(priceDelta),
    componentVariantId: isText(componentVariantId) ? componentVariantId : null,
    componentQtyMilli: wholeNumber(componentQtyMilli),
  }
}

const wholeNumber = (value: unknown) => (Number.isFinite(value) ? Math.trunc(value as number) : 0)

/** The ingredients that the choices of a line take for so many units of it. */
export const modifierIngredientQtys = (choices: readonly ModifierChoice[], lineQtyMilli: number) =>
  choices.flatMap(({ name, componentVariantId: variantId, componentQtyMilli }) => {
    const qtyMilli = roundMoney((lineQtyMilli * componentQtyMilli) / 1000)
    return variantId && componentQtyMilli > 0 && qtyMilli > 0 ? [{ name, variantId, qtyMilli }] : []
  })
