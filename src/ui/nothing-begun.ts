/** On a first page, with nothing open and nobody typing: whoever is interrupted there loses nothing. */
export const isNothingBegun = () =>
  isFirstPage(location.pathname) &&
  !document.querySelector('.MuiModal-root:not(.MuiModal-hidden)') &&
  !document.activeElement?.matches('input, textarea')

export const isFirstPage = (path: string) => path === '/' || path.startsWith('/beranda/')
