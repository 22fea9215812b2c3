import type { ContractTableName } from '../db/schema/tables'

/** The boarding house: its word lists, defaults and texts. */
export const kos = {
  setting: 'kos',
  comfortSetting: 'kos_comfort',
  rentKinds: [
    {
      code: 'KOS',
      label: 'Kos-kosan',
      subtitle: 'Kamar per orang, bulanan atau tahunan',
      word: 'kamar',
      rentKind: 'KOS',
      icon: 'bed',
    },
    {
      code: 'KONTRAKAN',
      label: 'Kontrakan & rumah petak',
      subtitle: 'Satu rumah atau petak disewa utuh',
      word: 'rumah',
      rentKind: 'UNIT_UTUH',
      icon: 'house',
    },
    {
      code: 'APARTEMEN',
      label: 'Apartemen sewa bulanan & tahunan',
      subtitle: 'Unit apartemen milik sendiri yang disewakan',
      word: 'unit',
      rentKind: 'UNIT_UTUH',
      icon: 'apartment',
    },
    {
      code: 'ASRAMA',
      label: 'Asrama & mess',
      subtitle: 'Kamar bersama untuk pelajar atau karyawan',
      word: 'kamar',
      rentKind: 'KOS',
      icon: 'groups',
    },
  ] as const,
  modes: [
    {
      code: 'SEDERHANA',
      label: 'Kos sederhana',
      subtitle:
        'Dikelola pemilik sendiri. Kamar, kontrak, tagihan, meteran, bayar, deposit, gangguan, dan darurat.',
    },
    {
      code: 'LENGKAP',
      label: 'Kos lengkap',
      subtitle:
        'Semua fitur: paket masuk, fasilitas bersama, calon penghuni, survei, staf (penjaga, satpam, teknisi), banyak gedung.',
    },
  ] as const,
  modeFeatures: {
    SEDERHANA: {
      packages: false,
      facilitiesFull: false,
      prospects: false,
      survey: false,
      comfortCard: false,
      timeline: false,
      staffRoles: false,
      multiBuilding: false,
      cashDeposit: false,
      reportsFull: false,
      tickets: true,
      emergency: true,
      links: true,
    },
    LENGKAP: {
      packages: true,
      facilitiesFull: true,
      prospects: true,
      survey: true,
      comfortCard: true,
      timeline: true,
      staffRoles: true,
      multiBuilding: true,
      cashDeposit: true,
      reportsFull: true,
      tickets: true,
      emergency: true,
      links: true,
    },
  },
  modeSwitchable: ['packages'],
  words: {
    unit: 'kamar',
    tenant: 'penghuni',
    building: 'gedung',
    lease: 'kontrak',
    bill: 'tagihan',
  },
  electricityModes: [
    {
      code: 'TERMASUK',
      label: 'Listrik termasuk sewa',
      short: 'Termasuk sewa',
    },
    {
      code: 'TOKEN',
      label: 'Listrik token (beli sendiri)',
      short: 'Token',
    },
    {
      code: 'SUBMETER',
      label: 'Listrik dihitung per kWh (meteran kamar)',
      short: 'Meteran kamar',
    },
  ] as const,
  waterModes: [
    {
      code: 'TERMASUK',
      label: 'Air termasuk sewa',
      short: 'Termasuk sewa',
    },
    {
      code: 'TETAP',
      label: 'Air biaya tetap per bulan',
      short: 'Biaya tetap',
    },
    {
      code: 'METERAN',
      label: 'Air dihitung per m³ (meteran kamar)',
      short: 'Meteran',
    },
  ] as const,
  meterSpikeFactor: 2, // not read by this edition
  meterPhotoMonths: 13,
  unitStatuses: [
    {
      code: 'KOSONG',
      label: 'Kosong',
      tone: 'success',
    },
    {
      code: 'DIPESAN',
      label: 'Dipesan',
      tone: 'info',
    },
    {
      code: 'TERISI',
      label: 'Terisi',
      tone: 'neutral',
    },
    {
      code: 'AKAN_KOSONG',
      label: 'Akan kosong',
      tone: 'warning',
    },
    {
      code: 'PERBAIKAN',
      label: 'Perbaikan',
      tone: 'muted',
    },
    {
      code: 'NONAKTIF',
      label: 'Tidak dipakai',
      tone: 'muted',
    },
  ] as const,
  unitCodePatterns: [
    {
      code: 'PER_LANTAI',
      label: 'Per lantai',
      example: 'Lantai 1: 001, 002 · Lantai 2: 101, 102',
    },
    {
      code: 'HURUF',
      label: 'Awalan huruf',
      example: 'A-01, A-02 · B-01',
    },
    {
      code: 'URUT',
      label: 'Urut',
      example: '1, 2, 3',
    },
    {
      code: 'BEBAS',
      label: 'Ketik sendiri',
      example: 'Rumah Melati 3, T2-1508',
    },
  ] as const,
  beds: [
    {
      code: 'TANPA',
      label: 'Tanpa kasur',
    },
    {
      code: 'SINGLE',
      label: 'Kasur single',
    },
    {
      code: 'SUPER_SINGLE',
      label: 'Kasur super single',
    },
    {
      code: 'DOUBLE',
      label: 'Kasur double',
    },
    {
      code: 'QUEEN',
      label: 'Kasur queen',
    },
    {
      code: 'KING',
      label: 'Kasur king',
    },
    {
      code: 'TINGKAT',
      label: 'Kasur tingkat',
    },
  ] as const,
  windows: [
    {
      code: 'ADA',
      label: 'Ada jendela',
    },
    {
      code: 'KE_LUAR',
      label: 'Jendela ke luar',
    },
    {
      code: 'KE_LORONG',
      label: 'Jendela ke lorong',
    },
    {
      code: 'TANPA',
      label: 'Tanpa jendela',
    },
  ] as const,
  bathrooms: [
    {
      code: 'DALAM',
      label: 'KM dalam',
    },
    {
      code: 'LUAR',
      label: 'KM luar (bersama)',
    },
  ] as const,
  cooling: [
    {
      code: 'AC',
      label: 'AC',
    },
    {
      code: 'KIPAS',
      label: 'Kipas angin',
    },
    {
      code: 'TANPA',
      label: 'Tanpa AC dan kipas',
    },
  ] as const,
  facilities: [
    {
      code: 'tv',
      label: 'TV',
      group: 'ROOM',
      check: 'TV',
    },
    {
      code: 'smart_tv',
      label: 'smart TV',
      group: 'ROOM',
      check: 'Smart TV',
    },
    {
      code: 'kursi',
      label: 'kursi',
      group: 'ROOM',
      check: 'Kursi',
    },
    {
      code: 'meja',
      label: 'meja',
      group: 'ROOM',
      check: 'Meja',
    },
    {
      code: 'lemari',
      label: 'lemari',
      group: 'ROOM',
      check: 'Lemari',
    },
    {
      code: 'rak',
      label: 'rak',
      group: 'ROOM',
      check: 'Rak',
    },
    {
      code: 'cermin',
      label: 'cermin',
      group: 'ROOM',
      check: 'Cermin',
    },
    {
      code: 'kulkas_mini',
      label: 'kulkas mini',
      group: 'ROOM',
      check: 'Kulkas mini',
    },
    {
      code: 'dispenser',
      label: 'dispenser',
      group: 'ROOM',
      check: 'Dispenser',
    },
    {
      code: 'wifi',
      label: 'wifi',
      group: 'ROOM',
      check: 'Wifi',
    },
    {
      code: 'gorden',
      label: 'gorden',
      group: 'ROOM',
      check: 'Gorden',
    },
    {
      code: 'lampu_belajar',
      label: 'lampu belajar',
      group: 'ROOM',
      check: 'Lampu belajar',
    },
    {
      code: 'jemuran',
      label: 'jemuran',
      group: 'ROOM',
      check: 'Jemuran',
    },
    {
      code: 'dapur_kecil',
      label: 'dapur kecil',
      group: 'ROOM',
      check: 'Dapur kecil',
    },
    {
      code: 'balkon',
      label: 'balkon',
      group: 'ROOM',
      check: 'Balkon',
    },
    {
      code: 'air_panas',
      label: 'air panas',
      group: 'BATHROOM',
      check: 'Air panas',
    },
    {
      code: 'shower',
      label: 'shower',
      group: 'BATHROOM',
      check: 'Shower',
    },
    {
      code: 'kloset_duduk',
      label: 'kloset duduk',
      group: 'BATHROOM',
      check: 'Kloset duduk',
    },
    {
      code: 'kloset_jongkok',
      label: 'kloset jongkok',
      group: 'BATHROOM',
      check: 'Kloset jongkok',
    },
  ] as const,
  inspectionTemplates: {
    KOS: [
      'Dinding',
      'Lantai',
      'Pintu & kunci',
      'Kasur',
      'Lampu',
      'Jendela',
      'Kamar mandi',
      'Keran',
    ],
    KONTRAKAN: [
      'Dinding',
      'Lantai',
      'Atap & plafon',
      'Pintu & kunci',
      'Jendela',
      'Lampu',
      'Kamar mandi',
      'Keran',
      'Dapur',
      'Saluran air',
    ],
    APARTEMEN: [
      'Dinding',
      'Lantai',
      'Pintu & kartu akses',
      'Jendela',
      'Lampu',
      'Kamar mandi',
      'Keran',
      'Dapur',
      'Perabot',
    ],
    ASRAMA: ['Dinding', 'Lantai', 'Pintu & kunci', 'Kasur', 'Lemari', 'Lampu', 'Jendela'],
  },
  conditions: [
    {
      code: 'BAIK',
      label: 'Baik',
    },
    {
      code: 'RUSAK_RINGAN',
      label: 'Rusak ringan',
    },
    {
      code: 'RUSAK',
      label: 'Rusak',
    },
    {
      code: 'HILANG',
      label: 'Hilang',
    },
    {
      code: 'SAMA',
      label: 'Sama seperti saat masuk',
    },
    {
      code: 'RUSAK_BARU',
      label: 'Rusak baru',
    },
  ] as const,
  prospectSources: [
    {
      code: 'SPANDUK',
      label: 'Spanduk',
    },
    {
      code: 'FB',
      label: 'Facebook / Instagram',
    },
    {
      code: 'APLIKASI_KOS',
      label: 'Aplikasi pencari kos',
    },
    {
      code: 'TEMAN',
      label: 'Teman / penghuni lama',
    },
    {
      code: 'DIREKTORI',
      label: 'Dravio',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  leaseStatuses: [
    {
      code: 'DIPESAN',
      label: 'Dipesan',
    },
    {
      code: 'AKTIF',
      label: 'Aktif',
    },
    {
      code: 'AKAN_KELUAR',
      label: 'Akan keluar',
    },
    {
      code: 'SELESAI',
      label: 'Selesai',
    },
    {
      code: 'BATAL',
      label: 'Batal',
    },
  ] as const,
  leasePeriods: [
    {
      months: 1,
      label: '1 bulan',
    },
    {
      months: 3,
      label: '3 bulan',
    },
    {
      months: 6,
      label: '6 bulan',
    },
    {
      months: 12,
      label: '1 tahun',
    },
    {
      months: 0,
      label: 'Bulanan terus',
    },
  ],
  heldCreditRefs: ['kos_booking', 'kos_deposit'],
  defaultFees: [
    {
      code: 'parkir_motor',
      label: 'Parkir motor',
      per: 'ITEM',
      unitLabel: 'motor',
      needsPlate: true,
      amountIdr: 0,
    },
    {
      code: 'parkir_mobil',
      label: 'Parkir mobil',
      per: 'ITEM',
      unitLabel: 'mobil',
      needsPlate: true,
      amountIdr: 0,
    },
    {
      code: 'sampah',
      label: 'Sampah & kebersihan',
      per: 'UNIT',
      unitLabel: null,
      needsPlate: false,
      amountIdr: 0,
    },
    {
      code: 'keamanan',
      label: 'Keamanan',
      per: 'UNIT',
      unitLabel: null,
      needsPlate: false,
      amountIdr: 0,
    },
    {
      code: 'iuran_rt',
      label: 'Iuran RT',
      per: 'UNIT',
      unitLabel: null,
      needsPlate: false,
      amountIdr: 0,
    },
    {
      code: 'tambah_orang',
      label: 'Tambah orang',
      per: 'PERSON',
      unitLabel: 'orang',
      needsPlate: false,
      amountIdr: 0,
    },
    {
      code: 'hewan',
      label: 'Bawa hewan',
      per: 'ITEM',
      unitLabel: 'hewan',
      needsPlate: false,
      amountIdr: 0,
    },
    {
      code: 'laundry',
      label: 'Laundry bulanan',
      per: 'PERSON',
      unitLabel: 'orang',
      needsPlate: false,
      amountIdr: 0,
    },
  ] as const,
  vehicleKinds: [
    {
      code: 'MOTOR',
      label: 'Motor',
    },
    {
      code: 'MOBIL',
      label: 'Mobil',
    },
    {
      code: 'SEPEDA',
      label: 'Sepeda',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  ruleOptions: {
    gender: [
      {
        code: 'PRIA',
        label: 'Khusus pria',
      },
      {
        code: 'WANITA',
        label: 'Khusus wanita',
      },
      {
        code: 'CAMPUR',
        label: 'Campur',
      },
    ] as const,
    smoking: [
      {
        code: 'NO',
        label: 'Tidak boleh di seluruh area',
      },
      {
        code: 'AREA',
        label: 'Hanya di area merokok',
      },
      {
        code: 'YES',
        label: 'Boleh',
      },
    ] as const,
    pets: [
      {
        code: 'NO',
        label: 'Tidak boleh',
      },
      {
        code: 'SOME',
        label: 'Boleh hewan tertentu',
      },
      {
        code: 'YES',
        label: 'Boleh semua',
      },
    ] as const,
    petKinds: [
      {
        code: 'kucing',
        label: 'kucing',
      },
      {
        code: 'anjing',
        label: 'anjing',
      },
      {
        code: 'burung',
        label: 'burung',
      },
      {
        code: 'ikan',
        label: 'ikan',
      },
      {
        code: 'hamster',
        label: 'hamster',
      },
      {
        code: 'lainnya',
        label: 'lainnya',
      },
    ] as const,
    guestOpposite: [
      {
        code: null,
        label: 'Tidak diatur',
      },
      {
        code: 'KAMAR',
        label: 'Lawan jenis boleh di kamar',
      },
      {
        code: 'RUANG_TAMU',
        label: 'Lawan jenis di ruang tamu',
      },
      {
        code: 'TIDAK',
        label: 'Lawan jenis tidak boleh',
      },
    ] as const,
    overnight: [
      {
        code: 'YES',
        label: 'Boleh',
      },
      {
        code: 'NO',
        label: 'Tidak boleh',
      },
    ] as const,
    overnightPer: [
      {
        code: 'PERSON',
        label: 'Per orang',
      },
      {
        code: 'UNIT',
        label: 'Per kamar',
      },
    ] as const,
    cooking: [
      {
        code: null,
        label: 'Tidak diatur',
      },
      {
        code: 'NO',
        label: 'Tidak boleh',
      },
      {
        code: 'SOME',
        label: 'Hanya alat tertentu',
      },
      {
        code: 'YES',
        label: 'Boleh',
      },
    ] as const,
  },
  defaultRules: {
    gender: 'CAMPUR',
    couples: false,
    couplesNote: 'bawa buku nikah atau KK saat masuk',
    smoking: 'AREA',
    smokingArea: 'luar kamar',
    pets: 'NO',
    petKinds: [],
    petFeeIdr: 0,
    guestFrom: null,
    guestTo: null,
    guestOpposite: null,
    overnight: 'YES',
    overnightPriceIdr: 0,
    overnightPer: 'PERSON',
    overnightMaxRow: 3,
    overnightMaxMonth: 7,
    overnightOpposite: false,
    gate: null,
    cooking: null,
    cookingTools: [],
    sharedKitchen: null,
    extra: [],
  },
  ruleNoteLevels: [
    {
      code: 'INGATKAN',
      label: 'Diingatkan',
    },
    {
      code: 'TEGURAN',
      label: 'Teguran',
    },
    {
      code: 'PERINGATAN',
      label: 'Peringatan terakhir',
    },
  ] as const,
  ruleCodes: [
    {
      code: 'ROKOK',
      label: 'Merokok',
    },
    {
      code: 'HEWAN',
      label: 'Hewan',
    },
    {
      code: 'TAMU',
      label: 'Tamu',
    },
    {
      code: 'GERBANG',
      label: 'Jam gerbang',
    },
    {
      code: 'BERISIK',
      label: 'Berisik',
    },
    {
      code: 'KEBERSIHAN',
      label: 'Kebersihan',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  guestRelations: [
    {
      code: 'TEMAN',
      label: 'Teman',
    },
    {
      code: 'SAUDARA',
      label: 'Saudara',
    },
    {
      code: 'ORANG_TUA',
      label: 'Orang tua',
    },
    {
      code: 'PASANGAN',
      label: 'Pasangan',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  guestPayModes: [
    {
      code: 'TAGIHAN',
      label: 'Masuk tagihan bulan berikutnya',
    },
    {
      code: 'LANGSUNG',
      label: 'Bayar langsung',
    },
    {
      code: 'GRATIS',
      label: 'Gratis',
    },
  ] as const,
  guestDefaults: {
    allowed: true,
    pricePerNightIdr: 0,
    per: 'PERSON',
    freeNightsPerMonth: 0,
    maxNightsInRow: 3,
    maxNightsPerMonth: 7,
    oppositeGenderInSingleGender: false,
    needsApproval: false,
    idPhoto: false,
    payMode: 'TAGIHAN',
    idPhotoPurgeDays: 30,
  },
  ticketCategories: [
    {
      code: 'LAMPU',
      label: 'Lampu & listrik',
      icon: 'lightbulb',
    },
    {
      code: 'AC',
      label: 'AC & kipas',
      icon: 'ac_unit',
    },
    {
      code: 'AIR',
      label: 'Air & kamar mandi',
      icon: 'water_drop',
    },
    {
      code: 'PINTU',
      label: 'Pintu, kunci & jendela',
      icon: 'door_front',
    },
    {
      code: 'WIFI',
      label: 'Wifi',
      icon: 'wifi',
    },
    {
      code: 'KEBERSIHAN',
      label: 'Kebersihan',
      icon: 'cleaning_services',
    },
    {
      code: 'GAS',
      label: 'Gas & dapur',
      icon: 'local_fire_department',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
      icon: 'build',
    },
  ] as const,
  ticketUrgencies: [
    {
      code: 'BIASA',
      label: 'Biasa',
      targetMinutes: 4320,
    },
    {
      code: 'PENTING',
      label: 'Penting',
      targetMinutes: 1440,
    },
    {
      code: 'DARURAT',
      label: 'Darurat',
      targetMinutes: 60,
    },
  ] as const,
  ticketStatuses: [
    {
      code: 'DITERIMA',
      label: 'Diterima',
    },
    {
      code: 'DIKERJAKAN',
      label: 'Dikerjakan',
    },
    {
      code: 'SELESAI',
      label: 'Selesai',
    },
    {
      code: 'BERES',
      label: 'Sudah beres',
    },
    {
      code: 'DIBUKA_LAGI',
      label: 'Dibuka lagi',
    },
    {
      code: 'SELESAI_TANPA_KONFIRMASI',
      label: 'Selesai (tanpa konfirmasi)',
    },
    {
      code: 'DITOLAK',
      label: 'Ditolak',
    },
  ] as const,
  ticketAutoCloseDays: 3,
  ticketAreas: [
    {
      code: 'KAMAR',
      label: 'Kamar saya',
    },
    {
      code: 'LORONG',
      label: 'Lorong',
    },
    {
      code: 'DAPUR',
      label: 'Dapur',
    },
    {
      code: 'PARKIR',
      label: 'Parkir',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
    },
  ] as const,
  ticketLinkPerDay: 5, // not read by this edition
  ticketCostModes: [
    {
      code: 'GEDUNG',
      label: 'Biaya gedung (pengeluaran)',
    },
    {
      code: 'PENGHUNI',
      label: 'Ditagihkan ke penghuni',
    },
  ] as const,
  announcementTargets: [
    {
      code: 'ALL',
      label: 'Semua penghuni',
    },
    {
      code: 'BUILDING',
      label: 'Satu gedung',
    },
    {
      code: 'FLOOR',
      label: 'Lantai tertentu',
    },
    {
      code: 'UNITS',
      label: 'Kamar tertentu',
    },
  ] as const,
  announcementEndsHours: {
    INFO: 168,
    PENTING: 72,
    DARURAT: 24,
  },
  ackStates: [
    {
      code: 'HELP',
      label: 'Butuh bantuan',
    },
    {
      code: 'NONE',
      label: 'Belum menjawab',
    },
    {
      code: 'PARTIAL',
      label: 'Sebagian menjawab',
    },
    {
      code: 'SAFE',
      label: 'Aman',
    },
    {
      code: 'OPENED',
      label: 'Sudah dibuka',
    },
  ] as const,
  emergencyDisclaimer:
    'Fitur ini membantu kabar. Aplikasi tidak menggantikan alarm kebakaran, APAR, atau prosedur keselamatan gedung.',
  announceOfflineNote: 'Kabar ke tautan dan web push terkirim saat HP mendapat sinyal.',
  packageKinds: [
    {
      code: 'MAKANAN',
      label: 'Makanan',
      icon: 'restaurant',
    },
    {
      code: 'MINUMAN',
      label: 'Minuman',
      icon: 'local_cafe',
    },
    {
      code: 'BARANG',
      label: 'Barang',
      icon: 'inventory_2',
    },
    {
      code: 'DOKUMEN',
      label: 'Dokumen',
      icon: 'description',
    },
  ] as const,
  couriers: [
    'JNE',
    'J&T',
    'SiCepat',
    'SPX/Shopee',
    'AnterAja',
    'Pos Indonesia',
    'GoSend/Grab',
    'ShopeeFood',
    'Lainnya',
  ],
  packageStatuses: [
    {
      code: 'MENUNGGU',
      label: 'Menunggu diambil',
    },
    {
      code: 'TERKUNCI',
      label: 'Terkunci (kode salah 5 kali)',
    },
    {
      code: 'DIAMBIL',
      label: 'Sudah diambil',
    },
    {
      code: 'DIBUANG',
      label: 'Dibuang',
    },
    {
      code: 'HILANG',
      label: 'Hilang',
    },
  ] as const,
  packageCodModes: [
    {
      code: 'HUBUNGI',
      label: 'Hubungi penghuni dulu, jangan ditalangi',
    },
    {
      code: 'TAGIHAN',
      label: 'Ditalangi, masuk tagihan berikutnya',
    },
    {
      code: 'LANGSUNG',
      label: 'Ditalangi, dibayar saat diambil',
    },
  ] as const,
  packageEvents: [
    {
      code: 'MASUK',
      label: 'Diterima dari kurir',
    },
    {
      code: 'UBAH_PENERIMA',
      label: 'Penerima diubah',
    },
    {
      code: 'KODE_SALAH',
      label: 'Kode salah',
    },
    {
      code: 'TERKUNCI',
      label: 'Terkunci',
    },
    {
      code: 'BUKA_KUNCI',
      label: 'Kunci dibuka',
    },
    {
      code: 'DIAMBIL',
      label: 'Diambil',
    },
    {
      code: 'DIBUANG',
      label: 'Dibuang',
    },
    {
      code: 'PENGINGAT',
      label: 'Pengingat dikirim',
    },
    {
      code: 'KLAIM',
      label: 'Penghuni bilang paket tidak ada',
    },
    {
      code: 'KLAIM_SELESAI',
      label: 'Klaim selesai',
    },
  ] as const,
  packageClaimResults: [
    {
      code: 'DITEMUKAN',
      label: 'Ditemukan',
    },
    {
      code: 'TERTUKAR',
      label: 'Tertukar, pindah ke penerima yang benar',
    },
    {
      code: 'HILANG',
      label: 'Hilang',
    },
  ] as const,
  packageCodLine: 'Talangan COD paket {nomor}',
  packagePhotoDays: 30,
  packageCodeTries: 5,
  facilityStatuses: [
    {
      code: 'NORMAL',
      label: 'Normal',
    },
    {
      code: 'HABIS',
      label: 'Habis',
    },
    {
      code: 'RUSAK',
      label: 'Rusak',
    },
    {
      code: 'PERLU_CEK',
      label: 'Perlu dicek',
    },
  ] as const,
  facilityEvery: [
    {
      code: 'DAILY',
      label: 'Setiap hari',
    },
    {
      code: 'WEEKLY',
      label: 'Setiap minggu',
    },
    {
      code: 'MONTHLY',
      label: 'Setiap bulan',
    },
    {
      code: 'YEARLY',
      label: 'Setiap tahun',
    },
  ] as const,
  facilityTemplates: [
    {
      kind: 'GAS',
      name: 'Gas LPG dapur bersama',
      stock: {
        inUse: 1,
        spare: 2,
      },
      showOnLink: true,
      tasks: [
        {
          every: 'DAILY',
          title: 'Cek gas & bersih dapur',
          photoRequired: true,
        },
      ],
    },
    {
      kind: 'GALON',
      name: 'Galon air minum',
      stock: {
        inUse: 1,
        spare: 3,
      },
      showOnLink: true,
      tasks: [
        {
          every: 'WEEKLY',
          weekday: 1,
          title: 'Cek stok galon',
          photoRequired: false,
        },
      ],
    },
    {
      kind: 'APAR',
      name: 'APAR (pemadam api)',
      showOnLink: false,
      tasks: [
        {
          every: 'MONTHLY',
          monthDay: 1,
          title: 'Cek tekanan APAR',
          photoRequired: true,
        },
        {
          every: 'YEARLY',
          monthDay: 101,
          title: 'Isi ulang APAR',
          photoRequired: true,
        },
      ],
    },
    {
      kind: 'SAMPAH',
      name: 'Tempat sampah & jadwal angkut',
      showOnLink: false,
      tasks: [
        {
          every: 'WEEKLY',
          weekday: 1,
          title: 'Sampah diangkut',
          photoRequired: false,
        },
      ],
    },
    {
      kind: 'LAMPU',
      name: 'Lampu lorong',
      showOnLink: false,
      tasks: [
        {
          every: 'WEEKLY',
          weekday: 5,
          title: 'Cek lampu lorong',
          photoRequired: false,
        },
      ],
    },
    {
      kind: 'MESIN_CUCI',
      name: 'Mesin cuci bersama',
      showOnLink: true,
      tasks: [
        {
          every: 'MONTHLY',
          monthDay: 15,
          title: 'Bersihkan mesin cuci',
          photoRequired: false,
        },
      ],
    },
    {
      kind: 'POMPA',
      name: 'Pompa & tandon air',
      showOnLink: true,
      tasks: [
        {
          every: 'MONTHLY',
          monthDay: 1,
          title: 'Cek pompa & kuras tandon',
          photoRequired: true,
        },
      ],
    },
    {
      kind: 'WIFI',
      name: 'Router wifi',
      showOnLink: true,
      tasks: [],
    },
    {
      kind: 'CCTV',
      name: 'CCTV',
      showOnLink: false,
      tasks: [
        {
          every: 'WEEKLY',
          weekday: 1,
          title: 'Cek rekaman CCTV',
          photoRequired: false,
        },
      ],
    },
    {
      kind: 'KULKAS',
      name: 'Kulkas bersama',
      showOnLink: false,
      tasks: [
        {
          every: 'WEEKLY',
          weekday: 6,
          title: 'Bersihkan kulkas bersama',
          photoRequired: false,
        },
      ],
    },
  ],
  facilityTaps: [
    {
      code: 'GAS_HABIS',
      label: 'Gas habis',
      icon: 'local_fire_department',
    },
    {
      code: 'GALON_HABIS',
      label: 'Galon habis',
      icon: 'water_full',
    },
    {
      code: 'WIFI_MATI',
      label: 'Wifi mati',
      icon: 'wifi_off',
    },
    {
      code: 'BAU_GAS',
      label: 'Bau gas / gas bocor',
      icon: 'warning',
    },
  ] as const,
  facilityExpirySoonDays: 30,
  survey: {
    riskDays: 60,
    firstAfterDays: 30, // not read by this edition
    faces: [
      {
        score: 1,
        label: 'Sangat tidak nyaman',
      },
      {
        score: 2,
        label: 'Kurang nyaman',
      },
      {
        score: 3,
        label: 'Biasa saja',
      },
      {
        score: 4,
        label: 'Nyaman',
      },
      {
        score: 5,
        label: 'Sangat nyaman',
      },
    ],
    questions: [
      {
        code: 'comfort',
        label: 'Seberapa nyaman tinggal di sini?',
      },
      {
        code: 'stay',
        label: 'Apakah Anda akan memperpanjang kontrak?',
      },
      {
        code: 'note',
        label: 'Ada saran untuk kami? (boleh kosong)',
      },
    ] as const,
    stay: [
      {
        code: 'YA',
        label: 'Ya',
      },
      {
        code: 'MUNGKIN',
        label: 'Mungkin',
      },
      {
        code: 'TIDAK',
        label: 'Tidak',
      },
    ] as const,
  },
  feedbackKinds: [
    {
      code: 'SURVEI',
      label: 'Survei',
    },
    {
      code: 'SARAN',
      label: 'Saran',
    },
    {
      code: 'LEWAT',
      label: 'Survei dilewati',
    },
  ] as const,
  staffJobs: [
    {
      code: 'PENJAGA',
      label: 'Penjaga',
      subtitle: 'Papan kamar, keliling meteran, terima tunai, gangguan, paket, fasilitas',
    },
    {
      code: 'SATPAM',
      label: 'Satpam',
      subtitle: 'Paket masuk & serah terima, cari plat, tamu menginap, DARURAT',
    },
    {
      code: 'TEKNISI',
      label: 'Teknisi',
      subtitle: 'Gangguan yang ditugaskan',
    },
  ] as const,
  announcementLevels: [
    {
      code: 'INFO',
      label: 'Info',
    },
    {
      code: 'PENTING',
      label: 'Penting',
    },
    {
      code: 'DARURAT',
      label: 'DARURAT',
    },
  ] as const,
  announcementTemplates: [
    {
      code: 'KEBAKARAN',
      level: 'DARURAT',
      title: 'Kebakaran',
      body: 'Ada kebakaran di {tempat}. Segera keluar lewat jalur terdekat dan kumpul di {titik_kumpul}. Jangan memakai lift. Tekan "Saya aman" setelah sampai.',
    },
    {
      code: 'BANJIR',
      level: 'DARURAT',
      title: 'Banjir',
      body: 'Air mulai naik di {tempat}. Matikan listrik kamar, bawa barang penting, dan naik ke lantai atas atau ke {titik_kumpul}. Tekan "Saya aman".',
    },
    {
      code: 'GAS_BOCOR',
      level: 'DARURAT',
      title: 'Bau gas',
      body: 'Tercium bau gas di {tempat}. Jangan menyalakan api atau saklar listrik. Buka jendela dan keluar ke {titik_kumpul}. Tekan "Saya aman".',
    },
    {
      code: 'ORANG_MENCURIGAKAN',
      level: 'DARURAT',
      title: 'Orang mencurigakan',
      body: 'Ada orang mencurigakan di sekitar {tempat}. Kunci pintu kamar dan tetap di dalam. Hubungi penjaga bila melihat sesuatu.',
    },
    {
      code: 'AIR_MATI',
      level: 'PENTING',
      title: 'Air mati',
      body: 'Air mati di {tempat} mulai {jam}. Perkiraan menyala lagi {perkiraan}. Mohon simpan air secukupnya.',
    },
    {
      code: 'LISTRIK_MATI',
      level: 'PENTING',
      title: 'Listrik mati',
      body: 'Listrik mati di {tempat} mulai {jam}. Perkiraan menyala lagi {perkiraan}. Cabut alat listrik supaya aman saat listrik menyala.',
    },
  ] as const,
  emergencyNumbers: [
    {
      label: 'Nomor darurat',
      number: '112',
    },
    {
      label: 'Polisi',
      number: '110',
    },
    {
      label: 'Pemadam kebakaran',
      number: '113',
    },
    {
      label: 'Ambulans',
      number: '118',
    },
    {
      label: 'Gawat darurat medis',
      number: '119',
    },
    {
      label: 'Gangguan PLN',
      number: '123',
    },
  ],
  gasSafety: [
    'Jangan menyalakan api, korek, atau saklar listrik.',
    'Tutup katup tabung dan lepas regulator bila aman.',
    'Buka pintu dan jendela.',
    'Keluar dari ruangan, lalu hubungi penjaga.',
  ],
  facilityKinds: [
    {
      code: 'GAS',
      label: 'Gas LPG dapur',
      icon: 'local_fire_department',
    },
    {
      code: 'GALON',
      label: 'Galon air minum',
      icon: 'water_full',
    },
    {
      code: 'APAR',
      label: 'APAR (pemadam api)',
      icon: 'fire_extinguisher',
    },
    {
      code: 'SAMPAH',
      label: 'Tempat sampah',
      icon: 'delete',
    },
    {
      code: 'LAMPU',
      label: 'Lampu area bersama',
      icon: 'lightbulb',
    },
    {
      code: 'MESIN_CUCI',
      label: 'Mesin cuci',
      icon: 'local_laundry_service',
    },
    {
      code: 'POMPA',
      label: 'Pompa air',
      icon: 'water_pump',
    },
    {
      code: 'WIFI',
      label: 'Wifi',
      icon: 'wifi',
    },
    {
      code: 'CCTV',
      label: 'CCTV',
      icon: 'videocam',
    },
    {
      code: 'KULKAS',
      label: 'Kulkas bersama',
      icon: 'kitchen',
    },
    {
      code: 'LAIN',
      label: 'Lainnya',
      icon: 'category',
    },
  ] as const,
  gasCostRules: [
    {
      code: 'TERMASUK',
      label: 'Termasuk sewa',
    },
    {
      code: 'PATUNGAN',
      label: 'Patungan per kamar',
    },
  ] as const,
  comfortDefaults: {
    responseMinutes: {
      DARURAT: 60,
      PENTING: 1440,
      BIASA: 4320,
    },
    categoriesOff: [],
    packageWaitDays: 3,
    foodWaitHours: 2,
    foodKeepHours: 24,
    foodCode: false,
    codAdvance: false,
    gasCostRule: 'TERMASUK',
    staff: {},
    survey: true,
    surveyEveryMonths: 3,
    infoPushPerDay: 3,
    guardPhone: '',
    ownerPhone: '',
    showOwnerPhone: false,
    emergency: {
      assembly: '',
      apar: '',
      firstAid: '',
      exits: '',
      hospital: '',
      photos: {
        assembly: null,
        apar: null,
        firstAid: null,
      },
      numbers: [],
    },
  },
  saleLines: {
    RENT_KOS: 'Sewa kamar kos',
    RENT_UNIT: 'Sewa unit utuh',
    ELECTRICITY: 'Listrik',
    WATER: 'Air',
    FEE: 'Biaya kos',
    ADDON: 'Biaya kos',
    GAS_SHARE: 'Iuran gas bersama',
    COD: 'Talangan COD',
    REPAIR: 'Perbaikan',
    LATE_FEE: 'Denda telat',
    OPENING: 'Tunggakan sebelumnya',
    GUEST: 'Tamu menginap',
    BOOKING_FORFEIT: 'Tanda jadi hangus',
    DEPOSIT_FORFEIT: 'Deposit hangus',
    DAMAGE: 'Ganti rugi',
  },
  defaults: {
    dueRule: 'FOLLOW_START',
    fixedDay: 1,
    draftDaysBefore: 5,
    prorateIn: true,
    prorateOut: false,
    graceDays: 3,
    lateMode: 'OFF',
    depositMonths: 1,
    bookingDays: 7,
    bookingRule: 'POTONG_SEWA',
    bookingCancel: 'HANGUS',
    noticeDays: 30,
    electricity: 'TOKEN',
    water: 'TERMASUK',
    tokenLeftover: 'TIDAK_DIGANTI',
    ktpCloud: false,
    ktpKeepMonthsAfterLeave: 6,
    linkDeadDaysAfterEnd: 60,
    showBillToAll: false,
    madeWith: true,
  },
  waTexts: {
    booking:
      'Halo {nama}, tanda jadi kamar {kamar} sebesar {total} sudah kami terima. Kamar kami simpan sampai {jatuh_tempo}. Bila batal, tanda jadi hangus. Terima kasih.',
    welcome:
      'Selamat datang di kos kami, {nama}. Kamar {kamar}. Tagihan, kuitansi, aturan kos, dan lapor gangguan ada di tautan pribadi ini: {tautan}',
    bill: 'Halo {nama}, tagihan kamar {kamar} periode {periode}:\n{rincian}\nTotal {total}, jatuh tempo {jatuh_tempo}.\nBayar ke {rekening}. Rincian dan kirim bukti: {tautan}',
    billUpdated:
      'Halo {nama}, tagihan kamar {kamar} periode {periode} kami perbarui:\n{rincian}\nTotal {total}. Rincian: {tautan}',
    reminderBefore:
      'Halo {nama}, pengingat tagihan kamar {kamar} periode {periode} sebesar {sisa} jatuh tempo {jatuh_tempo}. Rincian: {tautan}',
    reminderDue:
      'Halo {nama}, hari ini jatuh tempo tagihan kamar {kamar} periode {periode} sebesar {sisa}. Bayar ke {rekening}. Rincian: {tautan}',
    reminderLate:
      'Halo {nama}, tagihan kamar {kamar} periode {periode} sebesar {sisa} belum kami terima. {denda} Bila sudah bayar, kirim bukti lewat {tautan}. Terima kasih.',
    receipt:
      'Terima kasih {nama}, pembayaran kamar {kamar} periode {periode} sebesar {total} sudah kami terima. Sisa tagihan {sisa}. Kuitansi: {tautan}',
    proofRejected:
      'Halo {nama}, bukti transfer untuk kamar {kamar} belum bisa kami cocokkan dengan mutasi rekening. Mohon cek lagi atau hubungi kami.',
    leaseEnding:
      'Halo {nama}, kontrak kamar {kamar} berakhir {jatuh_tempo}. Mau diperpanjang? Balas pesan ini atau pilih di {tautan}',
    renewed: 'Halo {nama}, perpanjangan kontrak kamar {kamar} sudah kami catat. Rincian: {tautan}',
    moveOutCheck:
      'Halo {nama}, cek kondisi kamar {kamar} sebelum keluar kami jadwalkan {jatuh_tempo}. Mohon kamar sudah kosong saat cek.',
    moveOutSum:
      'Halo {nama}, rincian hitung keluar kamar {kamar}:\n{rincian}\nDeposit kembali {total}. Mohon dicek dan disetujui di {tautan}',
    depositReturned:
      'Halo {nama}, uang jaminan kamar {kamar} sebesar {total} sudah kami kembalikan. Terima kasih sudah tinggal di kos kami.',
    token:
      'Halo {nama}, token listrik kamar {kamar} (nomor meter {nomor_meter}) sepertinya hampir habis. Silakan isi token supaya listrik tidak padam.',
    packageIn: 'Halo {nama}, ada paket untuk kamar {kamar}. Ambil di pos dengan kode {kode}.',
    packageFood:
      'Halo {nama}, pesanan makanan untuk kamar {kamar} sudah di pos satpam. Silakan segera diambil.',
    packageOld:
      'Halo {nama}, paket untuk kamar {kamar} sudah menunggu beberapa hari. Mohon segera diambil dengan kode {kode}.',
    ticketReceived:
      'Halo {nama}, laporan gangguan kamar {kamar} sudah kami terima. Status bisa dilihat di {tautan}',
    ticketWorking: 'Halo {nama}, gangguan kamar {kamar} sedang dikerjakan. Status: {tautan}',
    ticketDone:
      'Halo {nama}, gangguan kamar {kamar} sudah selesai dikerjakan. Mohon cek dan tekan "Sudah beres" di {tautan}',
    technicianTask: 'Tugas perbaikan kamar {kamar}: {rincian}. Hubungi penjaga saat tiba.',
    emergencyNext:
      'Halo {nama}, ada DARURAT di kos: {rincian}. Mohon tekan "Saya aman" di {tautan} atau balas WA ini.',
    announcement: '{rincian}',
    emergency: 'DARURAT: {rincian}\nTekan "Saya aman" di tautan masing-masing.',
  },
  templateDisclaimer:
    'Ini templat. Isi perjanjian tanggung jawab pemilik kos. Bila ragu, tanyakan ke ahli hukum.',
  stampNote: 'Tempel meterai Rp10.000 di sini',
  madeWith: 'Dibuat dengan Dravio Kos',
  dataConsent:
    'Data penghuni (nama, nomor HP, kontak darurat, dan foto KTP bila diminta) disimpan pemilik kos untuk keperluan sewa dan laporan penghuni kepada RT/RW. Foto KTP dihapus paling lambat 6 bulan sesudah penghuni keluar. Penghuni bisa minta datanya dihapus sesudah keluar dan semua kewajiban selesai.',
  ktpWatermark: 'Hanya untuk {kos}, {tanggal}',
  leaseTemplates: {
    KOS: {
      title: 'SURAT PERJANJIAN SEWA KAMAR KOS',
      lines: [
        'Nomor kontrak: {nomor_kontrak}',
        '',
        'Pada tanggal {tanggal}, kami yang bertanda tangan di bawah ini:',
        '',
        'PEMILIK: {nama_pemilik}',
        'Kos: {nama_kos}',
        'Alamat: {alamat_kos}',
        'No. HP: {hp_pemilik}',
        '',
        'PENYEWA: {nama}',
        'No. HP: {hp}',
        'No. KTP: {no_ktp_samar}',
        '',
        'sepakat atas sewa-menyewa dengan ketentuan berikut.',
        '',
        'Pasal 1. Kamar yang disewa',
        'PEMILIK menyewakan kamar {kamar} ({jenis_kamar}) kepada PENYEWA.',
        'Fasilitas: {fasilitas}.',
        'Penghuni tambahan: {penghuni_tambahan}.',
        '',
        'Pasal 2. Lama sewa',
        'Lama sewa: {lama_sewa}, mulai {tanggal_mulai}.',
        'Sewa berlaku sampai {tanggal_selesai}.',
        '',
        'Pasal 3. Harga sewa dan cara bayar',
        'Harga sewa {harga_sewa} per {periode_bayar}, dibayar di muka.',
        'Jatuh tempo: {jatuh_tempo}.',
        '{listrik}.',
        '{air}.',
        'Biaya lain per bulan: {biaya_lain}.',
        'Kendaraan yang diparkir: {kendaraan}.',
        'Bayar tunai atau transfer ke {rekening}.',
        '',
        'Pasal 4. Keterlambatan',
        'Masa tenggang {tenggang} hari sesudah jatuh tempo.',
        'Denda telat sesudah masa tenggang: {denda}.',
        '',
        'Pasal 5. Tanda jadi dan uang jaminan (deposit)',
        'Tanda jadi yang sudah diterima: {tanda_jadi}.',
        'Tanda jadi {aturan_tanda_jadi}.',
        'Uang jaminan (deposit): {deposit}.',
        'Deposit dikembalikan sesudah PENYEWA keluar, dikurangi tagihan dan kerusakan.',
        '',
        'Pasal 6. Cek kondisi kamar',
        'Kedua pihak mengecek kondisi kamar saat masuk dan saat keluar.',
        'Kerusakan di luar pemakaian wajar diganti PENYEWA.',
        '',
        'Pasal 7. Aturan kos',
        'PENYEWA, penghuni tambahan, dan tamunya mematuhi aturan berikut:',
        '{aturan_kos}',
        '',
        'Pasal 8. Berhenti sebelum waktunya',
        'Pihak yang ingin berhenti memberi tahu paling lambat {pemberitahuan_berhenti} hari sebelumnya.',
        'Tagihan sampai hari keluar tetap dibayar PENYEWA.',
        '',
        'Pasal 9. Perawatan dan gangguan',
        'PENYEWA menjaga kebersihan dan segera melaporkan kerusakan.',
        'PEMILIK memperbaiki kerusakan yang bukan akibat kelalaian PENYEWA.',
        '',
        'Pasal 10. Data pribadi',
        'Data PENYEWA dipakai untuk keperluan sewa dan laporan penghuni kepada RT/RW.',
        'PENYEWA boleh meminta datanya dihapus sesudah keluar dan semua kewajiban selesai.',
        '',
        'Pasal 11. Penyelesaian perselisihan',
        'Perselisihan diselesaikan dengan musyawarah.',
        'Bila tidak tercapai, perselisihan dibawa ke pengadilan negeri setempat.',
        '',
        'Dibuat di {kota}, {tanggal}, dalam dua rangkap yang sama kekuatannya.',
      ],
    },
    UNIT: {
      title: 'SURAT PERJANJIAN SEWA {jenis_unit}',
      lines: [
        'Nomor kontrak: {nomor_kontrak}',
        '',
        'Pada tanggal {tanggal}, kami yang bertanda tangan di bawah ini:',
        '',
        'PEMILIK: {nama_pemilik}',
        'Usaha: {nama_kos}',
        'Alamat: {alamat_kos}',
        'No. HP: {hp_pemilik}',
        '',
        'PENYEWA: {nama}',
        'No. HP: {hp}',
        'No. KTP: {no_ktp_samar}',
        '',
        'sepakat atas sewa-menyewa dengan ketentuan berikut.',
        '',
        'Pasal 1. Unit yang disewa',
        'PEMILIK menyewakan {kamar} secara utuh kepada PENYEWA.',
        'Fasilitas: {fasilitas}.',
        'Penghuni tambahan: {penghuni_tambahan}.',
        '',
        'Pasal 2. Lama sewa',
        'Lama sewa: {lama_sewa}, mulai {tanggal_mulai}.',
        'Sewa berlaku sampai {tanggal_selesai}.',
        '',
        'Pasal 3. Harga sewa dan cara bayar',
        'Harga sewa {harga_sewa} per {periode_bayar}, dibayar di muka.',
        'Jatuh tempo: {jatuh_tempo}.',
        '{listrik}.',
        '{air}.',
        'Biaya lain per bulan: {biaya_lain}.',
        'Kendaraan yang diparkir: {kendaraan}.',
        'Bayar tunai atau transfer ke {rekening}.',
        '',
        'Pasal 4. Keterlambatan',
        'Masa tenggang {tenggang} hari sesudah jatuh tempo.',
        'Denda telat sesudah masa tenggang: {denda}.',
        '',
        'Pasal 5. Tanda jadi dan uang jaminan (deposit)',
        'Tanda jadi yang sudah diterima: {tanda_jadi}.',
        'Tanda jadi {aturan_tanda_jadi}.',
        'Uang jaminan (deposit): {deposit}.',
        'Deposit dikembalikan sesudah PENYEWA keluar, dikurangi tagihan dan kerusakan.',
        '',
        'Pasal 6. Cek kondisi unit',
        'Kedua pihak mengecek kondisi unit saat masuk dan saat keluar.',
        'Kerusakan di luar pemakaian wajar diganti PENYEWA.',
        '',
        'Pasal 7. Aturan',
        'PENYEWA, penghuni tambahan, dan tamunya mematuhi aturan berikut:',
        '{aturan_kos}',
        '',
        'Pasal 8. Berhenti sebelum waktunya',
        'Pihak yang ingin berhenti memberi tahu paling lambat {pemberitahuan_berhenti} hari sebelumnya.',
        'Tagihan sampai hari keluar tetap dibayar PENYEWA.',
        '',
        'Pasal 9. Perawatan',
        'PENYEWA menjaga kebersihan dan segera melaporkan kerusakan.',
        'PEMILIK memperbaiki kerusakan yang bukan akibat kelalaian PENYEWA.',
        '',
        'Pasal 10. Data pribadi',
        'Data PENYEWA dipakai untuk keperluan sewa dan laporan penghuni kepada RT/RW.',
        'PENYEWA boleh meminta datanya dihapus sesudah keluar dan semua kewajiban selesai.',
        '',
        'Pasal 11. Penyelesaian perselisihan',
        'Perselisihan diselesaikan dengan musyawarah.',
        'Bila tidak tercapai, perselisihan dibawa ke pengadilan negeri setempat.',
        '',
        'Dibuat di {kota}, {tanggal}, dalam dua rangkap yang sama kekuatannya.',
      ],
    },
  },
  /**
   * These three say which rows the tenants' pages are made of. Nothing reads them: a phone shares the
   * whole house or nothing, as a cloud that knew only these would undo what a restored copy lacks.
   */
  linkTables: [
    'locations',
    'kos_unit_types',
    'kos_units',
    'kos_leases',
    'kos_lease_occupants',
    'customers',
    'bill_invoices',
    'bill_invoice_lines',
    'bill_payments',
    'kos_tickets',
    'kos_ticket_logs',
    'kos_announcements',
    'kos_photos',
    'settings',
    'kos_guest_stays',
  ] satisfies ContractTableName[],
  linkServerTables: [
    'kos_link_requests',
    'kos_announcement_acks',
    'kos_feedback',
  ] satisfies ContractTableName[],
  linkSettingKeys: ['kos', 'kos_comfort'],
  vacancyDefaults: {
    enabled: true,
    show_codes: true,
    show_price: true,
    show_soon: true,
    hidden_unit_ids: [],
    full_address: false,
    show_occupancy: false,
  },
  linkRequestKinds: [
    {
      code: 'BUKTI',
      label: 'Bukti transfer',
    },
    {
      code: 'SETUJU',
      label: 'Persetujuan',
    },
    {
      code: 'PERPANJANG',
      label: 'Minta perpanjang',
    },
    {
      code: 'KELUAR',
      label: 'Rencana keluar',
    },
    {
      code: 'TOKEN_HABIS',
      label: 'Token hampir habis',
    },
    {
      code: 'GANGGUAN',
      label: 'Lapor gangguan',
    },
    {
      code: 'BERES',
      label: 'Sudah beres',
    },
    {
      code: 'BUKA_LAGI',
      label: 'Buka lagi',
    },
    {
      code: 'KLAIM_PAKET',
      label: 'Paket saya tidak ada',
    },
    {
      code: 'TAMU',
      label: 'Tamu menginap',
    },
  ] as const,
  pushTypes: [
    'kos_ticket',
    'kos_ticket_assigned',
    'kos_gas',
    'kos_ticket_due',
    'kos_emergency',
    'kos_proof',
    'kos_answer',
    'kos_request',
    'kos_account',
    'kos_package',
    'kos_facility',
    'kos_guest',
    'kos_guard_task',
    'kos_wali',
  ],
  cash: {
    autoCashDefault: true,
    remindDays: 3,
    autoNote: 'Dibuka otomatis',
    autoCloseNote: 'Ditutup otomatis, uang tidak dihitung',
    word: 'Kas saya',
  },
}
