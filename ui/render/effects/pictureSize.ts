import { clamp } from '@/common/basics'
import type { Size } from '@/common/geometry'

/** A picture that reaches far beyond the frame is drawn smaller instead of not at all. */
const MOST_FRAMES_WIDE = 4
const MOST_PIXELS = 4096 * 4096

interface Placed {
  /** Of the film. */
  frame: Size
  fit: 'contain' | 'cover'
  /** How much the clip enlarges its picture at most; never more pixels than the medium has are drawn for it. */
  zoom?: number
}

/**
 * The size in which a clip's effects are drawn for a film: that in which the film shows the picture, so that they
 * look and cost the same whatever the medium's size is. `scale` is how many pixels it has for each of the film.
 */
export function filmPictureSize(medium: Size, { frame, fit, zoom = 1 }: Placed): Size & { scale: number } {
  const choose = fit === 'cover' ? Math.max : Math.min
  const fitted = choose(frame.width / medium.width, frame.height / medium.height)
  const [width, height] = [medium.width * fitted, medium.height * fitted]
  const most = Math.min(
    (MOST_FRAMES_WIDE * Math.max(frame.width, frame.height)) / Math.max(width, height),
    Math.sqrt(MOST_PIXELS / (width * height)),
  )
  const scale = Math.min(clamp(zoom, 1, Math.max(1, 1 / fitted)), most)
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
    scale,
  }
}
