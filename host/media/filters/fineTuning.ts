/*
 * Turns a clip's retouch, camera tracking and motion blur settings into FFmpeg filter strings,
 * kept apart by the moment they have to run. Retouch goes into the plain filters, tracking into a
 * pair for two runs, of which the first measures the movement and the second evens it out. Motion
 * blur becomes filters for the fitted picture, each limited to its own stretch of time. A part
 * that is missing or switched off leaves its empty default in the result.
 */
import { clamp } from '@/common/basics'
import type { FineTuningSettings, MotionBlurSegment } from '@/common/project'
import { share } from './numbers'
import type { StabilizationPair } from './quality'

/** Beyond this a smear reads as mush instead of movement. */
const MAX_AVGBLUR_RADIUS = 16

interface FineTuningFilters {
  filters: string[]
  /** Measured in canvas pixels, so they come after the clip was fitted onto the canvas. */
  postConformFilters: string[]
  vidstab: StabilizationPair | null
  /**
   * The unrounded numbers behind the eq filter that already stands in `filters`; a key is missing
   * where its setting is 0 or off.
   */
  eqParams: { brightness?: number; saturation?: number }
}

export function buildFineTuningFilters(settings?: FineTuningSettings | null): FineTuningFilters {
  const { retouch, cameraTracking, motionBlur } = settings ?? {}
  const result: FineTuningFilters = { filters: [], postConformFilters: [], vidstab: null, eqParams: {} }

  if (retouch?.enabled) {
    const { face = {}, body = {}, hair = {} } = retouch
    // The strongest of the three wins, they don't add up: 50, 30 and 0 give 0.5.
    const smoothing = Math.max(face.smoothing ?? 0, body.smoothing ?? 0, hair.smoothing ?? 0) / 100
    if (smoothing > 0) {
      // At 0.5 this is 5.0 for luma and 3.5 for chroma, each used both within a frame and over
      // time.
      const [luma, chroma] = [(2 + 6 * smoothing).toFixed(1), (1.5 + 4 * smoothing).toFixed(1)]
      result.filters.push(`hqdn3d=${luma}:${chroma}:${luma}:${chroma}`)
    }
    if ((face.eyeEnhance ?? 0) > 0)
      result.filters.push(`unsharp=5:5:${(0.3 + share(face.eyeEnhance)).toFixed(2)}:5:5:0`)
    const eq: string[] = []
    if ((face.brighten ?? 0) > 0) {
      result.eqParams.brightness = 0.08 * share(face.brighten)
      eq.push(`brightness=${result.eqParams.brightness.toFixed(3)}`)
    }
    if ((hair.shine ?? 0) > 0) {
      result.eqParams.saturation = 1 + 0.12 * share(hair.shine)
      eq.push(`saturation=${result.eqParams.saturation.toFixed(2)}`)
    }
    if (eq.length > 0) result.filters.push(`eq=${eq.join(':')}`)
  }

  if (cameraTracking?.enabled) {
    const { target, smoothing, zoomBuffer } = cameraTracking
    if (target === 'center' || target === 'point') {
      // A smoothing of 0 counts as unset and becomes 50, so 10 frames; tiny values still give 1.
      const steadiness = Math.max(1, Math.round((smoothing || 50) / 5))
      // FFmpeg wants percent on top of the full size: 1.2 becomes 20. Rounding also removes the
      // floating-point remainder of 1.2 - 1.
      const zoom = Math.round(((zoomBuffer || 1.2) - 1) * 100)
      result.vidstab = {
        detect: 'vidstabdetect=shakiness=8:accuracy=15:stepsize=6',
        transform: `vidstabtransform=smoothing=${steadiness}:crop=black:zoom=${zoom}:optzoom=0`,
      }
    } else console.log(`[FFmpeg] Camera tracking target '${target}' requires ML - skipping in export`)
  }

  if (motionBlur?.enabled && Array.isArray(motionBlur.segments))
    result.postConformFilters = motionBlur.segments.flatMap(smear)
  return result
}

function smear({ smearX, smearY, tStart, tEnd }: MotionBlurSegment): string[] {
  // The radius is half the smear: 20 pixels give 10, and 32 or more give 16. Missing and negative
  // values end as 0.
  const [x, y] = [smearX, smearY].map((pixels) => Math.round(clamp((pixels || 0) / 2, 0, MAX_AVGBLUR_RADIUS)))
  const from = Math.max(0, tStart || 0)
  // An end that is missing or before the start collapses onto the start, and the next check drops
  // the segment.
  const to = Math.max(from, tEnd || 0)
  if ((x! < 1 && y! < 1) || to <= from) return []
  // The box filter can't leave one axis alone.
  const blur =
    x! >= 1 && y! >= 1
      ? `avgblur=sizeX=${x}:sizeY=${y}`
      : `dblur=angle=${x! >= 1 ? 0 : 90}:radius=${directionalRadius(x! || y!).toFixed(2)}`
  // The quotes keep the commas of `between` from being read as the start of another filter.
  return [`${blur}:enable='between(t,${from.toFixed(3)},${to.toFixed(3)})'`]
}

/** The directional filter's radius that spreads light as far as a box of this radius does. */
const directionalRadius = (box: number) => Math.max(1, Math.sqrt((box * (box + 1)) / 6))
