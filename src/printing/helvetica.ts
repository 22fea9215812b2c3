import { asciiText } from './ascii'
import { composed } from './receipt-line'

// Of the signs from the space to "~", in thousandths of the type size.
const widths = [
  278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278, 556, 556, 556,
  556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556, 1015, 667, 667, 722, 722, 667,
  611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667, 778, 722, 667, 611, 722, 667, 944, 667,
  667, 611, 278, 278, 278, 469, 556, 333, 556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500,
  222, 833, 556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500, 500, 334, 260, 334, 584,
]

const BOLD = 1.06

/** How wide a text stands in a PDF, which has Helvetica without bringing it along. */
export const helveticaWidth = (text: string, size: number, bold: boolean) =>
  (Array.from(asciiText(composed(text)), (sign) => widths[sign.charCodeAt(0) - 32] ?? 0).reduce(
    (sum, width) => sum + width,
    0,
  ) *
    size *
    (bold ? BOLD : 1)) /
  1000
