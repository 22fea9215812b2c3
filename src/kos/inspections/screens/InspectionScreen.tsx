/*
 * Loads one check by the id in the address and lays it out as progress, row cards and closing
 * steps. The loaded page decides which steps exist: filling the rest, finishing, signing, or
 * sending it to the tenant's link. Each step is its own action on the inspections service and is
 * disabled while it runs. Nothing is gathered here for a later save, so the components pass on
 * only ids and what the page gave them.
 */
import Check from '@mui/icons-material/Check'
import ChecklistOutlined from '@mui/icons-material/ChecklistOutlined'
import DoneAll from '@mui/icons-material/DoneAll'
import DrawOutlined from '@mui/icons-material/DrawOutlined'
import LinkOutlined from '@mui/icons-material/LinkOutlined'
import TaskAlt from '@mui/icons-material/TaskAlt'
import { Box, Button, Stack, Typography } from '@mui/material'
import { useParams } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { BottomBar, Page } from '../../../ui/Page'
import { askSignature } from '../../../ui/signature/ask-signature'
import type { InspectionPage } from '../inspection-page'
import { InspectionRowCard } from './InspectionRowCard'

export function Component() {
  const { id = '' } = useParams()
  // Until the data is there, the page has a general title; the contents wait inside Loaded.
  const check = useCore((core) => core.inspections.page, id)
  return (
    <Page title={check.data?.title ?? 'Cek kondisi'} width={720}>
      <Loaded from={check}>{(loaded) => <Inspection check={loaded} />}</Loaded>
    </Page>
  )
}

/** Every tap is stored at once: a check that is broken off goes on where it was. */
function Inspection({ check }: { check: InspectionPage }) {
  // Shared by no other button: while the rest is being filled in, the cards above can still be
  // used.
  const fill = useAction((core) => core.inspections.fillRest)
  return (
    <Stack component="section" sx={{ flex: 1 }}>
      <Progress check={check} />
      <Stack spacing={1.5} sx={{ pb: 3 }}>
        {check.rows.map((row) => (
          <InspectionRowCard key={row.id} row={row} />
        ))}
        {check.fillLabel && (
          <Button
            variant="outlined"
            startIcon={<DoneAll />}
            disabled={fill.busy}
            onClick={() => fill.run(check.id)}
            data-testid="insp-fill"
          >
            {check.fillLabel}
          </Button>
        )}
        {check.signing?.hasLink && <SendToLink checkId={check.id} />}
      </Stack>
      {check.canFinish && <Finish check={check} />}
      {check.signing && <Sign checkId={check.id} signing={check.signing} />}
    </Stack>
  )
}

/**
 * The polite live region has a screen reader announce the progress text when it changes, without
 * interrupting. Remarks serve as their own keys, which relies on their texts being different.
 */
const Progress = ({ check: { isDone, progress, answer, remarks } }: { check: InspectionPage }) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5, pb: 2 }}>
    {isDone ? <TaskAlt color="primary" /> : <ChecklistOutlined color="action" />}
    <div>
      <Typography variant="subtitle1" component="p" aria-live="polite">
        {progress}
      </Typography>
      {answer && (
        <Typography variant="body2" color="textSecondary">
          {answer}
        </Typography>
      )}
      {remarks.map((remark) => (
        <Typography key={remark} variant="body2" sx={{ overflowWrap: 'anywhere' }}>
          "{remark}"
        </Typography>
      ))}
    </div>
  </Box>
)

/**
 * The button stays enabled with meters still unread. Whether the check may finish is decided by
 * the action, and a refusal is used to lead to the row that needs attention.
 */
function Finish({ check: { id, rows } }: { check: InspectionPage }) {
  const finish = useAction((core) => core.inspections.finish, 'Cek kondisi selesai')
  const finishOrShow = async () => {
    // A truthy result means that it is finished, and there is nothing to look for.
    if (await finish.run(id)) return
    // It was refused for a meter that nobody has read, which may stand far below.
    const unread = rows.find(({ meter }) => meter?.value === null)
    // Works because every card carries its row's id in the document. Rows without a meter give
    // undefined above, not null, so they are never taken for unread. If all meters have values,
    // the refusal had another cause and the page stays where it is.
    if (unread) document.getElementById(unread.id)?.scrollIntoView({ block: 'center' })
  }
  return (
    <BottomBar>
      <Button
        fullWidth
        variant="contained"
        startIcon={<Check />}
        disabled={finish.busy}
        onClick={finishOrShow}
        data-testid="insp-finish"
      >
        Selesai cek
      </Button>
    </BottomBar>
  )
}

interface SignProps {
  checkId: string
  signing: NonNullable<InspectionPage['signing']>
}

function Sign({ checkId, signing: { statement, name } }: SignProps) {
  // The signature is asked for inside the action, so the button is disabled while the pad is open
  // too.
  const sign = useAction(
    (core) => async () => {
      const title = 'Penghuni setuju dengan kondisi ini'
      const signed = await askSignature({ title, statement, name })
      // If no signature comes back, its falsy result is passed on and nothing is recorded; the
      // message below is then empty instead of confirming an agreement.
      return signed && core.inspections.agree(checkId, signed.png, signed.name)
    },
    (agreementId) => (agreementId ? 'Persetujuan dicatat' : ''),
  )
  return (
    <BottomBar>
      <Button
        fullWidth
        variant="contained"
        startIcon={<DrawOutlined />}
        disabled={sign.busy}
        onClick={() => sign.run()}
        data-testid="insp-sign"
        sx={{ px: 1 }}
      >
        Penghuni setuju (tanda tangan)
      </Button>
    </BottomBar>
  )
}

/**
 * Offered only while the check can be signed and the tenant has a link, next to signing on this
 * device.
 */
function SendToLink({ checkId }: { checkId: string }) {
  const send = useAction(
    (core) => core.inspections.sendToLink,
    'Cek kondisi ada di tautan penghuni',
  )
  return (
    <Button
      variant="outlined"
      startIcon={<LinkOutlined />}
      disabled={send.busy}
      onClick={() => send.run(checkId)}
      data-testid="insp-link"
    >
      Kirim ke tautan penghuni
    </Button>
  )
}
