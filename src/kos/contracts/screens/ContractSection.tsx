import DrawOutlined from '@mui/icons-material/DrawOutlined'
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import { Button, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { shareFile } from '../../../platform/share'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { PaddedSectionTitle } from '../../../ui/rows'
import { AskTextDialog } from '../../leases/screens/AskTextDialog'
import type { LeaseContract } from '../contract-agreement'

/** The written agreement of a lease, for the page of the lease; a booking has none. */
export function ContractSection({ leaseId }: { leaseId: string }) {
  const contract = useCore((core) => core.contracts.ofLease, leaseId)
  return (
    <Loaded from={contract}>
      {(loaded) => loaded && <Contract leaseId={leaseId} contract={loaded} />}
    </Loaded>
  )
}

function Contract({
  leaseId,
  contract,
}: {
  leaseId: string
  contract: NonNullable<LeaseContract>
}) {
  const [signing, setSigning] = useState(false)
  const share = useAction((core) => async () => {
    const { title, ...file } = await core.contracts.pdf(leaseId)
    await shareFile(file, title)
  })
  return (
    <section>
      <PaddedSectionTitle>Perjanjian</PaddedSectionTitle>
      <Typography>{contract.agreement}</Typography>
      <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap', my: 1.5 }}>
        <Button
          variant="outlined"
          startIcon={<PictureAsPdfOutlined />}
          disabled={share.busy}
          onClick={() => share.run()}
          data-testid="lease-pdf"
        >
          PDF perjanjian
        </Button>
        {contract.canRecord && (
          <Button
            variant="outlined"
            startIcon={<DrawOutlined />}
            onClick={() => setSigning(true)}
            data-testid="lease-sign"
          >
            Sudah ditandatangani
          </Button>
        )}
      </Stack>
      <Typography variant="caption" component="p" color="textSecondary">
        {contract.disclaimer}
      </Typography>
      {signing && (
        <AskTextDialog
          title="Perjanjian sudah ditandatangani"
          label="Nama yang tanda tangan"
          startText={contract.holderName}
          emptyText="Ketik nama yang menyetujui"
          save={(core, name) => core.contracts.recordAgreement(leaseId, name)}
          doneText="Persetujuan dicatat"
          onClose={() => setSigning(false)}
        />
      )}
    </section>
  )
}
