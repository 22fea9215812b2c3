/*
 * Loads the refund data of the sale named in the route, lets the user choose goods, payout method
 * and reason, and shows the saved refund in place of the form. The form values are the one source:
 * ReturnedLine's callbacks write quantities and kept-out ids into them, requestLines turns them
 * into request lines, and those lines feed both the live preview and the refund itself. For cash,
 * mayStart also consults the drawer guard. The saved refund goes up to the outer component, which
 * then drops the form.
 */
import AssignmentReturnOutlined from '@mui/icons-material/AssignmentReturnOutlined'
import { Alert, Box, Card, Stack, TextField, Typography } from '@mui/material'
import { useState } from 'react'
import { useParams } from 'react-router'
import { useCoreClient, useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { useIsWide } from '../../../ui/layout'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { useSearch } from '../../../ui/search'
import { errorText } from '../../../values/app-error'
import { useCashReceiptGuard } from '../../cash/screens/cash-receipt-guard'
import type { RefundForm } from '../refund-form'
import { type ChosenGoods, chosenQty, requestLines } from '../refund-quantity'
import type { RefundMethod } from '../refund-sale'
import { RefundAmounts } from './RefundAmounts'
import { RefundSaved, type SavedRefund } from './RefundSaved'
import { ReturnedLine } from './ReturnedLine'
import { SupervisorApprovalFields, supervisorRule, WITHOUT_RIGHT } from './SupervisorApprovalFields'

export function Component() {
  const { id = '' } = useParams()
  // The sale is loaded here, outside the form, so that RefundFields can count on having it from
  // its first render. Until it arrives the title is just "Retur".
  const start = useFreshCore((core) => core.returns.form, id)
  const isWide = useIsWide()
  const [saved, setSaved] = useState<SavedRefund>()
  // This return has to stay below the hooks, which React needs to run in the same order on every
  // render. It also unmounts RefundFields, and the idempotency key goes with it.
  if (saved) return <RefundSaved refund={saved} />
  return (
    <Page title={start.data ? `Retur ${start.data.number}` : 'Retur'} width={isWide ? 1120 : 640}>
      <Loaded from={start}>
        {(sale) => <RefundFields saleId={id} sale={sale} onSaved={setSaved} />}
      </Loaded>
    </Page>
  )
}

/**
 * Typed as a Record over RefundMethod, so a new method doesn't compile until it has a label here
 * and a help text in methodHelp.
 */
const methodNames: Record<RefundMethod, string> = {
  CASH: 'Tunai',
  TRANSFER: 'Transfer',
  STORE_CREDIT: 'Saldo',
}

interface RefundFieldsProps {
  saleId: string
  sale: RefundForm
  onSaved: (refund: SavedRefund) => void
}

/**
 * The key below belongs to one mounted form: every attempt made from it sends the same key, and a
 * newly mounted form makes another.
 */
function RefundFields({ saleId, sale, onSaved }: RefundFieldsProps) {
  // Kept through failed attempts: whatever became of one, the next gives no money twice.
  const [idempotencyKey] = useState(() => `refund-${crypto.randomUUID()}`)
  // Serves the preview in mayStart. The save callback is handed a client of its own under the same
  // name, which hides this one there.
  const core = useCoreClient()
  const guard = useCashReceiptGuard()
  const isWide = useIsWide()
  // Starts with no quantities and nothing kept out, so chosenQty has to supply the number for a
  // line that was never touched. The draft name contains the sale id, which keeps the drafts of
  // different sales apart.
  const form = useForm(
    {
      ...({ quantities: {}, keptOut: [] } as ChosenGoods),
      method: 'CASH' as RefundMethod,
      reason: '',
      username: '',
      pin: '',
    },
    {
      draft: `retur/${saleId}`,
      // Works from the values it is given and awaits its own preview, rather than reading the one
      // on screen, which belongs to the last render. Methods other than cash pass at once without
      // that call.
      async mayStart(values) {
        if (values.method !== 'CASH') return true
        // What only goes off a debt needs no drawer.
        const { payout } = await core.returns.preview(saleId, requestLines(sale.lines, values))
        // The guard runs only when there is a payout, and then its answer decides.
        return payout === 0 || guard()
      },
      async save(core, values) {
        const { method, reason, username, pin } = values
        const lines = requestLines(sale.lines, values)
        // The name is trimmed but the PIN goes as typed. Without the need for a supervisor the
        // approval stays undefined, the case in which resolveApprover demands that the signed-in
        // user holds the right themselves.
        const approval = sale.needsSupervisor ? { username: username.trim(), pin } : undefined
        const request = { saleId, lines, method, reason, idempotencyKey, approval }
        // The chosen method is added to the core's answer, so the saved refund carries it after
        // the form and its values are gone.
        return { ...(await core.returns.refund(request)), method }
      },
      onSaved,
    },
  )
  const { quantities, keptOut, method } = form.values
  // Worked out anew on each render, so a changed quantity or restock switch reaches the preview
  // without an extra step.
  const lines = requestLines(sale.lines, form.values)
  // Its three outcomes steer the page: an error replaces the amounts, missing data disables
  // saving, and a total below 1 asks the user to choose goods first.
  const preview = useSearch((core) => core.returns.preview, saleId, lines)
  // Store credit needs a customer to hold it, so it is offered only when the sale names one.
  const methods: RefundMethod[] = sale.customerName
    ? ['CASH', 'TRANSFER', 'STORE_CREDIT']
    : ['CASH', 'TRANSFER']
  // Built inside the component because one text contains the customer's name. That text is
  // composed for a sale without a customer as well, but shows only while store credit is the
  // chosen method.
  const methodHelp: Record<RefundMethod, string> = {
    CASH: 'Diambil dari laci kas shift Anda.',
    TRANSFER: 'Dicatat keluar dari rekening bank toko.',
    STORE_CREDIT: `Ditambahkan ke saldo ${sale.customerName} untuk belanja berikutnya.`,
  }
  return (
    <PageForm
      form={form}
      submit="Simpan retur"
      icon={AssignmentReturnOutlined}
      missing={preview.data && preview.data.total < 1 && 'Pilih barang yang dikembalikan dulu'}
      disabled={!preview.data}
      testId="refund-save"
    >
      <Box sx={{ display: 'flex', flexDirection: isWide ? 'row' : 'column', gap: 3 }}>
        <Box sx={{ flex: 1, minWidth: 0 }}>
          <Typography>{sale.subtitle}</Typography>
          <Typography color="textSecondary">{sale.totalText}</Typography>
          <PaddedSectionTitle>Barang yang dikembalikan</PaddedSectionTitle>
          <Stack spacing={1}>
            {sale.lines.map((line) => (
              <ReturnedLine
                key={line.id}
                line={line}
                qtyMilli={chosenQty(line, quantities)}
                isRestocked={!keptOut.includes(line.id)}
                onChange={(qtyMilli) =>
                  form.set({ quantities: { ...quantities, [line.id]: qtyMilli } })
                }
                onRestock={(isRestocked) => {
                  // Taking the id out first keeps it from being listed twice, whichever way the
                  // switch goes. The list names the exceptions, so an empty one means that every
                  // line goes back to stock.
                  const others = keptOut.filter((id) => id !== line.id)
                  form.set({ keptOut: isRestocked ? others : [...others, line.id] })
                }}
              />
            ))}
          </Stack>
          <PaddedSectionTitle>Uang dikembalikan lewat</PaddedSectionTitle>
          <OptionChips
            options={methods.map((value) => ({ value, label: methodNames[value] }))}
            value={method}
            onChange={(next) => form.set({ method: next })}
            testId="refund-method"
          />
          <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
            {methodHelp[method]}
          </Typography>
          {sale.debtText && (
            <Alert severity="info" sx={{ mt: 2 }}>
              {sale.debtText}
            </Alert>
          )}
          <Stack spacing={2} sx={{ mt: 3 }}>
            <TextField
              label="Alasan retur"
              placeholder="mis. kemasan bocor"
              slotProps={{
                htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'refund-reason' },
              }}
              {...form.text('reason', {
                // Gives the message or false. Spaces around the text don't count: " ab " trims to
                // 2 characters and is refused, while "rusak" passes.
                check: (text) => text.trim().length < 3 && 'Isi alasan retur (minimal 3 huruf)',
              })}
            />
            {sale.needsSupervisor && (
              <SupervisorApprovalFields
                lead={WITHOUT_RIGHT}
                username={form.text('username', supervisorRule)}
                pin={form.secret('pin', supervisorRule)}
              />
            )}
          </Stack>
        </Box>
        <Card sx={{ px: 2, py: 1, ...(isWide && besideForm) }} data-testid="refund-amounts">
          {preview.error ? (
            <Typography color="error" role="alert" sx={{ py: 1 }}>
              {errorText(preview.error)}
            </Typography>
          ) : preview.data && preview.data.total > 0 ? (
            <RefundAmounts {...preview.data} method={method} />
          ) : (
            <Typography color="textSecondary" sx={{ py: 1 }}>
              Pilih barang & jumlah yang dikembalikan dengan tombol +.
            </Typography>
          )}
        </Card>
      </Box>
    </PageForm>
  )
}

/**
 * Applies only in the wide layout. Without alignSelf 'start' the card would stretch to the height
 * of the row and have no room to stick while the form scrolls past.
 */
const besideForm = { width: 380, flexShrink: 0, alignSelf: 'start', position: 'sticky', top: 80 }
