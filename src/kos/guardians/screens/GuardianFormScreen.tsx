/*
 * Collects a new guardian for an occupant: name, phone, relation and what the guardian may see.
 * The outer component loads the starting values and options by the occupant id; the inner one
 * keeps what is typed and saves it. A saved guardian leads on to the consent page if consent can
 * be asked for now, otherwise back to where the user came from.
 */
import ContactEmergencyOutlined from '@mui/icons-material/ContactEmergencyOutlined'
import { Button, Stack, TextField, Typography } from '@mui/material'
import { useNavigate, useParams } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { fillPlaceholders } from '../../../values/texts'
import type { GuardianForm } from '../add-guardian'

export function Component() {
  const { occupantId = '' } = useParams()
  // Form mounts inside Loaded, so useForm gets real starting values and not undefined. Until then
  // the title is just "Wali " without a name.
  const start = useFreshCore((core) => core.guardians.form, occupantId)
  return (
    <Page title={`Wali ${start.data?.tenantName ?? ''}`} width={720}>
      <Loaded from={start}>{(loaded) => <Form occupantId={occupantId} start={loaded} />}</Loaded>
    </Page>
  )
}

function Form({ occupantId, start }: { occupantId: string; start: GuardianForm }) {
  // emergency may be missing, which hides the shortcut button; canAdd being false puts the
  // waliNoSatpam text in the form's lock.
  const { customerId, firstName, emergency, relations, canAdd } = start
  const navigate = useNavigate()
  const goBack = useGoBack()
  // The draft is keyed by customer, not by occupantId, so it belongs to the person and not to the
  // path the form was opened from.
  const form = useForm(start.values, {
    // Forgotten with what else was typed about the tenant.
    draft: `guardian/tenant/${customerId}`,
    save: (core, typed) => core.guardians.add(occupantId, typed),
    // With replace the consent page takes this form's place in the history, so Back from there
    // does not reopen a form that was already saved. The id in the path is that of the guardian
    // just added.
    onSaved: ({ id, canAsk }) =>
      canAsk ? navigate(`/wali/${occupantId}/persetujuan/${id}`, { replace: true }) : goBack(),
  })
  // set takes just the fields that change, which lets the emergency button fill several at once
  // and each switch pass one. The first switch has no onChange: it is shown as on and is not part
  // of the values. The relationNote field appears while the relation is 'LAIN'.
  const { values, set } = form
  return (
    <PageForm
      form={form}
      submit={
        values.minor
          ? gateTexts.waliAskMinor
          : fillPlaceholders(gateTexts.waliAsk, { nama: firstName })
      }
      locked={!canAdd && gateTexts.waliNoSatpam}
      testId="wali-save"
    >
      <Stack spacing={2} data-testid="wali-form">
        {emergency && (
          <Button
            variant="outlined"
            startIcon={<ContactEmergencyOutlined />}
            onClick={() => set(emergency)}
            data-testid="wali-from-emergency"
          >
            Jadikan wali: {emergency.name}
          </Button>
        )}
        <TextField
          label={gateTexts.waliName}
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'wali-name', maxLength: 80 } }}
          {...form.text('name')}
        />
        <TextField
          label={gateTexts.waliPhone}
          type="tel"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'wali-phone', maxLength: 30 } }}
          {...form.text('phone')}
        />
      </Stack>

      <PaddedSectionTitle>{gateTexts.waliRelation}</PaddedSectionTitle>
      <OptionChips
        options={relations}
        value={values.relation}
        onChange={(relation) => set({ relation })}
        testId="wali-rel"
      />
      {values.relation === 'LAIN' && (
        <TextField
          label={gateTexts.waliOtherReason}
          sx={{ mt: 2 }}
          slotProps={{ htmlInput: { 'data-testid': 'wali-note', maxLength: 80 } }}
          {...form.text('relationNote')}
        />
      )}

      <PaddedSectionTitle>{gateTexts.waliSees}</PaddedSectionTitle>
      <SwitchRow label={gateTexts.waliScopeTimes} checked />
      <SwitchRow
        label={gateTexts.waliScopeAway}
        checked={values.away}
        onChange={(away) => set({ away })}
        testId="wali-away"
      />
      <SwitchRow
        label={gateTexts.waliScopeVehicle}
        checked={values.vehicle}
        onChange={(vehicle) => set({ vehicle })}
        testId="wali-vehicle"
      />
      <SwitchRow
        label={gateTexts.waliMinor}
        hint={gateTexts.waliMinorHint}
        checked={values.minor}
        onChange={(minor) => set({ minor })}
        testId="wali-minor"
      />
      <Typography variant="body2" color="textSecondary" sx={{ pt: 2 }}>
        {gateTexts.waliMax}
      </Typography>
    </PageForm>
  )
}
