import { Box, Button, Card, TextField, Typography } from '@mui/material'
import { useParams } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'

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
  const form = useForm(
    { signerName: '' },
    {
      save: (core, { signerName }) => core.guardians.recordConsent(id, signerName),
      onSaved: goBack,
    },
  )
  const disagree = async () => {
    await decline.run(id)
    form.finish()
    goBack()
  }
  return (
    <Box data-testid="wali-consent" sx={{ '[type=submit]': { minHeight: 56 } }}>
      <PageForm
        form={form}
        submit="Saya setuju"
        disabled={form.values.signerName.trim().length < 2}
        spacing={2}
        testId="wali-agree"
      >
        <Card sx={{ p: 2 }}>
          <Typography sx={{ fontSize: '1.125rem' }} data-testid="wali-consent-text">
            {text}
          </Typography>
        </Card>
        <Typography variant="body2" color="textSecondary">
          {hint}
        </Typography>
        <TextField
          label="Ketik nama Anda"
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'wali-signer', maxLength: 80 } }}
          {...form.text('signerName')}
        />
        <Button disabled={decline.busy} onClick={disagree} data-testid="wali-disagree">
          Tidak setuju
        </Button>
      </PageForm>
    </Box>
  )
}
