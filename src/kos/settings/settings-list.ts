/*
 * Decides which links the settings page offers to the signed-in person. A fixed table lists the
 * entries by section with their conditions; settingsList filters it against the store's
 * permissions and the kos features, then strips the conditions, so callers get plain entries. The
 * order of the table is the order of the result.
 */
import type { PermissionKey } from '../../catalog/access-catalog'
import type { StoreService } from '../../store/store-service'
import { type KosFeature, kosFeatureOn } from './kos-settings'

export interface SettingsEntry {
  key: string
  label: string
  details?: string
  path: string
}

/**
 * Both conditions must hold where both are given: the buildings entry needs branches.manage and
 * the multiBuilding feature. An entry with neither is shown to everybody.
 */
interface Rule extends SettingsEntry {
  /**
   * This only hides the link. What a page may change is checked at saving, as saveRentRules does
   * for the rent rules, whose entry has no condition here.
   */
  needs?: PermissionKey
  feature?: KosFeature
}

/**
 * The filters drop entries, not sections. Each section has entries without conditions, such as
 * room types and the printer, so neither comes out empty.
 */
const sections: { title: string; entries: Rule[] }[] = [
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
      { key: 'settings-rules', label: 'Aturan kos', path: '/pengaturan/aturan-kos' },
      {
        key: 'settings-rent',
        label: 'Aturan sewa, listrik & air',
        details: 'Jatuh tempo, deposit, tanda jadi',
        path: '/pengaturan/sewa',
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
        key: 'settings-emergency',
        label: 'Info darurat',
        details: 'Titik kumpul, APAR, nomor penjaga',
        path: '/pengaturan/info-darurat',
        needs: 'settings.manage',
      },
    ],
  },
  {
    title: 'Tagihan',
    entries: [
      {
        key: 'settings-billing',
        label: 'Pengaturan tagihan',
        details: 'Denda, pengingat, info bayar',
        path: '/pengaturan/tagihan',
        needs: 'settings.manage',
      },
      { key: 'settings-wa', label: 'Teks WA', path: '/pengaturan/teks-wa' },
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

/** What the signed-in person may open, by section. */
export const settingsList = (store: StoreService) =>
  sections.map(({ title, entries }) => ({
    title,
    entries: entries
      .filter(({ needs }) => !needs || store.hasPermission(needs))
      .filter(({ feature }) => !feature || kosFeatureOn(store.db, feature))
      .map(({ needs, feature, ...entry }): SettingsEntry => entry),
  }))
