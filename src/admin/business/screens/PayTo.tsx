/*
 * Shows a payer where to send money, from the same payment settings that the settings screen
 * edits. PayTo picks the methods that have such a place, and Place loads the settings and draws
 * the accounts or the QRIS picture.
 */
import { Box, Card, Typography } from '@mui/material'
import { useCore } from '../../../ui/core'
import { usePictureUrl } from '../../../ui/picture-url'
import type { TransferAccount } from '../payment-settings'

/**
 * Empty parts are dropped with their separator: bank 'Bank Contoh', number '123' and no holder
 * give 'Bank Contoh · 123'.
 */
export const accountText = ({ bank, number, holder }: TransferAccount) =>
  [bank, number, holder && `a.n. ${holder}`].filter(Boolean).join(' · ')

export const StoredQrisPicture = ({
  picture,
  height = 220,
}: {
  picture: Uint8Array
  height?: number
}) => (
  <Box
    component="img"
    src={usePictureUrl(picture)}
    alt="Gambar QRIS toko"
    sx={{ display: 'block', height, maxWidth: '100%', objectFit: 'contain', mx: 'auto' }}
  />
)

/** Where somebody who pays by transfer or QRIS sends the money, to be shown to them. */
export const PayTo = ({ method }: { method: string }) =>
  method === 'TRANSFER' || method === 'QRIS' ? <Place method={method} /> : null

/**
 * Kept apart from PayTo so that the settings are loaded only for these two methods. The code here
 * is QRIS, not the QRIS_STATIC of the settings.
 */
function Place({ method }: { method: 'TRANSFER' | 'QRIS' }) {
  const { data } = useCore((core) => core.business.payments)
  if (method === 'TRANSFER' && data && data.transferAccounts.length > 0) {
    return (
      <Card sx={{ px: 2, py: 1, mt: 1.5 }} data-testid="pay-to-accounts">
        {data.transferAccounts.map((account, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an account may be there twice
          <Typography key={index} sx={{ py: 0.5, overflowWrap: 'anywhere' }}>
            {accountText(account)}
          </Typography>
        ))}
      </Card>
    )
  }
  if (method === 'QRIS' && data?.qrisPicture) {
    return (
      <Card sx={{ p: 1, mt: 1.5 }} data-testid="pay-to-qris">
        {/* Large enough for the camera of whoever pays. */}
        <StoredQrisPicture picture={data.qrisPicture} height={320} />
      </Card>
    )
  }
  // Reached while the settings load, and when no account or picture is stored.
  return null
}
