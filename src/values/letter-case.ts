export const capitalizeFirst = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** By which names are compared and found: "José  Nur'aini" → "jose nuraini" */
export const foldText = (text: string) =>
  text
    .normalize('NFD')
    .replace(/[\p{M}'’‘`]/gu, '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase()
