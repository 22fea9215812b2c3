/*
 * Shows the contract on the page of a lease, with a button that shares its PDF and, where a
 * signature can be recorded, one that notes it. ContractSection handles null, so Contract and its
 * hooks run only with a contract. The PDF is made when it is asked for. The wording and the second
 * button come from the contract prop, not from state kept here.
 */
import DrawOutlined from '@mui/icons-material/DrawOutlined'
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import { Button, Typography } from '@mui/material'
import { useState } from 'react'
import { shareFile } from '../../../platform/share'
import { ActionRow } from '../../../ui/ActionRow'
import { AskTextDialog } from '../../../ui/AskTextDialog'
import { useAction } from '../../../ui/core'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { LeaseContract } from '../contract-agreement'

interface ContractSectionProps {
  leaseId: string
  contract: LeaseContract
}

/** The written agreement of a lease, for the page of the lease; a booking has none. */
export const ContractSection = ({ leaseId, contract }: ContractSectionProps) =>
  contract && <Contract leaseId={leaseId} contract={contract} />

interface ContractProps {
  leaseId: string
  contract: NonNullable<LeaseContract>
}

function Contract({ leaseId, contract }: ContractProps) {
  const [signing, setSigning] = useState(false)
  const share = useAction((core) => async () => {
    // The title is passed on separately, so it is taken out of what is shared as the file.
    const { title, ...file } = await core.contracts.pdf(leaseId)
    await shareFile(file, title)
  })
  // The dialog exists only while signing is true, so it starts from the holder's name each time;
  // another name can be typed where somebody else signed. It doesn't depend on canRecord, so it
  // stays until it closes itself, even if the contract already counts as agreed.
  return (
    <section>
      <PaddedSectionTitle>Perjanjian</PaddedSectionTitle>
      <Typography>{contract.agreement}</Typography>
      <ActionRow>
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
      </ActionRow>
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
