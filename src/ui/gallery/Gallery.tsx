/*
 * Draws the shared components on one page from fixed sample data, grouped under headings by
 * `Section`. The inputs are controlled by state in `Component`, which lasts as long as the page is
 * mounted. Tiles and cards get a handler that does nothing, while the answer buttons open the real
 * snackbars and dialogs, whose result is at most shown and never stored. The sample receipt is the
 * exception that goes to the core, through its printer. Samples are picked to show variants side
 * by side, so a status or category added elsewhere has to be added to the lists here to be seen.
 */
import BedOutlined from '@mui/icons-material/BedOutlined'
import EventOutlined from '@mui/icons-material/EventOutlined'
import Payments from '@mui/icons-material/Payments'
import People from '@mui/icons-material/People'
import Sell from '@mui/icons-material/Sell'
import Settings from '@mui/icons-material/Settings'
import { Box, Button, Card, Switch, TextField } from '@mui/material'
import { useColorScheme } from '@mui/material/styles'
import { type ReactNode, useState } from 'react'
import { AppError } from '../../values/app-error'
import { AddButton } from '../AddButton'
import { askConfirmation } from '../confirm'
import { HomeStatTile, HomeTileGrid } from '../home-tiles'
import { InvoiceCard } from '../InvoiceCard'
import { DateFieldTile, MoneyField, MoneyFigureCard, TimeField } from '../inputs'
import { EmptyMessage, ErrorMessage, LoadingMessage } from '../Loaded'
import { OptionChips } from '../OptionChips'
import { Page } from '../Page'
import { ReceiptDeliveryButtons } from '../ReceiptDeliveryButtons'
import { KeyValueRow, ListSectionHeading, PaddedSectionTitle, RemovableKeyValueRow } from '../rows'
import { StatusChip, serviceOrderStatusColor } from '../StatusChip'
import { askCode } from '../scan/ask-code'
import { askSignature } from '../signature/ask-signature'
import { showErrorSnack, showSnack } from '../snackbar'
import { GalleryTimeline } from './GalleryTimeline'

/**
 * Fills the click handlers that the components require, so that a tap shows the press effect and
 * changes nothing else.
 */
const nothing = () => {}

/** Every shared component at once, to look at while changing them. */
export function Component() {
  // The mode can also be "system", or undefined before it is known. The switch is on for an
  // explicit "dark" alone, so it stands off on a dark phone that follows its system. Using it sets
  // "dark" or "light" for the whole app, not just for this page.
  const { mode, setMode } = useColorScheme()
  // Shared by the money field and the figure card below it: an amount typed in the one shows in
  // the other at once, which lets both ways of writing it be compared.
  const [amount, setAmount] = useState(1250000)
  // A plain day without time or zone, in the order year, month, day, as the date tile takes it and
  // hands it back.
  const [day, setDay] = useState('2026-03-05')
  const [time, setTime] = useState('08:30')
  // Holds the value of an option and not its label, so it must start as one of the values listed
  // at the chips, or none of them matches it.
  const [choice, setChoice] = useState('KOS')
  return (
    <Page
      title="Galeri komponen"
      width={760}
      actions={
        <Switch
          checked={mode === 'dark'}
          onChange={(_, dark) => setMode(dark ? 'dark' : 'light')}
          slotProps={{ input: { 'aria-label': 'Gelap' } }}
        />
      }
      floating={<AddButton label="Tambah kamar" to="/kamar/tambah" testId="gallery-add" />}
    >
      <Section title="Ubin beranda">
        <HomeTileGrid
          entries={[
            { icon: BedOutlined, label: 'Papan kamar', category: 'operational', badge: '3' },
            { icon: Payments, label: 'Tagihan', category: 'money' },
            { icon: People, label: 'Calon penghuni baru', category: 'people' },
            { icon: Sell, label: 'Jenis kamar', category: 'catalog' },
            { icon: Settings, label: 'Pengaturan', category: 'settings' },
          ].map((entry) => ({
            ...entry,
            category: entry.category as 'money',
            onClick: nothing,
            testId: entry.label,
          }))}
        />
        <HomeStatTile icon={BedOutlined} label="Kamar kosong" value="4" onClick={nothing} />
        <HomeStatTile
          icon={Payments}
          label="Tunggakan"
          value="Rp2.400.000"
          onClick={nothing}
          highlighted
        />
      </Section>
      <Section title="Baris">
        <ListSectionHeading>Lantai 1</ListSectionHeading>
        <KeyValueRow label="Sewa Maret 2026" value="Rp1.250.000" />
        <RemovableKeyValueRow label="Parkir motor" value="Rp50.000" onRemove={nothing} />
        <KeyValueRow label="Total" value="Rp1.300.000" strong />
        <KeyValueRow label="Sisa" value="-Rp5.000" color="error" />
        <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
          {['RECEIVED', 'IN_PROGRESS', 'READY', 'PICKED_UP', 'CANCELLED'].map((status) => (
            <StatusChip key={status} label={status} color={serviceOrderStatusColor(status)} />
          ))}
        </Box>
      </Section>
      <Section title="Tagihan">
        {['READY', 'WAITING', 'CHECK', 'ISSUED', 'SENT', 'PART', 'PAID', 'PREPAID', 'VOID'].map(
          (status) => (
            <InvoiceCard
              key={status}
              title="Kamar 101 · Sari Dewi"
              subtitle="Maret 2026"
              status={status}
              statusLabel={status}
              amountText="Rp1.250.000"
              onClick={nothing}
              {...(status === 'PART' && {
                secondAmountText: 'Sisa Rp250.000',
                lateText: 'Telat 3 hari',
                warnings: ['Meteran belum dicatat'],
              })}
            />
          ),
        )}
        <ReceiptDeliveryButtons
          paymentId="gallery"
          onChat={nothing}
          deliver={(core) => () => core.printer.shareSampleReceipt('PDF')}
        />
      </Section>
      <Section title="Isian">
        <TextField label="Nama" defaultValue="Sari Dewi" helperText="Nama sesuai KTP" />
        <TextField label="No. HP" error helperText="No. HP tidak valid" />
        <MoneyField label="Harga per bulan" value={amount} onChange={setAmount} />
        <MoneyFigureCard label="Harga per bulan" amount={amount} />
        <DateFieldTile icon={EventOutlined} label="Mulai sewa" day={day} onChange={setDay} />
        <TimeField label="Buka" value={time} onChange={setTime} />
        <OptionChips
          options={[
            { value: 'KOS', label: 'Kos' },
            { value: 'UNIT_UTUH', label: 'Unit utuh' },
          ]}
          value={choice}
          onChange={setChoice}
        />
      </Section>
      <Section title="Lini waktu">
        <GalleryTimeline />
      </Section>
      <Section title="Jawaban">
        <Button variant="outlined" onClick={() => showSnack('Kamar 101 disimpan')}>
          Berhasil
        </Button>
        <Button
          variant="outlined"
          onClick={() =>
            showErrorSnack(new AppError('PRINT_FAILED', 'Printer tidak menjawab', 'sambung: 8 s'))
          }
        >
          Gagal dengan detail
        </Button>
        <Button
          variant="outlined"
          onClick={() =>
            askConfirmation({
              title: 'Hapus kamar 101?',
              text: 'Kamar tanpa riwayat kontrak dihapus untuk selamanya.',
              yes: 'Hapus',
            })
          }
        >
          Pertanyaan
        </Button>
        <SignatureSample />
        <Button variant="outlined" onClick={scan}>
          Pindai kode
        </Button>
      </Section>
      <Section title="Keadaan">
        <Card>
          <LoadingMessage />
        </Card>
        <Card>
          <ErrorMessage error={new AppError('X', 'Kamar tidak ditemukan')} onRetry={nothing} />
        </Card>
        <Card>
          <EmptyMessage>Belum ada kamar.</EmptyMessage>
        </Card>
      </Section>
    </Page>
  )
}

/**
 * Stands outside of the component because it needs none of its state: the code that was read goes
 * straight to a snackbar.
 */
async function scan() {
  const code = await askCode({ title: 'Pindai stiker kendaraan', formats: ['qr_code'] })
  // An empty answer, as when no code was read, passes without a message.
  if (code) showSnack(code)
}

/**
 * Has a component of its own so that a new signature redraws this sample and not the whole gallery
 * with its long timeline.
 */
function SignatureSample() {
  // The address of the picture for the image below; while it is empty, no image is drawn, since an
  // `img` without a source would show as broken.
  const [picture, setPicture] = useState('')
  const ask = async () => {
    // Waits until the dialog is answered. The name and statement are samples, and what comes back
    // holds the name and the picture as bytes.
    const signed = await askSignature({
      title: 'Tanda tangan pengambil',
      statement: 'Paket PKT-0012 diambil oleh Sari Dewi.',
      name: 'Sari Dewi',
    })
    // Without a signature the picture of an earlier one stays on the page.
    if (!signed) return
    showSnack(signed.name)
    // An `img` needs an address, so the bytes are wrapped in a blob that gets one within this
    // page. The cast only satisfies the type of `Blob`, which wants bytes over a plain
    // `ArrayBuffer`; it converts nothing when it runs.
    setPicture(URL.createObjectURL(new Blob([signed.png as Uint8Array<ArrayBuffer>])))
  }
  return (
    <>
      <Button variant="outlined" onClick={ask}>
        Tanda tangan
      </Button>
      {picture && <img src={picture} alt="Tanda tangan" width="100%" />}
    </>
  )
}

/**
 * Being a constant, it can't be used before this line has run. `Component` stands above it but
 * reads it only while drawing, which happens after the module has loaded; a call at module level
 * further up would throw.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <PaddedSectionTitle>{title}</PaddedSectionTitle>
    <Box sx={{ display: 'grid', gap: 1.5 }}>{children}</Box>
  </>
)
