import { clamp01, isRecord, recordIn, textIn } from '@/common/basics'
import type { ClipAnimation } from '@/common/project'

type Given = Readonly<Record<string, unknown>>

function numberOf(value: unknown, fallback = 0): number {
  const number =
    typeof value === 'string' ? Number.parseFloat(value.replace(',', '.')) : Number(value ?? Number.NaN)
  return Number.isFinite(number) ? number : fallback
}

/** The end that a plan wishes; sizes and places are shares of the frame. */
export interface EndingWish {
  holdS: number
  strobePerS: number
  /** 0 to 1: how dark it gets in between. */
  strobeLow: number
  sticker: { emoji: string; what: string; h: number; cx: number; cy: number } | null
  text: { text: string; h: number; cx: number; cy: number } | null
  sparks: { hex: string; share: number } | null
}

const USUAL_HOLD_S = 1.5

/** "hold_s" is `holdS`. */
const givenIn = (request: Given, name: string) =>
  request[name] ??
  Object.entries(request).find(([key]) => key.replaceAll('_', '').toLowerCase() === name.toLowerCase())?.[1]

const placeIn = (given: Given, h: number, cy: number) => ({
  h: numberOf(given.h, h),
  cx: numberOf(given.cx, 0.5),
  cy: numberOf(given.cy, cy),
})

export function endingWish(request: Given): EndingWish {
  const [sticker, sparks] = [recordIn(request.sticker), recordIn(request.sparks)]
  const text: Given = isRecord(request.text) ? request.text : { text: request.text }
  const [emoji, what, words] = [textIn(sticker.emoji), textIn(sticker.what), textIn(text.text)]
  const hex = textIn(sparks.hex)
  return {
    holdS: numberOf(givenIn(request, 'holdS'), USUAL_HOLD_S),
    strobePerS: numberOf(givenIn(request, 'strobePerS')),
    strobeLow: clamp01(numberOf(givenIn(request, 'strobeLow'))),
    sticker: emoji || what ? { emoji, what, ...placeIn(sticker, 0.2, 0.5) } : null,
    text: words ? { text: words, ...placeIn(text, 0.04, 0.6) } : null,
    sparks: /^#[\da-f]{6}$/i.test(hex) ? { hex, share: numberOf(sparks.share) } : null,
  }
}

/** Flashes so many times a second. */
export function strobeLoop(perS: unknown, low: unknown): NonNullable<ClipAnimation['loop']> | null {
  const rate = numberOf(perS)
  if (!(rate > 0)) return null
  return {
    presetId: 'loop-strobe',
    durationMs: Math.round(1000 / rate),
    delayMs: 0,
    intensity: Math.round((1 - clamp01(numberOf(low))) * 100),
    startMs: 0,
  }
}
