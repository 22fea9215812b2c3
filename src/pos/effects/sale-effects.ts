import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import type { Cart, PricedCart, PricedCartLine } from '../prices/priced-cart'
import type { Promotion } from '../prices/promotions'
import { memberPoints } from './member-points'
import { memberRewards } from './member-rewards'
import { modifierIngredients } from './modifier-ingredients'

/** What a handler adds before the lines are priced, by line key. */
export interface PricingContribution {
  prices?: ReadonlyMap<string, number>
  notes?: ReadonlyMap<string, string>
  promotions?: readonly Promotion[]
}

export interface DiscountedLine {
  key: string
  variantId: string
  gross: number
  /** What the line gives away so far, at most the gross. */
  discount: number
}

export interface PostedSale {
  id: string
  number: string
  at: string
  customerId: string | null
  locationId: string
}

export interface ReturnedLine {
  refundId: string
  at: string
  qtyMilli: number
  restock: boolean
  sale: Row<'sales'>
  /** As it was before the return. */
  item: Row<'sale_items'>
}

export interface VoidedSale {
  /** As it was before. */
  sale: Row<'sales'>
  items: readonly Row<'sale_items'>[]
  at: string
}

/**
 * A trace that sales leave beyond their own rows, such as points. Checkout, return and void walk the
 * same list from first to last; a step that a handler lacks costs nothing.
 */
export interface SaleEffectHandler {
  pricing?(store: StoreService, cart: Cart, now: Date): PricingContribution | undefined
  /** Further discounts by line key. */
  lineDiscount?(
    store: StoreService,
    cart: Cart,
    now: Date,
    lines: readonly DiscountedLine[],
  ): ReadonlyMap<string, number> | undefined
  /** May refuse the sale. */
  beforeSale?(store: StoreService, cart: Cart, priced: PricedCart, locationId: string): void
  saleLine?(store: StoreService, sale: PostedSale, line: PricedCartLine, saleItemId: string): void
  afterSale?(store: StoreService, sale: PostedSale, cart: Cart, priced: PricedCart): void
  refundLine?(store: StoreService, line: ReturnedLine): void
  voidSale?(store: StoreService, voided: VoidedSale): void
}

/** Boarding houses sell services at fixed prices: hardly anything here acts on their sales. */
export const saleEffectHandlers: readonly SaleEffectHandler[] = [
  modifierIngredients,
  memberPoints,
  memberRewards,
]

const ofOtherEditions = new WeakMap<LocalDb, readonly SaleEffectHandler[]>()

/** For a file with tables that most stores lack. */
export const addSaleEffects = (db: LocalDb, handlers: readonly SaleEffectHandler[]) =>
  void ofOtherEditions.set(db, handlers)

/** Every handler that has to do with the sales of a store. */
export const saleEffectsOf = (db: LocalDb) => [
  ...saleEffectHandlers,
  ...(ofOtherEditions.get(db) ?? []),
]
