import { foldLatinLetters } from '../../values/latin-letters'

/** As names are compared: "Kota Bandung" → "kotabandung" */
export const normalizeRegionText = (text: string | null | undefined) =>
  foldLatinLetters((text ?? '').toLowerCase()).replace(/[^\p{L}\p{N}]/gu, '')

/** Neither a single letter nor a pasted text finds a region. */
export const isRegionQuery = (normalized: string) =>
  normalized.length >= 2 && normalized.length <= 60
