import { DEFAULT_CAPTION_STYLE } from '@/common/captions'
import { actionWith, type EditorAction } from '@/common/editing'
import {
  type ClipAnimation,
  canvasOf,
  clipEnd,
  type EditorState,
  emptyTrack,
  holdsLooks,
  isOpenTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import type { EndingWish } from './request'

/** Share of the frame that the sparks cover when there are as many as usual. */
export const SPARKS_SHARE = 0.0045
/** Of a line's height, its letters. */
export const TEXT_SHARE = 0.9

export interface EndingPlace {
  /** Ends all names of one ending. */
  mark: string
  start: number
  holdS: number
  animation?: ClipAnimation
}

/** Tracks that were made for an ending alone. */
export const isEndingTrack = (id: string) => /^(?:sticker|ending_text|effect)_track_/.test(id)

/** What the user has changed of an ending is theirs. */
export const isRunsEnding = ({ isEnding, runId }: TimelineClip) => isEnding && runId !== undefined

/** A track that was made for an earlier ending alone goes with it. */
const isFree = (track: TimelineTrack, { start, holdS }: EndingPlace) =>
  isOpenTrack(track) &&
  (track.clips.length === 0 || track.clips.some(({ isEnding }) => !isEnding)) &&
  track.clips.every((clip) => clip.isEnding || clip.start >= start + holdS || clipEnd(clip) <= start)

function laid(clip: TimelineClip, there: TimelineTrack | undefined, fresh: TimelineTrack): EditorAction[] {
  const trackId = there?.id ?? fresh.id
  return [
    ...(there ? [] : [actionWith('ADD_TRACK', { track: fresh, position: 0 })]),
    actionWith('ADD_CLIP_TO_TRACK', { trackId, clip }),
  ]
}

export function stickerLayer(
  state: EditorState,
  { emoji, what, h, cx, cy }: NonNullable<EndingWish['sticker']>,
  place: EndingPlace,
) {
  const { width, height } = canvasOf(state)
  const clip: TimelineClip = {
    id: `ending_sticker_${place.mark}`,
    type: 'sticker',
    title: emoji || what,
    start: place.start,
    duration: place.holdS,
    props: {
      emoji,
      stickerName: what,
      fontSize: Math.max(8, Math.round(h * height)),
      posX: Math.round((cx - 0.5) * width),
      posY: Math.round((cy - 0.5) * height),
      opacity: 100,
      scale: 100,
      rotation: 0,
      animation: 'none',
    },
    isEnding: true,
    ...(place.animation && { animation: place.animation }),
  }
  const there = state.tracks.find((track) => track.type === 'sticker' && isFree(track, place))
  const fresh = emptyTrack({ id: `sticker_track_${place.mark}`, name: 'Sticker 1', type: 'sticker' })
  return {
    actions: laid(clip, there, fresh),
    report: emoji
      ? `Ende: Sticker ${emoji} („${what}“)`
      : `Ende: Sticker „${what}“ — kein passendes Emoji genannt, der Platz ist auf der Sticker-Spur angelegt`,
  }
}

export function textLayer(
  state: EditorState,
  { text, h, cx, cy }: NonNullable<EndingWish['text']>,
  place: EndingPlace,
) {
  const { width, height } = canvasOf(state)
  const clip: TimelineClip = {
    id: `ending_text_${place.mark}`,
    type: 'text',
    groupId: `ending_${place.mark}`,
    title: text,
    start: place.start,
    duration: place.holdS,
    props: {
      text,
      fontFamily: 'Inter',
      fontWeight: 800,
      fontStyle: 'italic',
      color: '#EDEDED',
      textAlign: 'center',
      textFit: DEFAULT_CAPTION_STYLE.textFit,
      backgroundColor: 'transparent',
      fontSize: Math.max(8, Math.round(h * height * TEXT_SHARE)),
      outlineWidth: 0,
      shadowEnabled: true,
      shadowColor: '#000000',
      shadowOpacity: 70,
      shadowBlur: 8,
      shadowX: 0,
      shadowY: 2,
      responsive: { anchorY: 'top', marginY: Math.round(cy * 1000) / 10, anchorX: 'center', marginX: 0 },
      posX: Math.round((cx - 0.5) * width),
    },
    isEnding: true,
    ...(place.animation && { animation: place.animation }),
  }
  const fresh = emptyTrack({ id: `ending_text_track_${place.mark}`, name: 'Ende-Text', type: 'text' })
  return { actions: laid(clip, undefined, fresh), report: `Ende: Text „${text}“` }
}

export function sparksLayer(
  state: EditorState,
  { hex, share }: NonNullable<EndingWish['sparks']>,
  place: EndingPlace,
  { strobePerS, strobeLow }: Pick<EndingWish, 'strobePerS' | 'strobeLow'>,
) {
  const blinks = strobePerS > 0
  const clip: TimelineClip = {
    id: `ending_sparks_${place.mark}`,
    type: 'effect',
    effectId: 'particles-sparks',
    title: 'Funken',
    start: place.start,
    duration: place.holdS,
    enabled: true,
    effectParams: {
      color: hex,
      amount: share > 0 ? Math.round((share / SPARKS_SHARE) * 100) / 100 : 1,
      speed: 1,
      size: 1,
      opacity: 1,
      blinkPerS: blinks ? strobePerS : 0,
      blinkLow: blinks ? strobeLow : 0,
    },
    isEnding: true,
  }
  const there = state.tracks.find((track) => holdsLooks(track) && isFree(track, place))
  const fresh = emptyTrack({ id: `effect_track_${place.mark}`, name: 'Effects', type: 'overlay' })
  return { actions: laid(clip, there, fresh), report: `Ende: Effekt „Funken“ ${hex}` }
}
