const MAX_WIDTH = 1280
const TILT = -0.45

/**
 * The photo as a PNG with a text that can't be cut off: across the whole card, and in a band along
 * the lower edge.
 */
export async function watermarkIdPhoto(photo: Uint8Array, text: string) {
  const picture = await createImageBitmap(new Blob([photo as Uint8Array<ArrayBuffer>]))
  const width = Math.min(MAX_WIDTH, picture.width)
  const height = Math.max(1, Math.round((picture.height * width) / picture.width))
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, width, height)
  picture.close()
  const size = width / 22
  context.font = `${size}px Roboto, system-ui, sans-serif`
  context.textBaseline = 'top'
  drawAcross(context, text, size)
  drawBand(context, text, size)
  const png = await canvas.convertToBlob({ type: 'image/png' })
  return new Uint8Array(await png.arrayBuffer())
}

/** White with a dark shadow can be read on any card. */
function drawAcross(context: OffscreenCanvasRenderingContext2D, text: string, size: number) {
  const { width, height } = context.canvas
  const widest = 1.5 * width
  const left = -Math.min(widest, context.measureText(text).width) / 2
  context.save()
  context.translate(width / 2, height / 2)
  context.rotate(TILT)
  for (let y = -height; y < height; y += 3.2 * size) {
    context.fillStyle = 'rgb(0 0 0 / 40%)'
    context.fillText(text, left + 2, y + 2, widest)
    context.fillStyle = 'rgb(255 255 255 / 53%)'
    context.fillText(text, left, y, widest)
  }
  context.restore()
}

function drawBand(context: OffscreenCanvasRenderingContext2D, text: string, size: number) {
  const { width, height } = context.canvas
  context.fillStyle = 'rgb(0 0 0 / 67%)'
  context.fillRect(0, height - 1.8 * size, width, 1.8 * size)
  context.fillStyle = 'white'
  context.fillText(text, size / 2, height - 1.5 * size, width - size)
}
