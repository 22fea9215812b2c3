/*
 * Lists the steps for moving over from another application, and lets each open the import flow
 * with its own task. One flow serves all the steps, so the key of the step last pressed is kept
 * aside until the flow reports a result. Then that step is finished with the number of rows.
 * Closing the pages without saving finishes nothing.
 */
import CheckCircle from '@mui/icons-material/CheckCircle'
import UploadFile from '@mui/icons-material/UploadFile'
import { Button, Card, Stack, Typography } from '@mui/material'
import { useRef } from 'react'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import type { MigrationStepKey, migrationSteps } from '../migration-steps'
import { noImportRightText, useImportFlow } from './ImportFlow'

export function Component() {
  const steps = useCore((core) => core.dataImport.migration)
  const finish = useAction((core) => core.dataImport.finishMigrationStep)
  // A ref and not a state: nothing on the screen is drawn from it, and the callback below must
  // find the latest key whenever the import ends.
  const picked = useRef<MigrationStepKey>(undefined)
  // Hands on `total` and not `created`, so a file that merely updates existing data still counts
  // with its rows.
  const flow = useImportFlow(({ total }) => {
    if (picked.current) finish.run(picked.current, total)
  })
  return (
    <Page title="Pindah dari aplikasi lain" width={720}>
      <Stack spacing={2} data-testid="migration-list">
        <Typography>
          Ekspor data dari aplikasi lama ke Excel atau CSV, lalu pilih filenya di sini.
        </Typography>
        <Typography variant="body2" color="textSecondary">
          Kolom dikenali otomatis. Bila ada yang belum cocok, Anda memasangkannya sendiri sebelum
          pratinjau. Data yang sama tidak tercatat dua kali.
        </Typography>
        <Loaded from={steps}>
          {(all) =>
            all.map((step) => (
              <StepCard
                key={step.key}
                step={step}
                busy={flow.busy}
                onPick={() => {
                  // Must be set before the flow starts, as the callback has no other way to know
                  // the step. A key left behind by a cancelled import does no harm: it is read
                  // after a save only, and the next press overwrites it.
                  picked.current = step.key
                  flow.pick(step.task)
                }}
              />
            ))
          }
        </Loaded>
        <Typography variant="body2" color="textSecondary">
          File dibaca di HP ini saja dan tidak dikirim ke mana pun. Urutan yang disarankan: produk,
          lalu pelanggan, lalu saldo piutang.
        </Typography>
      </Stack>
      {flow.pages}
    </Page>
  )
}

interface StepCardProps {
  /**
   * Derived from what `migrationSteps` returns, so the card follows changes there. The import is
   * for types only and brings in no code.
   */
  step: ReturnType<typeof migrationSteps>[number]
  /**
   * Shared by the cards: while the file of one step is being read, no other step can be started.
   */
  busy: boolean
  onPick: () => void
}

/**
 * A done step stays open to another import; `doneText` only adds the mark and the text and makes
 * the button less prominent. Without the right to import, the button is locked and the reason
 * shown above it.
 */
const StepCard = ({
  step: { key, title, description, doneText, mayImport },
  busy,
  onPick,
}: StepCardProps) => (
  <Card data-testid={`migration-step-${key}`} sx={{ p: 2 }}>
    <Stack direction="row" spacing={1} sx={{ alignItems: 'center' }}>
      <Typography component="h2" sx={{ fontWeight: 600 }}>
        {title}
      </Typography>
      {doneText && <CheckCircle color="success" fontSize="small" titleAccess="Selesai" />}
    </Stack>
    <Typography variant="body2" color="textSecondary">
      {description}
    </Typography>
    {doneText && (
      <Typography
        variant="body2"
        color="success"
        sx={{ mt: 1, fontWeight: 600 }}
        data-testid={`migration-done-${key}`}
      >
        {doneText}
      </Typography>
    )}
    {!mayImport && (
      <Typography variant="body2" color="error" sx={{ mt: 1 }}>
        {noImportRightText}
      </Typography>
    )}
    <Button
      variant={doneText ? 'outlined' : 'contained'}
      startIcon={<UploadFile />}
      disabled={!mayImport || busy}
      onClick={onPick}
      sx={{ mt: 1.5 }}
      data-testid={`migration-pick-${key}`}
    >
      {doneText ? 'Pilih file lagi' : 'Pilih file'}
    </Button>
  </Card>
)
