/*
 * Turns the loosely typed parameters of a transition into a complete set that style functions can
 * use without checks. Each field is judged alone and falls back to the defaults of the
 * transition's kind, then to a fixed value.
 */
import { numberIn } from '@/common/basics'
import type { Transition } from '@/common/project'
import { transitionKind } from '@/common/timeline'
import { TRANSITION_DIRECTIONS, type TransitionParams, transitionRow } from '@/common/transitions'

/**
 * Three digits stay three: 'abc' becomes '#ABC'. Null, names and other lengths give null.
 */
function normalizeHexColor(colour: unknown): string | null {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(String(colour ?? '').trim())?.[1]
  return digits ? `#${digits.toUpperCase()}` : null
}

export function normalizeTransitionParams(transition: Transition | null | undefined): TransitionParams {
  const defaults = transitionRow(transitionKind(transition)).params ?? {}
  const given = (transition?.params ?? {}) as Record<string, unknown>
  // Bad colours drop out before the cut to three, so they take no place from good ones.
  const colors = (Array.isArray(given.colors) ? given.colors : [])
    .map(normalizeHexColor)
    .filter((colour) => colour !== null)
    .slice(0, 3)
  const wanted = String(given.direction ?? '').toLowerCase()
  const flicker = given.flicker as Record<string, unknown> | null | undefined
  const color = normalizeHexColor(flicker?.color) ?? defaults.flicker?.color
  // An absent count is NaN and falls back, but null counts as 0 and so turns the flicker off.
  const count = Number.isFinite(Number(flicker?.count))
    ? Math.max(0, Math.round(Number(flicker?.count)))
    : (defaults.flicker?.count ?? (flicker ? 2 : 0))
  // The default colours are copied, so that a caller who changes the result leaves the shared row
  // alone.
  return {
    colors: colors.length ? colors : [...(defaults.colors ?? ['#FFFFFF'])],
    direction: TRANSITION_DIRECTIONS.find((name) => name === wanted) ?? defaults.direction ?? 'left',
    intensity: Math.max(0, numberIn(given.intensity) ?? 1),
    flicker: color && count > 0 ? { color, count } : null,
  }
}
