import type { EditorState, TimelineClip } from '@/common/project'
import { preciseTime } from '@/common/time'
import { findClip } from '../ops/find'

type MaybeState = EditorState | null | undefined

export function findClipById(
  id: string | null | undefined,
  ...states: MaybeState[]
): TimelineClip | undefined {
  for (const state of states) {
    const found = state && findClip(state.tracks, id)
    if (found) return found.clip
  }
  return undefined
}

export function clipTitle(id: string | null | undefined, ...states: MaybeState[]): string | undefined {
  const clip = findClipById(id, ...states)
  return clip && (clip.title || clip.name || clip.id)
}

export function trackName(id: string | null | undefined, ...states: MaybeState[]): string | undefined {
  for (const state of states) {
    const track = id ? state?.tracks.find((candidate) => candidate.id === id) : undefined
    if (track) return track.name || track.id
  }
  return undefined
}

/** 75.25 → 1:15.3 */
export const formatMinSec = (seconds: unknown) => preciseTime(Math.max(0, Number(seconds) || 0))

/** A finite number, also one that stands there as text. */
export function finiteNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isFinite(number) ? (number as number) : undefined
}

/** A finite number as short text, none for anything else. */
export function formatNumberShort(value: unknown): string | undefined {
  const number = finiteNumber(value)
  return number === undefined ? undefined : String(Math.round(number * 10) / 10)
}

export function normalizeColorText(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const text = value.trim()
  return /^#[\da-f]{3,8}$/i.test(text) ? text.toUpperCase() : text
}

interface LabelParts {
  targets?: (string | null | undefined) | (string | null | undefined)[]
  value?: string | null
  trailing?: string | null
}

/** Base [target] … : value (trailing) */
export function composeHistoryLabel(base: string, { targets, value, trailing }: LabelParts): string {
  const named = [targets].flat().filter(Boolean)
  return [
    base,
    ...named.map((target) => ` [${target}]`),
    value == null || value === '' ? '' : `: ${value}`,
    trailing ? ` (${trailing})` : '',
  ].join('')
}

export const labelled = (base: string, target?: string | null, value?: string | null) =>
  composeHistoryLabel(base, { targets: target, value })

/** ADD_PAINT_STROKE → Add paint stroke */
export function actionTypeWords(type: string): string {
  const words = type.toLowerCase().split('_').filter(Boolean).join(' ')
  return words ? words[0]!.toUpperCase() + words.slice(1) : 'Änderung'
}
