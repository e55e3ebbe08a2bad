/*
 * Builds FFmpeg filters for a clip's quality settings, and separately the crop that brings a
 * picture into another format. Quality filters are collected in a fixed order: sharpening and
 * colour, noise, light, flicker. Stabilizing stays out of that list, since it takes two runs over
 * the clip.
 */
import type { AutoReframe, QualitySettings } from '@/common/project'
import { share } from './numbers'

/** Filters of the two runs that steady a shaky clip; the caller adds the file that carries the movement. */
export interface StabilizationPair {
  detect: string
  transform: string
}

interface QualityFilters {
  filters: string[]
  vidstab: StabilizationPair | null
}

const FLICKER_MODES: Record<string, string> = { auto: 'pm', '50hz': 'am', '60hz': 'gm' }
const ASPECTS: Record<string, number> = { '16:9': 16 / 9, '9:16': 9 / 16, '1:1': 1, '4:5': 4 / 5 }

export function buildQualityFilters(quality?: QualitySettings | null): QualityFilters {
  const { stabilize, enhance, denoise, lighting, deflicker } = quality ?? {}
  const filters: string[] = []

  if (enhance?.enabled) {
    const [amount, sharpness] = [share(enhance.intensity), share(enhance.sharpness)]
    // Even at a sharpness of 0 the picture is sharpened by 0.5; 100 gives 2.00.
    filters.push(`unsharp=5:5:${(0.5 + 1.5 * sharpness).toFixed(2)}:5:5:0`)
    const [contrast, saturation] = [1 + 0.15 * amount, 1 + 0.12 * amount].map((value) => value.toFixed(2))
    filters.push(`eq=contrast=${contrast}:saturation=${saturation}:brightness=${(0.03 * amount).toFixed(2)}`)
  }
  if (denoise?.enabled) {
    // Detail counts in reverse: the more of it is to be kept, the weaker the smoothing over time.
    // Unset means full smoothing.
    const [strength, loss] = [share(denoise.strength), 1 - share(denoise.preserveDetail)]
    // Strength drives the first two values, within a frame, and loss the last two, between frames.
    // With both settings at 50 this is 7.0:5.0:6.0:4.5.
    const values = [2 + 10 * strength, 1.5 + 7 * strength, 8 * loss + 2, 6 * loss + 1.5]
    filters.push(`hqdn3d=${values.map((value) => value.toFixed(1)).join(':')}`)
  }
  if (lighting?.enabled && !lighting.autoExposure) {
    const [light, dark] = [share(lighting.highlights), share(lighting.shadows)]
    const brightness = (0.3 * share(lighting.exposure)).toFixed(3)
    // Highlights and shadows pull gamma in opposite directions, so equal values cancel out: 50 and
    // 0 give 0.925, 50 and 50 give 1. Contrast follows the highlights alone.
    const [gamma, contrast] = [1 - 0.15 * (light - dark), 1 + 0.1 * light].map((value) => value.toFixed(3))
    filters.push(`eq=brightness=${brightness}:gamma=${gamma}:contrast=${contrast}`)
  }
  // A window of one frame has nothing to compare, and FFmpeg refuses it.
  if (deflicker?.enabled && (deflicker.frameRange ?? 0) >= 1)
    filters.push(
      `deflicker=s=${2 * deflicker.frameRange! + 1}:m=${FLICKER_MODES[deflicker.mode ?? ''] ?? 'pm'}`,
    )

  return {
    filters,
    vidstab: stabilize?.enabled
      ? {
          detect: 'vidstabdetect=shakiness=5:accuracy=15:stepsize=6',
          transform: 'vidstabtransform=smoothing=10:crop=black:zoom=0:optzoom=2',
        }
      : null,
  }
}

/** Cuts the middle of a picture to another format. */
export function buildAutoReframeFilter(
  reframe: AutoReframe | null | undefined,
  sourceW: number,
  sourceH: number,
  targetW: number,
  targetH: number,
): string {
  if (!reframe?.enabled) return ''
  const aspect = ASPECTS[reframe.targetAspect ?? ''] ?? 16 / 9
  // A source wider than the format keeps its height and loses its sides; otherwise it keeps its
  // width.
  const isWider = sourceW / sourceH > aspect
  const zone = (reframe.safeZone ?? 80) / 100
  // From 1920x1080 to 9:16 the full height allows 608 columns; a zone of 80 leaves 486x864, cut at
  // 717,108.
  const w = Math.round((isWider ? Math.round(sourceH * aspect) : sourceW) * zone)
  const h = Math.round((isWider ? sourceH : Math.round(sourceW / aspect)) * zone)
  const [x, y] = [Math.round((sourceW - w) / 2), Math.round((sourceH - h) / 2)]
  // The scale doesn't keep proportions, so a target size of another format than the crop stretches
  // the picture.
  return `crop=${w}:${h}:${x}:${y},scale=${targetW}:${targetH}`
}
