import { type Day, shortDateText } from '../../values/days'
import type { MoveOutCalc } from './compute-move-out'

/** Until the last day rent and damage may follow. Who never moved in can be settled at once. */
export function tooEarlyWarning(
  { lease, tenancy }: Pick<MoveOutCalc, 'lease' | 'tenancy'>,
  today: Day,
): string[] {
  const { start_on, move_out_on: lastDay } = lease
  const movedInOn = tenancy[0]?.movedInOn ?? start_on ?? today
  if (!lastDay || lastDay <= today || movedInOn > today) return []
  const staying = `Penghuni masih tinggal sampai ${shortDateText(lastDay)}`
  return [`${staying}. Tunggu sampai hari itu, atau ubah tanggal keluar di halaman kontrak.`]
}
