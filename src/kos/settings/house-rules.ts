/*
 * Merges the house rules of a building, a room type and a room, and words them as Indonesian
 * sentences for tenants. The sources are laid over each other in ownRules; effectiveHouseRules
 * puts the catalog's defaults underneath, while statedHouseRules leaves them out.
 * houseRuleSentences then words the merged rules without touching the database, and withGateRule
 * may add a last sentence that depends on the building's gate settings. Stored rules are JSON with
 * few checks, so the wording has to cope with odd values.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { isText, type JsonObject, readJsonObject } from '../../values/json'
import { rupiahText } from '../../values/money'
import { effectiveKosSettings } from './effective-settings'
import { gateRuleSentence } from './gate-config'

type RuleOptions = typeof moduleCatalog.kos.ruleOptions
type Choice<Rule extends keyof RuleOptions> = RuleOptions[Rule][number]['code']

/** Times are "21:00". What is null has no rule. */
export interface HouseRules {
  gender: Choice<'gender'>
  couples: boolean
  /**
   * Goes into the middle of a sentence that adds its own full stop, so it should not end in one.
   */
  couplesNote: string
  smoking: Choice<'smoking'>
  /**
   * Told to tenants just when smoking is AREA.
   */
  smokingArea: string
  pets: Choice<'pets'>
  /**
   * Named just when pets is SOME; with YES the list is ignored.
   */
  petKinds: string[]
  /**
   * Per month; 0 leaves the fee out of the sentence.
   */
  petFeeIdr: number
  /**
   * Visiting hours are told when this and guestTo are both set.
   */
  guestFrom: string | null
  guestTo: string | null
  guestOpposite: Choice<'guestOpposite'>
  overnight: Choice<'overnight'>
  /**
   * Per night; 0 leaves the price out of the sentence.
   */
  overnightPriceIdr: number
  overnightPer: Choice<'overnightPer'>
  overnightMaxRow: number
  overnightMaxMonth: number
  /**
   * Matters just in a house for one gender: unless true, tenants read that guests of the other may
   * not stay overnight.
   */
  overnightOpposite: boolean
  gate: string | null
  cooking: Choice<'cooking'>
  cookingTools: string[]
  /**
   * Both null and false stay untold; true alone gives a sentence.
   */
  sharedKitchen: boolean | null
  extra: string[]
}

/**
 * Also decides which rules are lists: usableRules drops a stored value that is no list where the
 * default here is one. A list rule without a default list would lose that protection.
 */
const defaultRules = moduleCatalog.kos.defaultRules as HouseRules

/**
 * Keyed by the gender rule of a room, whose codes differ from those of gender. CAMPUR leaves
 * couples to the building and room type. An unknown code gives undefined, which adds nothing when
 * spread.
 */
const rulesOfGender: Record<string, Partial<HouseRules> | undefined> = {
  PUTRA: { gender: 'PRIA', couples: false },
  PUTRI: { gender: 'WANITA', couples: false },
  CAMPUR: { gender: 'CAMPUR' },
  PASUTRI: { gender: 'CAMPUR', couples: true },
}

/** The defaults, under the building's rules, under the room type's, under whom the room is for. */
export const mergeHouseRules = (
  building: JsonObject = {},
  roomType: JsonObject = {},
  genderRule?: string | null,
): HouseRules => ({ ...defaultRules, ...ownRules(building, roomType, genderRule) })

/**
 * Later spreads win. With smoking NO in the building and YES in the room type, the result is YES;
 * a null in the room type is removed beforehand and so cannot hide the building's value.
 */
const ownRules = (
  building: JsonObject,
  roomType: JsonObject,
  genderRule?: string | null,
): Partial<HouseRules> => ({
  ...usableRules(building),
  ...usableRules(roomType),
  ...rulesOfGender[genderRule ?? ''],
})

/** Leaves out nulls, and lists that are none. */
const usableRules = (rules: JsonObject): Partial<HouseRules> =>
  Object.fromEntries(
    Object.entries(rules).filter(
      ([key, value]) =>
        value !== null &&
        (Array.isArray(value) || !Array.isArray(defaultRules[key as keyof HouseRules])),
    ),
  )

type RuledRoom = Partial<Pick<Row<'kos_units'>, 'location_id' | 'type_id' | 'gender_rule'>>

/** Of a room, or with only its `location_id` of a building. */
export const effectiveHouseRules = (db: LocalDb, room: RuledRoom = {}): HouseRules => ({
  ...defaultRules,
  ...statedHouseRules(db, room),
})

/** What somebody has chosen, without the defaults: strangers would take those for true. */
export function statedHouseRules(db: LocalDb, room: RuledRoom): Partial<HouseRules> {
  // Falsy when the room has no type or no row is found; the type then adds no rules.
  const type =
    room.type_id &&
    db.selectOne<{ rules_json: string | null }>(
      'SELECT rules_json FROM kos_unit_types WHERE id = ?',
      [room.type_id],
    )
  return ownRules(
    effectiveKosSettings(db, room.location_id).rules,
    type ? readJsonObject(type.rules_json, 'kos_unit_types.rules_json') : {},
    room.gender_rule,
  )
}

/** All that tenants of a room, or of a building, are told to keep to. */
export const houseRuleLines = (db: LocalDb, room: RuledRoom = {}): string[] =>
  withGateRule(db, houseRuleSentences(effectiveHouseRules(db, room)), room.location_id)

/** Where a gate book is kept, tenants are told so. */
export const withGateRule = (db: LocalDb, sentences: string[], locationId?: string | null) => [
  ...sentences,
  ...[gateRuleSentence(db, locationId)].filter(isText),
]

/** As tenants read them. */
export function houseRuleSentences(rules: HouseRules): string[] {
  const { guestFrom, guestTo } = rules
  // The order here is the order of reading. A rule that does not apply yields false, null,
  // undefined or an empty text, and the filter at the end removes it.
  return [
    genderSentence[rules.gender],
    rules.couples && `Pasutri boleh, ${rules.couplesNote}.`,
    smokingSentence(rules),
    petSentence(rules),
    guestFrom && guestTo && `Jam bertamu ${clockText(guestFrom)} sampai ${clockText(guestTo)}.`,
    rules.guestOpposite && guestOppositeSentence[rules.guestOpposite],
    ...overnightSentences(rules),
    rules.gate &&
      `Gerbang tutup jam ${clockText(rules.gate)}. Pulang lewat jam itu, hubungi penjaga.`,
    rules.cooking && cookingSentence(rules),
    rules.sharedKitchen === true && 'Ada dapur bersama.',
    ...rules.extra.filter(isText).map(asSentence),
  ].filter(isText)
}

/**
 * "21:30" becomes "21.30". String() guards against a stored time that is not a text, since merging
 * does not check for that.
 */
const clockText = (time: string) => String(time).replaceAll(':', '.')

const genderSentence: Record<HouseRules['gender'], string> = {
  PRIA: 'Kos khusus pria.',
  WANITA: 'Kos khusus wanita.',
  CAMPUR: 'Kos campur (pria dan wanita).',
}

const guestOppositeSentence: Record<NonNullable<HouseRules['guestOpposite']>, string> = {
  KAMAR: 'Tamu lawan jenis boleh masuk kamar.',
  RUANG_TAMU: 'Tamu lawan jenis hanya di ruang tamu.',
  TIDAK: 'Tamu lawan jenis tidak boleh berkunjung.',
}

function smokingSentence({ smoking, smokingArea }: HouseRules) {
  if (smoking === 'NO') return 'Dilarang merokok di seluruh area kos.'
  if (smoking === 'AREA') return `Dilarang merokok di kamar. Merokok hanya di ${smokingArea}.`
  // YES ends here, and so does any code other than NO and AREA.
  return 'Boleh merokok.'
}

function petSentence({ pets, petKinds, petFeeIdr }: HouseRules) {
  if (pets === 'NO') return 'Tidak boleh membawa hewan.'
  // SOME with kucing and ikan gives ": kucing, ikan"; an empty list gives nothing, so the sentence
  // still reads well.
  const kinds = pets === 'SOME' && petKinds.length > 0 ? `: ${petKinds.join(', ')}` : ''
  const fee = petFeeIdr ? ` Biaya hewan ${rupiahText(petFeeIdr)}/bulan.` : ''
  return `Boleh membawa hewan${kinds}.${fee}`
}

function overnightSentences(rules: HouseRules) {
  if (rules.overnight === 'NO') return ['Tamu tidak boleh menginap.']
  const { overnightPriceIdr: price, gender } = rules
  const per = rules.overnightPer === 'PERSON' ? 'per orang' : 'per kamar'
  const cost = price ? ` dengan biaya ${rupiahText(price)} ${per} per malam` : ''
  // Used below just when gender is not CAMPUR, so two cases are enough.
  const others = gender === 'PRIA' ? 'wanita' : 'pria'
  // The second entry may be false; houseRuleSentences filters it out after spreading.
  return [
    `Tamu boleh menginap${cost}, paling lama ${rules.overnightMaxRow} malam berturut-turut dan ${rules.overnightMaxMonth} malam per bulan.`,
    gender !== 'CAMPUR' && !rules.overnightOpposite && `Tamu ${others} tidak boleh menginap.`,
  ]
}

function cookingSentence({ cooking, cookingTools }: HouseRules) {
  if (cooking === 'NO') return 'Tidak boleh masak di kamar.'
  if (cooking === 'SOME') {
    // An empty list joins to an empty text, which is why || and not ?? picks the general wording.
    return `Masak di kamar hanya dengan ${cookingTools.join(', ') || 'alat tertentu'}.`
  }
  return cooking === 'YES' && 'Boleh masak di kamar.'
}

function asSentence(typed: string) {
  const text = typed.trim()
  // Adds a full stop where no end mark was typed: "Sandal di rak" gets one, "Jaga kebersihan!"
  // stays. Blank text stays empty and is filtered out by the caller.
  return text && !/[.!?]$/.test(text) ? `${text}.` : text
}
