import type { BezierPath } from '../model/types'
import { withPoints } from '../path/segments'
import { type Mat3, mat3InvertAffine, mat3Multiply, mat3TransformPoint, mat3TransformVector } from './matrix'

export const transformPath = (path: BezierPath, matrix: Mat3): BezierPath =>
  withPoints(
    path,
    (points) => points.map((point) => mat3TransformPoint(matrix, point)),
    (tangents) => tangents.map((vector) => mat3TransformVector(matrix, vector)),
  )

/** The matrices that lead out of a shape's own space, from the innermost group on. */
type Chain = readonly Mat3[]

/** What became of one shape: everything that draws it looks here, so later operators reach earlier paints. */
export interface PathStore {
  source: BezierPath
  paths: readonly BezierPath[]
  /** The space in which `paths` are. */
  chain: Chain
}

/** A shape as one group sees it. */
export interface PathEntry {
  store: PathStore
  chain: Chain
}

const product = (chain: Chain) =>
  chain.reduce<Mat3 | null>((all, matrix) => (all ? mat3Multiply(matrix, all) : matrix), null)

/** The paths of an entry in the space of its group; the very same ones where they already are in it. */
export function entryPaths({ store, chain }: PathEntry): readonly BezierPath[] {
  let common = 0
  while (common < chain.length && chain[common] === store.chain[common]) common++
  const back = product(store.chain.slice(common))
  const forth = product(chain.slice(common))
  const inverse = back && mat3InvertAffine(back)
  // A group squeezed flat can't be undone; the shape is drawn as it was made.
  if (back && !inverse) {
    const whole = product(chain)
    return [whole ? transformPath(store.source, whole) : store.source]
  }
  const matrix = inverse && forth ? mat3Multiply(forth, inverse) : (inverse ?? forth)
  return matrix ? store.paths.map((path) => transformPath(path, matrix)) : store.paths
}

export const newEntry = (source: BezierPath): PathEntry => ({
  store: { source, paths: [source], chain: [] },
  chain: [],
})
