import {
  int,
  intOr,
  key,
  localTable,
  maybeInt,
  maybeIntOr,
  maybeText,
  maybeTextOr,
  maybeTime,
  oneOf,
  stamps,
  syncedTable,
  text,
  time,
} from '../table'

export const goodsTables = {
  /** Units of measure. */
  units: syncedTable({
    id: key, // row id of a unit of measure
    name: text, // unit name, at most 40 characters
    code: text, // lower-case code, at most 10 characters; unique among live rows by check in code
    fractional: intOr(0), // 1 = quantities may have a fraction
    ...stamps,
  }),

  /** Groups of items. */
  categories: syncedTable({
    id: key, // row id of an item category
    parent_id: maybeText, // categories row above this one; null from the phone
    name: text, // category name, at most 60 characters; unique among live rows by check in code
    ...stamps,
  }),

  /** What is sold: goods and services. */
  items: syncedTable({
    id: key, // row id of a catalogue item (goods, service or package)
    category_id: maybeText, // categories row
    unit_id: maybeText, // units row of the base unit
    name: text, // item name, 1 to 120 characters
    description: maybeText, // free text; kept as stored by the phone
    item_type: text, // STOCKED_GOOD|COMPOSITE|SERVICE|NON_STOCKED ...
    image_path: maybeText, // path of the item picture; kept as stored by the phone
    taxable: intOr(1), // 1 = taxed at sale
    track_lot: intOr(0), // 1 = stock kept by lot; not used in this edition
    min_stock_milli: intOr(0), // minimum stock in thousandths of the unit
    favorite: intOr(0), // 1 = marked as favourite
    archived: intOr(0), // 1 = archived; hidden billing items are archived
    station: maybeTextOr('NONE'), // kitchen station; NONE for items that no kitchen prepares
    public_price: intOr(0), // 1 = price shown in the public store directory
    public_sort: maybeInt, // position among the public prices, from 0; null = not public
    ...stamps,
  }),

  /** The sellable forms of an item, with price and cost. */
  item_variants: syncedTable(
    {
      id: key, // row id of a sellable variant
      item_id: text, // items row
      name: maybeTextOr(''), // variant name; empty for the default variant
      sku: maybeText, // article code, at most 40 characters; SYS-, BILL- and KOS- codes mark system items; unique by check in code
      barcode: maybeText, // barcode, at most 40 characters; unique among live rows by check in code
      sell_price: maybeIntOr(0), // selling price in rupiah per base unit; null counts as 0
      cost_price: intOr(0), // cost in rupiah per base unit; follows the moving average once stock exists
      is_default: intOr(0), // 1 = the item's default variant
      archived: intOr(0), // 1 = archived
      weight_grams: maybeInt, // weight in grams
      ...stamps,
    },
    {
      indexes: {
        item_variants_item_id_idx: ['item_id'],
        item_variants_sku_idx: ['sku'],
        item_variants_barcode_idx: ['barcode'],
      },
    },
  ),

  /** Further units in which a variant is sold. */
  variant_units: syncedTable(
    {
      id: key,
      variant_id: text, // variant sold in this unit (item_variants.id)
      unit_id: text, // the unit (units.id)
      factor_milli: int, // base quantity in one unit, in thousandths
      for_sale: intOr(1), // 0 or 1; 1 = may be sold in this unit
      sell_price: maybeInt, // whole rupiah per unit; null = base price times factor
      barcode: maybeText, // barcode of this unit; unique among live units and variants by a service check
      updated_at: maybeText,
      deleted_at: maybeText,
    },
    {
      indexes: { variant_units_variant_id_idx: ['variant_id'] },
    },
  ),

  /** What a composed item is made of. */
  item_components: syncedTable(
    {
      id: key,
      parent_variant_id: text, // variant made of components (item_variants.id)
      component_variant_id: text, // the component (item_variants.id)
      qty_milli: int, // thousandths of the component in one unit of the parent
      ...stamps,
    },
    {
      indexes: {
        item_components_parent_variant_id_idx: ['parent_variant_id'],
        item_components_component_variant_id_idx: ['component_variant_id'],
      },
    },
  ),

  /** Prices by quantity or customer group. */
  price_tiers: syncedTable(
    {
      id: key,
      variant_id: text, // variant with this price (item_variants.id)
      customer_group: maybeText, // customer group that gets the price; null or empty = everyone
      min_qty_milli: intOr(0), // base quantity in thousandths from which the price applies
      price: int, // whole rupiah per base unit; only ever lowers the price
      updated_at: maybeText,
      deleted_at: maybeText,
    },
    {
      indexes: { price_tiers_variant_id_idx: ['variant_id'] },
    },
  ),

  /** Prices of one outlet. */
  location_prices: syncedTable(
    {
      id: key,
      variant_id: text, // the variant (item_variants.id)
      location_id: text, // outlet with its own price (locations.id)
      price: int, // whole rupiah at that outlet; takes the place of the variant's sell price
      updated_at: maybeText,
      deleted_at: maybeText,
    },
    {
      indexes: { location_prices_variant_id_location_id_idx: ['variant_id', 'location_id'] },
    },
  ),

  /** Which variants an outlet offers. */
  outlet_services: syncedTable({
    id: key, // <item_variants id>:<locations id>
    available: intOr(1), // 0 or 1; 1 = variant offered at that outlet; no row = offered
    updated_at: maybeText,
    deleted_at: maybeText,
  }),

  /** Price changes planned for a day. */
  price_changes: syncedTable(
    {
      id: key,
      variant_id: text, // variant whose price changes (item_variants.id)
      price: int, // new price in whole rupiah
      location_ids_json: maybeText, // JSON list of locations ids; null, empty or invalid = every outlet
      starts_at: time, // UTC ISO time from which it holds; of those begun, the latest wins
      cancelled_at: maybeTime, // UTC ISO time of cancellation; null = stands
      updated_at: maybeText,
      deleted_at: maybeText,
    },
    {
      indexes: { price_changes_variant_id_idx: ['variant_id'] },
    },
  ),

  /** Discounts that apply by themselves at the till. */
  promotions: syncedTable({
    id: key,
    name: text, // name shown as the discount label
    type: oneOf<'PERCENT_OFF|AMOUNT_OFF|BUY_X_GET_Y'>(),
    scope: oneOf<'ALL|CATEGORY|VARIANT'>(),
    target_ids_json: maybeText, // JSON list of categories or item_variants ids, by scope
    value: maybeInt, // basis points for PERCENT_OFF, rupiah per base unit for AMOUNT_OFF
    buy_qty: maybeInt, // whole units to buy, BUY_X_GET_Y only
    get_qty: maybeInt, // whole units given free, BUY_X_GET_Y only
    min_qty_milli: maybeInt, // least base quantity of a line in thousandths; null or 0 = any
    usage_limit: maybeInt, // most sales it may discount; null = no limit, 0 = never applies
    usage_count: maybeIntOr(0), // sales discounted so far; null reads as 0
    code: maybeText, // coupon code; a promotion with a code never applies by itself
    starts_at: maybeTime, // date or UTC ISO time of the start; null = at once
    ends_at: maybeTime, // date or UTC ISO time of the end; a bare date counts as its first moment in UTC; null = open
    active: intOr(1), // 0 or 1; 1 = in use
    days_of_week_json: maybeText, // JSON list of week days 0 to 6, 0 = Sunday; null or empty list = every day
    time_from: maybeText, // local time of day H:MM from which it applies; null = from midnight
    time_to: maybeText, // local time of day H:MM until which it applies; earlier than time_from = past midnight
    location_ids_json: maybeText, // JSON list of locations ids; null or empty list = every outlet
    updated_at: maybeText,
    deleted_at: maybeText,
  }),

  /** Every movement of stock; levels are their sum. */
  stock_movements: syncedTable(
    {
      id: key,
      variant_id: text, // variant moved (item_variants.id)
      location_id: text, // outlet or warehouse (locations.id)
      lot_id: maybeText, // stock lot; carried for other devices, null here
      ref_type: maybeText, // cause: sale|sale_void|sale_usage|sale_usage_void|refund|item
      ref_id: maybeText, // id of the causing record
      user_id: maybeText, // user who caused it (users.id)
      at: maybeTime, // UTC ISO time of the movement
      type: text, // SALE|USAGE|VOID|REFUND|INITIAL; PURCHASE_RECEIPT|PRODUCTION_IN|TRANSFER_IN and others come from other devices
      qty_milli: int, // signed quantity in thousandths; above 0 = stock in
      unit_cost: maybeIntOr(0), // whole rupiah per unit
      balance_after_milli: maybeInt, // stock at the location afterwards, in thousandths, as the writing device saw it
      reason: maybeText, // free text, such as Stok awal
      created_at: time,
    },
    {
      indexes: {
        stock_movements_ref_type_ref_id_idx: ['ref_type', 'ref_id'],
        stock_movements_variant_id_location_id_at_idx: ['variant_id', 'location_id', 'at'],
      },
    },
  ),

  /** Stock counts. */
  stock_opnames: syncedTable({
    id: key, // stock count; made on other devices and only carried here
    location_id: maybeText, // outlet or warehouse counted (locations.id)
    user_id: maybeText, // user who counted (users.id)
    number: maybeText, // document number
    at: maybeTime, // UTC ISO time of the count
    status: maybeText, // state of the count
    note: maybeText, // free text
    created_at: maybeTime,
    updated_at: maybeText,
  }),

  /** The lines of a stock count. */
  stock_opname_items: syncedTable({
    id: key, // one variant of a stock count; made on other devices and only carried here
    opname_id: maybeText, // the stock count (stock_opnames.id)
    variant_id: maybeText, // variant counted (item_variants.id)
    expected_qty_milli: maybeInt, // stock on record before the count, in thousandths
    counted_qty_milli: maybeInt, // stock counted, in thousandths
    created_at: maybeTime,
    updated_at: maybeText,
  }),

  /** Stock on hand by variant and outlet, kept on this phone only. */
  stock_levels: localTable(
    {
      variant_id: text, // item variant (item_variants.id)
      location_id: text, // branch (locations.id)
      on_hand_milli: intOr(0), // stock in thousandths of the variant's unit; may be negative
      avg_cost: maybeIntOr(0), // moving average cost in rupiah; null falls back to the variant's cost price
      updated_at: text,
    },
    {
      primaryKey: ['variant_id', 'location_id'],
    },
  ),
}
