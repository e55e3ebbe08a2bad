import { evenSize, type Size, type UpscaleNeedResult } from './need'

/** One run of the model, which always doubles, and what remains of it. */
export interface UpscalePass {
  inW: number
  inH: number
  x2W: number
  x2H: number
  outW: number
  outH: number
}

export type UpscaleWork = Pick<UpscaleNeedResult, 'width' | 'height'> & { source: Size }

export function passSizes({ source, width, height }: UpscaleWork): UpscalePass[] {
  const passes: UpscalePass[] = []
  let { w, h } = source
  while (w < width - 1) {
    const outW = Math.min(width, evenSize(w * 2))
    const outH = Math.min(height, evenSize(h * 2))
    passes.push({ inW: w, inH: h, x2W: w * 2, x2H: h * 2, outW, outH })
    ;[w, h] = [outW, outH]
  }
  return passes
}

export const passText = ({ x2W, x2H, outW, outH }: UpscalePass): string => [x2W, x2H, outW, outH].join(':')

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
