/*
 * Shows one guardian's consent text on a phone that is handed over, and takes either a signature
 * or a refusal. The page loads the text by the id in the path, and Consent mounts once it has
 * arrived. Agreeing submits the form and records the typed name; refusing bypasses the form and
 * needs no name. Both ways end by leaving the page.
 */
import { Button, Card, Stack, TextField, Typography } from '@mui/material'
import { useParams } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { useAction, useCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { BottomBar, MissingText, Page, useGoBack } from '../../../ui/Page'

interface ConsentText {
  text: string
  hint: string
}

/** The phone is handed to whoever has to agree. */
export function Component() {
  const { id = '' } = useParams()
  const consent = useCore((core) => core.guardians.consentPage, id)
  return (
    <Page title={consent.data?.title ?? 'Minta persetujuan'}>
      <Loaded from={consent}>{(loaded) => <Consent id={id} {...loaded} />}</Loaded>
    </Page>
  )
}

function Consent({ id, text, hint }: ConsentText & { id: string }) {
  const goBack = useGoBack()
  const decline = useAction((core) => core.guardians.decline)
  // onSaved, not the submit itself, leaves the page, so the consent text stays up while the name
  // is being recorded.
  const form = useForm(
    { signerName: '' },
    {
      save: (core, { signerName }) => core.guardians.recordConsent(id, signerName),
      onSaved: goBack,
    },
  )
  // Waits for the refusal before going back; if run rejects, goBack is not reached.
  const disagree = async () => {
    await decline.run(id)
    goBack()
  }
  // Either answer in flight disables both buttons, so an agreement and a refusal cannot be started
  // side by side.
  const isBusy = form.busy || decline.busy
  // Spaces around the name do not count: " A " has length 1 and keeps the button disabled, "Al" is
  // enough.
  const canAgree = form.values.signerName.trim().length >= 2
  return (
    <Stack component="form" {...form.props} sx={{ flex: 1 }} data-testid="wali-consent">
      <Stack spacing={2} sx={{ pt: 1, pb: 3 }}>
        <Card sx={{ p: 2 }}>
          <Typography sx={{ fontSize: '1.125rem' }} data-testid="wali-consent-text">
            {text}
          </Typography>
        </Card>
        <Typography variant="body2" color="textSecondary">
          {hint}
        </Typography>
        <TextField
          label={gateTexts.waliTypeName}
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'wali-signer', maxLength: 80 } }}
          {...form.text('signerName')}
          // The bar below holds two buttons.
          sx={{ input: { scrollMarginBottom: '64px' } }}
        />
      </Stack>
      {/* Both answers are in sight: nobody agrees for want of another button. */}
      <BottomBar>
        <MissingText>{!canAgree && 'Isi nama dulu'}</MissingText>
        <Button
          type="submit"
          variant="contained"
          fullWidth
          disabled={!canAgree || isBusy}
          data-testid="wali-agree"
          sx={{ minHeight: 56 }}
        >
          {gateTexts.waliAgree}
        </Button>
        <Button fullWidth disabled={isBusy} onClick={disagree} data-testid="wali-disagree">
          {gateTexts.waliDisagree}
        </Button>
      </BottomBar>
    </Stack>
  )
}
