import { Painted } from './Painted'
import { Sheet } from './Sheet'

/** Soft light has no detail, so a small picture of it is enough. */
const SIZE = { width: 240, height: 135 }

export interface Glow {
  /** Fractions of the picture. */
  x: number
  y: number
  /** Of the glow's two halves, in the same fractions. */
  rx: number
  ry: number
  /** From the middle outwards. */
  stops: readonly (readonly [at: number, color: string])[]
  alpha?: number
}

/** Several soft glows that light up the picture at once. */
export function SoftLight({ glows }: { glows: readonly Glow[] }) {
  const paint = (context: CanvasRenderingContext2D, width: number, height: number) => {
    context.fillStyle = '#000'
    context.fillRect(0, 0, width, height)
    context.globalCompositeOperation = 'screen'
    for (const { x, y, rx, ry, stops, alpha = 1 } of glows) {
      const gradient = context.createRadialGradient(0, 0, 0, 0, 0, 1)
      for (const [at, color] of stops) gradient.addColorStop(at, color)
      context.setTransform(rx * width, 0, 0, ry * height, x * width, y * height)
      context.globalAlpha = Math.min(1, Math.max(0, alpha))
      context.fillStyle = gradient
      context.fillRect(-1, -1, 2, 2)
    }
  }
  return (
    <Sheet style={{ mixBlendMode: 'screen' }}>
      <Painted frame={SIZE} coarseness={1} paint={paint} />
    </Sheet>
  )
}
