/*
 * Lets one lease depart from its room in the due day and in how electricity, water and fees are
 * billed. The sections read and write the shared `form`: a null value means that the room's own
 * rule holds, and a choice is stored through `set`. The due day is hidden for a lease paid several
 * months ahead, because `leaseInput` then sends FOLLOW_START whatever was chosen here.
 */
import { Card } from '@mui/material'
import { asOptions, moduleCatalog } from '../../../../catalog/module-catalog'
import { OptionChips } from '../../../../ui/OptionChips'
import { UtilityRuleEditor } from '../../../settings/screens/UtilityRuleEditor'
import type { Utility } from '../../../settings/utility-rules'
import { FeeFields } from './FeeFields'
import { FoldedSection } from './FoldedSection'
import { isPaidAhead } from './typed-lease'
import type { LeaseForm } from './use-new-lease-form'

const dueRules = asOptions(moduleCatalog.billing.dueRules)

/** What follows the room or its building, unless this tenant has agreed on something else. */
export const TermFields = ({ form }: { form: LeaseForm }) => (
  <Card sx={{ mt: 3 }}>
    {!isPaidAhead(form.values) && <DueFields form={form} />}
    <UtilityFields utility="electricity" title="Listrik" form={form} />
    <UtilityFields utility="water" title="Air" form={form} />
    {form.room && form.room.fees.length > 0 && <FeeFields form={form} fees={form.room.fees} />}
  </Card>
)

function DueFields({ form: { values, set, room } }: { form: LeaseForm }) {
  // The tenant's own choice wins over the room's rule; until a room is loaded the lease follows
  // its first day. With FOLLOW_START a start on 2027-01-09 gives "09" from the slice, shown as 9.
  const rule = values.dueRule ?? room?.dueRule ?? 'FOLLOW_START'
  const day = rule === 'FIXED_DAY' ? room?.fixedDay : Number(values.startOn.slice(8))
  return (
    <FoldedSection title="Jatuh tempo" summary={`Tiap tanggal ${day}`} testId="lease-due-section">
      <OptionChips
        options={dueRules}
        value={rule}
        onChange={(dueRule) => set({ dueRule })}
        testId="lease-due"
      />
    </FoldedSection>
  )
}

interface UtilityFieldsProps {
  utility: Utility
  title: string
  form: LeaseForm
}

function UtilityFields({ utility, title, form }: UtilityFieldsProps) {
  const { values, set, room } = form
  const rule = values[utility]
  // Serves both as the folded summary and as the editor's label for having no rule of its own.
  const asRoom = room ? `Ikut kamar: ${room[utility]}` : 'Ikut kamar'
  return (
    <FoldedSection
      title={title}
      summary={rule ? 'Diatur untuk kontrak ini' : asRoom}
      testId={`lease-${utility}`}
    >
      <UtilityRuleEditor
        utility={utility}
        value={rule}
        onChange={(next) => set({ [utility]: next })}
        inherit={asRoom}
        checked={form.checked(utility, undefined)}
      />
    </FoldedSection>
  )
}
