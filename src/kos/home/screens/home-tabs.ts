/** Each part of the home has an address, so that who comes back from a page finds the same part. */
export const homeTabs = {
  today: '/',
  rooms: '/beranda/kamar',
  bills: '/beranda/tagihan',
  more: '/beranda/lainnya',
}
