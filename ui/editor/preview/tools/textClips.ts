import { isForCaptions } from '@/common/captions'
import { scaleInFrame } from '@/common/frame'
import type { Size } from '@/common/geometry'
import { clipAtTime, type LayoutScene, middleAt } from '@/common/layout'
import { clipEnd, isOpenTrack, type Point, type TimelineClip, type TimelineTrack } from '@/common/project'
import { type ActiveClip, hasRoom } from '@/common/timeline'
import { lineBreaksOf } from '@/common/titles'

const NEW_TEXT = 'New Text'
const NEW_LENGTH = 5
/** A press this near to the middle of a text means that text. */
const NEAR = 15

/** Whether nobody has written anything into a new text. */
export const isUnwritten = (clip: TimelineClip | undefined) => clip?.props?.text === NEW_TEXT

const isVisibleAt = (clip: TimelineClip, time: number) => clip.start <= time && time < clipEnd(clip)

export const textClipsAt = (tracks: readonly TimelineTrack[], time: number): TimelineClip[] =>
  tracks
    .filter(({ hidden }) => !hidden)
    .flatMap(({ clips }) => clips)
    .filter((clip) => clip.type === 'text' && !clip.captionData && !clip.disabled && isVisibleAt(clip, time))

export function middleOf(clip: TimelineClip, scene: LayoutScene): Point {
  const { x, y } = middleAt(clipAtTime(clip as ActiveClip, scene.time), scene)
  return { x: 50 + (x / scene.width) * 100, y: 50 + (y / scene.height) * 100 }
}

export const isNear = (one: Point, other: Point) =>
  Math.abs(one.x - other.x) < NEAR && Math.abs(one.y - other.y) < NEAR

export function newTextClip(point: Point, start: number, canvas: Size): TimelineClip {
  const random = Math.random().toString(36).slice(2, 6).padEnd(4, '0')
  const clip: TimelineClip = {
    id: `text_${Date.now()}_${random}`,
    type: 'text',
    title: NEW_TEXT,
    start,
    duration: NEW_LENGTH,
    props: {
      text: NEW_TEXT,
      ...point,
      posX: Math.round(((point.x - 50) / 100) * canvas.width),
      posY: Math.round(((point.y - 50) / 100) * canvas.height),
      fontSize: 48,
      fontFamily: 'Inter',
      color: '#ffffff',
      textAlign: 'center',
    },
  }
  const sized = { ...clip, props: { ...clip.props, ...scaleInFrame(clip, canvas) } }
  // Begun at an edge it would grow out of the picture with each word.
  return { ...sized, props: { ...sized.props, ...lineBreaksOf(sized, canvas.width) } }
}

/** The first track for titles that has room for a clip, so that nothing on the timeline moves for it; else none. */
export function trackForText(tracks: readonly TimelineTrack[], clip: TimelineClip): string | null {
  const isFitting = (track: TimelineTrack) =>
    track.type === 'text' && isOpenTrack(track) && !isForCaptions(track)
  // Behind a cutaway nobody would see what they have written.
  const cutaway = tracks.findIndex(({ type, clips }) => type === 'video' && !hasRoom(clips, clip))
  const front = tracks.slice(0, cutaway < 0 ? undefined : cutaway)
  return front.find((track) => isFitting(track) && hasRoom(track.clips, clip))?.id ?? null
}
