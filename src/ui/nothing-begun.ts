/** On a first page, with nothing open and nobody typing: whoever is interrupted there loses nothing. */
export const isNothingBegun = () =>
  isFirstPage(location.pathname) &&
  !document.querySelector('.MuiModal-root:not(.MuiModal-hidden), [data-begun]') &&
  !document.activeElement?.matches('input, textarea')

/** A phone at a guard post never shows another one. */
const GUARD_POST = '/pos-jaga'

export const isFirstPage = (path: string) =>
  path === '/' || path === GUARD_POST || path.startsWith('/beranda/')
