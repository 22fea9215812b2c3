/*
 * Lists the vehicles with their stickers and offers to print them in one PDF, either the missing
 * ones or all. A view without a value is taken as a lacking right to print, while a view without
 * rows gets a message of its own. Once the list is there, duplicate stickers are cleared in the
 * background. What concerns a single vehicle is left to the menu in its row.
 */
import DirectionsCarOutlined from '@mui/icons-material/DirectionsCarOutlined'
import LockOutlined from '@mui/icons-material/LockOutlined'
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import TwoWheelerOutlined from '@mui/icons-material/TwoWheelerOutlined'
import { Box, Button, Card, Stack, Typography } from '@mui/material'
import { useEffect } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { useCore, useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { VirtualList } from '../../../ui/VirtualList'
import type { StickerView } from '../sticker-list'
import { StickerMenu } from './StickerMenu'
import { useStickerSheet } from './sticker-sheet-action'

/**
 * The router takes the screen from a lazy module by this export name, so it can't be renamed on
 * its own.
 */
export function Component() {
  const view = useCore((core) => core.gateStickers.view)
  return (
    <Page title={gateTexts.stickerPrint}>
      <Loaded from={view}>
        {(stickers) =>
          stickers ? (
            <Stickers {...stickers} />
          ) : (
            <EmptyMessage icon={LockOutlined}>
              Izin cetak stiker belum dinyalakan untuk Anda. Minta Pemilik menyalakannya di Jabatan
              petugas.
            </EmptyMessage>
          )
        }
      </Loaded>
    </Page>
  )
}

/**
 * The virtual list is told a height of 72 for each row, so a change to the layout of a row has to
 * keep to it or change it as well.
 */
function Stickers({ rows, missing }: StickerView) {
  const core = useCoreClient()
  // Runs when the list appears, not on each render, since `core` is its only dependency. It isn't
  // started without a view, thus not for somebody who lacks the right.
  useEffect(() => {
    // The list can be used all the same; a print run does it again and would tell.
    core.gateStickers.removeDuplicates().catch(() => {})
  }, [core])
  return rows.length === 0 ? (
    <EmptyMessage icon={TwoWheelerOutlined}>{gateTexts.stickerNoVehicles}</EmptyMessage>
  ) : (
    <>
      <SheetButtons count={rows.length} missing={missing} />
      <Card>
        <VirtualList
          id="sticker-list"
          items={rows}
          keyOf={({ vehicleId }) => vehicleId}
          height={() => 72}
        >
          {(row) => (
            <Box
              sx={{
                display: 'flex',
                alignItems: 'center',
                pr: 1,
                '.MuiListItem-root': { pr: 0 },
              }}
            >
              <ListRow
                inItem
                icon={row.isCar ? DirectionsCarOutlined : TwoWheelerOutlined}
                title={row.title}
                details={row.details}
                testId={`sticker-${row.plate}`}
              />
              <StickerMenu row={row} />
            </Box>
          )}
        </VirtualList>
      </Card>
    </>
  )
}

/**
 * `count` is the number of all vehicles, with or without a sticker, and `missing` that of those
 * still lacking one. With 12 and 3, the first button offers 3 stickers and the second 12; with 0
 * missing, the first is disabled and says that there is nothing left to do.
 */
function SheetButtons({ count, missing }: { count: number; missing: number }) {
  // One action for both buttons: while either sheet is being made or shared, neither can start
  // another. The empty choice of the second button means all vehicles, so stickers that are
  // lacking are made along with the reprint.
  const sheet = useStickerSheet()
  return (
    <Stack spacing={1.5} sx={{ pb: 2 }}>
      <Typography>
        Kode stiker dibuat saat cetak pertama. Stiker tidak wajib; petugas tetap bisa mencatat dari
        daftar.
      </Typography>
      <Button
        variant="contained"
        startIcon={<PictureAsPdfOutlined />}
        disabled={missing === 0 || sheet.busy}
        onClick={() => sheet.run({ missingOnly: true })}
        data-testid="sticker-print-missing"
      >
        {missing > 0
          ? `Cetak ${missing} stiker yang belum ada (PDF)`
          : 'Semua kendaraan sudah punya stiker'}
      </Button>
      <Button
        variant="outlined"
        startIcon={<PrintOutlined />}
        disabled={sheet.busy}
        onClick={() => sheet.run({})}
        data-testid="sticker-print-all"
      >
        Cetak ulang semua ({count})
      </Button>
      <Typography variant="body2" color="textSecondary">
        PDF A4: motor bulat 5 cm (15 per halaman), mobil 8 x 8 cm (6 per halaman). Thermal:
        58&nbsp;mm.
      </Typography>
    </Stack>
  )
}
