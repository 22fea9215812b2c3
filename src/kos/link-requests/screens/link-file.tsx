/*
 * Downloads one file by its id and shows what the caller gave for waiting or failure, or else the
 * picture as a button. The dialog uses the same downloaded picture, so enlarging it needs no
 * second request.
 */
import { Box, ButtonBase, type SxProps } from '@mui/material'
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { ProofPicture } from '../../../pos/payment-proofs/screens/ProofPicture'
import { ZoomablePicture } from '../../../pos/payment-proofs/screens/ZoomablePicture'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { PageDialog } from '../../../ui/PageDialog'

interface LinkFileProps {
  id: string
  label: string
  fit: 'cover' | 'contain'
  sx: SxProps
  loading: ReactNode
  failed: ReactNode
}

/** A picture out of the cloud, asked for anew whenever its page opens; a tap shows it large. */
export function LinkFile({ id, label, fit, sx, loading, failed }: LinkFileProps) {
  const core = useCoreClient()
  const [isLarge, setLarge] = useState(false)
  // `static` keeps a picture that is on the page from being fetched again, and `gcTime: 0` drops
  // it from the cache once nothing shows it.
  const { data: picture, isError } = useQuery({
    ...coreQuery(core.links.file, id),
    staleTime: 'static',
    gcTime: 0,
  })
  // Checked before the missing picture: a failed first download has no picture either and would
  // look like loading forever.
  if (isError) return failed
  if (!picture) return loading
  return (
    <>
      <ButtonBase
        onClick={() => setLarge(true)}
        aria-label={`Perbesar ${label.toLowerCase()}`}
        sx={sx}
      >
        <ProofPicture picture={picture} fit={fit} label={label} />
      </ButtonBase>
      <PageDialog
        title={label}
        open={isLarge}
        onClose={() => setLarge(false)}
        testId="link-file-large"
      >
        <Box sx={{ position: 'relative', flex: 1 }}>
          <ZoomablePicture picture={picture} label={label} />
        </Box>
      </PageDialog>
    </>
  )
}
