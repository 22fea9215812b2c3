import { StatusChip } from '../../../ui/StatusChip'

const colors = {
  needed: 'var(--mui-palette-error-main)',
  plain: 'var(--mui-palette-text-secondary)',
  check: 'var(--mui-palette-warning-main)',
}

/** Says in a word what a column is. */
export const Badge = ({ label, tone }: { label: string; tone: keyof typeof colors }) => (
  <StatusChip label={label} color={colors[tone]} />
)
