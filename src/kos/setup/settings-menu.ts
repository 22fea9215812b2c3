/*
 * Builds what the settings page shows: the modes, the rent kinds with their state, and sections of
 * links. The menu is a fixed table, which kosSettingsView filters at each call by the user's
 * permissions and the mode of the house. The conditions stay here, and the page gets just what it
 * needs to draw a link.
 */
import type { PermissionKey } from '../../catalog/access-catalog'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import {
  enabledRentKinds,
  type KosFeature,
  kosFeatureOn,
  kosMode,
  rentKindChoices,
} from '../settings/kos-settings'

interface SettingsEntry {
  key: string
  label: string
  details?: string
  path: string
  /**
   * Left out, the entry does not depend on who is signed in.
   */
  needs?: PermissionKey
  /**
   * Left out, the entry shows in every mode.
   */
  feature?: KosFeature
}

const sections: { title: string; entries: SettingsEntry[] }[] = [
  {
    title: 'Kamar & aturan',
    entries: [
      { key: 'settings-types', label: 'Jenis kamar & harga', path: '/jenis-kamar' },
      {
        key: 'settings-add-rooms',
        label: 'Tambah kamar',
        path: '/kamar/tambah',
        needs: 'settings.manage',
      },
      {
        key: 'settings-fees',
        label: 'Biaya lain (parkir, sampah, …)',
        path: '/biaya-lain',
        needs: 'settings.manage',
      },
      {
        key: 'settings-buildings',
        label: 'Gedung',
        path: '/cabang',
        needs: 'branches.manage',
        feature: 'multiBuilding',
      },
      {
        key: 'settings-add-building',
        label: 'Tambah gedung',
        path: '/cabang/baru',
        needs: 'branches.manage',
        feature: 'multiBuilding',
      },
    ],
  },
  {
    title: 'Tagihan',
    entries: [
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
      { key: 'settings-printer', label: 'Printer', path: '/printer' },
    ],
  },
]

export function kosSettingsView(store: StoreService) {
  const { db } = store
  const enabled = enabledRentKinds(db)
  // Both conditions must hold, and a missing one counts as met: settings-types has neither and is
  // offered to everybody, while settings-buildings takes both branches.manage and the
  // multiBuilding feature.
  const isOffered = ({ needs, feature }: SettingsEntry) =>
    (!needs || store.hasPermission(needs)) && (!feature || kosFeatureOn(db, feature))
  // A section is not dropped when its entries are filtered away. Both have one without conditions,
  // settings-types and settings-printer, so neither comes out empty.
  return {
    canManage: store.hasPermission('settings.manage'),
    modes: moduleCatalog.kos.modes,
    mode: kosMode(db),
    rentKinds: rentKindChoices.map((kind) => ({ ...kind, on: enabled.includes(kind.code) })),
    sections: sections.map(({ title, entries }) => ({
      title,
      entries: entries
        .filter(isOffered)
        .map(({ key, label, details, path }) => ({ key, label, details, path })),
    })),
  }
}
