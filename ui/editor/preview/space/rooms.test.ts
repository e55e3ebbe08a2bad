/*
 * Checks that two tilted pictures still end up in one shared room after an edit and a change of
 * canvas size. Each case builds a project, runs the size change with its placement actions, and
 * hands the clips visible at second 1 to spaceRooms.
 */
import { expect, test } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import type { MediaItem, TimelineClip } from '@/common/project'
import { visibleClipsAt } from '@/common/timeline'
import { placesInFormat } from '@/ui/editor/kit'
import type { Scene } from '../layers/scene'
import { spaceRooms } from './rooms'

const wide = { width: 1920, height: 1080 }
const upright = { width: 1080, height: 1920 }
const film: MediaItem = { id: 'm', name: 'm', type: 'video', ...wide }

/** A small picture that throws its shadow on a large one. */
function world({ props: more, ...change }: Partial<TimelineClip>) {
  // The props are taken out of the change and merged over the defaults, since spreading them with
  // the rest would replace the 3D settings.
  const pictures = ['small', 'large'].map((id) => {
    const props = { enable3D: true, rotationY: 20, castsShadows: true, receivesShadows: true, ...more }
    return track(id, [clip(id, 0, 4, { mediaId: 'm', props, ...change })])
  })
  return project(pictures, { media: [film] })
}

// Cropping 21.88 percent off both sides of 1920 leaves about 1080, a square.
test.each<[string, Partial<TimelineClip>, Partial<typeof wide>]>([
  ['in the film that they were laid in', {}, {}],
  ['in one that became upright', {}, upright],
  ['cropped to a format', { props: { frameAspect: '1:1', cropLeft: 21.88, cropRight: 21.88 } }, {}],
  [
    'with a cleaned voice',
    { props: { enhancedAudioSrc: 'local-media://voice.wav', enhancedAudioSpan: null } },
    {},
  ],
  ['with a colour that is corrected', { simpleColor: { hsl: { qualifier: { enabled: true } } } }, {}],
])('pictures in space throw their shadows on each other %s', (_, change, format) => {
  const size = { ...wide, ...format }
  const before = world(change)
  const state = run(before, { type: 'SET_CANVAS_SETTINGS', payload: size }, ...placesInFormat(before, size))
  const mediaById = new Map([[film.id, film]])
  const clips = visibleClipsAt({ ...state, mediaById }, 1)
  const rooms = spaceRooms(clips, { ...state, ...size, time: 1, clips } as unknown as Scene)
  // The edit must survive the change of format, or the case would pass without testing it.
  expect(clipOf(state, 'small')).toMatchObject(change)
  expect(rooms.map((room) => room.length)).toEqual([2])
})
