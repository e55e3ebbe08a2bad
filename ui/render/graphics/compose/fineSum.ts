import { context2d, type DrawCanvas, type DrawContext, resetContext, type ScratchPool } from '../canvas'

/** Bytes would lose a little light with each picture that is added. */
const FINE = { colorType: 'float16' } as CanvasRenderingContext2DSettings

/** Adds up many faint pictures. */
export class FineSum {
  readonly canvas: DrawCanvas
  /** What the last picture got too much or too little: canvases know 255 steps of alpha. */
  private owed = 0

  constructor(pool: ScratchPool, name: string, width: number, height: number) {
    this.canvas = pool.room(name, width, height, FINE)
  }

  add(weight: number, draw: (context: DrawContext) => void) {
    const wanted = weight + this.owed
    const given = Math.round(wanted * 255) / 255
    this.owed = wanted - given
    if (!(given > 0)) return
    const context = context2d(this.canvas)
    context.globalCompositeOperation = 'lighter'
    context.globalAlpha = given
    draw(context)
    resetContext(context)
  }
}
