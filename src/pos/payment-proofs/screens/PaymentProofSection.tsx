/*
 * Lists the non-cash payments of a sale with the state of their proofs. The tiles come ready from
 * paymentProofs.ofSale, texts and rights included, so nothing is decided here but the layout. A
 * tile with a proof links to its screen, and one without offers the button to add a photo where
 * that is allowed.
 */
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import { Box, Card, List, ListItem, ListItemText, Typography } from '@mui/material'
import { useQuery } from '@tanstack/react-query'
import { coreQuery, useCore, useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { ErrorMessage } from '../../../ui/Loaded'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { PaymentProofTile } from '../proof-views'
import { ProofPhotoButton } from './ProofPhotoButton'
import { ProofPicture } from './ProofPicture'

/** On the page of a sale: the photos that prove what was not paid in cash. */
export function PaymentProofSection({ saleId }: { saleId: string }) {
  const { data: tiles, error, refetch } = useCore((core) => core.paymentProofs.ofSale, saleId)
  if (error) return <ErrorMessage error={error} onRetry={refetch} />
  // Shows nothing while loading, and nothing for a sale without such payments, so the heading
  // doesn't stand over an empty card.
  if (!tiles?.length) return null
  return (
    <>
      <PaddedSectionTitle>Bukti bayar</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {tiles.map((tile) => (
            <ProofTile key={tile.paymentId} saleId={saleId} tile={tile} />
          ))}
        </List>
      </Card>
    </>
  )
}

function ProofTile({ saleId, tile }: { saleId: string; tile: PaymentProofTile }) {
  const { paymentId, title, details, proof, canAdd } = tile
  const testId = `proof-row-${paymentId}`
  // A proof makes the whole row a link, even if its file is on another phone: the screen it opens
  // can download it. Only a file that is here gets a thumbnail; otherwise the icon stands in.
  if (proof) {
    return (
      <ListRow
        leading={
          <Box sx={thumbnail}>
            {proof.isHere ? <Thumbnail proofId={proof.id} /> : <ReceiptLongOutlined />}
          </Box>
        }
        title={title}
        details={details}
        to={`/bukti-bayar/${proof.id}`}
        trailing={
          <Typography variant="button" color="primary" data-testid={`proof-view-${paymentId}`}>
            Lihat
          </Typography>
        }
        testId={testId}
      />
    )
  }
  // Without a proof there is nothing to open, so this is a plain item. On a cancelled sale, or for
  // a user without the right, it has no button.
  return (
    <ListItem data-testid={testId} sx={{ alignItems: 'flex-start' }}>
      <Box sx={thumbnail}>
        <ReceiptLongOutlined />
      </Box>
      <Box>
        <ListItemText primary={title} secondary={details} />
        {canAdd && (
          <ProofPhotoButton
            payment={{ saleId, paymentId }}
            doneText="Foto bukti disimpan"
            testId={`proof-add-${paymentId}`}
            sx={{ ml: -0.5 }}
          >
            Tambah foto bukti
          </ProofPhotoButton>
        )}
      </Box>
    </ListItem>
  )
}

/**
 * Shown only for a proof whose file is here. The answer is cached by proof id, and a new photo has
 * a new id, so a replacement is read afresh.
 */
function Thumbnail({ proofId }: { proofId: string }) {
  const core = useCoreClient()
  // A photo never changes, so it isn't read again when something else does.
  const { data: picture } = useQuery({
    ...coreQuery(core.paymentProofs.picture, proofId),
    staleTime: 'static',
  })
  // The query gives null for a missing file, while the picture is passed on as undefined.
  return <ProofPicture picture={picture ?? undefined} fit="cover" />
}

/**
 * Shared by picture and icon so that the rows line up. flexShrink 0 keeps long texts from
 * squeezing the square, and overflow hidden clips the photo to the rounded corners.
 */
const thumbnail = {
  width: 48,
  height: 48,
  flexShrink: 0,
  mr: 2,
  display: 'grid',
  placeItems: 'center',
  overflow: 'hidden',
  borderRadius: '8px',
  bgcolor: 'action.hover',
  color: 'text.secondary',
}
