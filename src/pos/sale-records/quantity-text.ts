/** 1500 → "1,5", 1005 → "1,005" */
export const qtyDisplayText = (qtyMilli: number) => String(qtyMilli / 1000).replace('.', ',')
