import type { BezierPath, GraphicValue } from '../model/types'

/** Reads a parameter; one that is missing or broken gives the fallback. */
interface OperatorParams {
  number(name: string, fallback: number): number
  text(name: string, fallback: string): string
  pair(name: string, fallback: readonly [number, number]): [number, number]
}

interface OperatorContext {
  /** Seconds. */
  t: number
  seed: number
}

/** Answers for each path what became of it. */
export type PathOperator = (
  paths: readonly BezierPath[],
  params: OperatorParams,
  context: OperatorContext,
) => BezierPath[][]

export const operatorParams = (values: Readonly<Record<string, GraphicValue>>): OperatorParams => ({
  number: (name, fallback) => (Number.isFinite(values[name]) ? (values[name] as number) : fallback),
  text: (name, fallback) => (typeof values[name] === 'string' ? values[name] : fallback),
  pair: (name, fallback) => {
    const value = values[name]
    const [x, y] = Array.isArray(value) ? value : []
    return [Number.isFinite(x) ? x! : fallback[0], Number.isFinite(y) ? y! : fallback[1]]
  },
})

/** An operator that makes one path of each; what it can't work on stays as it is. */
export const each =
  (change: (path: BezierPath) => BezierPath) =>
  (paths: readonly BezierPath[]): BezierPath[][] =>
    paths.map((path) => {
      if (!isUsable(path)) return [path]
      const next = change(path)
      return [isWellFormed(next) ? next : path]
    })

export function isWellFormed({ vertices, inTangents, outTangents }: BezierPath): boolean {
  if (vertices.length !== inTangents.length || vertices.length !== outTangents.length) return false
  for (const list of [vertices, inTangents, outTangents])
    for (const [x, y] of list) if (!Number.isFinite(x) || !Number.isFinite(y)) return false
  return true
}

export const isUsable = (path: BezierPath): boolean => path.vertices.length > 1 && isWellFormed(path)
