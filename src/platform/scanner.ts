import { type CodeFormat, codeReader } from './code-reader'

const PAUSE_MS = 100

// A small sticker has too few dots in the small picture that cameras give unasked.
const backCamera = {
  facingMode: 'environment',
  width: { ideal: 1280 },
  height: { ideal: 720 },
}

/**
 * Shows the back camera in the video until it sees a code, and answers with its text; nothing after
 * an abort. Fails with an error whose name says why the camera can't be used.
 */
export async function scanCode(
  video: HTMLVideoElement,
  formats: CodeFormat[],
  signal: AbortSignal,
): Promise<string | undefined> {
  if (!navigator.mediaDevices) {
    throw new DOMException('This page may not use a camera', 'NotSupportedError')
  }
  const camera = await navigator.mediaDevices.getUserMedia({ video: backCamera })
  try {
    if (signal.aborted) return undefined
    video.srcObject = camera
    await video.play()
    const reader = await codeReader(formats)
    while (!signal.aborted) {
      const codes = await reader.detect(video)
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
