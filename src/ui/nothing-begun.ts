/** On a first page with nothing open: whoever is interrupted there loses nothing. */
export const isNothingBegun = () =>
  isFirstPage(location.pathname) && !document.querySelector('.MuiModal-root:not(.MuiModal-hidden)')

export const isFirstPage = (path: string) => path === '/' || path.startsWith('/beranda/')
