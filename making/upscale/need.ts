import { hundredths } from '@/common/basics'
import { fitInto } from '@/common/geometry'
import { fitOf, reframeScale } from '@/common/layout'
import { hdrInfoOf } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'
import { clipWindow } from '@/common/timeline'

/** A clip's short side reaches at least so many pixels. */
export const MIN_SHORT_SIDE = 1080
export const USUAL_FPS = 30
/** Less is not worth hours of a graphics card. */
const LEAST_FACTOR = 1.02

/** What an enlarged film would not have: it would cover all that lies below, or be darker than its neighbours. */
function lostIn(media: Medium): string | null {
  if (media?.traits?.hasAlpha) return 'durchsichtige Stellen'
  return media && hdrInfoOf(media).isHDR ? 'HDR-Farben' : null
}

export interface Size {
  w: number
  h: number
}

export interface UpscaleNeedResult {
  needs: boolean
  factor: number
  /** The size to reach. */
  width: number
  height: number
  source: Size | null
  /** For the user. */
  reason: string
  /** It has too few pixels, but enlarging it would cost more than it brings. */
  isLeft?: true
}

export const evenSize = (value: number): number => Math.max(2, Math.round(value / 2) * 2)

type Medium = MediaItem | null | undefined
type Canvas = { width: number; height: number }

const sizeIn = (place?: { width?: unknown; height?: unknown } | null): Size | null => {
  const [w, h] = [Number(place?.width), Number(place?.height)]
  return w > 0 && h > 0 ? { w, h } : null
}

export function sourceSizeOf(clip: TimelineClip, media: Medium): Size | null {
  const { sourceWidth, sourceHeight } = (clip.props ?? {}) as Record<string, unknown>
  return sizeIn(media) ?? sizeIn(clip as object) ?? sizeIn({ width: sourceWidth, height: sourceHeight })
}

/**
 * The stretch of its source that a clip plays, and the whole pictures around it whose sound fades over into its
 * neighbours; empty when there is none.
 */
export function spanOf(clip: TimelineClip, media: Medium): { start: number; end: number } {
  const { start, end } = clipWindow(clip, media?.duration ?? 0) ?? { start: 0, end: 0 }
  const fps = media?.fps || USUAL_FPS
  const beyond = (fade: TimelineClip['crossfadeIn']) =>
    Math.ceil(((fade?.duration ?? 0) / 2) * (clip.speed?.rate || 1) * fps) / fps
  return {
    start: Math.max(0, start - beyond(clip.crossfadeIn)),
    end: Math.min(media?.duration || end, end + beyond(clip.crossfadeOut)),
  }
}

/** How a whole source lies in the frame at 100 %. */
export function fitScale(
  clip: Pick<TimelineClip, 'props'>,
  { w, h }: Size,
  canvas?: Partial<Canvas> | null,
): number {
  if (!canvas?.width || !canvas.height) return 1
  const frame = { width: canvas.width, height: canvas.height }
  return fitInto({ width: w, height: h }, frame, fitOf(clip)).width / w
}

/** How many pixels of the frame a pixel of the source covers. */
function shownScale(clip: TimelineClip, source: Size, canvas?: Partial<Canvas> | null): number {
  const fit = fitScale(clip, source, canvas)
  const drawn = { width: source.w * fit, height: source.h * fit }
  const frame = { width: canvas?.width || drawn.width, height: canvas?.height || drawn.height }
  return fit * reframeScale(clip, frame, drawn) * ((clip.props?.scale ?? 100) / 100)
}

/** Whether a clip has too few pixels for the frame, and how many it should have. */
export function upscaleNeed(
  clip: TimelineClip,
  media: Medium,
  canvas?: Partial<Canvas> | null,
  { minShortSide = MIN_SHORT_SIDE } = {},
): UpscaleNeedResult {
  const source = sourceSizeOf(clip, media)
  const asItIs = { needs: false, factor: 1, width: source?.w ?? 0, height: source?.h ?? 0, source }
  if (!source) return { ...asItIs, reason: 'Größe der Quelle unbekannt' }
  const shown = shownScale(clip, source, canvas)
  const shortSide = Math.min(source.w, source.h)
  // An enlarged part of a picture may be narrow, and has all the pixels that it is shown with.
  const least = media?.source === 'ai-upscaled' ? 0 : minShortSide / shortSide
  const factor = Math.max(shown, least)
  if (!(factor > LEAST_FACTOR)) return { ...asItIs, reason: 'scharf genug' }
  const lost = lostIn(media)
  if (lost) return { ...asItIs, isLeft: true, reason: `bleibt, wie er ist: Er hat ${lost}` }
  return {
    needs: true,
    factor: hundredths(factor),
    width: evenSize(source.w * factor),
    height: evenSize(source.h * factor),
    source,
    reason:
      shown >= least
        ? `wird ${Math.round(shown * 100)} % groß gezeigt`
        : `kurze Seite ${shortSide} px < ${minShortSide} px`,
  }
}
