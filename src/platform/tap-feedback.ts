const CLICK_HZ = 1400
const CLICK_SECONDS = 0.03
const CLICK_VOLUME = 0.2

let audio: AudioContext | undefined

/** A short shake and a click, so that nobody has to look whether the phone took the tap. */
export function tapFeedback() {
  navigator.vibrate?.(30)
  audio ??= new AudioContext()
  void audio.resume()
  const volume = new GainNode(audio, { gain: CLICK_VOLUME })
  const tone = new OscillatorNode(audio, { frequency: CLICK_HZ })
  tone.connect(volume).connect(audio.destination)
  // An open line to the loudspeaker would empty the battery.
  tone.onended = () => void audio?.suspend()
  tone.start()
  tone.stop(audio.currentTime + CLICK_SECONDS)
}
