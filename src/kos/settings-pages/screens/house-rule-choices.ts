/*
 * Turns the rule options of the module catalogue into value and label pairs for the chips of the
 * house rules form.
 */
import { asOptions, moduleCatalog } from '../../../catalog/module-catalog'

const { ruleOptions } = moduleCatalog.kos

/** Where nothing needs to be said about it, that is a choice, too. */
const withNothing = <Code extends string>(
  list: readonly { code: Code | null; label: string }[],
): { value: Code | ''; label: string }[] =>
  list.map(({ code, label }) => ({ value: code ?? '', label }))

export const genderChoices = asOptions(ruleOptions.gender)
export const smokingChoices = asOptions(ruleOptions.smoking)
export const petChoices = asOptions(ruleOptions.pets)
export const petKindChoices = asOptions(ruleOptions.petKinds)
/**
 * This list can hold an entry whose code is null, which becomes '' here. The form has to turn ''
 * back into null when it is chosen; the same goes for cookingChoices.
 */
export const guestOppositeChoices = withNothing(ruleOptions.guestOpposite)
export const overnightChoices = asOptions(ruleOptions.overnight)
export const overnightPerChoices = asOptions(ruleOptions.overnightPer)
export const cookingChoices = withNothing(ruleOptions.cooking)
