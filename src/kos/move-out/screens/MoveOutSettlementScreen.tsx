/*
 * Shows the settlement of one lease and lets its open choices be changed. The stored decisions are
 * loaded first, and the settlement is mounted only when they are there, so that drafts and new
 * choices can be laid over them. The choices go into the query for the page, and the page that
 * comes back feeds the check, the figures, the result and the actions. A page without `actions`
 * shows no choices and no way to save or finish. After a save the draft is dropped and the stored
 * decisions are read again.
 */
import FactCheckOutlined from '@mui/icons-material/FactCheckOutlined'
import TaskAlt from '@mui/icons-material/TaskAlt'
import { Alert, Box, Button, Card, Divider, List, Stack, Typography } from '@mui/material'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Link, useNavigate, useParams } from 'react-router'
import { coreQuery, useAction, useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { KeyValueRow, PaddedSectionTitle } from '../../../ui/rows'
import type { MoveOutPage } from '../move-out-page'
import { ChoiceButtons } from './ChoiceButtons'
import { SettlementActions } from './SettlementActions'
import {
  type Decisions,
  type StoredDecisions,
  useDecisions,
  useStoredDecisions,
} from './use-decisions'

/**
 * The route loads this module with `lazy`, and react-router finds the screen by this export name.
 */
export function Component() {
  const { id = '' } = useParams()
  const stored = useStoredDecisions(id)
  // A refetch keeps the earlier data while it runs, so `Settlement` stays mounted after a save and
  // its state isn't lost.
  return stored.data ? (
    <Settlement leaseId={id} stored={stored.data} onSaved={stored.refetch} />
  ) : (
    <Page title="Hitung keluar">
      <Loaded from={stored}>{() => null}</Loaded>
    </Page>
  )
}

interface SettlementProps {
  leaseId: string
  stored: StoredDecisions
  /** What is typed from now on changes what was saved. */
  onSaved: () => void
}

function Settlement({ leaseId, stored, onSaved }: SettlementProps) {
  const core = useCoreClient()
  const { decisions, decide, dropDraft } = useDecisions(leaseId, stored)
  // The choices are an argument of the query, so changing them asks for a newly computed page.
  // Refund method and room state aren't, and changing them leaves the figures alone. The previous
  // page stays up meanwhile in place of the loading state.
  const settlement = useQuery({
    ...coreQuery(core.moveOuts.page, leaseId, decisions.choices),
    placeholderData: keepPreviousData,
  })
  return (
    <Page title={settlement.data?.title ?? 'Hitung keluar'}>
      <Loaded from={settlement}>
        {(page) => (
          <Stack component="section" sx={{ flex: 1 }}>
            <Stack spacing={1.5} sx={{ pb: 3 }}>
              <Check page={page} />
              {page.warnings.map((warning) => (
                <Alert key={warning} severity="warning">
                  {warning}
                </Alert>
              ))}
              {page.leftBehind.map(({ id, text, path }) => (
                <Alert
                  key={id}
                  severity="info"
                  action={
                    <Button component={Link} to={path} color="inherit" size="small">
                      Lihat
                    </Button>
                  }
                  data-testid="mo-left-behind"
                >
                  {text}
                </Alert>
              ))}
              <Figures page={page} />
              {page.actions && <ChoiceButtons choices={decisions.choices} onDecide={decide} />}
              <Result page={page} />
              {page.actions && <HowToEnd page={page} decisions={decisions} onDecide={decide} />}
              {page.answer && <Typography data-testid="mo-answer">{page.answer}</Typography>}
              {page.done && (
                <Alert severity="success" data-testid="mo-done">
                  {page.done}
                </Alert>
              )}
            </Stack>
            {page.actions && (
              <SettlementActions
                page={page}
                actions={page.actions}
                decisions={decisions}
                savedHash={stored.savedHash}
                // What is shown may be from before the last choice.
                isCurrent={!settlement.isPlaceholderData}
                onSaved={() => {
                  // The draft is cut down first, to the room choice at most. The new read then
                  // brings the hash that the next save has to send; without it that save would
                  // send the one from before.
                  dropDraft()
                  onSaved()
                }}
              />
            )}
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}

/** Opens the check at move-out, or starts it. */
function Check({ page: { leaseId, leaving, check, done } }: { page: MoveOutPage }) {
  const navigate = useNavigate()
  const start = useAction((core) => core.inspections.start)
  // A check that exists is opened by its id. Otherwise one is started for the lease, and its id
  // comes from the result; if there is none, the user stays on this page.
  const open = async () => {
    const id = check.id ?? (await start.run('KELUAR', leaseId))?.value
    if (id) navigate(`/cek-kondisi/${id}`)
  }
  // Once the settlement is done the row gets no `onClick`, so no check is opened or started from
  // it.
  return (
    <Card>
      <List disablePadding>
        <ListRow
          icon={check.isDone ? TaskAlt : FactCheckOutlined}
          title={check.text}
          details={leaving}
          testId="mo-check"
          {...(!done && { onClick: open })}
        />
      </List>
    </Card>
  )
}

/**
 * Prints the page's figures and adds up nothing itself. `settle` keeps a rejected charge out of
 * both its lines and its sums, so the warnings below the lines tell what isn't counted yet.
 */
const Figures = ({
  page: { held, creditText, openingText, lines, notOwedText, rejected },
}: {
  page: MoveOutPage
}) => (
  <div>
    <KeyValueRow label="Deposit dipegang" value={held} strong />
    {creditText && (
      <Typography variant="body2" color="textSecondary" sx={{ mt: -0.5, pb: 0.5 }}>
        {creditText}
      </Typography>
    )}
    {openingText && (
      <Alert severity="info" sx={{ my: 1 }} data-testid="mo-opening">
        {openingText}
      </Alert>
    )}
    {lines.map(({ code, label, amount }, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a code may come twice, and lines hold no state
      <Box key={index} data-testid={`mo-line-${code}`}>
        <KeyValueRow label={label} value={amount} />
      </Box>
    ))}
    {notOwedText && (
      <Typography variant="body2" color="textSecondary" data-testid="mo-not-owed">
        {notOwedText}
      </Typography>
    )}
    {rejected.map(({ code, title, text }) => (
      <Alert key={code} severity="warning" sx={{ mt: 1 }}>
        <strong>{title}</strong>
        <br />
        {text}
      </Alert>
    ))}
  </div>
)

/**
 * The same `sentence` comes back as the question in `FinishDialog` and as the statement signed in
 * `Sign`, so new wording has to fit all three.
 */
const Result = ({ page: { refund, left, sentence } }: { page: MoveOutPage }) => (
  <div>
    <Divider sx={{ mb: 1 }} />
    <Box data-testid="mo-refund">
      <KeyValueRow label="Dikembalikan" value={refund} strong />
    </Box>
    {left && <KeyValueRow label="Masih kurang" value={left} color="error" />}
    <Typography color="textSecondary" data-testid="mo-sentence">
      {sentence}
    </Typography>
  </div>
)

/**
 * These values go to `save` and `finish` as they stand. `refundMethod` is a plain string, so the
 * compiler won't notice a mistyped one.
 */
const refundMethods = [
  { value: 'CASH', label: 'Tunai' },
  { value: 'TRANSFER', label: 'Transfer' },
  { value: 'QRIS_STATIC', label: 'QRIS' },
]

/**
 * `as const` keeps the values literal, as `roomAfter` requires. A draft brings back only
 * PERBAIKAN, because KOSONG is the default in `useDecisions`.
 */
const roomsAfter = [
  { value: 'KOSONG', label: 'Kosong' },
  { value: 'PERBAIKAN', label: 'Perbaikan dulu' },
] as const

interface HowToEndProps {
  page: MoveOutPage
  decisions: Decisions
  /**
   * Takes just the fields that change; `decide` lays them over the earlier changes.
   */
  onDecide: (changes: Partial<Decisions>) => void
}

/**
 * The refund method is asked for only when money goes back, the room state in either case. A
 * method chosen earlier stays in the decisions even while its chips are hidden.
 */
const HowToEnd = ({ page, decisions: { refundMethod, roomAfter }, onDecide }: HowToEndProps) => (
  <div>
    {page.refundIdr > 0 && (
      <Box data-testid="mo-method">
        <PaddedSectionTitle>Cara mengembalikan</PaddedSectionTitle>
        <OptionChips
          options={refundMethods}
          value={refundMethod}
          onChange={(method) => onDecide({ refundMethod: method })}
          testId="mo-method"
        />
      </Box>
    )}
    <Box data-testid="mo-room">
      <PaddedSectionTitle>Kamar sesudah keluar</PaddedSectionTitle>
      <OptionChips
        options={roomsAfter}
        value={roomAfter}
        onChange={(after) => onDecide({ roomAfter: after })}
        testId="mo-room"
      />
    </Box>
  </div>
)
