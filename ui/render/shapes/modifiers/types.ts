/*
 * Modifiers change path text by parameters whose types nobody has checked yet. The helpers here
 * read such parameters, find a middle to turn or scale around, and move points one by one while
 * the kind and order of segments stay.
 */
import type { Point } from '@/common/project'
import type { PathSegment } from '../pathText'

type ModifierParams = Readonly<Record<string, unknown>>
export type PathModifier = (path: string, params: ModifierParams) => string

/** A parameter as a number; 0 counts as missing. */
export const numberOr = (params: ModifierParams, name: string, fallback: number): number =>
  Number(params[name]) || fallback

/** Mean of all points, control points included. */
export function centreOf(segments: readonly PathSegment[]): Point {
  // Every segment but a move repeats the end of the one before, so joints weigh more than free
  // ends. No points at all give 0,0.
  const points = segments.flatMap((segment) => segment.points)
  const sum = points.reduce((total, { x, y }) => ({ x: total.x + x, y: total.y + y }), { x: 0, y: 0 })
  return { x: sum.x / (points.length || 1), y: sum.y / (points.length || 1) }
}

export const mapPoints = (
  segments: readonly PathSegment[],
  change: (point: Point, place: number, segment: number) => Point,
): PathSegment[] =>
  segments.map(({ type, points }, segment) => ({
    type,
    points: points.map((point, place) => change(point, place, segment)),
  }))
