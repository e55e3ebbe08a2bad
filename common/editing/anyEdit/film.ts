import {
  type Composition,
  defaultTracks,
  type EditorState,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { clipOfMedium } from '@/common/timeline'
import { pieceOf } from '../ops/cut'
import { linkPair } from '../ops/links'
import { clip, project, track } from '../testing'

export const medium = (id: string, type: MediaItem['type'], duration?: number): MediaItem => ({
  id,
  type,
  duration,
  name: id,
  path: `/media/${id}`,
  url: `local-media://${id}`,
  ...(type !== 'audio' && { width: 1920, height: 1080 }),
})

const LONG = medium('m', 'video', 60)
const SONG = medium('song', 'audio', 90)
export const MEDIA = [LONG, SONG, medium('photo', 'image')]

/** A clip as a click on a medium makes it, cut to a length. */
export function shown(item: MediaItem, id: string, start: number, duration: number): TimelineClip {
  const whole = { ...clipOfMedium(item, start), id }
  return duration < whole.duration ? pieceOf(whole, 0, duration, id) : { ...whole, duration }
}

/** A film with what people have in one: a main track, layers above it, sounds, links, a nested composition. */
export function film(): EditorState {
  const video = (id: string, start: number, duration: number) => shown(LONG, id, start, duration)
  const [main, mainSound] = defaultTracks()
  const state = project(
    [
      track('title', [clip('t', 1, 3, { type: 'text', mediaId: null, props: { text: 'Titel' } })], {
        type: 'text',
      }),
      track('v2', [video('x', 2, 3), video('y', 5, 2), video('z', 9, 4)]),
      { ...main!, clips: [video('a', 0, 4), video('b', 4, 5), video('c', 9, 3), video('d', 12, 6)] },
      mainSound!,
      track('a1', [{ ...shown(LONG, 's', 0, 4), type: 'audio' }, shown(SONG, 'music', 6, 10)]),
    ],
    {
      media: MEDIA,
      linkedPairs: [linkPair('a', 's')],
      markers: [{ id: 'mark', time: 3 }],
      projectDuration: 18,
    },
  )
  const nested: Composition = {
    id: 'comp',
    name: 'Innen',
    tracks: [track('comp-v', [video('inner', 0, 3), video('inner2', 4, 2)])],
    duration: 6,
    frameRate: 30,
    resolution: { width: 1920, height: 1080 },
    backgroundColor: 'transparent',
  }
  return { ...state, compositions: [...state.compositions, nested] }
}
