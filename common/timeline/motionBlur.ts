import { clamp, numberOr } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import type { TimelineClip } from '@/common/project'
import type { ActiveClip } from './types'

interface MotionBlurSettings {
  enabled: boolean
  /** Degrees, 0 to 360. */
  shutterAngle: number
  /** Percent. */
  strength: number
}

export const MOTION_BLUR_DEFAULTS: Readonly<MotionBlurSettings> = {
  enabled: false,
  shutterAngle: 180,
  strength: 100,
}

const MAX_BLUR_PX = 32
const MOTION_BLUR_MIN_SMEAR_PX = 0.35
/** A Gaussian blur spreads as far as an even smear of this many times its deviation. */
const SMEAR_PER_DEVIATION = Math.sqrt(12)

/** A clip's settings; none while its motion isn't blurred. */
export function motionBlurSettings({ props }: Pick<TimelineClip, 'props'>): MotionBlurSettings | null {
  const stored = props?.motionBlur
  if (stored === true) return { ...MOTION_BLUR_DEFAULTS, enabled: true }
  if (!stored || typeof stored !== 'object') return null
  const settings = { ...MOTION_BLUR_DEFAULTS, ...stored }
  return settings.enabled === true ? settings : null
}

/** Canvas pixels between two frames; `radialPx` is the way of the picture's edge when it grows or shrinks. */
type Motion = ReturnType<typeof motionBetween>

/** How far a movement smears the picture while the shutter is open, in canvas pixels. */
export function smearFromMotion(
  settings: MotionBlurSettings | null,
  { dx, dy, radialPx }: Motion,
): [number, number] | null {
  if (!settings) return null
  const open = clamp(numberOr(settings.shutterAngle, 180), 0, 360) / 360
  const factor = open * (Math.max(0, numberOr(settings.strength, 100)) / 100)
  const smear = (way: number) => clamp((Math.abs(way) + radialPx) * factor, 0, MAX_BLUR_PX)
  const [x, y] = [smear(dx), smear(dy)]
  return Math.max(x, y) < MOTION_BLUR_MIN_SMEAR_PX ? null : [x, y]
}

/** A clip's movement from one time of its own to another. */
function motionBetween(clip: TimelineClip, from: number, to: number, pictureWidth: number) {
  const change = (key: string, fallback: number) =>
    keyframeValueAt(clip.keyframes, key, to, fallback) - keyframeValueAt(clip.keyframes, key, from, fallback)
  return {
    dx: change('posX', 0),
    dy: change('posY', 0),
    radialPx: (Math.abs(change('scale', 100)) / 100) * (pictureWidth / 2),
  }
}

const widthInFrame = (clip: ActiveClip, frame: { width: number; height: number }) => {
  const width = clip.mediaItem?.width ?? numberOr(clip.props?.sourceWidth)
  const height = clip.mediaItem?.height ?? numberOr(clip.props?.sourceHeight)
  if (width && height) return width * Math.min(frame.width / width, frame.height / height)
  return numberOr(clip.props?.width) || frame.width
}

/** Deviations of the blur that a clip's movement leaves on its present frame, in canvas pixels. */
export function motionBlurAt(
  clip: ActiveClip,
  { fps, ...frame }: { fps: number; width: number; height: number },
): [number, number] | null {
  const settings = motionBlurSettings(clip)
  if (!settings) return null
  const next = Math.min(clip.timelineClipTime + 1 / fps, clip.duration)
  const motion = motionBetween(clip, next - 1 / fps, next, widthInFrame(clip, frame))
  const smear = smearFromMotion(settings, motion)
  return smear && [smear[0] / SMEAR_PER_DEVIATION, smear[1] / SMEAR_PER_DEVIATION]
}
