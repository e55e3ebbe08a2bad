import { evenSize, type Size, type UpscaleNeedResult } from './need'

export type UpscaleWork = Pick<UpscaleNeedResult, 'width' | 'height'> & { source: Size }

/** The runs of the model, which always doubles, and what remains of each. */
export function passSizes({ source, width, height }: UpscaleWork) {
  const passes = []
  let { w, h } = source
  while (w < width - 1) {
    const outW = Math.min(width, evenSize(w * 2))
    const outH = Math.min(height, evenSize(h * 2))
    passes.push({ inW: w, inH: h, x2W: w * 2, x2H: h * 2, outW, outH })
    ;[w, h] = [outW, outH]
  }
  return passes
}

export type UpscalePass = ReturnType<typeof passSizes>[number]

/** Memory that the frames of one piece may take at the generation server. */
export const CHUNK_BYTES = 8 * 1024 ** 3
const BYTES_PER_PIXEL = 12
const SHORTEST_PIECE = 8

export function framesPerPiece(passes: readonly UpscalePass[]): number {
  const perFrame = passes.map(
    ({ inW, inH, x2W, x2H, outW, outH }) => (inW * inH + x2W * x2H + outW * outH) * BYTES_PER_PIXEL,
  )
  return Math.max(SHORTEST_PIECE, Math.floor(CHUNK_BYTES / Math.max(...perFrame)))
}
