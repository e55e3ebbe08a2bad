/*
 * Reads lists of gradient stops and dashes from JSON text. Each kind has a lenient reader, which
 * drops bad entries and turns unreadable text into an empty list, and a strict check, which
 * refuses the text for one bad entry. Both begin with the same parsing step.
 */
import { clamp, clamp01, isNumber, isRecord, jsonOrNull } from '@/common/basics'
import { isHexColor } from '../model/checks'

export interface GradientStop {
  /** 0 to 1. */
  offset: number
  color: string
  /** Percent. */
  opacity: number
}

/**
 * Null keeps text that holds no list apart from an empty list: the strict checks accept "[]".
 */
function listOf(text: unknown): unknown[] | null {
  const list = typeof text === 'string' ? jsonOrNull(text) : null
  return Array.isArray(list) ? list : null
}

/**
 * An offset of 1.5 becomes 1 and a missing opacity 100, but a bad offset or colour drops the stop.
 */
export const gradientStopsFromJson = (text: unknown): GradientStop[] =>
  (listOf(text) ?? []).flatMap((stop) =>
    isRecord(stop) && isNumber(stop.offset) && isHexColor(stop.color)
      ? {
          offset: clamp01(stop.offset),
          color: stop.color,
          opacity: isNumber(stop.opacity) ? clamp(stop.opacity, 0, 100) : 100,
        }
      : [],
  )

const isWithin = (value: unknown, max: number) => isNumber(value) && value >= 0 && value <= max

/**
 * Unlike the reader, this demands an opacity. The comparison with true makes a missing list false.
 */
export const isStopsJson = (text: unknown): boolean =>
  listOf(text)?.every(
    (stop) =>
      isRecord(stop) && isWithin(stop.offset, 1) && isHexColor(stop.color) && isWithin(stop.opacity, 100),
  ) === true

/**
 * The largest finite number as limit shuts out Infinity, which JSON.parse yields for 1e999.
 */
export const isDashArrayJson = (text: unknown): boolean =>
  listOf(text)?.every((dash) => isWithin(dash, Number.MAX_VALUE)) === true

/** Only gaps and strokes that can be drawn; all zeros mean a solid line. */
export const normalizeDashArray = (list: readonly unknown[]): number[] =>
  list.some((dash) => isNumber(dash) && dash > 0)
    ? list.filter((dash): dash is number => isWithin(dash, Number.MAX_VALUE))
    : []

export const dashesFromJson = (text: unknown): number[] => normalizeDashArray(listOf(text) ?? [])
