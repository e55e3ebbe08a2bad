// What films are made with in tests, by the edits that the screens send.
import { createEditorHistory, type EditorAction, type EditorHistory } from '@/common/editing'
import {
  createEditorState,
  findClip,
  inTimeOrder,
  leadsFilm,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { clipOfMedium } from '@/common/timeline'
import type { DragMode } from '../gestures/press'
import { hold } from '../gestures/testing'
import { clickSelection } from '../selection'

/**
 * Only videos get a frame rate and sound, and everything but audio gets a size. An image is made
 * without a duration, so what places it must bring a length.
 */
export const medium = (id: string, type: MediaItem['type'], duration?: number, fps = 25): MediaItem => ({
  id,
  type,
  duration,
  name: id,
  path: `/media/${id}`,
  url: `local-media://${id}`,
  ...(type === 'video' && { fps, hasAudio: true }),
  ...(type !== 'audio' && { width: 1920, height: 1080 }),
})

const media = (fps: number) => [
  medium('interview', 'video', 60, fps),
  medium('beach', 'video', 60, fps),
  medium('city', 'video', 60, fps),
  medium('walk', 'video', 60, fps),
  medium('logo', 'image'),
  medium('song', 'audio', 90),
]

/** What a builder has at hand. */
export type Hand = ReturnType<typeof handOf>

export function handOf(history: EditorHistory) {
  // Asks the history each time, so a hand never answers from a state that an edit has replaced.
  const state = () => history.getState()
  return {
    history,
    state,
    do: (...actions: EditorAction[]) => history.apply(actions),
    // The cast hides that the clip may be missing: an unknown id gives undefined, so ask with `?.`
    // after an edit that can remove or rename it.
    clip: (id: string) => findClip(state().tracks, id)?.clip as TimelineClip,
    /** The track of the film's pictures, in their order. */
    main() {
      const track = state().tracks.find(leadsFilm)!
      // A copy with sorted clips, for reading; edits still go through the history.
      return { ...track, clips: inTimeOrder(track.clips) }
    },
    /** A click on a clip, as the screens take it: its sound is chosen too. */
    click(...ids: string[]) {
      // Cleared first, so that the result doesn't depend on what was chosen before. The first
      // click is a plain one and the others hold Ctrl, each judged by the selection that the last
      // one left.
      history.dispatch({ type: 'SELECT_CLIPS', payload: [] })
      ids.forEach((id, i) => {
        const action = clickSelection(state(), id, { ctrlKey: i > 0 })
        if (action) history.dispatch(action)
      })
    },
    drag(id: string, mode: DragMode, seconds: number, rows = 0) {
      const hand = hold(history, id, mode)
      // Goes there in two moves, as a mouse passes points on its way: 5 s is sent as 2.5 and then
      // 5, and one row as 0.5 and then 1. Nothing may add the two up, since each is counted from
      // the start.
      for (const share of [0.5, 1]) hand.to(seconds * share, rows * share)
      hand.release()
    },
  }
}

/** Four pictures of four seconds, each from the middle of its own film. */
export function base(fps: number, mediaFps = fps): Hand {
  const empty = createEditorState()
  // Snapping is off, so a drag ends where its seconds say and not at a cut nearby.
  const history = createEditorHistory({ ...empty, fps, media: media(mediaFps), snapping: false })
  const hand = handOf(history)
  // Keeps all times on whole frames: at 25 fps 4 s stays 4, at 29.97 it becomes 120 frames, or
  // 4.004 s.
  const frame = (seconds: number) => Math.round(seconds * fps) / fps
  const length = frame(4)
  ;['interview', 'beach', 'city', 'walk'].forEach((id, i) => {
    const item = hand.state().media.find((one) => one.id === id)!
    // Starting inside the recording leaves material on both sides, which trims to the left and
    // slips need.
    const from = frame(10)
    hand.do({
      type: 'ADD_CLIP_TO_TRACK',
      payload: {
        trackId: hand.main().id,
        clip: {
          ...clipOfMedium(item, i * length),
          id: 'ABCD'[i]!,
          duration: length,
          inPoint: from,
          sourceIn: from,
          outPoint: from + length,
          sourceOut: from + length,
        },
      },
    })
  })
  return hand
}

export const extract = (hand: Hand, ...ids: string[]) => {
  for (const clipId of ids) hand.do({ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId } })
}

/**
 * Puts one clip on a track of its own. The type 'video' names the track; the clip on it is an
 * image, the logo. `more` is spread last and can replace any field, even the type.
 */
export function layer(
  hand: Hand,
  id: string,
  type: 'text' | 'video',
  start: number,
  duration: number,
  more: Partial<TimelineClip> = {},
) {
  const track = { id: `${type}-${id}`, name: id, type, clips: [] } as const
  hand.do({ type: 'ADD_TRACK', payload: { track: track as never } } as EditorAction, {
    type: 'ADD_CLIP_TO_TRACK',
    payload: {
      trackId: track.id,
      clip: {
        id,
        type: type === 'text' ? 'text' : 'image',
        title: id,
        mediaId: type === 'text' ? null : 'logo',
        start,
        duration,
        inPoint: 0,
        outPoint: duration,
        props: { opacity: 100, scale: 40, text: id },
        keyframes: {},
        ...more,
      } as TimelineClip,
    },
  })
}

export function music(hand: Hand) {
  const song = hand.state().media.find(({ id }) => id === 'song')!
  const track = { id: 'music', name: 'Musik', type: 'audio', clips: [] }
  hand.do({ type: 'ADD_TRACK', payload: { track } } as never, {
    type: 'ADD_CLIP_TO_TRACK',
    payload: {
      trackId: 'music',
      clip: { ...clipOfMedium(song, 0), id: 'M', duration: 16, outPoint: 16, sourceOut: 16 },
    },
  })
}

/** Each of the sounds goes over into the next one. */
export function fade(hand: Hand, ...ids: string[]) {
  // Without its first entry the list is one ahead, so ids[i] is the sound before: a, b, c gives
  // the pairs a and b, b and c. A single id gives none.
  ids.slice(1).forEach((clipId2, i) => {
    const payload = { clipId1: ids[i]!, clipId2, type: 'constantPower', duration: 1 } as const
    hand.do({ type: 'ADD_AUDIO_CROSSFADE', payload })
  })
}

export const crossfade = { type: 'crossfade', name: 'Kreuzblende', duration: 1 }
