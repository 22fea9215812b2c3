import ContactEmergencyOutlined from '@mui/icons-material/ContactEmergencyOutlined'
import { Button, Stack, TextField, Typography } from '@mui/material'
import { useNavigate, useParams } from 'react-router'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { GuardianForm } from '../add-guardian'

export function Component() {
  const { occupantId = '' } = useParams()
  const start = useFreshCore((core) => core.guardians.form, occupantId)
  return (
    <Page title={`Wali ${start.data?.tenantName ?? ''}`} width={720}>
      <Loaded from={start}>{(loaded) => <Form occupantId={occupantId} start={loaded} />}</Loaded>
    </Page>
  )
}

function Form({ occupantId, start }: { occupantId: string; start: GuardianForm }) {
  const { customerId, firstName, emergency, relations, canAdd } = start
  const navigate = useNavigate()
  const goBack = useGoBack()
  const form = useForm(start.values, {
    // Forgotten with what else was typed about the tenant.
    draft: `guardian/tenant/${customerId}`,
    save: (core, typed) => core.guardians.add(occupantId, typed),
    onSaved: ({ id, canAsk }) =>
      canAsk ? navigate(`/wali/${occupantId}/persetujuan/${id}`, { replace: true }) : goBack(),
  })
  const { values, set } = form
  return (
    <PageForm
      form={form}
      submit={values.minor ? 'Minta persetujuan wali' : `Minta persetujuan ${firstName}`}
      locked={!canAdd && 'Wali dicatat Pengelola, Pemilik, atau Penjaga.'}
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
          label="Nama wali"
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'wali-name', maxLength: 80 } }}
          {...form.text('name')}
        />
        <TextField
          label="No. HP"
          type="tel"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'wali-phone', maxLength: 30 } }}
          {...form.text('phone')}
        />
      </Stack>

      <PaddedSectionTitle>Hubungan</PaddedSectionTitle>
      <OptionChips
        options={relations}
        value={values.relation}
        onChange={(relation) => set({ relation })}
        testId="wali-rel"
      />
      {values.relation === 'LAIN' && (
        <TextField
          label="Alasan (contoh: bagian SDM perusahaan)"
          sx={{ mt: 2 }}
          slotProps={{ htmlInput: { 'data-testid': 'wali-note', maxLength: 80 } }}
          {...form.text('relationNote')}
        />
      )}

      <PaddedSectionTitle>Boleh melihat</PaddedSectionTitle>
      <SwitchRow label="Jam keluar-masuk (selalu)" checked />
      <SwitchRow
        label="Saat pulang kampung"
        checked={values.away}
        onChange={(away) => set({ away })}
        testId="wali-away"
      />
      <SwitchRow
        label="Kendaraan yang dibawa"
        checked={values.vehicle}
        onChange={(vehicle) => set({ vehicle })}
        testId="wali-vehicle"
      />
      <SwitchRow
        label="Penghuni di bawah 18 tahun"
        hint="Persetujuan ditandatangani wali. Penghuni tetap diberi tahu dan bisa melihat walinya."
        checked={values.minor}
        onChange={(minor) => set({ minor })}
        testId="wali-minor"
      />
      <Typography variant="body2" color="textSecondary" sx={{ pt: 2 }}>
        Paling banyak 3 wali aktif per penghuni.
      </Typography>
    </PageForm>
  )
}
