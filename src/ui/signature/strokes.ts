import { AppError } from '../../values/app-error'

/** Where the finger went, in the pad's own coordinates. */
export type Stroke = readonly { x: number; y: number }[]

export const PAD_HEIGHT = 160
const PIXELS_PER_POINT = 2

/** A tap leaves a single point, which draws nothing. */
export const isUnsigned = (strokes: readonly Stroke[]) =>
  strokes.every((points) => points.length < 2)

export const extendLast = (strokes: readonly Stroke[], points: Stroke): readonly Stroke[] =>
  strokes.length > 0 ? strokes.with(-1, [...strokes.at(-1)!, ...points]) : strokes

/** What the canvas shows is also the picture that is kept. */
export function paintSignature(
  canvas: HTMLCanvasElement,
  width: number,
  strokes: readonly Stroke[],
) {
  canvas.width = Math.ceil(width * PIXELS_PER_POINT)
  canvas.height = PAD_HEIGHT * PIXELS_PER_POINT
  const pen = canvas.getContext('2d')!
  pen.fillStyle = 'white'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.scale(PIXELS_PER_POINT, PIXELS_PER_POINT)
  pen.lineWidth = 2.5
  pen.lineCap = 'round'
  pen.lineJoin = 'round'
  for (const points of strokes) {
    if (points.length < 2) continue
    pen.beginPath()
    for (const { x, y } of points) pen.lineTo(x, y)
    pen.stroke()
  }
}

export async function pngOf(canvas: HTMLCanvasElement): Promise<Uint8Array> {
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!picture) throw new AppError('SIGNATURE', 'Tanda tangan belum bisa disimpan. Coba lagi.')
  return new Uint8Array(await picture.arrayBuffer())
}
