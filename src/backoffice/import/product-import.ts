/*
 * Checks the rows of a product sheet one by one and gives back, for each row without errors, a
 * function that writes it. A check reads the cells, matches the row to a stored product, drops
 * what stock history overrules and describes the outcome in the row's result; the writing function
 * later saves that plan. All rows of one importer share the known products, the notes of which row
 * named what first, and the ids of units and categories added on the way. The steps build on each
 * other, so a check ends early once errors would mislead the next one.
 */
import { rowReader } from '../../data_io/row-reader'
import type { StoreService } from '../../store/store-service'
import { groupDigits } from '../../values/money'
import { hasStockHistory } from '../catalog/default-variant'
import { saveProduct } from '../catalog/save-product'
import { createCategory, createUnit } from '../catalog/units-and-categories'
import type { CheckRow, ImportRowResult } from './import-row'
import { type KnownProduct, type KnownProducts, knownProducts } from './known-products'
import {
  type ProductCells,
  readProduct,
  readStock,
  type StockCells,
  type UnitChoice,
} from './product-cells'
import type { ProductColumnKey } from './product-columns'

/** The rows that were the first to name something. */
const firstRows = () => {
  // Gives undefined to the first row with a key and that row's number to later ones. The number is
  // never replaced, so a third row is also pointed to the first.
  const rows = new Map<string, number>()
  return (key: string, row: number) => {
    const first = rows.get(key)
    if (first === undefined) rows.set(key, row)
    return first
  }
}

/** Goods are known by their SKU, else by their barcode, else by their name. */
export function productImporter(
  store: StoreService,
  places: ReadonlyMap<string, number>,
): CheckRow {
  // Fetched once for all rows, so a row isn't matched against new goods from earlier rows. The
  // notes of first rows catch those repeats instead.
  const { db } = store
  const known = knownProducts(db)
  const firstRowOf = firstRows()
  const idOf = addedOnce(store)

  return (row, result) => {
    const { errors } = result
    const reader = rowReader(row, places as ReadonlyMap<ProductColumnKey, number>, errors)
    const typed = readProduct(reader, known, result)
    if (!typed) return undefined
    checkCodes(typed, known, errors)
    for (const [label, code] of [
      ['SKU', typed.sku],
      ['barcode', typed.barcode],
    ] as const) {
      // The label keeps an SKU "899" apart from a barcode "899". Codes are noted even when the row
      // already has errors, so a later row with the same code is still reported.
      const first = code ? firstRowOf(`${label}:${code}`, row.number) : undefined
      if (first !== undefined) errors.push(`${label} "${code}" sama dengan baris ${first}`)
    }
    // The next step needs an empty list: it takes the SKU's product without comparing the
    // barcode's, and the search by name gives up if there is any error.
    if (errors.length > 0) return undefined
    const product = matchingProduct(typed, known, errors)
    if (errors.length > 0) return undefined
    // Noted only for rows that got this far, so a row refused for its codes doesn't block a
    // corrected one with the same name further down.
    const sameName = firstRowOf(`name:${typed.name.toLowerCase()}`, row.number)
    if (sameName !== undefined) {
      errors.push(`nama barang "${typed.name}" sama dengan baris ${sameName}`)
      return undefined
    }

    // Only a blank price is refused; a typed 0 is not null and passes. The check goes on, so
    // errors in the stock cells are reported along with this one.
    if (!product && typed.sellPrice === null)
      errors.push('harga jual wajib diisi untuk barang baru')
    // Stock can't be read earlier, because whether "2,5" is allowed depends on the unit, and with
    // a blank unit cell that is the stored product's.
    const stock = readStock(reader, unitFor(typed, product, known))
    if (errors.length > 0) return undefined
    const plan = withoutIgnored({ ...typed, ...stock }, product, result, (variantId) =>
      hasStockHistory(db, variantId),
    )
    // Gets the trimmed plan, so an ignored stock or cost isn't also listed as a change.
    describe(plan, product, result)
    // Catches two rows that reach one product by different ways, such as one by SKU and the other
    // by barcode.
    const sameProduct = product && firstRowOf(`item:${product.item.id}`, row.number)
    if (sameProduct !== undefined) {
      errors.push(`produk yang sama dengan baris ${sameProduct}`)
      return undefined
    }
    return () => {
      save(store, plan, product, idOf)
      return 0
    }
  }
}

function checkCodes({ sku, barcode }: ProductCells, known: KnownProducts, errors: string[]) {
  const unit = barcode ? known.unitBarcodes.get(barcode) : undefined
  if (unit) {
    errors.push(
      `barcode "${barcode}" sudah dipakai satuan ${unit.unit_code} produk "${unit.item_name}"`,
    )
  }
  const ofSku = sku ? known.bySku.get(sku) : undefined
  const ofBarcode = barcode ? known.byBarcode.get(barcode) : undefined
  // Compares products, not variants: two variants of one product pass here and are refused later
  // as a product with variants.
  if (ofSku && ofBarcode && ofSku.item_id !== ofBarcode.item_id) {
    const nameOf = (variant: typeof ofSku) => known.productOf(variant).item.name
    errors.push(
      `SKU "${sku}" milik "${nameOf(ofSku)}" tetapi barcode "${barcode}" milik "${nameOf(ofBarcode)}"`,
    )
  }
}

/** The product that the row is about; with an error where it can't be changed by a file. */
function matchingProduct(
  typed: ProductCells,
  known: KnownProducts,
  errors: string[],
): KnownProduct | undefined {
  const { sku, barcode } = typed
  const ofSku = sku ? known.bySku.get(sku) : undefined
  // The barcode counts only if the SKU is blank or unknown, and the name only if neither code is
  // known.
  const variant = ofSku ?? (barcode ? known.byBarcode.get(barcode) : undefined)
  if (!variant) return goodsOfName(typed, known, errors)
  const product = known.productOf(variant)
  const { name, item_type } = product.item
  const code = ofSku ? `SKU "${sku}"` : `barcode "${barcode}"`
  // Has to come before the checks of the type, since a system item may be a service and would
  // otherwise get the message for services.
  if (known.isSystem(product)) errors.push(`${code} sudah dipakai item sistem`)
  else if (item_type === 'COMPOSITE') {
    errors.push(`${code} milik paket barang "${name}" — paket barang diubah lewat menu Produk`)
  } else if (item_type !== 'STOCKED_GOOD') {
    errors.push(`${code} sudah dipakai jasa / menu "${name}"`)
  } else if (variant.is_default !== 1 || product.liveVariants > 1) {
    // Reached through the barcode while the row has an SKU nobody uses. That is a conflict only if
    // the product has another SKU; one without any takes the row's.
    errors.push(`${code} milik produk bervarian "${name}" — ubah lewat menu Produk`)
  } else if (!ofSku && sku && variant.sku && variant.sku !== sku) {
    errors.push(
      `barcode "${barcode}" sudah dipakai produk "${name}" (SKU ${variant.sku}) — samakan SKU atau ganti barcode`,
    )
  }
  return product
}

function goodsOfName({ name, sku }: ProductCells, known: KnownProducts, errors: string[]) {
  const sameName = known.goodsNamed(name)
  if (sameName.length > 1) {
    errors.push(`ada ${sameName.length} barang bernama "${name}" — isi SKU agar tidak tertukar`)
  }
  const [product] = sameName
  // No match and no error means new goods. The check of the errors also covers the one just added
  // for a name that several goods share.
  if (!product || errors.length > 0) return undefined
  const otherSku = product.variant?.sku
  if (product.item.item_type === 'COMPOSITE') {
    errors.push(`"${name}" adalah paket barang — paket barang diubah lewat menu Produk`)
  } else if (product.liveVariants > 1) {
    errors.push(`"${name}" punya beberapa varian — ubah lewat menu Produk`)
  } else if (sku && otherSku && otherSku !== sku) {
    errors.push(
      `nama sama dengan produk "${product.item.name}" yang SKU-nya ${otherSku} — samakan SKU atau ganti nama`,
    )
  }
  return product
}

function unitFor(
  { unit }: ProductCells,
  product: KnownProduct | undefined,
  known: KnownProducts,
): UnitChoice | undefined {
  // New goods without a unit get undefined here, and their stock must then be a whole number.
  return unit ?? known.units.find(({ id }) => id === product?.item.unit_id)
}

type ProductPlan = ProductCells & StockCells

/** Once stock has moved, it tells how much there is and what it cost. */
function withoutIgnored(
  plan: ProductPlan,
  product: KnownProduct | undefined,
  { warnings }: ImportRowResult,
  hasHistory: (variantId: string) => boolean,
): ProductPlan {
  const variant = product?.variant
  if (!variant || !hasHistory(variant.id)) return plan
  if (plan.initialStockMilli) {
    warnings.push('stok awal diabaikan (barang sudah punya riwayat stok; ubah lewat Stok opname)')
  }
  // A cost equal to the stored one is dropped without a warning, so a sheet with unchanged costs
  // stays quiet.
  if (plan.costPrice !== null && plan.costPrice !== variant.cost_price) {
    warnings.push(
      `harga modal diabaikan (mengikuti rata-rata stok Rp${groupDigits(variant.cost_price)})`,
    )
  }
  // The null makes saving fall back on the stored cost, and the 0 adds no stock.
  return { ...plan, initialStockMilli: 0, costPrice: null }
}

/** 2500 → "2,5" */
const quantityText = (milli: number) => {
  // The padding keeps the places: 2050 leaves 50, which becomes "050" and then "05", giving "2,05"
  // and not "2,5". For 3000 nothing is left of the fraction and the comma goes too; 500 gives
  // "0,5".
  const fraction = String(milli % 1000)
    .padStart(3, '0')
    .replace(/0+$/, '')
  return [Math.floor(milli / 1000), fraction].filter((part) => part !== '').join(',')
}

function describe(plan: ProductPlan, product: KnownProduct | undefined, result: ImportRowResult) {
  const { initialStockMilli } = plan
  if (!product) {
    if (initialStockMilli) {
      result.warnings.push(`stok awal ${quantityText(initialStockMilli)} masuk sebagai "Stok awal"`)
    }
    return
  }
  const { item, variant } = product
  // Null is a blank cell, which asks for no change. A typed 0 does count if the stored value
  // differs.
  const differs = (value: unknown, stored: unknown) => value !== null && value !== stored
  const changes: [label: string, changed: boolean][] = [
    ['nama', plan.name !== item.name],
    ['kategori', plan.category !== null && plan.category.id !== item.category_id],
    ['satuan', plan.unit !== null && plan.unit.id !== item.unit_id],
    ['harga jual', differs(plan.sellPrice, variant?.sell_price)],
    ['harga modal', differs(plan.costPrice, variant?.cost_price)],
    ['SKU', differs(plan.sku, variant?.sku)],
    ['barcode', differs(plan.barcode, variant?.barcode)],
    ['stok minimum', differs(plan.minStockMilli, item.min_stock_milli)],
    ['stok awal', Boolean(initialStockMilli)],
  ]
  const changed = changes.filter(([, isChanged]) => isChanged).map(([label]) => label)
  result.action = changed.length > 0 ? 'update' : 'unchanged'
  if (changed.length > 0) result.warnings.push(`diubah: ${changed.join(', ')}`)
}

type IdOf = ReturnType<typeof addedOnce>

/** Rows that name the same new unit or category share one. */
function addedOnce(store: StoreService) {
  // Lives as long as the importer, so rows saved one after another find what earlier ones created.
  // The prefixes keep a unit and a category of the same name apart.
  const added = new Map<string, string>()
  const once = (key: string, add: () => string) => {
    // `add` runs only for a key not seen before. As this is called while a row is being saved,
    // checking alone creates no unit or category.
    const id = added.get(key) ?? add()
    added.set(key, id)
    return id
  }
  return {
    unit: (unit: UnitChoice) =>
      unit.id ??
      once(`unit:${unit.code}`, () =>
        createUnit(store, { ...unit, fractional: Boolean(unit.fractional) }),
      ),
    category: ({ id, name }: NonNullable<ProductCells['category']>) =>
      id ?? once(`category:${name.toLowerCase()}`, () => createCategory(store, name)),
  }
}

/**
 * The default lets new goods, which have no stored product, go through the same code with `item`
 * and `variant` undefined.
 */
function save(
  store: StoreService,
  plan: ProductPlan,
  { item, variant }: Partial<KnownProduct> = {},
  idOf: IdOf,
) {
  // Passes a full set of values, so each blank cell is filled from the stored product, and for new
  // goods with null, 0 or a default. It takes `??` and not `||`, so that a typed price of 0
  // replaces a stored 5000. Tax and favourite have no column: stored goods keep theirs, new ones
  // are taxable and no favourite.
  saveProduct(store, {
    itemId: item?.id ?? null,
    name: plan.name,
    itemType: 'STOCKED_GOOD',
    sku: plan.sku ?? variant?.sku ?? null,
    barcode: plan.barcode ?? variant?.barcode ?? null,
    categoryId: plan.category ? idOf.category(plan.category) : (item?.category_id ?? null),
    unitId: plan.unit ? idOf.unit(plan.unit) : (item?.unit_id ?? null),
    sellPrice: plan.sellPrice ?? variant?.sell_price ?? 0,
    costPrice: plan.costPrice ?? variant?.cost_price ?? 0,
    minStockMilli: plan.minStockMilli ?? item?.min_stock_milli ?? 0,
    initialStockMilli: plan.initialStockMilli ?? 0,
    taxable: item ? item.taxable === 1 : true,
    favorite: item?.favorite === 1,
  })
}
