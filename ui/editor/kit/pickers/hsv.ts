/** Hue in degrees, saturation and value 0 to 1. */
export interface Hsv {
  h: number
  s: number
  v: number
}

export function hexToHsv(hex: string): Hsv {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255) as [
    number,
    number,
    number,
  ]
  const v = Math.max(r, g, b)
  const delta = v - Math.min(r, g, b)
  let h = 0
  if (delta > 0) {
    if (v === r) h = 60 * (((g - b) / delta + 6) % 6)
    else if (v === g) h = 60 * ((b - r) / delta + 2)
    else h = 60 * ((r - g) / delta + 4)
  }
  return { h, s: v === 0 ? 0 : delta / v, v }
}

export function hsvToHex(h: number, s: number, v: number): string {
  const chroma = v * s
  const x = chroma * (1 - Math.abs(((h / 60) % 2) - 1))
  const sectors: [number, number, number][] = [
    [chroma, x, 0],
    [x, chroma, 0],
    [0, chroma, x],
    [0, x, chroma],
    [x, 0, chroma],
    [chroma, 0, x],
  ]
  const sector = sectors[Math.min(5, Math.floor(h / 60))]!
  const channel = (value: number) =>
    Math.round((value + v - chroma) * 255)
      .toString(16)
      .padStart(2, '0')
  return `#${sector.map(channel).join('')}`
}
