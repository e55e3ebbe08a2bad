export interface CanvasSettings {
  aspectRatio: string
  width: number
  height: number
  backgroundColor: string
  backgroundImage: string | null
  backgroundBlur: number
  fps?: number
}

/** A colour that fills the whole canvas behind the clips. */
export interface BackgroundLayer {
  id: string
  name: string
  color: string
  width: number
  height: number
  visible?: boolean
  opacity?: number
  blendMode?: string
}

/** "16:9" → 1.78; a square for what can't be read. */
export function ratioOf(aspectRatio: string): number {
  const [width, height] = aspectRatio.split(':').map(Number)
  return width && height ? width / height : 1
}

const KNOWN_RATIOS = ['16:9', '9:16', '1:1', '4:3', '4:5', '21:9']

export const aspectRatioOf = ({ width, height }: { width: number; height: number }) =>
  KNOWN_RATIOS.find((ratio) => Math.abs(ratioOf(ratio) - width / height) < 0.01) ?? `${width}:${height}`

/** The picture size for a ratio when only the ratio is known: 1080 pixels on the shorter side. */
export function sizeOfRatio(aspectRatio: string): { width: number; height: number } {
  const ratio = ratioOf(aspectRatio)
  const even = (value: number) => Math.round(value / 2) * 2
  return ratio >= 1
    ? { width: even(1080 * ratio), height: 1080 }
    : { width: 1080, height: even(1080 / ratio) }
}
