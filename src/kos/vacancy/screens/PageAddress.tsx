/*
 * Lets the owner choose the address of the vacancy page and share it as a link or a poster. The
 * address comes from the cloud when the component mounts and is then kept in its own state. A save
 * replaces that state with the cloud's answer, so field and link change together. While there is
 * no url, the link and its buttons are left out.
 */
import QrCode2 from '@mui/icons-material/QrCode2'
import ShareOutlined from '@mui/icons-material/ShareOutlined'
import { Button, Card, List, Stack, TextField } from '@mui/material'
import { useEffect, useState } from 'react'
import { shareText } from '../../../platform/share'
import { ActionRow } from '../../../ui/ActionRow'
import { useCoreClient } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { ListRow } from '../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { VacancyAddress } from '../vacancy-address'
import type { VacancyPage } from '../vacancy-page'

/** Under which address the page stands, and how others get to know of it. */
export function PageAddress({ page }: { page: VacancyPage }) {
  const { canManage, kosName, isSynced } = page
  const { address, setAddress, isUnknown } = useAddress()
  // The slug is empty until the cloud has answered, and the field then starts from what it said.
  const form = useForm(
    { slug: address.slug },
    {
      draft: 'vacancy-address',
      // Sends what was typed as it is: saveVacancySlug trims it, lowers its case and puts hyphens
      // for spaces.
      save: (core, { slug }) => core.vacancy.saveAddress(slug),
      doneText: 'Alamat halaman disimpan',
      // The stored slug can differ from the typed one, as 'Kos Melati' becomes 'kos-melati'. The
      // answer is therefore taken over first, and then the form lets go of what was typed.
      onSaved: (saved: VacancyAddress) => {
        setAddress(saved)
        form.reset()
      },
    },
  )
  return (
    <>
      <PaddedSectionTitle>Alamat halaman</PaddedSectionTitle>
      <Stack component="form" spacing={1.5} sx={{ pt: 1 }} {...form.props}>
        <TextField
          label="Alamat (huruf kecil, angka, tanda hubung)"
          placeholder="kos-melati"
          autoComplete="off"
          disabled={!canManage}
          slotProps={{
            inputLabel: { shrink: true },
            htmlInput: {
              autoCapitalize: 'none',
              spellCheck: false,
              'data-testid': 'vacancy-slug',
            },
          }}
          {...form.text('slug', {
            ...(isUnknown &&
              isSynced && { help: 'Alamat yang sekarang belum bisa dimuat dari internet.' }),
          })}
        />
        <Button
          type="submit"
          variant="outlined"
          disabled={!canManage || form.busy}
          data-testid="vacancy-slug-save"
        >
          Simpan alamat
        </Button>
      </Stack>
      {address.url && <PageLink url={address.url} kosName={kosName} />}
    </>
  )
}

/** Asked for once: it doesn't change with what is stored here. */
function useAddress() {
  const core = useCoreClient()
  // This also stands for a business without an address, so a failed request needs its own flag.
  const [address, setAddress] = useState<VacancyAddress>({ slug: '', url: null })
  const [isUnknown, setUnknown] = useState(false)
  // A failure only sets the flag, and the form stays usable without the present address.
  useEffect(() => {
    core.vacancy.address().then(setAddress, () => setUnknown(true))
  }, [core])
  // A save that succeeds after a failed load brings a url, and the hint about the unknown address
  // then goes away by itself.
  return { address, setAddress, isUnknown: isUnknown && !address.url }
}

/**
 * The url comes without a slash at its end, so '/poster' can be added to it directly.
 */
const PageLink = ({ url, kosName }: { url: string; kosName: string }) => (
  <>
    <Card sx={{ mt: 2 }}>
      <List disablePadding>
        <ListRow title="Tautan halaman" details={url} testId="vacancy-url" />
      </List>
    </Card>
    <ActionRow>
      <Button
        variant="outlined"
        startIcon={<ShareOutlined />}
        onClick={() => shareText(`Kamar kosong minggu ini di ${kosName}: ${url}`, 'Kamar kosong')}
        data-testid="vacancy-share"
      >
        Bagikan
      </Button>
      <Button
        variant="outlined"
        startIcon={<QrCode2 />}
        onClick={() =>
          shareText(`Poster QR untuk gerbang kos (cetak A5): ${url}/poster`, 'Poster kamar kosong')
        }
        data-testid="vacancy-poster"
      >
        Poster QR
      </Button>
    </ActionRow>
  </>
)
