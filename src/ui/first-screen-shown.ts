let tell = () => {}

/** What loads ahead waits for it: until then it would only hold up the start. */
export const firstScreenShown = new Promise<void>((resolve) => {
  tell = resolve
})

export const tellFirstScreenShown = () => tell()
