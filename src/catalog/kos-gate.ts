import { gateTexts } from './gate-texts'

/** The gate book and the guardians: word lists, limits and texts. */
export const gate = {
  directions: [
    {
      code: 'KELUAR',
      label: 'Keluar',
    },
    {
      code: 'MASUK',
      label: 'Masuk',
    },
  ] as const,
  states: [
    {
      code: 'DI_DALAM',
      label: 'Di dalam',
    },
    {
      code: 'DI_LUAR',
      label: 'Di luar',
    },
    {
      code: 'PULANG_KAMPUNG',
      label: 'Pulang kampung',
    },
    {
      code: 'BELUM_ADA',
      label: 'Belum ada catatan',
    },
  ] as const,
  subjects: ['PENGHUNI', 'KENDARAAN', 'TAMU'] as const,
  vias: ['DAFTAR', 'STIKER', 'SCANNER', 'KAMAR'] as const,
  fixKinds: ['BATAL', 'UBAH_ARAH', 'PULANG_KAMPUNG'] as const,
  lateReasons: [
    {
      code: 'LUPA',
      label: 'Lupa tap',
    },
    {
      code: 'HP_MATI',
      label: 'HP mati',
    },
    {
      code: 'RAMAI',
      label: 'Ramai',
    },
  ] as const,
  revokeReasons: [
    {
      code: 'HILANG',
      label: 'Hilang',
    },
    {
      code: 'RUSAK',
      label: 'Rusak',
    },
    {
      code: 'KELUAR_KOS',
      label: 'Penghuni keluar kos',
    },
    {
      code: 'KENDARAAN_BERHENTI',
      label: 'Kendaraan berhenti',
    },
    {
      code: 'GANDA',
      label: 'Dibuat di dua HP',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  lateQuick: [15, 30, 60],
  awayQuickDays: [3, 7],
  stickerPrefix: 'DK1.',
  vehicleLetters: {
    MOTOR: 'M',
    MOBIL: 'MB',
    SEPEDA: 'S',
    LAIN: 'L',
  },
  ruleSentence:
    'Kos mencatat jam keluar dan masuk penghuni di pos jaga untuk keamanan. Catatan disimpan {hari} hari.',
  consentKind: 'KOS_WALI',
  consentChannelLink: 'LINK',
  guardianRelations: [
    {
      code: 'AYAH',
      label: 'Ayah',
    },
    {
      code: 'IBU',
      label: 'Ibu',
    },
    {
      code: 'WALI',
      label: 'Wali',
    },
    {
      code: 'PASANGAN',
      label: 'Suami/Istri',
    },
    {
      code: 'SAUDARA',
      label: 'Saudara',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  guardianStatuses: ['MENUNGGU', 'AKTIF', 'DITOLAK', 'DICABUT', 'SELESAI'] as const,
  guardianScopeDefault: {
    times: true,
    away: true,
    vehicle: false,
  },
  guardianRevokeReasons: [
    {
      code: 'DIMINTA_PENGHUNI',
      label: 'Diminta penghuni',
    },
    {
      code: 'SALAH_ORANG',
      label: 'Wali salah orang',
    },
    {
      code: 'DISALAHGUNAKAN',
      label: 'Disalahgunakan',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  requestKinds: [
    'BANGUNKAN',
    'HUBUNGI',
    'SETUJU_WALI',
    'TOLAK_WALI',
    'CABUT_WALI',
    'MATIKAN_PERMINTAAN',
    'NYALAKAN_PERMINTAAN',
    'DIBACA_PENGHUNI',
  ] as const,
  taskStatuses: ['BARU', 'DIKERJAKAN', 'SELESAI', 'TIDAK_TERJAWAB', 'DIBATALKAN'] as const,
  taskResults: [
    {
      code: 'DIBANGUNKAN',
      label: 'Sudah dibangunkan',
      kinds: ['BANGUNKAN'],
    },
    {
      code: 'DISAMPAIKAN',
      label: 'Sudah disampaikan',
      kinds: ['HUBUNGI'],
    },
    {
      code: 'TIDAK_ADA',
      label: 'Tidak ada di kamar',
      kinds: ['BANGUNKAN', 'HUBUNGI'],
    },
    {
      code: 'TIDAK_MENJAWAB',
      label: 'Tidak menjawab',
      kinds: ['BANGUNKAN', 'HUBUNGI'],
    },
    {
      code: 'TIDAK_BISA',
      label: 'Tidak bisa sekarang',
      kinds: ['BANGUNKAN', 'HUBUNGI'],
    },
  ] as const,
  guardianPauseReasons: [
    {
      code: 'TERLALU_SERING',
      label: 'Terlalu sering',
    },
    {
      code: 'DIMINTA_PENGHUNI',
      label: 'Diminta penghuni',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  limits: {
    undoSeconds: 5, // not read by this edition
    dobelSeconds: 60,
    twoDeviceSeconds: 120,
    lateMaxHours: 12,
    futureSkewMinutes: 5,
    oldCardDays: 7,
    gateOpensAt: '04:00',
    gateWarnMinutes: 15,
    clockWarnMinutes: 5,
    staffHistoryDays: 3,
    managerHistoryDays: 30,
    retentionDays: [30, 60, 90, 180],
    waliDays: 7, // not read by this edition
    maxActiveGuardians: 3,
    requestsPerDay: 5, // not read by this edition
    requestCooldownMinutes: 15, // not read by this edition
    requestsPerTenantDay: 8, // not read by this edition
    requestAheadHours: 24, // not read by this edition
    requestNoteMax: 80, // not read by this edition
    callToTaskMinutes: 10, // not read by this edition
    wakeExpireMinutes: 60,
    callExpireMinutes: 720,
    escalateMinutes: 10,
    ownerContactMinutes: 30,
    pauseHours: 24,
    guestOvernightAt: '22:00',
    clockSkewMinutes: 5, // not read by this edition
  },
  defaults: {
    enabled: false,
    retentionDays: 90,
    guests: true,
    vehicles: true,
    afterGateToWali: false,
    requestsOn: true,
    acceptFrom: null,
    acceptTo: null,
  },
  texts: gateTexts,
  /** Of the web pages of tenants and guardians, which the cloud serves: not read by this edition. */
  linkTexts: {
    verify: 'Masukkan 4 angka terakhir nomor HP Anda',
    verifyButton: 'Buka',
    verifyWrong: 'Angka tidak cocok. Coba lagi.',
    verifyLocked: 'Terlalu banyak percobaan. Coba lagi nanti.',
    title: 'Jam keluar-masuk {nama}',
    updated: 'Diperbarui {jam}',
    honest: 'Catatan dibuat petugas pos jaga dan bisa ada yang terlewat.',
    afterGate: 'lewat jam gerbang',
    wake: 'Minta bangunkan {nama}',
    call: 'Minta {nama} menghubungi saya',
    when: 'Kapan?',
    now: 'Sekarang',
    pickTime: 'Pilih jam',
    note: 'Catatan (boleh kosong)',
    callNormal: 'Biasa',
    callUrgent: 'Penting, kabar keluarga',
    send: 'Kirim',
    sent: 'Permintaan terkirim {jam}.',
    read: 'Sudah dibaca petugas.',
    working: 'Sedang dikerjakan petugas.',
    tenantRead: '{nama} sudah membaca dan akan menghubungi.',
    missed: 'Tidak terjawab.',
    cancelled: 'Dibatalkan.',
    open: 'Permintaan sebelumnya masih berjalan.',
    cooldown: 'Tunggu {n} menit sebelum meminta lagi.',
    daily: 'Batas permintaan hari ini sudah habis.',
    quiet: 'Permintaan diterima jam {dari} sampai {sampai}.',
    off: 'Kos ini tidak menerima permintaan wali.',
    paused: 'Permintaan dijeda sampai {jam}.',
    escalate: 'Belum ada petugas yang menjawab. Anda bisa menghubungi pengelola.',
    ownerWa: 'Hubungi pengelola (WA)',
    consentNote: '{nama} sudah setuju Anda melihat catatan ini.',
    consentNoteMinor: 'Anda setuju sebagai orang tua atau wali {nama}.',
    minorTitle: 'Persetujuan wali',
    minorTypeName: 'Ketik nama Anda',
    minorAgree: 'Saya setuju',
    pushTitle: 'Kabar dari kos',
    pushIntro: 'Nyalakan pemberitahuan supaya kabar langsung sampai.',
    madeWith: 'Dibuat dengan Dravio Kos',
    historyTitle: 'Jam keluar-masuk saya',
    historyHint: 'Catatan {hari} hari terakhir.',
    guardiansTitle: 'Wali saya',
    guardianSees: '{wali} bisa melihat jam keluar-masuk Anda',
    guardianSeesAway: 'termasuk saat pulang kampung',
    guardianSeesVehicle: 'termasuk kendaraan yang dibawa',
    guardianWaiting: '{wali} meminta izin melihat jam keluar-masuk Anda.',
    agree: 'Setuju',
    decline: 'Tidak setuju',
    stop: 'Hentikan izin',
    stopAsk: 'Hentikan izin {wali}?',
    requestsOff: 'Matikan permintaan',
    requestsOn: 'Nyalakan permintaan',
    requestsOffNote: 'Permintaan wali ini dimatikan.',
    requestLine: '{wali}: {permintaan}, {jam}',
    kindWake: 'minta dibangunkan',
    kindCall: 'minta dihubungi',
    callAsk: '{wali} meminta Anda menghubunginya.',
    callAck: 'Saya sudah baca',
    minorNote: 'Wali menyetujui karena Anda di bawah 18 tahun.',
    pushWaiting: '{wali} menunggu persetujuan Anda.',
    pushWake: 'Petugas akan membangunkan Anda jam {jam}.',
    taskPushWake: 'Bangunkan {nama}, {kamar}',
    taskPushCall: 'Minta {nama} menghubungi {wali}, {kamar}',
    taskPushBody: 'jam {jam}, diminta {wali}',
    taskPushUrgent: 'Penting, kabar keluarga',
    taskPushEscalate: 'Belum dikerjakan: {tugas}',
  },
  waTexts: {
    waliLink:
      'Halo {wali}, ini tautan untuk melihat jam keluar-masuk {nama} di {kos}: {tautan}. {nama} sudah setuju. Bila perlu, Anda bisa minta petugas membangunkan {nama} atau meminta {nama} menghubungi Anda dari halaman itu. Saat membuka pertama kali, masukkan 4 angka terakhir nomor HP ini.',
    waliAdded:
      'Halo {wali}, Anda dicatat sebagai wali {nama} di {kos}. Tautan kami kirim sesudah {nama} setuju.',
  },
  consent: {
    version: 1,
    adult:
      'Saya, {nama_penghuni}, setuju {nama_wali} ({hubungan}) melihat jam keluar dan masuk saya di {nama_kos} yang dicatat pos jaga, untuk 7 hari terakhir{pulang}{kendaraan}{gerbang}. {nama_wali} juga bisa meminta petugas membangunkan saya atau meminta saya menghubunginya. Saya bisa menghentikan izin ini kapan saja dari tautan penghuni saya atau lewat pengelola kos. Catatan pos jaga disimpan {hari} hari.',
    minor:
      'Saya, {nama_wali} ({hubungan}), orang tua atau wali dari {nama_penghuni} yang berusia di bawah 18 tahun, setuju melihat jam keluar dan masuk {nama_penghuni} di {nama_kos} yang dicatat pos jaga, untuk 7 hari terakhir{pulang}{kendaraan}{gerbang}. Saya juga bisa meminta petugas membangunkan {nama_penghuni} atau meminta {nama_penghuni} menghubungi saya. {nama_penghuni} diberi tahu dan bisa melihat siapa walinya. Izin ini bisa dihentikan lewat pengelola kos. Catatan pos jaga disimpan {hari} hari.',
    parts: {
      pulang: ', termasuk saat saya pulang kampung',
      kendaraan: ', termasuk kendaraan yang saya bawa',
      gerbang: ', termasuk tanda bila saya pulang lewat jam gerbang',
    },
    partsMinor: {
      pulang: ', termasuk saat {nama_penghuni} pulang kampung',
      kendaraan: ', termasuk kendaraan yang dibawa',
      gerbang: ', termasuk tanda bila {nama_penghuni} pulang lewat jam gerbang',
    },
  },
}
