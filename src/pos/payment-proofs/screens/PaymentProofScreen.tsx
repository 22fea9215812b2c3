/*
 * Shows one proof in full, with its note and the buttons to delete or replace it. The view is
 * loaded once by the id in the route and handed down. If it has no picture, MissingPicture
 * downloads the file where the server has it, then calls onDownloaded to load the view again, and
 * the picture takes its place. After a deletion or replacement the screen goes back.
 */
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import ImageNotSupportedOutlined from '@mui/icons-material/ImageNotSupportedOutlined'
import { Box, Button, CircularProgress, Stack, Typography } from '@mui/material'
import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { askConfirmation } from '../../../ui/confirm'
import { coreQuery, useAction, useCoreClient } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { BottomBar, Page, useGoBack } from '../../../ui/Page'
import { AppError } from '../../../values/app-error'
import type { PaymentProofView } from '../proof-views'
import { ProofPhotoButton } from './ProofPhotoButton'
import { ZoomablePicture } from './ZoomablePicture'

export function Component() {
  const { id = '' } = useParams()
  const core = useCoreClient()
  // Stays as it was opened: deleted or replaced, it must not turn into an error before it closes.
  const proof = useQuery({
    ...coreQuery(core.paymentProofs.proof, id),
    staleTime: 'static',
    gcTime: 0,
  })
  return (
    <Page title="Foto bukti bayar">
      <Loaded from={proof}>
        {(shown) => <PaymentProof proof={shown} onDownloaded={proof.refetch} />}
      </Loaded>
    </Page>
  )
}

interface PaymentProofProps {
  proof: PaymentProofView
  onDownloaded: () => Promise<unknown>
}

/**
 * The bar of actions is left out if the user may do neither, and each button in it has its own
 * flag.
 */
function PaymentProof({ proof, onDownloaded }: PaymentProofProps) {
  const { picture, note, canDelete, canReplace } = proof
  return (
    <Stack component="section" useFlexGap spacing={2} sx={{ flex: 1 }}>
      <Box sx={{ position: 'relative', flex: 1, minHeight: 240, display: 'grid' }}>
        {picture ? (
          <ZoomablePicture picture={picture} />
        ) : (
          <MissingPicture proof={proof} onDownloaded={onDownloaded} />
        )}
      </Box>
      <Typography variant="body2" color="textSecondary">
        {note}
      </Typography>
      {(canDelete || canReplace) && <ProofActions proof={proof} />}
    </Stack>
  )
}

/** Taken on another phone: it comes from the server, if it is there. */
function MissingPicture({ proof: { id, canDownload }, onDownloaded }: PaymentProofProps) {
  const core = useCoreClient()
  // Starts as busy if a download will follow, so the first paint shows the spinner and not the
  // text of a problem that hasn't occurred.
  const [busy, setBusy] = useState(canDownload)
  // This first text is the final one if the server has no copy, because then no download is tried.
  const [problem, setProblem] = useState('Foto ada di HP lain')
  // Kept stable by useCallback because the effect below depends on it: a new function on each
  // render would start the download again each time.
  const download = useCallback(async () => {
    setBusy(true)
    try {
      await core.paymentProofs.download(id)
      // Loads the view again; once it has a picture, the parent shows that in place of this
      // component.
      await onDownloaded()
    } catch (error) {
      // An AppError carries a text meant for the user, such as the one about turning on sync;
      // other errors get a general hint.
      setProblem(
        error instanceof AppError
          ? error.message
          : 'Foto belum bisa diunduh. Periksa internet lalu coba lagi.',
      )
    }
    // Reached after success and failure alike. If this component is still shown, the problem and
    // the retry button appear.
    setBusy(false)
  }, [core, id, onDownloaded])
  useEffect(() => {
    if (canDownload) download()
  }, [canDownload, download])
  return (
    <Stack
      role="status"
      spacing={2}
      sx={{ alignItems: 'center', justifyContent: 'center', textAlign: 'center' }}
    >
      {busy ? (
        <CircularProgress aria-label="Mengunduh foto" />
      ) : (
        <>
          <ImageNotSupportedOutlined color="action" sx={{ fontSize: 48 }} />
          <Typography>{problem}</Typography>
          {canDownload && <Button onClick={download}>Coba lagi</Button>}
        </>
      )}
    </Stack>
  )
}

function ProofActions({ proof }: { proof: PaymentProofView }) {
  const { saleId, paymentId } = proof
  const goBack = useGoBack()
  const remove = useAction((core) => core.paymentProofs.remove, 'Foto bukti dihapus')
  // Asks first, with a text that tells whether the server's copy goes too. The button is disabled
  // while the removal runs.
  const askToRemove = async () => {
    const isSure = await askConfirmation({
      title: 'Hapus foto bukti?',
      text: proof.deletionText,
      yes: 'Hapus',
      testId: 'proof-delete-ok',
    })
    // Goes back only if the user agreed and run gave a truthy result; otherwise the screen stays
    // open.
    if (isSure && (await remove.run(proof.id))) goBack()
  }
  return (
    <BottomBar>
      <Stack direction="row" spacing={1}>
        {proof.canDelete && (
          <Button
            variant="outlined"
            color="error"
            fullWidth
            startIcon={<DeleteOutlined />}
            onClick={askToRemove}
            disabled={remove.busy}
            data-testid="proof-view-delete"
          >
            Hapus
          </Button>
        )}
        {proof.canReplace && (
          <ProofPhotoButton
            payment={{ saleId, paymentId }}
            doneText="Foto bukti diganti"
            onSaved={goBack}
            testId="proof-view-replace"
            variant="outlined"
            fullWidth
          >
            Ganti
          </ProofPhotoButton>
        )}
      </Stack>
    </BottomBar>
  )
}
