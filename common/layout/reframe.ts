import { clamp } from '@/common/basics'
import { isOnItsSide, type Size } from '@/common/geometry'
import type { AutoReframe, QualitySettings } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { pictureTimeOf } from './property'

const RATIOS = { '16:9': 16 / 9, '9:16': 9 / 16, '1:1': 1, '4:5': 4 / 5, '5:4': 5 / 4 }
const DEFAULT_SAFE_ZONE = 80

const reframeOf = ({ props }: Pick<ActiveClip, 'props'>): AutoReframe | null => {
  const reframe = (props?.quality as QualitySettings | undefined)?.autoReframe
  return reframe?.enabled ? reframe : null
}

const ratioOf = ({ targetAspect }: AutoReframe) => RATIOS[targetAspect ?? '16:9'] ?? RATIOS['16:9']

/** A format as it is seen of a turned picture, and back. */
export const formatAsTurned = (format: NonNullable<AutoReframe['targetAspect']>, rotation = 0) =>
  (isOnItsSide(rotation) ? format.split(':').reverse().join(':') : format) as typeof format

/** The shape of the format that is cut out of a clip's picture. */
export function newShapeOf(clip: Pick<ActiveClip, 'props'>): Size | null {
  const reframe = reframeOf(clip)
  return reframe && { width: ratioOf(reframe), height: 1 }
}

/** What has to stay in sight at a time of the source, in percent of the picture. */
function focusAt({ focusPoint, focusPath }: AutoReframe, time: number) {
  const path = focusPoint && focusPoint !== 'center' ? focusPath : undefined
  if (!path?.length) return { x: 50, y: 50 }
  const next = path.findIndex((place) => place.time > time)
  if (next <= 0) return next === 0 ? path[0]! : path.at(-1)!
  const [from, to] = [path[next - 1]!, path[next]!]
  const way = (time - from.time) / (to.time - from.time)
  return { x: from.x + (to.x - from.x) * way, y: from.y + (to.y - from.y) * way }
}

/** The part that is cut out of a picture drawn so large in the frame, and how much larger that is shown. */
function cutOutOf(reframe: AutoReframe, frame: Size, drawn: Size): Size & { scale: number } {
  const ratio = ratioOf(reframe)
  const share = clamp(reframe.safeZone ?? DEFAULT_SAFE_ZONE, 20, 100) / 100
  const width = Math.min(drawn.width, drawn.height * ratio) * share
  const height = width / ratio
  return { width, height, scale: Math.min(frame.width / width, frame.height / height) }
}

/** How much larger a clip's picture is shown where another format is cut out of it. */
export function reframeScale(clip: Pick<ActiveClip, 'props'>, frame: Size, drawn: Size): number {
  const reframe = reframeOf(clip)
  return reframe ? cutOutOf(reframe, frame, drawn).scale : 1
}

/**
 * Cuts a new format out of a clip's picture and shows that as large as the frame allows. `drawn` is the size of the
 * whole picture in the frame.
 */
export function reframeStyle(clip: ActiveClip, frame: Size, drawn: Size) {
  const reframe = reframeOf(clip)
  if (!reframe) return null
  const { width, height, scale } = cutOutOf(reframe, frame, drawn)
  const focus = focusAt(reframe, pictureTimeOf(clip))
  const place = (percent: number, whole: number, cut: number) =>
    clamp((percent / 100 - 0.5) * whole, (cut - whole) / 2, (whole - cut) / 2)
  const x = place(focus.x, drawn.width, width)
  const y = place(focus.y, drawn.height, height)
  const [left, top] = [(frame.width - width) / 2 + x, (frame.height - height) / 2 + y]
  const inset = [top, frame.width - left - width, frame.height - top - height, left]
  return {
    /** Of what is left, as it is shown. */
    size: { width: width * scale, height: height * scale },
    clipPath: `inset(${inset.map((edge) => `${edge.toFixed(2)}px`).join(' ')})`,
    transform: `scale(${scale.toFixed(5)}) translate(${(-x).toFixed(2)}px, ${(-y).toFixed(2)}px)`,
  }
}
