/*
 * Records a movement through the gate after the fact: who, which direction, when and why. The form
 * starts empty except for a tenant named in the address, and nothing is saved until all four parts
 * are there. The time is either a number of minutes ago or a time of day, and TimeProblem asks the
 * core about it while the form is still open.
 */
import Check from '@mui/icons-material/Check'
import { Box, Typography } from '@mui/material'
import { useSearchParams } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useCore, useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { TimeField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { Direction } from '../../gate/gate-events'
import type { LateEntry, lateEntryForm, PastTime } from '../../gate/late-entries'
import { GateDirectionButtons } from '../../gate/screens/directions'
import { FloorBar, useFloors } from '../../gate/screens/floors'

export function Component() {
  // The penghuni parameter preselects a tenant; without it the id is '' and the form asks for one.
  const [search] = useSearchParams()
  const choices = useFreshCore((core) => core.gate.lateEntryForm)
  return (
    <Page title={gateTexts.late} width={720}>
      <Loaded from={choices}>
        {(loaded) => <EntryForm {...loaded} occupantId={search.get('penghuni') ?? ''} />}
      </Loaded>
    </Page>
  )
}

type Choices = ReturnType<typeof lateEntryForm>

/**
 * A part not yet chosen is '' or undefined, which isComplete treats alike.
 */
interface Typed {
  occupantId: string
  direction: Direction | undefined
  when: PastTime | undefined
  reason: string
}

/**
 * Serves two places: the form's `missing` text, and save, where the type guard turns Typed into
 * the LateEntry that saveLateEntry takes.
 */
const isComplete = (typed: Typed): typed is Typed & LateEntry =>
  Boolean(typed.occupantId && typed.direction && typed.when && typed.reason)

function EntryForm({ occupantId, tenants, reasons, ...times }: Choices & { occupantId: string }) {
  const goBack = useGoBack()
  const form = useForm<Typed, unknown>(
    { occupantId, direction: undefined, when: undefined, reason: '' },
    {
      // An incomplete entry ends in false here, without a call to the core.
      save: async (core, typed) => isComplete(typed) && core.gate.saveLateEntry(typed),
      onSaved: goBack,
    },
  )
  const { values, set } = form
  const { shown, bar } = useFloors(tenants)
  return (
    <PageForm
      form={form}
      submit="Simpan"
      icon={Check}
      missing={!isComplete(values) && 'Pilih siapa, arah, kapan, dan kenapa dulu'}
      testId="gate-late-save"
    >
      <PaddedSectionTitle>Siapa?</PaddedSectionTitle>
      <FloorBar {...bar} all="Semua lantai" testId="gate-late-floor" />
      <OptionChips
        options={shown}
        value={values.occupantId}
        onChange={(chosen) => set({ occupantId: chosen })}
        testId="gate-late-tenant"
      />
      <PaddedSectionTitle>Arah</PaddedSectionTitle>
      <GateDirectionButtons
        chosen={values.direction}
        onChange={(direction) => set({ direction })}
        testId="gate-late"
      />
      <PaddedSectionTitle>{gateTexts.lateWhen}</PaddedSectionTitle>
      <TimeChoice {...times} when={values.when} onChange={(when) => set({ when })} />
      <PaddedSectionTitle>{gateTexts.lateWhy}</PaddedSectionTitle>
      <OptionChips
        options={reasons}
        value={values.reason}
        onChange={(reason) => set({ reason })}
        testId="gate-late-why"
      />
    </PageForm>
  )
}

interface TimeChoiceProps extends Pick<Choices, 'minutesAgo' | 'clockNow'> {
  when: PastTime | undefined
  onChange: (when: PastTime) => void
}

/**
 * Each tap replaces the whole PastTime, so minutes and clock are not set together. The first tap
 * on the clock chip takes clockNow; a later one keeps the time already picked. A clock of 21:30 is
 * labelled 'Jam 21.30'.
 */
function TimeChoice({ minutesAgo, clockNow, when, onChange }: TimeChoiceProps) {
  // Undefined while minutes are chosen, which also hides the time field.
  const clock = when && 'clock' in when ? when.clock : undefined
  return (
    <>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        {minutesAgo.map((minutes) => (
          <ChoiceChip
            key={minutes}
            label={minutes === 60 ? '1 jam lalu' : `${minutes} menit lalu`}
            chosen={when !== undefined && 'minutesAgo' in when && when.minutesAgo === minutes}
            onClick={() => onChange({ minutesAgo: minutes })}
            testId={`gate-late-min-${minutes}`}
          />
        ))}
        <ChoiceChip
          label={clock ? `Jam ${clock.replace(':', '.')}` : 'Pilih jam'}
          chosen={clock !== undefined}
          onClick={() => onChange({ clock: clock ?? clockNow })}
          testId="gate-late-pick"
        />
      </Box>
      {clock && (
        <Box sx={{ pt: 2 }}>
          <TimeField
            label="Jam"
            value={clock}
            onChange={(chosen) => onChange({ clock: chosen })}
            testId="gate-late-clock"
          />
        </Box>
      )}
      {when && <TimeProblem when={when} />}
    </>
  )
}

/** Said before anything is saved. */
function TimeProblem({ when }: { when: PastTime }) {
  // The time is an argument of the query, so a new choice is asked about again. The answer is only
  // shown: the form's `missing` doesn't depend on it.
  const { data: problem } = useCore((core) => core.gate.lateTimeProblem, when)
  return (
    problem && (
      <Typography color="error" role="alert" sx={{ pt: 1 }}>
        {problem}.
      </Typography>
    )
  )
}
