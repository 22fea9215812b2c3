import { rupiahText } from '../../values/money'

/** As many prices as the public page takes. */
export const MOST_PRICES = 20

/** "Rp7.000 / kg" */
export const priceText = ({ price, unit }: { price: number; unit: string | null }) =>
  unit ? `${rupiahText(price)} / ${unit}` : rupiahText(price)
