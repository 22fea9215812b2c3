const TONE_HZ = 880
const BEEPS = [0, 0.4, 0.8]
const BEEP_SECONDS = 0.25

let audio: AudioContext | undefined

/** Shakes the phone and sounds; a phone that is set to be silent, or an untouched page, may refuse. */
export function ringAlarm() {
  navigator.vibrate?.([500, 200, 500])
  audio ??= new AudioContext()
  void audio.resume()
  for (const delay of BEEPS) beep(audio, audio.currentTime + delay)
}

function beep(context: AudioContext, at: number) {
  const tone = new OscillatorNode(context, { type: 'square', frequency: TONE_HZ })
  tone.connect(context.destination)
  tone.start(at)
  tone.stop(at + BEEP_SECONDS)
}
