import type { GraphicKey, KeySpatial } from '../model/types'

const STRAIGHT: KeySpatial = { inTangent: [], outTangent: [] }

/** The bend at a key; an automatic one keeps the direction from the key before to the one after. */
function spatialOf(keys: readonly GraphicKey[], index: number): KeySpatial | undefined {
  const key = keys[index]!
  if (!key.spatial?.auto || !Array.isArray(key.v)) return key.spatial
  const previous = keys[index - 1]
  const next = keys[index + 1]
  if (!previous || !next) return STRAIGHT
  const span = next.t - previous.t
  const outShare = span > 0 ? (next.t - key.t) / span / 3 : 0
  const inShare = span > 0 ? (key.t - previous.t) / span / 3 : 0
  const own = key.v as readonly number[]
  const along = own.map(
    (value, i) => ((next.v as number[])[i] ?? value) - ((previous.v as number[])[i] ?? value),
  )
  return {
    inTangent: along.map((part) => -part * inShare),
    outTangent: along.map((part) => part * outShare),
  }
}

export interface Way {
  from: readonly number[]
  to: readonly number[]
  outTangent: readonly number[]
  inTangent: readonly number[]
}

/** The bent way from a key to the next, or none when one of them has no bend. */
export function wayBetween(keys: readonly GraphicKey[], index: number): Way | null {
  const a = keys[index]!
  const b = keys[index + 1]!
  if (!a.spatial || !b.spatial || !Array.isArray(a.v) || !Array.isArray(b.v)) return null
  return {
    from: a.v,
    to: b.v,
    outTangent: spatialOf(keys, index)!.outTangent ?? [],
    inTangent: spatialOf(keys, index + 1)!.inTangent ?? [],
  }
}

export function pointOnWay({ from, to, outTangent, inTangent }: Way, p: number): number[] {
  const q = 1 - p
  return from.map((start, i) => {
    const end = to[i] ?? start
    const first = start + (outTangent[i] ?? 0)
    const second = end + (inTangent[i] ?? 0)
    return q ** 3 * start + 3 * q * q * p * first + 3 * q * p * p * second + p ** 3 * end
  })
}
