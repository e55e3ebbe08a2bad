import type { Microphones } from '@/common/media'

/** What is heard on both sides is as loud there as others are on one. */
const MIDDLE = ['FC', 'LFE', 'BC'].map((name) => `0.707*${name}`).join('+')
const NAMED = `c0=FL+BL+SL+FLC+${MIDDLE}|c1=FR+BR+SR+FRC+${MIDDLE}`

/** Every second one, by its number. */
const everySecond = (count: number, first: number) =>
  Array.from({ length: Math.ceil((count - first) / 2) }, (_, i) => `c${first + 2 * i}`).join('+')

/**
 * All microphones at once: on the left those with odd numbers, as they lie in files of two channels. Whole numbers would
 * cut off what is louder together.
 */
const together = (count: number) =>
  `aformat=sample_fmts=flt,pan=stereo|c0=${everySecond(count, 0)}|c1=${everySecond(count, 1)}`

/** How a chain of filters begins that hears a file, as `microphonesOf` counts: with its input and what brings it together. */
export function heardFrom(microphones: Microphones, input = 0): string {
  if (microphones === 1) return `[${input}:a:0]`
  const { channels, isNamed, areTracks } =
    typeof microphones === 'number' ? { channels: microphones, isNamed: false, areTracks: true } : microphones
  const tracks = Array.from({ length: areTracks ? channels : 1 }, (_, i) => `[${input}:a:${i}]`).join('')
  const whole = areTracks ? `${tracks}amerge=inputs=${channels},` : tracks
  // By itself FFmpeg takes all channels for a cinema's, and leaves out the one for its bass.
  return `${whole}${isNamed ? `aformat=sample_fmts=flt,pan=stereo|${NAMED}` : together(channels)},`
}

/** Options for an output that hears a file through these filters; it may have no sound. */
export function soundArgs(
  microphones: Microphones = 1,
  filters: readonly string[] = [],
  input = 0,
): string[] {
  if (microphones === 1)
    return ['-map', `${input}:a:0?`, ...(filters.length > 0 ? ['-af', filters.join()] : [])]
  const label = `[heard${input}]`
  const chain = `${heardFrom(microphones, input)}${filters.join() || 'anull'}${label}`
  return ['-filter_complex', chain, '-map', label]
}
