/**
 * Keeps the paths that `ownerAccountRoutes` registers and `useAfterSignIn` navigates to.
 */
export const accountPaths = {
  account: '/akun-pemilik',
  signIn: '/akun-pemilik/masuk',
  register: '/akun-pemilik/daftar',
  confirm: '/akun-pemilik/konfirmasi',
}
