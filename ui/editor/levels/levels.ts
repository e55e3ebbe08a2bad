/**
 * Turns decoded sound into one loudness value per thirtieth of a second, by averaging the channels
 * and taking the root mean square of each window.
 */
export const LEVEL_FPS = 30
const LOUDNESS_GAIN = 2

type SoundBuffer = Pick<AudioBuffer, 'duration' | 'sampleRate' | 'numberOfChannels' | 'getChannelData'>

/** Loudness of a whole sound in steps of a film frame, 0 to 1. */
export function amplitudesOf(buffer: SoundBuffer): Float32Array {
  const channels = Array.from({ length: buffer.numberOfChannels }, (_, index) => buffer.getChannelData(index))
  const length = channels[0]?.length ?? 0
  // At 48,000 samples a second this is 1600; fractions are rounded down.
  const window = Math.floor(buffer.sampleRate / LEVEL_FPS)
  return Float32Array.from({ length: Math.ceil(buffer.duration * LEVEL_FPS) }, (_, frame) => {
    const from = frame * window
    const to = Math.min(length, from + window)
    let sum = 0
    for (let i = from; i < to; i++) {
      let sample = 0
      for (const channel of channels) sample += channel[i]!
      sum += (sample / channels.length) ** 2
    }
    // Frames past the last sample have an empty window and give 0 instead of dividing by zero. A
    // steady 0.25 gives 0.5; a steady 0.5 or more is capped at 1.
    return to > from ? Math.min(1, Math.sqrt(sum / (to - from)) * LOUDNESS_GAIN) : 0
  })
}
