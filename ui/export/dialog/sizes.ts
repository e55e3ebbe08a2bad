import { isSameSize, type Size } from '@/common/geometry'

interface ExportResolution {
  id: string
  label: string
  /** Pixels of the film's short edge. */
  shortEdge: number
  /** Too small for a film. */
  forAnimations?: true
}

export const EXPORT_RESOLUTIONS: readonly ExportResolution[] = [
  { id: '360p', label: '360p', shortEdge: 360, forAnimations: true },
  { id: '480p', label: '480p', shortEdge: 480 },
  { id: '720p', label: '720p HD', shortEdge: 720 },
  { id: '1080p', label: '1080p Full HD', shortEdge: 1080 },
  { id: '1440p', label: '1440p 2K', shortEdge: 1440 },
  { id: '4k', label: '4K Ultra HD', shortEdge: 2160 },
  { id: '8k', label: '8K', shortEdge: 4320 },
]

/** Encoders take only even sizes. */
const evenDimension = (length: number) => Math.max(2, Math.round(length / 2) * 2)

/** The film keeps the canvas's shape. */
export function resolutionSize({ shortEdge }: Pick<ExportResolution, 'shortEdge'>, canvas: Size): Size {
  const ratio = canvas.width / canvas.height
  return ratio >= 1
    ? { width: evenDimension(shortEdge * ratio), height: evenDimension(shortEdge) }
    : { width: evenDimension(shortEdge), height: evenDimension(shortEdge / ratio) }
}

/** An animation is made small, never larger than its film. */
const usualSizes = (canvas: Size) =>
  EXPORT_RESOLUTIONS.filter(
    ({ forAnimations, shortEdge }) => !forAnimations || shortEdge < Math.min(canvas.width, canvas.height),
  ).map((entry) => ({ ...entry, ...resolutionSize(entry, canvas) }))

/** The canvas as it is, where none of the usual sizes is that. */
const OWN_SIZE = { id: 'comp', label: 'Komposition' }

/** Of an odd canvas a film lacks the last pixels: stretched by one, all of it would be soft. */
export const ownSize = ({ width, height }: Size): Size => ({
  width: Math.max(2, width & ~1),
  height: Math.max(2, height & ~1),
})

export function resolutionsFor(canvas: Size) {
  const usual = usualSizes(canvas)
  const own = ownSize(canvas)
  const isUsual = usual.some((size) => !size.forAnimations && isSameSize(size, own))
  return isUsual ? usual : [{ ...OWN_SIZE, ...own, forAnimations: undefined }, ...usual]
}

/** The choice that leaves the canvas as it is. */
export const resolutionOf = (canvas: Size): string =>
  usualSizes(canvas).find((size) => !size.forAnimations && isSameSize(size, ownSize(canvas)))?.id ??
  OWN_SIZE.id

const FRAME_RATES = [24, 25, 30, 50, 60]

/** The usual rates, after the project's own when that is another one. */
export const frameRates = (projectFps: number) => [
  ...(FRAME_RATES.includes(projectFps)
    ? []
    : [{ fps: projectFps, label: `Projekt (${projectFps.toLocaleString('de-DE')})` }]),
  ...FRAME_RATES.map((fps) => ({ fps, label: `${fps} fps` })),
]
