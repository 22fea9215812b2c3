/*
 * Builds the menus of the home from one table of offers. kosMenu picks the rows of one place,
 * drops those whose permission, feature or own condition is not met, and turns the rest into plain
 * MenuEntry objects with their details and badge worked out. The filters keep the order of the
 * table, so moving a row moves the entry on the screen. settingsMenu runs the same path for the
 * place 'settings' and then groups the entries by section. Nothing is cached, so a changed right,
 * setting or count shows at the next call.
 */
import type { PermissionKey } from '../../catalog/access-catalog'
import type { LocalDb } from '../../db/local-db'
import { canEditAnyProfile } from '../../directory/listing/edit-rights'
import type { OwnHome } from '../../store/staff-job'
import type { StoreService } from '../../store/store-service'
import { groupBy } from '../../values/group-by'
import { canOperateGate } from '../gate/gate-rights'
import { mayCheckProofs } from '../link/link-counters'
import { countWaitingPackages } from '../parcels/parcel-alerts'
import { isGateOnAnywhere, kosGateText } from '../settings/gate-config'
import { type KosFeature, kosFeatureOn } from '../settings/kos-settings'
import { jobRights } from '../staff-jobs/staff-jobs'
import { countOpenTickets } from '../tickets/open-tickets'

/**
 * The grid on the home, the list behind "Lainnya", that of staff with a home of their own, and the
 * page "Pengaturan".
 */
export type MenuPlace = 'home' | 'more' | OwnHome | 'settings'

/**
 * A closed list of names, so a misspelt icon in the table fails the type check, and a new one has
 * to be added here before a row can use it. Icons don't identify an entry: 'building' stands both
 * at "Gedung" and at "Tampil di aplikasi pelanggan". This code only passes the name on and draws
 * nothing.
 */
export type MenuIcon =
  | 'rooms'
  | 'addPerson'
  | 'bills'
  | 'meter'
  | 'bell'
  | 'people'
  | 'prospects'
  | 'bed'
  | 'cash'
  | 'settings'
  | 'addRooms'
  | 'fees'
  | 'building'
  | 'addBuilding'
  | 'profile'
  | 'qris'
  | 'staff'
  | 'printer'
  | 'rules'
  | 'calendar'
  | 'emergency'
  | 'chat'
  | 'timeline'
  | 'sales'
  | 'repair'
  | 'facilities'
  | 'handyman'
  | 'timer'
  | 'shield'
  | 'parcels'
  | 'sliders'
  | 'announce'
  | 'import'
  | 'report'
  | 'deposits'
  | 'residents'
  | 'parking'
  | 'sync'
  | 'vacancy'
  | 'inbox'
  | 'proofs'
  | 'guests'
  | 'backup'
  | 'support'
  | 'update'

/** Colours a cell of the grid. */
export type MenuGroup = 'operational' | 'money' | 'catalog'

/**
 * What a caller of kosMenu receives: strings only, already fitted to the signed-in person, with no
 * function or condition left in it. It is a snapshot, so a badge stays as it was until kosMenu is
 * called again. Where there are no details or nothing waits, the field is absent instead of
 * holding undefined or "0".
 */
export interface MenuEntry {
  /**
   * Unique within a place but not in the whole table: 'more-tickets' stands at 'more', 'SATPAM'
   * and 'TEKNISI'. Look an entry up by place and key together. The tests name entries by this key,
   * so a renamed one has to be changed there as well.
   */
  key: string
  /**
   * Fixed when the table is built. The two labels that come from kosGateText are asked for once,
   * as the module loads, so they cannot follow a setting that changes later; only details can do
   * that.
   */
  label: string
  /**
   * A second, smaller piece of text, such as "Riwayat kas dan buka kas sendiri". In an Offer it
   * may still be a function; here it is the finished text.
   */
  details?: string
  icon: MenuIcon
  /**
   * Not fit as an identity, since several entries may lead to one page, even within a place:
   * 'settings-buildings' and 'settings-public-profile' both open /cabang.
   */
  path: string
  /** Only in the grid. */
  group?: MenuGroup
  /** How many things wait there, when any do. */
  badge?: string
  /** Only in the settings: the heading under which it stands. */
  section?: string
}

/**
 * A row of the table, before it is fitted to a person. Badge and details are left out of the base
 * type because a row holds them in another form: the badge as a count still to be made, the
 * details perhaps as a function. The conditions add up, and a row with none of them, such as
 * 'home-board', is offered to everybody who gets that place. A field added here for internal use
 * must also be taken out in kosMenu, or it travels along into the entry.
 */
interface Offer extends Omit<MenuEntry, 'badge' | 'details'> {
  /**
   * One place for each row, so what stands in several places has several rows, each with
   * conditions of its own. "Paket" needs services.operate at 'home' and 'more', but at 'SATPAM'
   * only the feature. A rule that should change everywhere has to be changed in each of these
   * rows.
   */
  at: MenuPlace
  /**
   * The function gets the database and not the store, so the text can follow a setting of the
   * house but not the person who is looking.
   */
  details?: string | ((db: LocalDb) => string)
  /**
   * Exactly one permission that must be there. "Either of two" or "only without this one" doesn't
   * fit here and goes into "when", as at 'settings-backup' and 'settings-public-profile'.
   */
  needs?: PermissionKey
  /**
   * With the feature off the row disappears for everybody, whatever their permissions. For
   * packages, several buildings and prospects, hidden-features.ts then lists what is still open,
   * so a further feature that can leave work behind needs a query there, too.
   */
  feature?: KosFeature
  /** What permissions alone don't say. */
  when?: (store: StoreService) => boolean
  /** What waits there. */
  count?: (store: StoreService) => number
}

/** All that the house offers, by place and in the order in which it stands there. */
const offers: readonly Offer[] = [
  {
    at: 'home',
    key: 'home-board',
    label: 'Papan kamar',
    icon: 'rooms',
    group: 'operational',
    path: '/kamar',
  },
  {
    at: 'home',
    key: 'home-new-lease',
    label: 'Penghuni baru',
    icon: 'addPerson',
    group: 'operational',
    path: '/kontrak/baru',
    needs: 'services.manage',
  },
  {
    at: 'home',
    key: 'home-tickets',
    label: 'Gangguan',
    icon: 'repair',
    group: 'operational',
    path: '/gangguan',
    needs: 'services.operate',
    // Counted from the database alone, without regard to who is signed in. Three open tickets give
    // the badge "3", none gives no badge. The rows for the same page in the other places have no
    // count, so the number shows only in the grid.
    count: ({ db }) => countOpenTickets(db),
  },
  {
    at: 'home',
    key: 'home-announce',
    label: 'Pengumuman',
    icon: 'announce',
    group: 'operational',
    path: '/pengumuman',
    needs: 'services.operate',
  },
  {
    at: 'home',
    key: 'home-packages',
    label: 'Paket',
    icon: 'parcels',
    group: 'operational',
    path: '/paket',
    needs: 'services.operate',
    feature: 'packages',
    // Only the total is taken from the result. The count comes after the filters, so with the
    // feature 'packages' off no query for it is made.
    count: ({ db }) => countWaitingPackages(db).total,
  },
  {
    at: 'home',
    key: 'home-facilities',
    label: 'Fasilitas',
    icon: 'facilities',
    group: 'operational',
    path: '/fasilitas',
    needs: 'services.operate',
  },
  {
    at: 'home',
    key: 'home-gate-tile',
    label: kosGateText('home'),
    icon: 'shield',
    group: 'operational',
    path: '/pos-jaga',
    // A caretaker has a large button for it.
    when: (store) => !jobRights(store)?.houseTasks && canOperateGate(store),
  },
  {
    at: 'home',
    key: 'home-post',
    label: 'Cari plat & tamu',
    icon: 'parking',
    group: 'operational',
    path: '/cari-plat',
    needs: 'services.operate',
  },
  {
    at: 'home',
    key: 'home-bills',
    label: 'Tagihan',
    icon: 'bills',
    group: 'money',
    path: '/tagihan',
    needs: 'services.operate',
  },
  {
    at: 'home',
    key: 'home-meters',
    label: 'Keliling meteran',
    icon: 'meter',
    group: 'operational',
    path: '/meteran',
    needs: 'services.operate',
  },
  {
    at: 'home',
    key: 'home-unpaid',
    label: 'Belum bayar',
    icon: 'bell',
    group: 'money',
    path: '/tagihan/belum-bayar',
    needs: 'services.operate',
  },
  {
    at: 'home',
    key: 'home-tenants',
    label: 'Penghuni',
    icon: 'people',
    group: 'operational',
    path: '/penghuni',
    needs: 'customers.view',
  },
  {
    at: 'home',
    key: 'home-prospects',
    label: 'Calon',
    icon: 'prospects',
    group: 'operational',
    path: '/calon',
    feature: 'prospects',
  },
  {
    at: 'home',
    key: 'home-timeline',
    label: 'Lini waktu',
    icon: 'timeline',
    group: 'operational',
    path: '/kamar/lini-waktu',
    feature: 'timeline',
  },
  {
    at: 'home',
    key: 'home-types',
    label: 'Jenis kamar',
    icon: 'bed',
    group: 'catalog',
    path: '/jenis-kamar',
  },
  {
    at: 'home',
    key: 'home-shift',
    label: 'Kas',
    icon: 'cash',
    group: 'money',
    path: '/kas',
    needs: 'shift.manage',
  },
  {
    at: 'home',
    key: 'home-sales',
    label: 'Transaksi',
    icon: 'sales',
    group: 'money',
    path: '/transaksi',
    needs: 'sales.view',
  },
  {
    at: 'home',
    key: 'home-settings',
    label: 'Pengaturan',
    icon: 'settings',
    group: 'operational',
    path: '/pengaturan',
  },

  {
    at: 'more',
    key: 'more-tickets',
    label: 'Gangguan',
    icon: 'repair',
    path: '/gangguan',
    needs: 'services.operate',
  },
  {
    at: 'more',
    key: 'more-packages',
    label: 'Paket',
    icon: 'parcels',
    path: '/paket',
    needs: 'services.operate',
    feature: 'packages',
  },
  {
    at: 'more',
    key: 'more-facilities',
    label: 'Fasilitas bersama',
    icon: 'facilities',
    path: '/fasilitas',
    needs: 'services.operate',
  },
  {
    at: 'more',
    key: 'more-comfort-settings',
    label: 'Pengaturan paket & survei',
    icon: 'sliders',
    path: '/pengaturan/paket',
    needs: 'settings.manage',
  },
  {
    at: 'more',
    key: 'more-staff-jobs',
    label: 'Jabatan petugas',
    icon: 'staff',
    path: '/jabatan-petugas',
    needs: 'settings.manage',
  },
  {
    at: 'more',
    key: 'more-announce',
    label: 'Pengumuman & DARURAT',
    icon: 'announce',
    path: '/pengumuman',
    needs: 'services.operate',
  },
  {
    at: 'more',
    key: 'more-vendors',
    label: 'Teknisi tanpa aplikasi',
    icon: 'handyman',
    path: '/teknisi',
    needs: 'services.operate',
  },
  {
    at: 'more',
    key: 'more-ticket-settings',
    label: 'Pengaturan gangguan',
    icon: 'timer',
    path: '/pengaturan/gangguan',
    needs: 'settings.manage',
  },
  {
    at: 'more',
    key: 'more-emergency-info',
    label: 'Info darurat',
    icon: 'emergency',
    path: '/pengaturan/info-darurat',
    needs: 'settings.manage',
  },
  {
    at: 'more',
    key: 'more-tenants',
    label: 'Penghuni',
    icon: 'people',
    path: '/penghuni',
    needs: 'customers.view',
  },
  {
    at: 'more',
    key: 'more-prospects',
    label: 'Calon penghuni',
    icon: 'prospects',
    path: '/calon',
    feature: 'prospects',
  },
  {
    at: 'more',
    key: 'more-timeline',
    label: 'Lini waktu kamar',
    icon: 'timeline',
    path: '/kamar/lini-waktu',
    feature: 'timeline',
  },
  {
    at: 'more',
    key: 'more-types',
    label: 'Jenis kamar & harga',
    icon: 'bed',
    path: '/jenis-kamar',
  },
  {
    at: 'more',
    key: 'more-meters',
    label: 'Keliling meteran',
    icon: 'meter',
    path: '/meteran',
    needs: 'services.operate',
  },
  {
    at: 'more',
    key: 'more-unpaid',
    label: 'Belum bayar & pengingat',
    icon: 'bell',
    path: '/tagihan/belum-bayar',
    needs: 'services.operate',
  },
  {
    at: 'more',
    key: 'more-reports',
    label: 'Laporan',
    icon: 'report',
    path: '/laporan',
    needs: 'reports.view',
  },
  {
    at: 'more',
    key: 'more-deposits',
    label: 'Deposit yang Anda pegang',
    icon: 'deposits',
    path: '/deposit',
    needs: 'services.manage',
  },
  {
    at: 'more',
    key: 'more-rt',
    label: 'Daftar penghuni untuk RT',
    icon: 'residents',
    path: '/daftar-rt',
    needs: 'customers.view',
  },
  {
    at: 'more',
    key: 'more-billing',
    label: 'Pengaturan tagihan',
    icon: 'bills',
    path: '/pengaturan/tagihan',
    needs: 'settings.manage',
  },
  {
    at: 'more',
    key: 'more-proofs',
    label: 'Cek bukti transfer',
    icon: 'proofs',
    path: '/bukti-transfer',
    when: mayCheckProofs,
  },
  {
    at: 'more',
    key: 'more-link-guests',
    label: 'Tamu dari tautan',
    icon: 'guests',
    path: '/tamu-tautan',
    needs: 'services.operate',
  },
  {
    at: 'more',
    key: 'more-requests',
    label: 'Permintaan penghuni',
    icon: 'inbox',
    path: '/permintaan',
    needs: 'services.operate',
  },
  {
    at: 'more',
    key: 'more-vacancy',
    label: 'Halaman kamar kosong',
    icon: 'vacancy',
    path: '/kamar-kosong',
    needs: 'settings.manage',
  },
  {
    at: 'more',
    key: 'more-cash',
    label: 'Kas',
    details: 'Riwayat kas dan buka kas sendiri',
    icon: 'cash',
    path: '/kas',
    needs: 'shift.manage',
  },
  {
    at: 'more',
    key: 'more-sales',
    label: 'Transaksi',
    icon: 'sales',
    path: '/transaksi',
    needs: 'sales.view',
  },
  { at: 'more', key: 'more-settings', label: 'Pengaturan', icon: 'settings', path: '/pengaturan' },

  { at: 'SATPAM', key: 'more-tickets', label: 'Gangguan', icon: 'repair', path: '/gangguan' },
  {
    at: 'SATPAM',
    key: 'more-packages',
    label: 'Paket',
    icon: 'parcels',
    path: '/paket',
    feature: 'packages',
  },
  {
    at: 'SATPAM',
    key: 'more-facilities',
    label: 'Fasilitas bersama',
    icon: 'facilities',
    path: '/fasilitas',
  },
  {
    at: 'SATPAM',
    key: 'more-announce',
    label: 'Pengumuman & DARURAT',
    icon: 'announce',
    path: '/pengumuman',
  },
  { at: 'SATPAM', key: 'more-board', label: 'Papan kamar', icon: 'rooms', path: '/kamar' },
  {
    at: 'SATPAM',
    key: 'more-link-guests',
    label: 'Tamu dari tautan',
    icon: 'guests',
    path: '/tamu-tautan',
  },
  {
    at: 'SATPAM',
    key: 'more-settings',
    label: 'Pengaturan',
    icon: 'settings',
    path: '/pengaturan',
  },

  {
    at: 'TEKNISI',
    key: 'more-tickets',
    label: 'Semua gangguan',
    icon: 'repair',
    path: '/gangguan',
  },
  {
    at: 'TEKNISI',
    key: 'more-settings',
    label: 'Pengaturan',
    icon: 'settings',
    path: '/pengaturan',
  },

  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-types',
    label: 'Jenis kamar & harga',
    icon: 'bed',
    path: '/jenis-kamar',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-add-rooms',
    label: 'Tambah kamar',
    icon: 'addRooms',
    path: '/kamar/tambah',
    needs: 'settings.manage',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-rules',
    label: 'Aturan kos',
    icon: 'rules',
    path: '/pengaturan/aturan-kos',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-gate',
    label: kosGateText('settingTitle'),
    // A function, because the setting can change while the app runs and a fixed text would keep
    // the state from start-up. It asks without naming a building, so one word stands for the whole
    // house.
    details: (db) => (isGateOnAnywhere(db) ? 'Nyala' : 'Mati'),
    icon: 'shield',
    path: '/pengaturan/buku-keluar-masuk',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-rent',
    label: 'Aturan sewa, listrik & air',
    details: 'Jatuh tempo, deposit, tanda jadi',
    icon: 'calendar',
    path: '/pengaturan/sewa',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-fees',
    label: 'Biaya lain (parkir, sampah, …)',
    icon: 'fees',
    path: '/biaya-lain',
    needs: 'settings.manage',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-buildings',
    label: 'Gedung',
    icon: 'building',
    path: '/cabang',
    needs: 'branches.manage',
    feature: 'multiBuilding',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-add-building',
    label: 'Tambah gedung',
    icon: 'addBuilding',
    path: '/cabang/baru',
    needs: 'branches.manage',
    feature: 'multiBuilding',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-kos-import',
    label: 'Impor kamar & penghuni (Excel)',
    details: 'Pindah dari buku atau Excel lama',
    icon: 'import',
    path: '/pengaturan/impor',
    needs: 'settings.manage',
  },
  {
    at: 'settings',
    section: 'Kamar & aturan',
    key: 'settings-emergency',
    label: 'Info darurat',
    details: 'Titik kumpul, APAR, nomor penjaga',
    icon: 'emergency',
    path: '/pengaturan/info-darurat',
    needs: 'settings.manage',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-billing',
    label: 'Pengaturan tagihan',
    details: 'Denda, pengingat, info bayar',
    icon: 'bills',
    path: '/pengaturan/tagihan',
    needs: 'settings.manage',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-wa',
    label: 'Teks WA',
    icon: 'chat',
    path: '/pengaturan/teks-wa',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-profile',
    label: 'Profil kos & kuitansi',
    icon: 'profile',
    path: '/profil',
    needs: 'settings.manage',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-public-profile',
    label: 'Tampil di aplikasi pelanggan',
    icon: 'building',
    path: '/cabang',
    // Others find it in the profile of the house.
    when: (store) => !store.hasPermission('settings.manage') && canEditAnyProfile(store),
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-payments',
    label: 'Cara bayar & QRIS',
    icon: 'qris',
    path: '/pembayaran',
    needs: 'settings.manage',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-daily-report',
    label: 'Laporan Harian',
    details: 'Angka kemarin lewat e-mail',
    icon: 'report',
    path: '/pengaturan/laporan-harian',
    needs: 'settings.manage',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-staff',
    label: 'Staf & PIN',
    icon: 'staff',
    path: '/staf',
    needs: 'users.manage',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-sync',
    label: 'Sinkronisasi',
    icon: 'sync',
    path: '/sinkronisasi',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-backup',
    label: 'Cadangan',
    icon: 'backup',
    path: '/cadangan',
    // Either permission is enough, which "needs" cannot say, as it takes one key and has to hold
    // together with "when". Somebody with settings.manage but without backup.manage gets the entry
    // as well.
    when: (store) => store.hasPermission('backup.manage') || store.hasPermission('settings.manage'),
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-printer',
    label: 'Printer',
    icon: 'printer',
    path: '/printer',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-support',
    label: 'Bantuan',
    details: 'Lapor kendala · Laporan saya',
    icon: 'support',
    path: '/bantuan',
  },
  {
    at: 'settings',
    section: 'Tagihan',
    key: 'settings-update',
    label: 'Pembaruan aplikasi',
    icon: 'update',
    path: '/pembaruan',
  },
]

/** What the signed-in person may open from there. */
export const kosMenu = (store: StoreService, place: MenuPlace): MenuEntry[] =>
  offers
    .filter(({ at }) => at === place)
    .filter(({ needs }) => !needs || store.hasPermission(needs))
    .filter(({ feature }) => !feature || kosFeatureOn(store.db, feature))
    .filter(({ when }) => !when || when(store))
    .map(({ at, needs, feature, when, count, details, ...entry }) => {
      // Destructuring has already taken the internal fields out of "entry", including the
      // functions. Counting happens here, after the filters, so nothing is counted for offers this
      // person doesn't see. A row without a count gives 0 and is then treated like one where
      // nothing waits.
      const waiting = count?.(store) ?? 0
      // Without details this stays undefined, and the field is left out below. Only undefined is
      // left out: a function that returned an empty text would still put the field into the entry.
      const shownDetails = typeof details === 'function' ? details(store.db) : details
      // Spreading false adds nothing, so an absent field is really absent and not a key that holds
      // undefined. For 'home-tickets' with three open tickets this gives the key, label, icon,
      // group and path of the row plus badge "3"; with none, the same without a badge.
      return {
        ...entry,
        ...(shownDetails !== undefined && { details: shownDetails }),
        ...(waiting > 0 && { badge: String(waiting) }),
      }
    })

/** The settings under their headings. */
export const settingsMenu = (store: StoreService) =>
  [...groupBy(kosMenu(store, 'settings'), ({ section = '' }) => section)].map(
    ([title, entries]) => ({ title, entries }),
  )
