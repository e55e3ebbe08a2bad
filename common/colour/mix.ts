type Codes = Uint8ClampedArray

/**
 * Writes the pixel between two others, at a share of the way to the second one. Colours aren't multiplied by alpha, so
 * each counts as much as it is there: what is clear in one picture must not darken the other.
 */
export function mixPixel(to: Codes, at: number, a: Codes, i: number, b: Codes, k: number, share: number) {
  const ofB = b[k + 3]! * share
  const alpha = a[i + 3]! * (1 - share) + ofB
  const part = alpha > 0 ? ofB / alpha : share
  to[at] = a[i]! + (b[k]! - a[i]!) * part
  to[at + 1] = a[i + 1]! + (b[k + 1]! - a[i + 1]!) * part
  to[at + 2] = a[i + 2]! + (b[k + 2]! - a[i + 2]!) * part
  to[at + 3] = alpha
}
