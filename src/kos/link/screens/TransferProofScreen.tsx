/*
 * Shows one transfer proof and lets the checker record the money or refuse the proof. The page
 * loads the proof by the id in its path and hands it to a form for the amount, while a refusal
 * goes through a dialog with a form of its own. Both ways of deciding run inside the same wrapper,
 * which pauses the page's query until the page closes or the decision fails. A proof that comes
 * back as null has been decided already and shows only a message.
 */
import Check from '@mui/icons-material/Check'
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import Close from '@mui/icons-material/Close'
import { Alert, Box, Button, Skeleton, Stack, TextField, Typography } from '@mui/material'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useParams } from 'react-router'
import { askConfirmation } from '../../../ui/confirm'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { unbroken } from '../../../ui/unbroken'
import { rupiahText } from '../../../values/money'
import { LinkFile } from '../../link-requests/screens/link-file'
import type { TransferProof } from '../transfer-proof-views'

export function Component() {
  const { id = '' } = useParams()
  const core = useCoreClient()
  // Shared by accepting and refusing, and kept up here because the query that it pauses belongs to
  // the page and not to the form.
  const [isDeciding, setDeciding] = useState(false)
  // Decided here, it must not say so of itself before the page closes.
  const proof = useQuery({ ...coreQuery(core.links.proof, id), enabled: !isDeciding })
  return (
    <Page title="Bukti transfer">
      <Loaded from={proof}>
        {(shown) =>
          shown ? (
            <Proof proof={shown} whileDeciding={whileSet(setDeciding)} />
          ) : (
            <EmptyMessage icon={CheckCircleOutlined}>Bukti ini sudah diputuskan</EmptyMessage>
          )
        }
      </Loaded>
    </Page>
  )
}

/**
 * Generic so that the result of the decision passes through unchanged: the form for accepting
 * reads maybeTwice from it.
 */
type WhileDeciding = <T>(decide: () => Promise<T>) => Promise<T>

const whileSet =
  (set: (isDeciding: boolean) => void): WhileDeciding =>
  async (decide) => {
    // Set before the decision starts, since the proof stops waiting as soon as the decision is
    // stored, and a fresh read would then swap the form for the message that it was decided.
    set(true)
    try {
      return await decide()
    } catch (error) {
      // Only a failure turns the query on again, as the page then stays open for another try.
      // After a success the flag stays set while the page closes. The error is thrown on so that
      // the form learns of it.
      set(false)
      throw error
    }
  }

/** What becomes of money that the bill doesn't need. */
function restText({ dueIdr, nextRentFromIdr }: TransferProof, amountIdr: number) {
  // Must come before the comparison with the sum due, which such an amount may exceed as well.
  // With 1,050,000 due and next rent from 2,000,000, an amount of 2,000,000 gets this text,
  // 1,200,000 is told that 150,000 is left over, and 1,050,000 gives false, which the caller
  // filters out.
  if (amountIdr >= nextRentFromIdr) {
    return 'Uangnya jadi saldo untuk tagihan berikutnya, denda yang lama masih terbuka.'
  }
  return (
    amountIdr > dueIdr &&
    `${rupiahText(amountIdr - dueIdr)} lebih dari sisa tagihan dan jadi saldo penghuni.`
  )
}

interface ProofProps {
  proof: TransferProof
  whileDeciding: WhileDeciding
}

function Proof({ proof, whileDeciding }: ProofProps) {
  const { id, title, sent, bill, open, note, amountIdr, problem, fileIds } = proof
  const goBack = useGoBack()
  const [isRefusing, setRefusing] = useState(false)
  const form = useForm(
    { amountIdr },
    {
      draft: `bukti-transfer/${id}`,
      // Asks with the amount that was typed, which may differ from what the tenant wrote. When the
      // bill has a problem, the sentence about the rest is left out, because there is no sum due
      // to compare with.
      mayStart: (typed) =>
        askConfirmation({
          title: 'Uang sudah masuk?',
          text: [
            `Catat pembayaran transfer ${rupiahText(typed.amountIdr)}.`,
            !problem && restText(proof, typed.amountIdr),
            'Pastikan sudah terlihat di mutasi rekening.',
          ]
            .filter(Boolean)
            .join(' '),
          yes: 'Sudah masuk',
          testId: 'proof-accept-ok',
        }),
      save: (core, typed) => whileDeciding(() => core.links.acceptProof(id, typed.amountIdr)),
      doneText: ({ maybeTwice }) =>
        maybeTwice
          ? 'Pembayaran dicatat, mungkin dua kali: ada yang sama besar dalam 24 jam. Cek di rincian tagihan.'
          : 'Pembayaran dicatat',
      onSaved: goBack,
    },
  )
  return (
    <Stack component="section" sx={{ flex: 1 }}>
      <PageForm form={form} submit="Sudah masuk" icon={Check} testId="proof-accept" spacing={2}>
        <Alert severity="warning">Cek mutasi rekening dulu. Jangan percaya foto saja.</Alert>
        <Box>
          <Typography variant="h6" component="h2">
            {title}
          </Typography>
          {[sent, bill, open, note && `Catatan: ${note}`].filter(Boolean).map((line) => (
            <Typography key={String(line)} sx={{ overflowWrap: 'anywhere' }}>
              {unbroken(line)}
            </Typography>
          ))}
        </Box>
        {problem && <Alert severity="error">{problem}</Alert>}
        {fileIds.map((fileId, index) => (
          <LinkFile
            key={fileId}
            id={fileId}
            label={`Foto bukti ${index + 1}`}
            fit="contain"
            sx={{ width: '100%', img: { height: 'auto', maxHeight: '50vh' } }}
            loading={<Skeleton variant="rounded" height={120} aria-label="Mengunduh foto" />}
            failed={
              <Typography color="textSecondary">
                Foto belum bisa diunduh. Periksa internet lalu buka lagi.
              </Typography>
            }
          />
        ))}
        <MoneyField
          label="Jumlah yang masuk di rekening"
          fullWidth
          testId="proof-amount"
          {...form.money('amountIdr', {
            // The field starts with the amount that the tenant wrote, which is 0 when that was
            // unreadable, so the checker then has to fill in a sum.
            check: (amount) => amount < 1 && 'Isi jumlah yang masuk di rekening',
            ...(!problem && { help: 'Lebih dari sisa tagihan jadi saldo penghuni.' }),
          })}
        />
        <Button
          variant="outlined"
          startIcon={<Close />}
          disabled={form.busy}
          onClick={() => setRefusing(true)}
          data-testid="proof-reject"
        >
          Tolak
        </Button>
      </PageForm>
      {isRefusing && (
        <RefusalDialog
          id={id}
          whileDeciding={whileDeciding}
          onRefused={() => {
            // The refusal was saved by the dialog's form, so the page's own form, which keeps a
            // draft under this proof's id, has to be ended here before the page is left.
            form.finish()
            goBack()
          }}
          onClose={() => setRefusing(false)}
        />
      )}
    </Stack>
  )
}

interface RefusalDialogProps {
  id: string
  whileDeciding: WhileDeciding
  onRefused: () => void
  onClose: () => void
}

function RefusalDialog({ id, whileDeciding, onRefused, onClose }: RefusalDialogProps) {
  const form = useForm(
    { reason: '' },
    {
      // Uses the wrapper of the page, so a refusal pauses the query just as an acceptance does.
      save: (core, { reason }) => whileDeciding(() => core.links.rejectProof(id, reason)),
      doneText: 'Bukti ditolak',
      onSaved: onRefused,
    },
  )
  return (
    <FormDialog
      form={form}
      title="Tolak bukti"
      submit="Kirim"
      testId="proof-reject-ok"
      onClose={onClose}
    >
      <TextField
        label="Alasan (tampil di tautan penghuni)"
        placeholder="Belum masuk di mutasi"
        autoFocus
        multiline
        autoComplete="off"
        slotProps={{ htmlInput: { maxLength: 120, 'data-testid': 'proof-reason' } }}
        {...form.text('reason', {
          // Spaces around the text don't count: " ok " has two characters and is turned down. The
          // upper limit of 120 is set on the input itself.
          check: (reason) =>
            reason.trim().length < 3 && 'Tulis alasan singkat, contoh: belum masuk di mutasi',
        })}
      />
    </FormDialog>
  )
}
