import { useState } from 'react'
import { useDraft } from '../../../ui/draft'
import { EmptyMessage } from '../../../ui/Loaded'
import { useGoBack } from '../../../ui/Page'
import type { MeterEntryView } from '../meter-entry'
import { placeToGoOn, type RoundPlace } from '../round-place'
import { MeterLineForm } from './MeterLineForm'

interface MeterEntryProps {
  view: MeterEntryView
  /** From room to room, in place of one meter. */
  isRound?: boolean
}

/** One meter after the other. What was typed outlives a call, the camera and the end of the app. */
export function MeterEntry({ view, isRound = false }: MeterEntryProps) {
  const { lines, today } = view
  const goBack = useGoBack()
  const [place, setPlace] = useState<RoundPlace>()
  // After each save, too, the field and the photo begin anew.
  const [saved, setSaved] = useState(0)
  const draft = useDraft(isRound ? 'meter-round' : `meter/${lines[0]?.key}`, (kept) =>
    setPlace((old) => old ?? placeToGoOn(lines, kept, today)),
  )
  if (lines.length === 0) {
    return (
      <EmptyMessage>
        Tidak ada kamar dengan meteran listrik atau air. Kamar token atau listrik termasuk sewa
        tidak perlu keliling meteran.
      </EmptyMessage>
    )
  }
  if (!place) return null

  // Another phone may have taken the shown line out of the round: its value belongs to no other.
  const found = lines.findIndex(({ key }) => key === place.key)
  const index = Math.max(found, 0)
  const line = lines[index]!
  const next = isRound ? lines[index + 1] : undefined
  const go = (to: RoundPlace) => {
    setPlace(to)
    if (isRound || to.typed) draft.keep({ ...to, on: today })
    else draft.drop()
  }
  const show = (to: { key: string } | undefined) => {
    if (!to) return
    go({ key: to.key, typed: '' })
    // Whoever had to scroll to the camera still sees whose meter comes next.
    if (isRound) scrollTo(0, 0)
  }
  const onSaved = () => {
    setSaved(saved + 1)
    show(next ?? line)
    if (!isRound) goBack()
  }
  return (
    <MeterLineForm
      key={`${line.key}/${saved}`}
      view={view}
      line={line}
      progress={
        isRound && `${lines.filter(({ isDone }) => isDone).length} dari ${lines.length} sudah diisi`
      }
      typed={found < 0 ? '' : place.typed}
      onType={(typed) => go({ key: line.key, typed })}
      onSaved={onSaved}
      hasNext={next !== undefined}
      moves={
        isRound && {
          back: index > 0 ? () => show(lines[index - 1]) : undefined,
          skip: next && (() => show(next)),
        }
      }
    />
  )
}
