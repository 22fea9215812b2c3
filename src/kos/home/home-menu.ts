import type { StoreService } from '../../admin/store-service'
import type { PermissionKey } from '../../app/catalog/module-catalog'
import type { LocalDb } from '../../app/db/local-db'
import { type KosFeature, kosFeatureOn } from './kos-settings'

export interface MenuEntry {
  key: string
  label: string
  path: string
}

interface Rule extends MenuEntry {
  needs?: PermissionKey
  feature?: KosFeature
}

const menu: Rule[] = [
  { key: 'home-rooms', label: 'Papan kamar', path: '/kamar' },
  { key: 'settings-types', label: 'Jenis kamar & harga', path: '/jenis-kamar' },
  {
    key: 'settings-add-rooms',
    label: 'Tambah kamar',
    path: '/kamar/tambah',
    needs: 'settings.manage',
  },
  {
    key: 'settings-buildings',
    label: 'Cabang',
    path: '/cabang',
    needs: 'branches.manage',
  },
  {
    key: 'settings-profile',
    label: 'Profil kos & kuitansi',
    path: '/profil',
    needs: 'settings.manage',
  },
  {
    key: 'settings-payments',
    label: 'Cara bayar & QRIS',
    path: '/pembayaran',
    needs: 'settings.manage',
  },
  { key: 'settings-staff', label: 'Staf & PIN', path: '/staf', needs: 'users.manage' },
]

/** What the signed-in person may open. */
export const homeMenu = (store: StoreService): MenuEntry[] =>
  menu
    .filter(
      ({ needs, feature }) =>
        (!needs || store.hasPermission(needs)) && (!feature || kosFeatureOn(store.db, feature)),
    )
    .map(({ key, label, path }) => ({ key, label, path }))

export interface KosHomeView {
  businessName: string
  userName: string
  roleName: string
  menu: MenuEntry[]
}

export const kosHomeView = (store: StoreService): KosHomeView => ({
  businessName: businessName(store.db),
  userName: store.session.name,
  roleName: store.session.roleName,
  menu: homeMenu(store),
})

export const businessName = (db: LocalDb) =>
  db.selectOne<{ name: string }>(
    'SELECT name FROM business_profile ORDER BY created_at, id LIMIT 1',
  )?.name ?? ''
