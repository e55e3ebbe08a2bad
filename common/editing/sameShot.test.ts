import { expect, test } from 'vitest'
import { clipAudioOf } from '@/common/audio'
import type { MediaItem, PropsPatch, TimelineClip } from '@/common/project'
import { clipTimeToSourceTime, withSourceRange } from '@/common/speed'
import { mediumTime } from '@/common/timeline'
import { actionWith, asMade, type EditorAction, newSourceOf, sameShot, takeIn } from '.'
import { createEffectInstance } from './effects'
import { clip, project, round, run, track } from './testing'

const video = (id: string, duration: number, more = {}): MediaItem => {
  const [width, height] = [1920, 1080]
  return { id, name: id, type: 'video', duration, width, height, url: `x:${id}`, path: `/${id}`, ...more }
}
const media = [
  video('match', 600),
  video('short', 14, { excerptOf: 'match', excerptStartS: 18 }),
  video('larger', 10),
  video('without car', 10),
]
/** Shows the seconds 20 to 30 of a match. */
const shot = clip('shot', 0, 10, { mediaId: 'match', inPoint: 20, outPoint: 30, title: 'Tor' })
const film = project([track('main', [shot], { name: 'Main Track' })], { media })

const edit = (props: PropsPatch): EditorAction => actionWith('UPDATE_CLIP_PROPS', { clipId: 'shot', props })
const plays = (id: string, sameTakeFrom: number): EditorAction => {
  const file = newSourceOf(media.find((one) => one.id === id)!)
  const [newInPoint, newOutPoint] = [20 - sameTakeFrom, 30 - sameTakeFrom]
  return actionWith('REPLACE_CLIP_SOURCE', { clipId: 'shot', ...file, newInPoint, newOutPoint, sameTakeFrom })
}
const speed = (more: object) =>
  actionWith('UPDATE_CLIP_SPEED', { clipId: 'shot', speed: { mode: 'standard', rate: 1, ...more } })
const backwards = actionWith('UPDATE_CLIP_REVERSED', {
  clipId: 'shot',
  isReversed: true,
  reversedMediaPath: '/back',
  reversedSourceIn: 20,
  reversedSourceOut: 30,
})
const soundApart = actionWith('EXTRACT_AUDIO_FROM_CLIP', { clipId: 'shot' })
const quieter = actionWith('UPDATE_CLIP_AUDIO', { clipId: 'shot_audio', audio: { volume: 40 } })

const keyed = actionWith('APPLY_EFFECT_STACK', {
  clipId: 'shot',
  effectInstances: [{ ...createEffectInstance('ultraKey')!, madeFor: 'larger' }],
})

test.each<[string, EditorAction[], [from: number, to: number], object]>([
  ['in its colours', [edit({ saturation: 0 })], [22, 25], { saturation: 0 }],
  ['as slow', [speed({ rate: 0.5 })], [22, 25], { length: 6 }],
  ['backwards, as far as its copy goes', [backwards], [26, 32], { from: 30, to: 26, length: 4 }],
  ['from its short file', [plays('short', 18)], [22, 25], { file: 'short' }],
  ['from the whole recording where that is too short', [plays('short', 18)], [24, 40], { file: 'match' }],
  ['as large as it was made', [plays('larger', 20)], [22, 25], { file: 'larger' }],
  ['so, where a plan has rounded', [plays('larger', 20)], [19.7, 25], { file: 'larger', from: 20 }],
  ['as it was filmed where most was never made larger', [plays('larger', 20)], [24, 40], { file: 'match' }],
  ['before nothing', [soundApart, keyed, plays('larger', 20)], [22, 25], { effects: 1 }],
  ['on its own ground where most was never cut out', [keyed, plays('larger', 20)], [24, 40], { effects: 0 }],
  ['as loud as its sound beside it', [soundApart, quieter], [22, 25], { volume: 40 }],
  [
    'without what was taken out of its picture',
    [soundApart, quieter, plays('without car', 20)],
    [22, 25],
    { file: 'without car', volume: 0, beside: { file: 'match', from: 22, to: 25, volume: 40 } },
  ],
])('a shot is seen again %s', (_, edits, [from, to], expected) => {
  const worked = run(film, ...edits)
  const [was] = worked.tracks.find(({ id }) => id === 'main')!.clips
  const again = clip('again', 0, to - from, { mediaId: 'match', inPoint: from, outPoint: to, title: 'Neu' })
  expect(sameShot(again, [was!], media)).toBe(was)
  const made = asMade(worked, again, was!)
  const empty = project([track('main', [], { name: 'Main Track' })], { media })
  const laid = actionWith('ADD_CLIP_TO_TRACK', { trackId: 'main', clip: made.clip })
  const { tracks } = run(empty, laid, ...made.actions)
  const look = (one: TimelineClip) => {
    const filmed = (time: number) =>
      round(mediumTime(one, clipTimeToSourceTime(withSourceRange(one), time)) + takeIn(one, media).begins)
    const { muted, volume } = clipAudioOf(one)
    return {
      file: one.mediaId,
      from: filmed(0),
      to: filmed(one.duration),
      length: round(one.duration),
      saturation: one.props?.saturation,
      effects: one.effectInstances?.length,
      volume: muted ? 0 : volume,
      title: one.title,
    }
  }
  const [picture, beside] = tracks.flatMap(({ clips }) => clips.map(look))
  const usual = { from, to, title: 'Neu' }
  expect({ ...picture, beside }).toMatchObject({ ...usual, ...expected })
})

test('another shot of the same recording is none that was worked on', () => {
  const other = clip('other', 0, 6, { mediaId: 'match', inPoint: 28, outPoint: 34 })
  expect(sameShot(other, [shot], media)).toBeUndefined()
})

test('a photo that something was taken out of is seen again so, however long', () => {
  const files = ['photo', 'without car'].map((id) => video(id, 3, { type: 'image' }))
  const edited = clip('old', 0, 5, { type: 'image', mediaId: 'without car', takeOf: 'photo', takeFrom: 0 })
  const again = clip('again', 0, 6, { type: 'image', mediaId: 'photo' })
  const { clip: made } = asMade(project([track('main', [edited])], { media: files }), again, edited)
  expect(made).toMatchObject({ mediaId: 'without car', duration: 6 })
})
