import type { BezierPath, Vec2 } from '@/common/graphics'

/** A placed point; its two handles lie opposite each other. */
export interface PenPoint {
  p: Vec2
  /** The outgoing handle; zero for a corner. */
  t: Vec2
}

const back = ([x, y]: Vec2): Vec2 => [0 - x, 0 - y]

export const penPath = (points: readonly PenPoint[], closed: boolean): BezierPath => ({
  vertices: points.map(({ p }) => p),
  outTangents: points.map(({ t }) => t),
  inTangents: points.map(({ t }) => back(t)),
  closed,
})

/** As the screen draws it. */
export function pathData(
  { vertices, inTangents, outTangents, closed }: BezierPath,
  place: (point: Vec2) => Vec2,
) {
  const [first] = vertices
  if (!first) return ''
  const at = (index: number, handles: readonly Vec2[]) => {
    const [x, y] = vertices[index]!
    const [dx, dy] = handles[index] ?? [0, 0]
    return place([x + dx, y + dy]).join(' ')
  }
  const parts = [`M${place(first).join(' ')}`]
  const count = closed ? vertices.length : vertices.length - 1
  for (let i = 0; i < count; i++) {
    const next = (i + 1) % vertices.length
    parts.push(`C${at(i, outTangents)} ${at(next, inTangents)} ${place(vertices[next]!).join(' ')}`)
  }
  return parts.join('')
}
