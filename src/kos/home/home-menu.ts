import type { PermissionKey } from '../../catalog/access-catalog'
import { type CashInHand, myCashInHand } from '../../pos/handover/cash-in-hand'
import { type StaffCashReminder, undepositedStaffCash } from '../../pos/handover/cash-reminders'
import { businessProfile } from '../../store/business-profile'
import type { StoreService } from '../../store/store-service'
import { type KosFeature, kosFeatureOn } from '../settings/kos-settings'

export interface MenuEntry {
  key: string
  label: string
  details?: string
  path: string
}

interface Rule extends MenuEntry {
  needs?: PermissionKey
  feature?: KosFeature
}

const menu: Rule[] = [
  { key: 'home-setup-go', label: 'Atur kos', path: '/atur-kos', needs: 'settings.manage' },
  {
    key: 'home-receive',
    label: 'Terima pembayaran',
    path: '/terima-bayar',
    needs: 'sales.checkout',
  },
  { key: 'home-bills', label: 'Tagihan', path: '/tagihan', needs: 'services.operate' },
  {
    key: 'more-unpaid',
    label: 'Belum bayar & pengingat',
    path: '/tagihan/belum-bayar',
    needs: 'services.operate',
  },
  {
    key: 'home-new-lease',
    label: 'Penghuni baru',
    path: '/kontrak/baru',
    needs: 'services.manage',
  },
  { key: 'home-rooms', label: 'Papan kamar', path: '/kamar' },
  {
    key: 'home-timeline',
    label: 'Lini waktu',
    path: '/kamar/lini-waktu',
    feature: 'timeline',
  },
  { key: 'more-meters', label: 'Keliling meteran', path: '/meteran', needs: 'services.operate' },
  { key: 'more-tenants', label: 'Penghuni', path: '/penghuni', needs: 'customers.view' },
  { key: 'more-prospects', label: 'Calon penghuni', path: '/calon', feature: 'prospects' },
  { key: 'more-settings', label: 'Pengaturan', path: '/pengaturan' },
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
  { key: 'home-sales', label: 'Transaksi', path: '/transaksi', needs: 'sales.view' },
  {
    key: 'more-cash',
    label: 'Kas',
    details: 'Riwayat kas dan buka kas sendiri',
    path: '/kas',
    needs: 'shift.manage',
  },
  { key: 'settings-staff', label: 'Staf & PIN', path: '/staf', needs: 'users.manage' },
  { key: 'settings-printer', label: 'Printer', path: '/printer' },
]

/** What the signed-in person may open. */
export const homeMenu = (store: StoreService): MenuEntry[] =>
  menu
    .filter(({ needs }) => !needs || store.hasPermission(needs))
    .filter(({ feature }) => !feature || kosFeatureOn(store.db, feature))
    .map(({ needs, feature, ...entry }) => entry)

export interface KosHomeView {
  businessName: string
  userName: string
  roleName: string
  cashInHand: CashInHand | undefined
  cashReminders: StaffCashReminder[]
  menu: MenuEntry[]
}

export const kosHomeView = (store: StoreService): KosHomeView => ({
  businessName: businessProfile(store.db).name,
  userName: store.session.name,
  roleName: store.session.roleName,
  cashInHand: myCashInHand(store),
  cashReminders: undepositedStaffCash(store),
  menu: homeMenu(store),
})
