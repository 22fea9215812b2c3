/** The library's own build of this one function; its main file would bring it along at every start. */
declare module 'hash-wasm/dist/bcrypt.umd.min.js' {
  const library: Pick<typeof import('hash-wasm'), 'bcrypt' | 'bcryptVerify'>
  export default library
}
