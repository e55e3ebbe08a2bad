/*
 * Translates single values into the animation format and back. A Codec pairs write, which rounds
 * numbers to four decimals, with read, which takes single values as well as lists and fills in
 * much of what is missing. Gradient stops need a count beside their flat list of numbers, so
 * writeStops and readStops stand apart from the codecs but share the colour helpers with them.
 */
import { clamp01 } from '@/common/basics'
import { hexOfRgb } from '@/common/colour'
import type { BezierPath, GraphicValue, Vec2 } from '../model/types'
import { parseGradientStops, sortStopsStable } from '../path/gradientStops'
import type { LottiePath } from './types'

/** How one kind of value is written in the animation format. */
export interface Codec {
  write(value: GraphicValue): unknown
  read(value: unknown): GraphicValue
  /** Its parts move by themselves; others are jumped between or drawn frame by frame. */
  isNumeric: boolean
}

const rounded = (value: unknown) => Math.round(Number(value) * 1e4) / 1e4

/**
 * A lone value becomes a list of one, so readers needn't tell the two apart.
 */
const numbers = (value: unknown): number[] => (Array.isArray(value) ? value.map(Number) : [Number(value)])

export const number: Codec = {
  write: rounded,
  // The fallback also turns NaN, from input that is no number, into 0.
  read: (value) => numbers(value)[0] || 0,
  isNumeric: true,
}

/** Angles that count the other way round there. */
export const opposite: Codec = {
  // Negating 0 gives -0, which the fallback turns into a plain 0.
  write: (value) => -rounded(value) || 0,
  read: (value) => -(number.read(value) as number) || 0,
  isNumeric: true,
}

export const list: Codec = {
  write: (value) => (value as readonly number[]).map(rounded),
  read: (value) => numbers(value).slice(0, 2),
  isNumeric: true,
}

/** Some files count colours from 0 to 255. */
export function colourOf(value: unknown): string {
  const channels = numbers(value).slice(0, 3)
  // A channel above 1 means that all are already counted to 255; otherwise 1, 0.5, 0 become 255,
  // 127.5, 0. Opacity is cut off before, so it has no say in this.
  const scale = channels.some((channel) => channel > 1) ? 1 : 255
  return hexOfRgb([0, 1, 2].map((at) => (channels[at] || 0) * scale))
}

/**
 * Reads the pairs of digits behind the "#": "#ff8000" gives 1, 0.502, 0. A pair that isn't
 * hexadecimal gives 0.
 */
export const channelsOf = (colour: unknown): number[] =>
  [1, 3, 5].map((at) => rounded((Number.parseInt(String(colour).slice(at, at + 2), 16) || 0) / 255))

export const colour: Codec = {
  write: (value) => [...channelsOf(value), 1],
  read: colourOf,
  isNumeric: false,
}

const points = (list: unknown): Vec2[] =>
  (Array.isArray(list) ? list : []).map((point) => [Number(point?.[0]) || 0, Number(point?.[1]) || 0])

export const path: Codec = {
  write(value): LottiePath {
    const { vertices, inTangents, outTangents, closed } = value as BezierPath
    const written = (list: readonly Vec2[]) => list.map((point) => point.map(rounded))
    return { c: closed, v: written(vertices), i: written(inTangents), o: written(outTangents) }
  },
  read(value): BezierPath {
    // A path may come wrapped in a list, whose first entry is taken. Null or nothing reads as an
    // empty, open path.
    const { v, i, o, c } = ((Array.isArray(value) ? value[0] : value) ?? {}) as Partial<LottiePath>
    const vertices = points(v)
    // Missing handles become [0, 0] and surplus ones are dropped, so both lists stay as long as
    // the vertices.
    const handles = (list: unknown) => {
      const read = points(list)
      return vertices.map((_, index): Vec2 => read[index] ?? [0, 0])
    }
    return { vertices, inTangents: handles(i), outTangents: handles(o), closed: Boolean(c) }
  },
  isNumeric: false,
}

/** One number after the other: place and colour of every stop, then place and opacity of every stop. */
export const writeStops = (text: GraphicValue): { count: number; flat: number[] } => {
  const stops = sortStopsStable(parseGradientStops(text))
  const colours = stops.flatMap(({ offset, color }) => [rounded(offset), ...channelsOf(color)])
  const isOpaque = stops.every(({ opacity }) => opacity === 100)
  // Left out if every stop is opaque: two stops take 8 numbers, or 12 with opacities.
  const opacities = isOpaque ? [] : stops.flatMap(({ offset, opacity }) => [rounded(offset), opacity / 100])
  return { count: stops.length, flat: [...colours, ...opacities] }
}

export function readStops(flat: unknown, count: number): string {
  const values = numbers(flat)
  const seen: [number, number][] = []
  // The opacity pairs begin after four numbers for each colour stop; a last number without a
  // partner is ignored.
  for (let at = count * 4; at + 1 < values.length; at += 2) seen.push([values[at]!, values[at + 1]!])
  // Opacity pairs may sit at other places than the colours, so it is interpolated: with 1 at place
  // 0 and 0 at place 1, a stop at 0.25 gets 0.75. Outside of the pairs the nearest one holds, and
  // without pairs it is 1.
  const opacityAt = (offset: number): number => {
    const next = seen.findIndex(([place]) => place >= offset)
    const b = seen[next < 0 ? seen.length - 1 : next]
    const a = seen[next - 1]
    if (!b) return 1
    if (!a || next < 0 || b[0] === a[0]) return b[1]
    return a[1] + ((b[1] - a[1]) * (offset - a[0])) / (b[0] - a[0])
  }
  const stops = Array.from({ length: count }, (_, index) => {
    const [offset = 0, ...channels] = values.slice(index * 4, index * 4 + 4)
    return {
      offset: clamp01(offset),
      color: colourOf(channels),
      opacity: Math.round(opacityAt(offset) * 100),
    }
  })
  return JSON.stringify(stops)
}
