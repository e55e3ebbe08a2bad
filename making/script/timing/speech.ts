import { clamp, rounded, sum } from '@/common/basics'
import { durationRange } from '@/common/generation'
import { CHARS_PER_SECOND, DEFAULT_SCRIPT_LANGUAGE } from '@/common/speech'
import type { ClipEngine, NarrationLine, Storyboard } from '../records'

/** Spoken lengths by line, once the voices exist. */
export type Measured = ReadonlyMap<string, number> | Readonly<Record<string, number>>

export interface SpeechOptions {
  language?: string
  measured?: Measured | null
}

export interface StoryboardTiming {
  language?: string
  measuredLineSeconds?: Measured | null
}

/** Silence that a reader makes at a mark, in seconds. */
const MARK_PAUSES: Readonly<Record<string, number>> = {
  ',': 0.15,
  ';': 0.2,
  ':': 0.25,
  '—': 0.25,
  '–': 0.2,
  '.': 0.35,
  '!': 0.35,
  '?': 0.35,
}

const BEAT_SECONDS = 3
const PAUSE_SHARE = 0.06

const rateOf = (language = DEFAULT_SCRIPT_LANGUAGE) =>
  CHARS_PER_SECOND[language] ?? CHARS_PER_SECOND[DEFAULT_SCRIPT_LANGUAGE]!

export function estimateSpeechSeconds(
  text: string,
  { language, rate }: { language?: string; rate?: number } = {},
): number {
  const words = text.trim()
  const pauses = [...words].reduce((sum, char) => sum + (MARK_PAUSES[char] ?? 0), 0)
  return rounded(words.length / (rate || rateOf(language)) + pauses, 4)
}

export const measuredOf = (measured: Measured | null | undefined, id: string): number =>
  (measured instanceof Map ? measured.get(id) : (measured as Record<string, number> | null)?.[id]) ?? 0

export const isMeasured = (measured?: Measured | null): boolean =>
  (measured instanceof Map ? measured.size : Object.keys(measured ?? {}).length) > 0

type TimedLine = Pick<NarrationLine, 'id' | 'text' | 'kind' | 'beatSeconds'>

export function lineSpeechSeconds(line: TimedLine, { language, measured }: SpeechOptions = {}): number {
  if (line.kind === 'beat') return line.beatSeconds && line.beatSeconds > 0 ? line.beatSeconds : BEAT_SECONDS
  const seconds = measuredOf(measured, line.id)
  return seconds > 0 ? seconds : estimateSpeechSeconds(line.text, { language })
}

export const pauseSeconds = ({ pauseAfterMs }: Pick<NarrationLine, 'pauseAfterMs'>): number =>
  (pauseAfterMs || 0) / 1000

/** All words and pauses of a script. */
export const storyboardSpeechSeconds = (
  { scenes }: Pick<Storyboard, 'scenes'>,
  { language, measuredLineSeconds: measured }: StoryboardTiming = {},
): number => {
  const lines = scenes.flatMap(({ narration }) => narration)
  const seconds = lines.map((line) => lineSpeechSeconds(line, { language, measured }) + pauseSeconds(line))
  return rounded(sum(seconds), 3)
}

/** How much can be said in a length, with room to breathe. */
export function speechBudget(
  targetSeconds: number,
  { language, pauseFraction = PAUSE_SHARE }: { language?: string; pauseFraction?: number } = {},
): { targetChars: number; reservedPauseSeconds: number; speakingSeconds: number } {
  const target = Math.max(0, targetSeconds)
  const reservedPauseSeconds = rounded(target * pauseFraction, 2)
  const speakingSeconds = rounded(target - reservedPauseSeconds, 2)
  return {
    targetChars: Math.round(speakingSeconds * rateOf(language)),
    reservedPauseSeconds,
    speakingSeconds,
  }
}

const LONGEST_LINE = 6
const SHORTEST_LIMIT = 3
/** What a clip needs beside the words that are said in it. */
export const AROUND_THE_WORDS = 0.7

export const maxLineClipSeconds = (engine?: ClipEngine | null): number =>
  engine ? clamp(durationRange(engine).max - AROUND_THE_WORDS, SHORTEST_LIMIT, LONGEST_LINE) : LONGEST_LINE
