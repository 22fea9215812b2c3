/** The codes that mean one of these, for queries: `status IN ${codesThatMean(stages, 'RUNNING')}`. */
export function codesThatMean<Meaning extends string>(
  meanings: Readonly<Record<string, Meaning>>,
  ...wanted: NoInfer<Meaning>[]
) {
  const codes = Object.entries(meanings).filter(([, meaning]) =>
    (wanted as Meaning[]).includes(meaning),
  )
  return `(${codes.map(([code]) => `'${code}'`).join(', ')})`
}
