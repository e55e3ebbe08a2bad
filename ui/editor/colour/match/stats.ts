/** Means over a picture; channels from 0 to 1. */
export type ImageColorStats = NonNullable<ReturnType<typeof imageColorStats>>

export function imageColorStats(image: Pick<ImageData, 'data'> | null, step = 4) {
  const data = image?.data
  if (!data || data.length < 4) return null
  const sums = { r: 0, g: 0, b: 0, luma: 0, squares: 0, chroma: 0 }
  let count = 0
  for (let i = 0; i + 3 < data.length; i += 4 * Math.max(1, Math.floor(step))) {
    const share = data[i + 3]! / 255
    const [r, g, b] = [data[i]! / 255, data[i + 1]! / 255, data[i + 2]! / 255]
    const luma = 0.2126 * r + 0.7152 * g + 0.0722 * b
    sums.r += share * r
    sums.g += share * g
    sums.b += share * b
    sums.luma += share * luma
    sums.squares += share * luma * luma
    sums.chroma += share * (Math.max(r, g, b) - Math.min(r, g, b))
    count += share
  }
  if (!count) return null
  const luma = sums.luma / count
  return {
    r: sums.r / count,
    g: sums.g / count,
    b: sums.b / count,
    luma,
    lumaStd: Math.sqrt(Math.max(0, sums.squares / count - luma * luma)),
    chroma: sums.chroma / count,
  }
}

/** Nobody sees a difference of this many codes in a bar. */
const SAME = 6

/** A picture without the even bars that a film of another format leaves beside it. */
export function withoutBars(image: ImageData): Pick<ImageData, 'data'> {
  const { data, width, height } = image
  const isBar = (from: number, step: number, count: number) => {
    for (let i = 0; i < count; i++)
      for (let channel = 0; channel < 3; channel++)
        if (Math.abs(data[(from + i * step) * 4 + channel]! - data[channel]!) > SAME) return false
    return true
  }
  let [top, bottom, left, right] = [0, height, 0, width]
  while (top < bottom && isBar(top * width, 1, width)) top++
  // All of one colour: that is the picture.
  if (top === bottom) return image
  while (isBar((bottom - 1) * width, 1, width)) bottom--
  while (isBar(top * width + left, width, bottom - top)) left++
  while (isBar(top * width + right - 1, width, bottom - top)) right--
  // The rim between bar and picture is mixed of both.
  const rim = (edge: number, end: number) => (edge === end ? 0 : 1)
  const [x, y] = [left + rim(left, 0), top + rim(top, 0)]
  const columns = right - rim(right, width) - x
  const rows = bottom - rim(bottom, height) - y
  if (columns < 1 || rows < 1) return image
  const inner = new Uint8ClampedArray(columns * rows * 4)
  for (let row = 0; row < rows; row++) {
    const from = ((y + row) * width + x) * 4
    inner.set(data.subarray(from, from + columns * 4), row * columns * 4)
  }
  return { data: inner }
}
