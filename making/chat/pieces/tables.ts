import { clamp01 } from '@/common/basics'

export const QUESTION_KIND_ICONS = {
  topic: 'lightbulb',
  voice: 'record_voice_over',
  text_style: 'text_fields',
  music: 'music_note',
  choice: 'help',
} as const

/** The kinds of an `accept` text that stand for all of their files. */
export const acceptedMediaKinds = (accept: string): string[] =>
  accept
    .split(',')
    .map((entry) => entry.trim())
    .filter((entry) => /^(?:video|image|audio)\/\*$/.test(entry))
    .map((entry) => entry.slice(0, -1))

const SNAP = 0.025
const CENTRE = 0.5

/** A place picked on a picture keeps to it, and to its middle when it is near. */
export function snappedPlace(at: number): number {
  const place = clamp01(at)
  return Math.abs(place - CENTRE) < SNAP ? CENTRE : place
}
