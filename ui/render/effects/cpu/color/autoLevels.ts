import { luma, mapChannels } from '../../pixels'
import type { EffectOf } from '../../types'

/**
 * The darkest and the brightest code that is left when a share of the pixels is cut off at both ends. Within a code, too:
 * fog that is spread ten times as far would else flicker with each small move of the camera.
 */
function ends(counts: Uint32Array, total: number, clip: number): [low: number, high: number] {
  const edge = (codes: Iterable<number>, inwards: 1 | -1) => {
    let left = (total * clip) / 100
    for (const code of codes) {
      const count = counts[code]!
      if (count > left) return code + (inwards * left) / count
      left -= count
    }
    return 0
  }
  const codes = Array.from(counts.keys())
  return [edge(codes, 1), edge(codes.toReversed(), -1)]
}

/** A picture of one colour has nothing to spread. */
const LEAST_RANGE = 4

/** Spreads what a picture uses of the brightness over all of it. */
export const applyAutoLevels: EffectOf<'auto-levels'> = (image, { clip, perChannel, amount }) => {
  const { data } = image
  const counts = Array.from({ length: perChannel ? 3 : 1 }, () => new Uint32Array(256))
  let most = 0
  for (let i = 3; i < data.length; i += 4) most = Math.max(most, data[i]!)
  let total = 0
  for (let i = 0; i < data.length; i += 4) {
    // Thin edges of letters hold their colour only roughly; a whole picture may be see-through, too.
    if (data[i + 3]! < Math.max(8, most / 2)) continue
    total++
    if (perChannel) for (let c = 0; c < 3; c++) counts[c]![data[i + c]!]!++
    else counts[0]![Math.round(luma(data[i]!, data[i + 1]!, data[i + 2]!))]!++
  }
  const tables = counts.map((count) => {
    const [low, high] = ends(count, total, clip)
    const range = high - low
    return Uint8ClampedArray.from({ length: 256 }, (_, code) =>
      range < LEAST_RANGE ? code : code + ((((code - low) * 255) / range - code) * amount) / 100,
    )
  })
  return mapChannels(image, tables[0]!, tables[1], tables[2])
}
