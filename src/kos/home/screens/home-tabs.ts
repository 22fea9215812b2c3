import type { KosHomeFrame } from '../home-frame'

/** Each part of the home has an address, so that who comes back from a page finds the same part. */
export const homeTabs = {
  today: '/',
  rooms: '/beranda/kamar',
  bills: '/beranda/tagihan',
  more: '/beranda/lainnya',
}

/** Who has a home of their own finds the rest of the house behind "Lainnya". */
export const tabsOf = ({ ownHome }: KosHomeFrame): string[] =>
  ownHome ? [homeTabs.today, homeTabs.more] : Object.values(homeTabs)
