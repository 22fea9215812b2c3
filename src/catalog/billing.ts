/** Bills: kinds of lines, ways to pay, late fees, and how each is called. */
export const billing = {
  setting: 'billing',
  apps: [
    {
      code: 'KOS',
      label: 'Kos',
    },
  ] as const,
  lineKinds: [
    {
      code: 'OPENING',
      label: 'Tunggakan sebelumnya',
      allocOrder: 0,
    },
    {
      code: 'RENT',
      label: 'Sewa',
      allocOrder: 1,
    },
    {
      code: 'ELECTRICITY',
      label: 'Listrik',
      allocOrder: 2,
    },
    {
      code: 'WATER',
      label: 'Air',
      allocOrder: 3,
    },
    {
      code: 'FEE',
      label: 'Biaya lain',
      allocOrder: 4,
    },
    {
      code: 'ADDON',
      label: 'Alat tambahan',
      allocOrder: 4,
    },
    {
      code: 'GAS_SHARE',
      label: 'Iuran gas bersama',
      allocOrder: 4,
    },
    {
      code: 'DONATION',
      label: 'Sumbangan',
      allocOrder: 4,
    },
    {
      code: 'COD',
      label: 'Talangan COD',
      allocOrder: 5,
    },
    {
      code: 'REPAIR',
      label: 'Perbaikan',
      allocOrder: 5,
    },
    {
      code: 'LATE_FEE',
      label: 'Denda telat',
      allocOrder: 6,
    },
    {
      code: 'DISCOUNT',
      label: 'Potongan',
      allocOrder: -1,
    },
    {
      code: 'CORRECTION',
      label: 'Koreksi',
      allocOrder: -1,
    },
  ] as const,
  invoiceStatuses: [
    {
      code: 'DRAFT',
      label: 'Draf',
    },
    {
      code: 'WAITING_METER',
      label: 'Menunggu meteran',
    },
    {
      code: 'READY',
      label: 'Siap terbit',
    },
    {
      code: 'ISSUED',
      label: 'Belum bayar',
    },
    {
      code: 'PART',
      label: 'Bayar sebagian',
    },
    {
      code: 'PAID',
      label: 'Lunas',
    },
    {
      code: 'VOID',
      label: 'Dibatalkan',
    },
  ] as const,
  paymentMethods: [
    {
      code: 'CASH',
      label: 'Tunai',
      saleMethod: 'CASH',
    },
    {
      code: 'TRANSFER',
      label: 'Transfer',
      saleMethod: 'TRANSFER',
    },
    {
      code: 'QRIS',
      label: 'QRIS',
      saleMethod: 'QRIS_STATIC',
    },
    {
      code: 'SALDO',
      label: 'Saldo',
      saleMethod: 'STORE_CREDIT',
    },
    {
      code: 'DEPOSIT',
      label: 'Dari uang jaminan',
      saleMethod: 'STORE_CREDIT',
    },
  ] as const,
  lateModes: [
    {
      code: 'OFF',
      label: 'Tanpa denda',
    },
    {
      code: 'PER_DAY',
      label: 'Per hari telat',
    },
    {
      code: 'ONCE',
      label: 'Sekali saat telat',
    },
    {
      code: 'PERCENT',
      label: 'Persen dari tagihan',
    },
  ] as const,
  dueRules: [
    {
      code: 'FOLLOW_START',
      label: 'Ikut tanggal masuk',
    },
    {
      code: 'FIXED_DAY',
      label: 'Tanggal tetap (serentak)',
    },
  ] as const,
  // Not read by this edition: `defaultSettings` counts.
  reminderSteps: [-3, 0, 1, 7],
  leaseEndReminderDays: 30,
  reminderKinds: [
    {
      code: 'KOS_BILL',
      label: 'Pengingat tagihan',
    },
    {
      code: 'KOS_LEASE_END',
      label: 'Kontrak akan habis',
    },
  ] as const,
  receipt: {
    prefix: 'KWT',
    stampDutyThresholdIdr: 5000000,
    stampDutyNote: 'Untuk nilai di atas Rp5 juta, tempelkan meterai Rp10.000 pada kuitansi cetak.',
    madeWith: 'Dibuat dengan Dravio Kos',
  },
  duplicateHours: 24, // not read by this edition
  defaultTerms: {
    due: {
      rule: 'FOLLOW_START',
      day: 1,
      draft_days_before: 5,
    },
    grace_days: 3,
    late: {
      mode: 'OFF',
      amount_idr: 0,
      bps: 0,
      cap_idr: 0,
    },
    late_suggested: {
      mode: 'PER_DAY',
      amount_idr: 10000,
      bps: 0,
      cap_idr: 100000,
    },
  },
  defaultSettings: {
    reminderSteps: [-3, 0, 1, 7],
    leaseEndReminderDays: 30,
    receiptFooter: '',
    stampDutyThresholdIdr: 5000000,
  },
  feeCycleMonths: [1, 2, 3, 4, 6, 12], // not read by this edition
  reliefModes: [
    {
      code: 'FREE',
      label: 'Gratis',
    },
    {
      code: 'AMOUNT',
      label: 'Potongan rupiah',
    },
    {
      code: 'PERCENT',
      label: 'Potongan persen',
    },
  ] as const,
  prepayMaxMonths: 12, // not read by this edition
}
