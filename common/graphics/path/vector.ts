/*
 * Does plain arithmetic on points and builds simple paths, leaving its arguments unchanged.
 */
import type { BezierPath, Vec2 } from '../model/types'

export const ORIGIN: Vec2 = [0, 0]
export const EMPTY_PATH: BezierPath = { vertices: [], inTangents: [], outTangents: [], closed: true }

export const add = ([x, y]: Vec2, [dx, dy]: Vec2): Vec2 => [x + dx, y + dy]
export const subtract = ([x, y]: Vec2, [dx, dy]: Vec2): Vec2 => [x - dx, y - dy]
export const times = ([x, y]: Vec2, factor: number): Vec2 => [x * factor, y * factor]
/**
 * Share 0 gives the first point and 1 the second; from 0 to 8 a share of 0.25 gives 2. Shares
 * beyond that range run on past the points.
 */
export const mix = ([x, y]: Vec2, [toX, toY]: Vec2, share: number): Vec2 => [
  x + (toX - x) * share,
  y + (toY - y) * share,
]
export const distance = ([x, y]: Vec2, [toX, toY]: Vec2): number => Math.hypot(toX - x, toY - y)

/** A path whose corners have no handles. */
export const polygon = (vertices: readonly Vec2[], closed = true): BezierPath => {
  // Each entry is the same ORIGIN array and both tangent lists are this one list, so a change in
  // place would show up everywhere.
  const none = vertices.map(() => ORIGIN)
  return { vertices, inTangents: none, outTangents: none, closed }
}
