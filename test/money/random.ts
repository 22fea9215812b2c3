/** Numbers that come in the same order for the same seed. */
export function randomFrom(seed: number) {
  let state = (seed % 2_147_483_646) + 1
  const below = (limit: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % limit
  }
  return {
    below,
    from: (least: number, most: number) => least + below(most - least + 1),
    oneOf: <T>(values: readonly T[]) => values[below(values.length)] as T,
    /** True so many times in a hundred. */
    percent: (chance: number) => below(100) < chance,
  }
}

export type Random = ReturnType<typeof randomFrom>
