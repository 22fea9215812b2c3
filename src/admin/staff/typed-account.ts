import { phoneProblem, plainPhone, usernameProblem } from '../../values/account-rules'
import { AppError } from '../../values/app-error'

export function requireUsername(username: string) {
  const problem = usernameProblem(username)
  if (problem) throw new AppError('VALIDATION', problem)
}

/** The number as typed, in plain signs, or nothing when the field is empty. */
export function checkStaffPhone(typed: string | null | undefined): string | null {
  const phone = plainPhone(typed ?? '')
  if (!phone) return null
  if (phone.length > 30) throw new AppError('VALIDATION', 'No. HP terlalu panjang')
  const problem = phoneProblem(phone)
  if (problem) throw new AppError('VALIDATION', problem)
  return phone
}
