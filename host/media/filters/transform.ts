import { clamp } from '@/common/basics'
import type { ClipProps } from '@/common/project'

type ClipFit = 'cover' | 'contain'

interface TransformFilters {
  filters: string[]
  complexFilter: string | null
  mapLabel: string | null
}

/** Blurred copy of the clip that fills the canvas behind it. */
interface BackgroundFill {
  enabled?: boolean
  intensity?: number
  dim?: number
}

/** A clip is shown whole unless it says otherwise, here as in the preview. */
export const resolveClipFit = (props?: ClipProps | null): ClipFit =>
  props?.fitMode === 'cover' ? 'cover' : 'contain'

const sizeOf = (resolution: string) => {
  const [width, height] = resolution.split('x').map((side) => Number.parseInt(side, 10))
  return width! > 0 && height! > 0 ? { width: width!, height: height! } : null
}

const fitFilters = (width: number, height: number, fit: ClipFit, around = 'black') =>
  fit === 'cover'
    ? `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`
    : `scale=${width}:${height}:force_original_aspect_ratio=decrease,pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:${around}`

/** Fits a clip onto the canvas without stretching it. */
export function buildCanvasConformFilter(resolution: string, fit: ClipFit = 'contain'): string | null {
  const size = sizeOf(resolution)
  return size && `${fitFilters(size.width, size.height, fit)},setsar=1`
}

/** Place, size, turn and opacity of a clip as a graph from [0:v] to [vout]. `fps` is the film's. */
export function buildTransformFilters(
  props: ClipProps | null | undefined,
  resolution: string,
  fps = 30,
): TransformFilters {
  const { posX = 0, posY = 0, rotation = 0, scale = 100, opacity = 100 } = props ?? {}
  const fill = props?.bgBlur as BackgroundFill | undefined
  const size = sizeOf(resolution)
  const isScaled = Math.abs(scale / 100 - 1) > 0.001
  const isTurned = Math.abs(rotation) > 0.1
  const isSheer = opacity / 100 < 0.999
  if (!size || !(posX || posY || isScaled || isTurned || isSheer || fill?.enabled))
    return { filters: [], complexFilter: null, mapLabel: null }

  const { width, height } = size
  const parts: string[] = []
  let current = '[0:v]'
  const add = (chain: string, label: string) => {
    parts.push(`${current}${chain}[${label}]`)
    current = `[${label}]`
  }

  if (fill?.enabled) {
    parts.push('[0:v]split=2[bgsrc][fgsrc]')
    current = '[fgsrc]'
  }
  // Callers put a clip's own filters in at this label: they act on the fitted picture.
  add(
    fill?.enabled
      ? `format=rgba,${fitFilters(width, height, resolveClipFit(props), 'black@0')}`
      : fitFilters(width, height, resolveClipFit(props)),
    'base',
  )
  if (isScaled) {
    const [w, h] = [width, height].map((side) => Math.max(1, Math.round((side * scale) / 100)))
    add(`scale=${w}:${h}`, 'scaled')
  }
  if (isTurned) add(`rotate=${((rotation * Math.PI) / 180).toFixed(6)}:c=black@0:ow=iw:oh=ih`, 'rotated')
  if (isSheer) add(`format=rgba,colorchannelmixer=aa=${(opacity / 100).toFixed(3)}`, 'opac')

  parts.push(
    fill?.enabled
      ? `[bgsrc]${blurredFill(width, height, fill)}[canvas]`
      : `color=c=black:s=${width}x${height}:r=${fps}[canvas]`,
  )
  const [x, y] = [Math.round(posX), Math.round(posY)]
  parts.push(
    `[canvas]${current}overlay=x=(main_w-overlay_w)/2+${x}:y=(main_h-overlay_h)/2+${y}:shortest=1:format=auto[vout]`,
  )
  return { filters: [], complexFilter: parts.join(';'), mapLabel: 'vout' }
}

/** The preview draws the same fill with the same numbers. */
function blurredFill(width: number, height: number, { intensity = 50, dim = 0 }: BackgroundFill) {
  const sigma = (height * (0.02 + 0.04 * (clamp(intensity, 0, 100) / 100))).toFixed(2)
  const dark = clamp(dim, 0, 60) / 100
  const [w, h] = [Math.round(width * 1.08), Math.round(height * 1.08)]
  return [
    `scale=${w}:${h}:force_original_aspect_ratio=increase`,
    `crop=${width}:${height}`,
    `gblur=sigma=${sigma}`,
    ...(dark > 0 ? [`eq=brightness=${(-dark).toFixed(3)}`] : []),
    'setsar=1',
  ].join(',')
}
