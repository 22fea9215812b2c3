/*
 * Holds the form behind a change of payment way and derives from it what the meter needs. The
 * chosen utility and day select the present terms, and comparing these with the chosen mode tells
 * whether a reading, a photo or the token left is wanted. On submit, mayStart settles the reading
 * first, asking about a smaller one if need be, and leaves it in a ref from which save takes it.
 */
import { useRef } from 'react'
import { useCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { useGoBack } from '../../../ui/Page'
import { useCameraPhoto } from '../../photos/screens/camera-photo'
import type { Utility, UtilityRule } from '../../settings/utility-rules'
import type { UtilityModeChange } from '../change-utility-mode'
import { parseTypedMeterValue } from '../meter-keypad'
import type { UtilityWays } from '../utility-ways'
import { useSmallerValueQuestion } from './SmallerValueDialog'

const emptyForm = {
  utility: 'electricity' as Utility,
  mode: '',
  priceIdr: 0,
  fixedIdr: 0,
  per: 'UNIT' as 'UNIT' | 'PERSON',
  meterNo: '',
  reading: '',
  tokenLeft: '',
  reason: '',
}

type Typed = typeof emptyForm

/**
 * Picks only the fields that belong to the mode, so values typed for another mode don't get into
 * the rule. The one priceIdr field fills a different key in each priced mode.
 */
function newRule({ mode, priceIdr, fixedIdr, per, meterNo }: Typed): UtilityRule {
  switch (mode) {
    case 'SUBMETER':
      return { mode, price_per_kwh_idr: priceIdr, fixed_idr: fixedIdr }
    case 'METERAN':
      return { mode, price_per_m3_idr: priceIdr, fixed_idr: fixedIdr }
    case 'TETAP':
      return { mode, amount_idr: priceIdr, per }
    case 'TOKEN':
      // A blank meter number is left out of the rule altogether and not sent as an empty text.
      return { mode, ...(meterNo.trim() && { meter_no: meterNo.trim() }) }
    default:
      return { mode }
  }
}

/** What the change means for the meter. */
function meterPart({ mode }: Typed, now: UtilityWays[Utility]) {
  const isClosing = now.mode === now.meteredMode
  const isMetered = mode === now.meteredMode
  // A reading is needed when the change enters or leaves the metered mode. If that is SUBMETER,
  // going from TOKEN to SUBMETER needs an opening value and the reverse a closing one, while a new
  // price within SUBMETER needs none.
  const needsReading = mode !== '' && mode !== now.mode && (isClosing || isMetered)
  return { isClosing, isMetered, needsReading, leavesToken: needsReading && now.mode === 'TOKEN' }
}

/**
 * Compares only what counts in the mode: the fixed charge for a metered one, the per choice for
 * others.
 */
const isSameTariff = ({ mode, priceIdr, fixedIdr, per }: Typed, now: UtilityWays[Utility]) =>
  mode === now.mode &&
  priceIdr === now.priceIdr &&
  (mode === now.meteredMode ? fixedIdr === now.fixedIdr : per === now.per)

const NO_PHOTO = 'Ambil foto meteran dulu'

function missingIn(typed: Typed, now: UtilityWays[Utility]) {
  if (typed.mode === '') return 'Pilih cara baru dulu'
  return isSameTariff(typed, now) && 'Cara dan harganya masih sama'
}

export type WayChange = ReturnType<typeof useWayChange>

/** The state of the form that changes how a tenant pays for electricity or water. */
export function useWayChange(leaseId: string, start: UtilityWays) {
  const goBack = useGoBack()
  const question = useSmallerValueQuestion()
  const camera = useCameraPhoto()
  // Three states: undefined stops the save, null means no reading is needed, and an object is the
  // reading with its explanation.
  const reading = useRef<UtilityModeChange['reading']>(undefined)
  const form = useForm(
    { ...emptyForm, on: start.today },
    {
      draft: `way-change/${leaseId}`,
      mayStart: async (typed): Promise<boolean> => {
        reading.current = meter.needsReading ? await explainedReading(typed.reading) : null
        return reading.current !== undefined
      },
      save: (core, typed): Promise<void> =>
        core.meters.changeWay(
          {
            leaseId,
            utility: typed.utility,
            on: typed.on,
            rule: newRule(typed),
            reading: reading.current ?? null,
            tokenLeftMilli: meter.leavesToken ? parseTypedMeterValue(typed.tokenLeft) : null,
            reason: typed.reason,
          },
          meter.needsReading ? camera.photo : null,
        ),
      doneText: (_, { utility }) => `Cara ${utility === 'water' ? 'air' : 'listrik'} diganti`,
      onSaved: goBack,
    },
  )
  const { values, set } = form
  // The terms may have changed before today, or change later.
  const ways = useCore((core) => core.meters.ways, leaseId, values.on).data ?? start
  // Follows the chosen day as well as the utility, so the comparison is with the terms that hold
  // on that day.
  const now = ways[values.utility]
  const meter = meterPart(values, now)

  const explainedReading = async (typed: string) => {
    const valueMilli = parseTypedMeterValue(typed) ?? 0
    const { lastMilli, unit } = now
    // Only a closing value is compared with the last one, and an equal one needs no explanation.
    if (!meter.isClosing || lastMilli === null || valueMilli >= lastMilli) return { valueMilli }
    // With mistyped null the dialog offers no typing error, which leaves rollover, replacement or
    // typing again.
    const explanation = await question.ask({ lastMilli, valueMilli, unit, mistyped: null })
    return explanation && { valueMilli, ...explanation }
  }
  return {
    form,
    now,
    meter,
    camera,
    question: question.dialog,
    daysSinceStart: ways.daysSinceStart,
    missing: missingIn(values, now) || (meter.needsReading && !camera.photo && NO_PHOTO),
    /** A new price starts from the present one. */
    chooseMode(mode: string) {
      // Any other mode starts from the empty form, so a price per kWh can't slip into a monthly
      // amount.
      const { priceIdr, fixedIdr, per } = mode === now.mode ? now : emptyForm
      set({ mode, priceIdr, fixedIdr, per })
    },
  }
}
