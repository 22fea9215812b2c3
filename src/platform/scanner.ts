interface Detector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>
}

declare const BarcodeDetector: (new (options: { formats: string[] }) => Detector) | undefined

const PAUSE_MS = 100

/**
 * Shows the back camera in the video until it sees a code, such as a "qr_code", and answers with its
 * text; nothing after an abort. Fails with an error whose name says why the camera can't be used.
 */
export async function scanCode(
  video: HTMLVideoElement,
  formats: string[],
  signal: AbortSignal,
): Promise<string | undefined> {
  if (typeof BarcodeDetector === 'undefined') {
    throw new DOMException('This browser reads no codes', 'NotSupportedError')
  }
  const detector = new BarcodeDetector({ formats })
  const camera = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } })
  try {
    if (signal.aborted) return undefined
    video.srcObject = camera
    await video.play()
    while (!signal.aborted) {
      const codes = await detector.detect(video)
      const text = codes.map(({ rawValue }) => rawValue.trim()).find((value) => value !== '')
      if (text) return text
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    }
  } catch (error) {
    if (!signal.aborted) throw error
  } finally {
    for (const track of camera.getTracks()) track.stop()
  }
}
