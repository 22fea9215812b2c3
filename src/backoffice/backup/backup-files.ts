import { appClock } from '../../db/clock'
import type { FileInfo, Files } from '../../platform/files'
import { shortDateText } from '../../values/days'

const FOLDER = 'backups'

/** Why a copy was made; without it somebody asked for one. */
export type BackupTag = 'auto' | 'sebelum-pulihkan' | 'sebelum-pembaruan'

/** "dravio-20260315-143005-auto.sqlite": the newest has the greatest name. */
export function backupName(tag?: BackupTag) {
  const now = appClock()
  const two = (value: number) => String(value).padStart(2, '0')
  const day = [now.getFullYear(), two(now.getMonth() + 1), two(now.getDate())].join('')
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(two).join('')
  return `${['dravio', day, time, tag].filter(Boolean).join('-')}.sqlite`
}

const isBackup = (name: string) => /^dravio-\d{8}-\d{6}(-[a-z0-9-]+)?\.sqlite$/.test(name)

/** Of two from the same second the one without a tag comes first. */
const newestFirst = (one: FileInfo, other: FileInfo) => {
  const [a, b] = [one, other].map(({ name }) => name.replace('.sqlite', '')) as [string, string]
  if (a.startsWith(b) || b.startsWith(a)) return a.length - b.length
  return a < b ? 1 : -1
}

/** The copies on this phone, newest first. */
export const listBackups = async (files: Files) =>
  (await files.list(FOLDER)).filter(({ name }) => isBackup(name)).sort(newestFirst)

export const backupPath = (name: string) => `${FOLDER}/${name}`

/** undefined: there is no such copy, or it is none. */
export const openBackup = async (files: Files, name: string) =>
  isBackup(name) ? files.open(backupPath(name)) : undefined

/** Names that say they are newer than the newest come from a clock that was ahead: they go first. */
export async function removeOldBackups(
  files: Files,
  { newest, keep }: { newest: string; keep: number },
) {
  const names = (await listBackups(files)).map(({ name }) => name)
  const isAhead = (name: string) => timeIn(name) > timeIn(newest)
  const inOrder = [...names.filter((name) => !isAhead(name)), ...names.filter(isAhead)]
  for (const name of inOrder.slice(keep)) await files.remove(backupPath(name))
}

const timeIn = (name: string) => name.slice(0, 'dravio-20260315-143005'.length)

/** "15 Mar 2026, 14.30" */
export function madeAtText(name: string) {
  const [, day, hour, minute] = /-(\d{8})-(\d\d)(\d\d)/.exec(name) ?? []
  return `${shortDateText(day?.replace(/(....)(..)(..)/, '$1-$2-$3'))}, ${hour}.${minute}`
}
