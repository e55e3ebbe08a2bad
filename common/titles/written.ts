import { marginFor } from '@/common/frame'
import type { Size } from '@/common/geometry'
import { isFree, isInFrame } from '@/common/layout'
import { isPinned } from '@/common/motion'
import type { ClipProps, TimelineClip } from '@/common/project'
import type { TextMeasure } from '@/common/text'
import { asBroken, lineBreaksOf, WIDEST } from './lines'
import { centredOnPath } from './onPath'
import { titleHeight, titleWidth } from './size'

/** Keeps a title with more lines in the frame, where all of it was before. */
function placeOfLines(
  clip: TimelineClip,
  old: TimelineClip,
  height: number,
  measure?: TextMeasure,
): ClipProps {
  const { responsive: held, posY = 0 } = clip.props ?? {}
  const [before, now] = [old, clip].map((title) =>
    Math.min(titleHeight(title, measure), WIDEST * height),
  ) as [number, number]
  if (clip.type !== 'text' || clip.captionData || !now || now === before) return {}
  if (held) return held.isFitted ? { responsive: { ...held, marginY: marginFor(now, height) } } : {}
  const isOut = Math.abs(posY) > (height - now) / 2 && Math.abs(posY) <= (height - before) / 2
  return isOut && isFree(clip)
    ? { posY: Math.round((Math.sign(posY) * (WIDEST * height - now)) / 2) || 0 }
    : {}
}

/** All words of a pinned title stay on its surface, as wide for their height as before: more of them get smaller. */
function sizeOnSurface(clip: TimelineClip, measure?: TextMeasure): ClipProps {
  const size = clip.props?.cornerPinSize
  const high = titleHeight(clip, measure)
  if (!size || !high) return {}
  const width = Math.max(titleWidth(clip, measure), (high * size.width) / size.height)
  return { cornerPinSize: { width, height: (width * size.height) / size.width } }
}

/** Of a title that is turned or moves by keyframes only the lines are laid out: as they are in the middle, when it is largest. */
function atRest(clip: TimelineClip): TimelineClip {
  const { scale, ...keyframes } = clip.keyframes ?? {}
  const largest = scale?.length && { scale: Math.max(...scale.map(({ value }) => Number(value))) }
  const props = { ...clip.props, ...largest, posX: 0, posY: 0, rotation: 0 }
  return { ...clip, keyframes: { ...keyframes, posX: [], posY: [] }, props }
}

/** How much of a frame lies along the lines of a title that is turned by so many degrees. */
function alongLines({ width, height }: Size, degrees: number): Size {
  const [across, down] = [Math.cos, Math.sin].map((part) => Math.abs(part((degrees * Math.PI) / 180)))
  return {
    width: Math.min(width / across!, height / down!),
    height: Math.min(height / across!, width / down!),
  }
}

/** What keeps a title whole, at its side and on its line now that it has other words or letters than `old`. */
export function laidOutAnew(
  old: TimelineClip,
  clip: TimelineClip,
  frame: Size,
  measure?: TextMeasure,
): ClipProps {
  if (clip.type !== 'text' || clip.captionData) return {}
  if (isPinned(clip)) return sizeOnSurface(clip, measure)
  const { rotation } = clip.props ?? {}
  if (isInFrame(clip) && (rotation || !isFree(clip))) {
    const room = alongLines(frame, rotation ?? 0)
    const { posX: _, posY: __, ...lines } = laidOutAnew(atRest(old), atRest(clip), room, measure)
    return lines
  }
  const { width, height } = frame
  const broken = asBroken(clip, width, measure)
  if (broken) {
    const { responsive } = {
      ...broken.props,
      ...placeOfLines(broken, asBroken(old, width, measure) ?? old, height, measure),
    }
    return { responsive }
  }
  // What somebody has put half outside stays there.
  const wasWhole = Object.entries(lineBreaksOf(old, width, measure)).every(
    ([name, value]) => name === 'responsive' || value === old.props?.[name],
  )
  const breaks = wasWhole || old.props?.responsive?.isFitted ? lineBreaksOf(clip, width, measure) : {}
  const there = { ...clip, props: { ...clip.props, ...breaks } }
  return {
    ...breaks,
    ...placeOfLines(there, old, height, measure),
    ...centredOnPath(old, clip, measure),
  }
}
