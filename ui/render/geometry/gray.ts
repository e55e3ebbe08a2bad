/** One byte of brightness for each pixel, as the trackers compare them. */
export function rgbaToGray(data: ArrayLike<number>, width: number, height: number): Uint8Array<ArrayBuffer> {
  const gray = new Uint8Array(width * height)
  for (let p = 0, i = 0; p < gray.length; p++, i += 4)
    gray[p] = Math.round(0.299 * data[i]! + 0.587 * data[i + 1]! + 0.114 * data[i + 2]!)
  return gray
}

/** The brightness between four pixels; 0 where not all four lie on the picture. */
export function sampleGrayBilinear(
  gray: ArrayLike<number>,
  width: number,
  height: number,
  x: number,
  y: number,
): number {
  const left = Math.floor(x)
  const top = Math.floor(y)
  if (!(left >= 0 && left < width - 1 && top >= 0 && top < height - 1)) return 0
  const fx = x - left
  const fy = y - top
  const i = top * width + left
  const upper = gray[i]! * (1 - fx) + gray[i + 1]! * fx
  const lower = gray[i + width]! * (1 - fx) + gray[i + width + 1]! * fx
  return upper * (1 - fy) + lower * fy
}
