import { expect, test } from 'vitest'
import { clip, layout, project, run, track } from '@/common/editing/testing'
import type { EditorState, TimelineClip } from '@/common/project'
import { shownFrameTime } from '@/common/timeline'
import { earlierEnding, endingActions } from '.'
import { endOnOwnShot } from './ownShot'
import { strobeLoop } from './request'

const media = [
  { id: 'm', name: 'talk.mp4', type: 'video' as const, duration: 10.2 },
  { id: 'song', name: 'song.mp3', type: 'audio' as const, duration: 13 },
]
const made = { runId: 'run' }
const last = (inPoint: number, duration: number, more: Partial<TimelineClip> = {}) =>
  clip('last', 4, duration, {
    type: 'video',
    mediaId: 'm',
    inPoint,
    outPoint: inPoint + duration,
    ...made,
    ...more,
  })
const film = (end: TimelineClip, ...more: ReturnType<typeof track>[]) =>
  project([...more, track('t1', [clip('first', 0, 4), end], { name: 'Main Track' })], {
    media,
    canvasSettings: { width: 1080, height: 1920 } as EditorState['canvasSettings'],
  })
const clipsOf = (state: EditorState) => state.tracks.flatMap(({ clips }) => clips)
const marked = (from: EditorState) => ({
  ...from,
  tracks: from.tracks.map((one) => ({
    ...one,
    clips: one.clips.map((each) => (each.isEnding ? { ...each, ...made } : each)),
  })),
})

test.each<[string, TimelineClip, number, number?]>([
  ['where the source goes on with the next shot', last(2, 3), 4.96],
  ['of a source with other pictures', last(2, 3), 4.98, 50],
  ['where the source ends with it', last(7, 3.2), 10.16],
  ['of a clip that is played backwards', last(2, 3, { isReversed: true }), 2],
  ['that stands already', last(0, 3, { type: 'image', isFreezeFrame: true, freezeSourceTime: 6 }), 6],
  ['of a clip at double speed', last(2, 3, { outPoint: 8, speed: { mode: 'standard', rate: 2 } }), 7.96],
])('an ending holds the last picture %s', (_, end, picture, fps = 25) => {
  const state = film(end)
  state.media[0] = { ...media[0]!, fps }
  const { actions, endsAt } = endingActions(state, { holdS: '2' })
  const held = clipsOf(run(state, ...actions)).find(({ isEnding }) => isEnding)!
  expect(shownFrameTime(held, 1.9, { duration: 10.2, fps })).toBeCloseTo(picture, 3)
  expect(held).toMatchObject({ start: 4 + end.duration, duration: 2, audio: { muted: true } })
  expect(held.isFreezeFrame).toBe(true)
  expect(endsAt).toBeCloseTo(6 + end.duration)
})

test.each([
  [4.9, 2.9],
  [5, 3],
  [4.7, 3],
])('a shot that begins at %s s is not held as the end of one before', async (time, length) => {
  const state = film(last(2, 3))
  const shotStarts = async () => ({ success: true, times: [2.5, time] })
  const actions = await endOnOwnShot(state, shotStarts, () => true)
  expect(clipsOf(run(state, ...actions)).find(({ id }) => id === 'last')!.duration).toBeCloseTo(length, 3)
})

test('a film that fades out does that at the end of its ending, also of the next one', () => {
  const transitionOut = { type: 'fade', duration: 1 }
  const ending = (state: EditorState, holdS: number) =>
    marked(run(state, ...endingActions(state, { holdS }).actions))
  const fades = [1, 2].reduce(ending, film(last(2, 3, { transitionOut })))
  expect(clipsOf(fades).map((one) => [one.start, one.duration, one.transitionOut ?? null])).toEqual([
    [0, 4, null],
    [4, 3, null],
    [7, 2, transitionOut],
  ])
})

test('it looks as keyframes have left the last picture', () => {
  const keyframes = {
    scale: [
      { time: 0, value: 100 },
      { time: 3, value: 140 },
    ],
  }
  const state = film(last(2, 3, { keyframes }))
  const held = clipsOf(run(state, ...endingActions(state, { holdS: 1 }).actions)).find(
    ({ isEnding }) => isEnding,
  )
  expect(held?.props?.scale).toBe(140)
})

const WISH = {
  holdS: 1.5,
  strobePerS: 4,
  strobeLow: 0.25,
  sticker: { emoji: '👋', what: 'eine Hand', h: 0.1, cx: 0.25, cy: 0.75 },
  text: { text: ' Bis bald ', h: 0.05, cy: 0.6234 },
  sparks: { hex: '#ffaa00', share: 0.009 },
}

test('a second ending takes the place of the first, and music plays it out', () => {
  const sound = { type: 'audio', mediaId: 'song', ...made } as const
  const music = track('a', [clip('m0', 0, 6.3, sound), clip('m1', 6.3, 0.2, { ...sound, inPoint: 6.3 })], {
    name: 'Music',
    type: 'audio',
  })
  const own = track('b', [clip('m2', 0, 6.8, { type: 'audio', mediaId: 'song' })], {
    name: 'Musik 2',
    type: 'audio',
  })
  const state = film(last(2, 3), music, own)
  const first = endingActions(state, WISH)
  expect(first.report).toEqual([
    'Ende: das letzte Bild bleibt 1,5 s stehen, Schleife „Stroboskop“ 4×/s',
    'Ende: Sticker 👋 („eine Hand“)',
    'Ende: Text „Bis bald“',
    'Ende: Effekt „Funken“ #ffaa00',
    'Ende: Musik läuft 1,5 s weiter',
    'Ende: Musik läuft 1,5 s weiter',
  ])
  const after = marked(run(state, ...first.actions))
  expect([layout(after, 'a'), layout(after, 'b')]).toEqual(['m0 0–6.3, m1 6.3–8', 'm2 0–8.3'])
  const text = clipsOf(after).find(({ type }) => type === 'text')!
  // A long one breaks within an upright film.
  expect(text.props).toMatchObject({
    fontSize: 86,
    responsive: { marginY: 62.3 },
    textFit: { autoWrap: true },
  })
  expect(text.animation?.loop).toEqual(strobeLoop(4, 0.25))
  expect(strobeLoop(4, 0.25)).toMatchObject({ durationMs: 250, intensity: 75 })

  expect(endingActions(film(last(2, 3)), earlierEnding(after)!).report).toEqual(first.report.slice(0, 4))
  const again = run(after, ...endingActions(after, { holdS: 3 }).actions)
  expect(clipsOf(again).filter(({ isEnding }) => isEnding)).toMatchObject([{ start: 7, duration: 3 }])
})

test.each([
  ['no time', { holdS: 0 }, film(last(2, 3))],
  ['no clip to hold', { holdS: 2 }, project([track('t1', [], { name: 'Main Track' })])],
])('%s makes no ending', (_, wish, state) =>
  expect(endingActions(state, wish)).toEqual({ actions: [], report: [], endsAt: null }),
)

test('an ending that the user has changed stays', () => {
  const state = film(last(2, 3))
  const main = state.tracks.at(-1)!
  const theirs = clip('theirs', 7, 1, { isEnding: true })
  const changed = { ...state, tracks: [{ ...main, clips: [...main.clips, theirs] }] }
  expect(endingActions(changed, { holdS: 2 })).toMatchObject({ actions: [], report: [/Hand/] })
})

test('a closing text of their own goes with the new ending, in place of the first wording', () => {
  const theirs = clip('theirs', 2, 1, { type: 'text', isEnding: true, title: 'Tschüss' })
  const state = film(last(2, 3), track('x', [theirs], { name: 'Ende-Text', type: 'text' }))
  const after = run(state, ...endingActions(state, WISH).actions)
  expect(clipsOf(after).filter(({ type }) => type === 'text')).toMatchObject([{ id: 'theirs', start: 7 }])
})
