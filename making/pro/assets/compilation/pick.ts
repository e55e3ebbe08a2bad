/*
 * Puts the question to the model which passage of a video suits a place, and reads its answer. The
 * prompt numbers the passages from 1 so that 0 can mean none, and parsePick turns the number back
 * into an index. Prompt and count must therefore come from the same list in the same order.
 */
import { isRecord } from '@/common/basics'
import { extractModelJson } from '@/making/model'
import type { Passage } from './passages'

/** One place of a compilation, as the gateway wishes for it. */
export interface ClipWish {
  id: string
  line: string
  referenceSays: string
  seconds: number
  queries: string[]
}

/**
 * The reason may be left out; parsePick then gives an empty one.
 */
export const PICK_SCHEMA = {
  type: 'object',
  properties: { pick: { type: 'integer' }, why: { type: 'string' } },
  required: ['pick'],
}

/** Asks which stretch of a video does the job of a place. */
export function pickPrompt(
  { line, referenceSays, seconds }: ClipWish,
  topic: string,
  { title, channel }: { title: string; channel: string },
  passages: readonly Passage[],
): string {
  // Empty fields get a general wording, so the model doesn't read a blank topic or line.
  return [
    'A compilation video is made of short clips; in each a real person says one strong line.',
    `The video is about: ${topic || 'the subject of the lines'}`,
    `The line wanted at this place: ${line || referenceSays || 'a strong line on the subject'}`,
    `It runs about ${Math.round(seconds)} seconds.`,
    '',
    `Passages of the YouTube video "${title}"${channel && ` (${channel})`}, from its subtitles:`,
    ...passages.map(({ start, text }, index) => `${index + 1}. [${Math.round(start)}s] ${text}`),
    '',
    "Pick the ONE passage that is a complete statement a person says (not a host introducing someone, not an advert, not music lyrics) and that does this place's job. Pick 0 when none does.",
    'Answer JSON only: {"pick": number (0 for none), "why": "a few words"}',
  ].join('\n')
}

/** The chosen passage's place in the list; null when none fits. */
export function parsePick(text: string, count: number): { index: number; why: string } | null {
  const answer = extractModelJson(text)
  if (!isRecord(answer)) return null
  const { pick, why } = answer
  // With 8 passages 8 gives index 7, while 0, 9, 1.5 and the string "2" give null.
  const isValid = typeof pick === 'number' && Number.isInteger(pick) && pick >= 1 && pick <= count
  return isValid ? { index: pick - 1, why: typeof why === 'string' ? why : '' } : null
}
