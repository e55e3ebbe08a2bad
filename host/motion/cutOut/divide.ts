import type { Box } from '../fill/area'
import type { ColourPicture } from '../fill/ground'

/** Part of a picture; the end lies outside. */
export type Part = Box

/** What a border costs where the picture has no edge, and where it has its strongest. */
const SMOOTH = 1
const ON_EDGE = 0.04
/** Steps of the search; larger ones would never come to rest. */
const STEP = 0.35

function borderCosts({ data, width }: ColourPicture, { left, top, right, bottom }: Part) {
  const [wide, high] = [right - left, bottom - top]
  const across = new Float32Array(wide * high)
  const down = new Float32Array(wide * high)
  let sum = 0
  const differ = (a: number, b: number) =>
    (data[a]! - data[b]!) ** 2 + (data[a + 1]! - data[b + 1]!) ** 2 + (data[a + 2]! - data[b + 2]!) ** 2
  for (let y = 0, i = 0; y < high; y++)
    for (let x = 0; x < wide; x++, i++) {
      const at = 3 * ((top + y) * width + left + x)
      if (x < wide - 1) sum += across[i] = differ(at, at + 3)
      if (y < high - 1) sum += down[i] = differ(at, at + 3 * width)
    }
  // What counts as an edge depends on how busy the picture is.
  const usual = (2 * sum) / (2 * wide * high) || 1
  for (const costs of [across, down])
    for (let i = 0; i < costs.length; i++)
      costs[i] = ON_EDGE + (SMOOTH - ON_EDGE) * Math.exp(-costs[i]! / (2 * usual))
  return { across, down }
}

/**
 * Divides a part of a picture in two so that each pixel lies on the side that it speaks for, and the border between
 * them is short and runs along edges. `shares` says at first where to begin, and then which pixels lie inside.
 */
export function divide(
  picture: ColourPicture,
  part: Part,
  wishes: Float32Array,
  shares: Float32Array,
  rounds: number,
): void {
  const wide = part.right - part.left
  const high = part.bottom - part.top
  const { across, down } = borderCosts(picture, part)
  const [pullX, pullY] = [new Float32Array(wide * high), new Float32Array(wide * high)]
  const ahead = shares.slice()
  for (let round = 0; round < rounds; round++) {
    for (let y = 0, i = 0; y < high; y++)
      for (let x = 0; x < wide; x++, i++) {
        if (x < wide - 1) {
          const pull = pullX[i]! + STEP * (ahead[i + 1]! - ahead[i]!)
          const most = across[i]!
          pullX[i] = pull > most ? most : pull < -most ? -most : pull
        }
        if (y < high - 1) {
          const pull = pullY[i]! + STEP * (ahead[i + wide]! - ahead[i]!)
          const most = down[i]!
          pullY[i] = pull > most ? most : pull < -most ? -most : pull
        }
      }
    for (let y = 0, i = 0; y < high; y++)
      for (let x = 0; x < wide; x++, i++) {
        const drawn =
          pullX[i]! - (x > 0 ? pullX[i - 1]! : 0) + pullY[i]! - (y > 0 ? pullY[i - wide]! : 0) + wishes[i]!
        const next = shares[i]! + STEP * drawn
        const share = next < 0 ? 0 : next > 1 ? 1 : next
        ahead[i] = 2 * share - shares[i]!
        shares[i] = share
      }
  }
}
