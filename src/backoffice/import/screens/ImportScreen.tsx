/*
 * The entrance to importing: it links to the move from another application and to the guide, and
 * shows a card for each kind of data the core offers. The cards share one import flow, whose pages
 * are laid over this screen once a file has been read and paired. Downloading a template is
 * separate from that flow and handled by the card itself.
 */
import FileDownloadOutlined from '@mui/icons-material/FileDownloadOutlined'
import HelpOutlined from '@mui/icons-material/HelpOutlined'
import MenuBook from '@mui/icons-material/MenuBook'
import UploadFile from '@mui/icons-material/UploadFile'
import { Button, Card, IconButton, Stack, Typography } from '@mui/material'
import { Link } from 'react-router'
import { ActionRow } from '../../../ui/ActionRow'
import { useCore } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { type ImportKind, importKinds } from '../import-kinds'
import { noImportRightText, useImportFlow } from './ImportFlow'

/**
 * Shared by the icon at the top and the button in the text. It opens on customers, the kind the
 * guide also falls back to.
 */
const guide = '/impor/panduan/customers'

export function Component() {
  const offers = useCore((core) => core.dataImport.offers)
  // No callback is given: after a save the pages just close, as there is no step to finish here,
  // unlike in the move from another application.
  const flow = useImportFlow()
  return (
    <Page
      title="Impor data"
      width={720}
      actions={
        <IconButton
          component={Link}
          to={guide}
          title="Panduan impor"
          aria-label="Panduan impor"
          data-testid="import-guide"
        >
          <HelpOutlined />
        </IconButton>
      }
    >
      <Stack spacing={2}>
        <Card>
          <ListRow
            inItem
            title="Pindah dari aplikasi lain"
            details="Ekspor data dari aplikasi lama ke Excel atau CSV, lalu pilih filenya di sini."
            to="/impor/pindah"
            testId="import-migration"
          />
        </Card>
        <Typography>
          Atau isi templat Dravio: bawa data lama sekaligus dari file Excel / CSV.
        </Typography>
        <Typography variant="body2" color="textSecondary" sx={{ whiteSpace: 'pre-wrap' }}>
          {
            '1.\u00a0Unduh templat  2.\u00a0Isi di Excel / Google Sheets  3.\u00a0Pilih file  4.\u00a0Cek pratinjau  5.\u00a0Simpan'
          }
        </Typography>
        <Button
          component={Link}
          to={guide}
          startIcon={<MenuBook />}
          sx={{ alignSelf: 'flex-start' }}
          data-testid="import-guide-button"
        >
          Baca panduan impor
        </Button>
        <Loaded from={offers}>
          {(kinds) =>
            kinds.map((offer) => (
              <KindCard
                key={offer.kind}
                {...offer}
                busy={flow.busy}
                onPick={() => flow.pick({ kind: offer.kind, receivablesOnly: false })}
              />
            ))
          }
        </Loaded>
        <Typography variant="body2" color="textSecondary">
          Impor ulang file yang sama aman: data yang sudah ada diperbarui, tidak dobel, dan saldo
          awal tidak dihitung dua kali. Data tersimpan ikut sinkron ke HP / komputer lain.
        </Typography>
      </Stack>
      {flow.pages}
    </Page>
  )
}

interface KindCardProps {
  kind: ImportKind
  /**
   * Governs the picking of a file alone. The templates and the guide stay open to those without
   * the right.
   */
  mayImport: boolean
  /**
   * Comes from the shared flow, so reading a file for one kind locks the pick button on the other
   * cards too.
   */
  busy: boolean
  onPick: () => void
}

function KindCard({ kind, mayImport, busy, onPick }: KindCardProps) {
  // Each card has its own delivery: while a template is on its way, both template buttons of this
  // card are locked, but not those of the others.
  const template = useDelivery((core) => core.dataImport.template)
  // The texts are looked up by kind, so a kind the core offers must have its entry in
  // `importKinds`.
  const { label, summary } = importKinds[kind]
  // The two template buttons differ only in the format they ask for. The last button opens the
  // guide at this card's kind; a kind missing from `offeredImportKinds` would show the one for
  // customers there.
  return (
    <Card data-testid={`import-kind-${kind}`} sx={{ p: 2, pb: 0.5 }}>
      <Typography component="h2" sx={{ fontWeight: 600 }}>
        {label}
      </Typography>
      <Typography variant="body2" color="textSecondary">
        {summary}
      </Typography>
      {!mayImport && (
        <Typography variant="body2" color="error" sx={{ mt: 1 }}>
          {noImportRightText}
        </Typography>
      )}
      <ActionRow>
        <Button
          variant="contained"
          startIcon={<UploadFile />}
          disabled={!mayImport || busy}
          onClick={onPick}
          data-testid={`import-pick-${kind}`}
        >
          Pilih file
        </Button>
        <Button
          variant="outlined"
          startIcon={<FileDownloadOutlined />}
          disabled={template.busy}
          onClick={() => template.run(kind, 'xlsx')}
          data-testid={`import-template-xlsx-${kind}`}
        >
          Unduh templat Excel
        </Button>
        <Button
          disabled={template.busy}
          onClick={() => template.run(kind, 'csv')}
          data-testid={`import-template-csv-${kind}`}
        >
          Templat CSV
        </Button>
        <Button component={Link} to={`/impor/panduan/${kind}`} data-testid={`import-guide-${kind}`}>
          Kolom & contoh
        </Button>
      </ActionRow>
    </Card>
  )
}
