/*
 * Checks that a step of the assistant can be taken back after people have edited further. Small
 * actions run on one fixed film give three states: before the step, after it, and current, with
 * the later edits. These are saved and handed to reverseTurn or undoTurn, and the timeline that
 * comes back is mostly compared with the same edits run on a film that never had the step. The
 * lists dependent and lost tell what could not simply go back. The last test does the same with
 * random edits of many generated interviews.
 */
import { expect, test } from 'vitest'
import { clipAudioOf, DEFAULT_CLIP_AUDIO } from '@/common/audio'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import { chance } from '@/common/editing/anyEdit/chance'
import { actionsOf, anyEditOf } from '@/common/editing/anyInterview/edits'
import { watched } from '@/common/editing/anyInterview/faults'
import { interview } from '@/common/editing/anyInterview/film'
import { clip, project, round, run, sound, text, track } from '@/common/editing/testing'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  SAME_TIME_S,
  type SpeedSettings,
  sourceRange,
  type TimelineClip,
  timelineStateOf,
} from '@/common/project'
import { nestedIn, type Timeline } from './flatten'
import { reverseTurn, undoTurn } from './reverse'

/**
 * Each picture shows seconds 10 to 14 of its source, so there is source left before it for a slip,
 * and a second of it can be told from a time in the film.
 */
const take = (id: string, start: number) =>
  clip(id, start, 4, { title: id, mediaId: id, ...sourceRange(10, 14) })
/**
 * Tests reach these tracks by index: 0 names, 1 pictures, 2 music. The pictures follow each other
 * without gaps and end with the song at 16; Anna lies over c, Bert over d.
 */
const film = project([
  track('names', [text('Anna', 9, 2), text('Bert', 13, 2)], { type: 'text', syncLock: true }),
  track('t1', [take('a', 0), take('b', 4), take('c', 8), take('d', 12)]),
  track('music', [sound('song', 0, 16)], { type: 'audio' }),
])

const change = (clipId: string, props: Record<string, unknown>): EditorAction => ({
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId, props },
})
/**
 * Closes the gap: without a, Bert moves from 13 to 9. A plain DELETE_CLIP leaves the gap open, and
 * some tests below need just that.
 */
const remove = (clipId: string): EditorAction => ({
  type: 'DELETE_SELECTED_CLIPS',
  payload: { clipIds: [clipId], forceRipple: true },
})
/**
 * The title is also the id by which later actions find the clip, such as 'Ende'.
 */
const write = (title: string, start: number): EditorAction => ({
  type: 'ADD_CLIP',
  payload: { trackId: 'names', clip: text(title, start, 1) },
})
const twice = { mode: 'standard', rate: 2 } as const

/** What the assistant did, the picture that is edited then, and how much faster that runs. */
const STEPS: readonly [string, EditorAction, picture?: string, pace?: number][] = [
  ['renamed Anna', change('Anna', { text: 'Anna Berg' })],
  ['changed b’s colour', change('b', { brightness: 1.2, contrast: 1.1 })],
  ['turned the song down', { type: 'SET_CLIP_GAIN', payload: { clipId: 'song', gain: -12 } }],
  ['deleted b', remove('b'), 'c'],
  ['shortened b', { type: 'TRIM_CLIP', payload: { clipId: 'b', newDuration: 3 } }],
  ['wrote a title', write('Ende', 15)],
  ['set a marker', { type: 'ADD_MARKER', payload: { time: 9, label: 'Hier' } }],
  ['made b faster', { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'b', speed: twice } }, 'b', 2],
]

/** `at` tells when a second of the picture's source is seen. */
const EDITS: Record<string, (picture: string, at: (second: number) => number) => EditorAction> = {
  'deletes the picture before': () => remove('a'),
  'deletes a picture behind': () => remove('d'),
  'makes it see-through': (picture) => change(picture, { opacity: 50 }),
  'makes it brighter': (picture) => change(picture, { brightness: 1.4 }),
  'cuts it': (clipId, at) => ({ type: 'SPLIT_CLIP', payload: { clipId, splitTime: at(12) } }),
  'lets it begin later': (clipId, at) => ({ type: 'TRIM_AWAY_BEFORE', payload: { clipId, time: at(11) } }),
  'lets the film begin later': () => ({ type: 'TRIM_AWAY_BEFORE', payload: { clipId: 'a', time: 1 } }),
  'writes a title': () => write('Am See', 2),
}

/**
 * The trip through JSON gives each state as a file would hold it: fields that are undefined drop
 * out, and no state shares objects with another.
 */
const saved = (state: EditorState): Timeline => JSON.parse(JSON.stringify(timelineStateOf(state)))
/**
 * Clips are told by title and not by id, in order of time and with rounded times, so that two
 * films made in different ways can be compared. A missing inPoint counts as 0.
 */
const seen = ({ tracks }: Timeline) =>
  tracks.map(({ clips }) =>
    inTimeOrder(clips).map(({ title, start, duration, inPoint = 0, speed, props, audio }) => [
      title,
      ...[start, duration, inPoint].map(round),
      { speed, props, audio },
    ]),
  )

test.each(STEPS)(
  'what was edited by hand since the assistant %s stays as it is',
  (_, step, picture = 'b', pace = 1) => {
    const after = run(film, step)
    // Finds a second of the source in the film as it is in that state, so that an edit hits the
    // same picture content with and without the step. With b at double speed, second 12 is seen at
    // 4 + 2 / 2 = 5; in the untouched film at 4 + 2 = 6.
    const secondsIn = (state: EditorState, rate: number) => (second: number) =>
      state.tracks[1]!.clips.find(({ id }) => id === picture)!.start + (second - 10) / rate
    // Tries each edit on its own and keeps the names of those where something was lost. Their
    // timelines are not compared, as there is no single right result.
    const asked = Object.entries(EDITS).filter(([name, edit]) => {
      const current = run(after, edit(picture, secondsIn(after, pace)))
      const { timeline, dependent, lost } = reverseTurn({
        before: saved(film),
        after: saved(after),
        current: saved(current),
      })
      expect(dependent).toEqual([])
      if (lost.length > 0) return true
      // As if the assistant had never been there.
      expect(seen(timeline), name).toEqual(seen(saved(run(film, edit(picture, secondsIn(film, 1))))))
      return false
    })
    // Only one pair clashes: the step set b's brightness to 1.2 and the edit to 1.4, so the value
    // is neither the old one nor the step's. Opacity on the same clip is another value and goes
    // through.
    expect(asked.map(([name]) => name)).toEqual(step === STEPS[1]![1] ? ['makes it brighter'] : [])
  },
)

const atSpeed = (speed: SpeedSettings): EditorAction => ({
  type: 'UPDATE_CLIP_SPEED',
  payload: { clipId: 'b', speed },
})
const atRate = (rate: number) => atSpeed({ mode: 'standard', rate })
const ramp = atSpeed({ mode: 'effect', effect: { type: 'speed-ramp' } })
const shorter: EditorAction = { type: 'TRIM_CLIP', payload: { clipId: 'b', newDuration: 1 } }

/**
 * Keyframes at 0 and 4 seconds, the whole length of b, so any change of its length or speed has to
 * move the second one.
 */
const zoom = [100, 130].map((value, i) => ({ time: 4 * i, value, easing: 'linear' as const }))
const zoomIn: EditorAction = {
  type: 'SET_KEYFRAMES',
  payload: { clipId: 'b', property: 'scale', keyframes: zoom },
}
const zoomed = run(film, zoomIn)

// The rate is what somebody sets after the step, and seconds is how long b must be then: its four
// seconds of source take 2 at double speed and 8 at half speed.
test.each<[string, EditorAction[], rate: number, seconds: number, before?: EditorState]>([
  ['shortened', [shorter], 2, 2],
  ['shortened', [shorter], 0.5, 8],
  ['let begin later', [{ type: 'TRIM_AWAY_BEFORE', payload: { clipId: 'b', time: 7 } }], 2, 2],
  ['shortened and made faster', [shorter, atRate(2)], 1, 4],
  ['shortened along a curve', [shorter], 2, 2, run(zoomed, ramp)],
])(
  'a picture that the assistant had %s is whole again at the speed it has by now',
  (_, step, rate, seconds, before = zoomed) => {
    const after = run(before, ...step)
    const { timeline } = undoTurn({
      before: saved(before),
      after: saved(after),
      current: saved(run(after, atRate(rate))),
    })
    const { clips } = timeline.tracks[1]!
    // The pictures behind follow the new length: with 2 seconds for b, c begins at 6 and d at 10.
    expect(clips.map(({ start }) => start)).toEqual([0, 4, 4 + seconds, 8 + seconds])
    // The zoom still ends with the picture, so its last keyframe goes from 4 to 2 at double speed.
    expect(clips[1]!.keyframes!.scale!.map(({ time }) => round(time))).toEqual([0, seconds])
  },
)

// Both the slip and the new speed touch a clip that ran along a curve. Only the slip goes back,
// and the later speed must not count as a clash with it.
test('a picture that the assistant had slipped along a curve keeps the speed that it was given since', () => {
  const before = run(film, ramp)
  const after = run(before, { type: 'SLIP_CLIP', payload: { clipId: 'b', slipAmount: -1 } })
  const current = run(after, atRate(2))
  const { timeline, lost } = undoTurn({ before: saved(before), after: saved(after), current: saved(current) })
  expect(lost).toEqual([])
  expect(seen(timeline)).toEqual(seen(saved(run(before, atRate(2)))))
})

// The splitting and trimming times fall 1.3 seconds into b, between the two keyframes of its zoom,
// so that the curve itself is cut.
test.each<[string, EditorAction]>([
  ['cut', { type: 'SPLIT_CLIP', payload: { clipId: 'b', splitTime: 5.3 } }],
  ['trimmed', { type: 'TRIM_AWAY_BEFORE', payload: { clipId: 'b', time: 5.3 } }],
  ['slipped', { type: 'SLIP_CLIP', payload: { clipId: 'b', slipAmount: -1 } }],
  [
    'nested',
    { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['b'], name: 'Szene', compositionId: 'scene' } },
  ],
  ['separated from its sound', { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'b' } }],
  ['deleted with its track', { type: 'DELETE_TRACK', payload: { trackId: 't1' } }],
])('a zoom and a volume go back alone though their picture was %s since', (_, edit) => {
  const after = run(film, zoomIn, {
    type: 'UPDATE_CLIP_AUDIO',
    payload: { clipId: 'b', audio: { ...DEFAULT_CLIP_AUDIO, volume: 40 } },
  })
  const { timeline, dependent, lost } = undoTurn({
    before: saved(film),
    after: saved(after),
    current: saved(run(after, edit)),
  })
  expect([dependent, lost]).toEqual([[], []])
  // Looks into compositions too, since a nested b is no longer on the tracks of the film itself.
  const heardAndMoved = (all: Timeline) =>
    [all, ...nestedIn(all)].flatMap(({ tracks }) =>
      tracks.flatMap(({ clips }) =>
        clips.map((one) => [one.title, one.keyframes?.scale ?? [], clipAudioOf(one)]),
      ),
    )
  expect(heardAndMoved(timeline)).toEqual(heardAndMoved(saved(run(film, edit))))
})

// Without a, c and d lie at 4 and 8, and the composition starts there at 4. Bringing a back moves
// the composition by four seconds; adding these to the clips inside as well would put them at 4
// and 8 in there.
test('pictures that came forward and were nested since stay at their times in there', () => {
  const after = run(film, remove('a'))
  const nest: EditorAction = { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['c', 'd'], name: 'Szene' } }
  const { timeline } = undoTurn({
    before: saved(film),
    after: saved(after),
    current: saved(run(after, nest)),
  })
  const inside = nestedIn(timeline).flatMap(({ tracks }) => tracks.flatMap(({ clips }) => clips))
  expect(inside.map(({ id, start }) => [id, start])).toEqual([
    ['c', 0],
    ['d', 4],
  ])
})

// Anna was at 9 before the step, but the four seconds of a are gone since. Her old time would put
// her over d; at 5 she is over c again, which now begins at 4.
test('a title that comes back lies over its picture, though film was cut out before that', () => {
  const after = run(film, { type: 'DELETE_CLIP', payload: { clipId: 'Anna' } })
  const { timeline } = reverseTurn({
    before: saved(film),
    after: saved(after),
    current: saved(run(after, remove('a'))),
  })
  expect(timeline.tracks[0]!.clips.map(({ id, start }) => [id, start])).toEqual([
    ['Anna', 5],
    ['Bert', 9],
  ])
})

// One of the two pieces has an id that the step never made, yet both must go, without anybody
// being asked.
test('a title that was cut in two since goes whole', () => {
  const after = run(film, write('Ende', 15))
  const cut: EditorAction = { type: 'SPLIT_CLIP', payload: { clipId: 'Ende', splitTime: 15.5 } }
  const { timeline, dependent } = reverseTurn({
    before: saved(film),
    after: saved(after),
    current: saved(run(after, cut)),
  })
  expect(dependent).toEqual([])
  expect(seen(timeline)).toEqual(seen(saved(film)))
})

// Deleting c leaves b ending at 8 and a gap of 4. Whatever stands for d now, a piece or a
// composition, carries that gap, so d comes back at 8 + 4 = 12 and doesn't close up to 8.
test.each<[string, EditorAction]>([
  ['cut', { type: 'SPLIT_CLIP', payload: { clipId: 'd', splitTime: 14 } }],
  ['nested', { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['d'], name: 'Szene' } }],
])('a gap that was left by hand stays before a picture that the assistant had %s', (_, step) => {
  const after = run(film, step)
  const current = run(after, { type: 'DELETE_CLIP', payload: { clipId: 'c' } })
  const { timeline } = reverseTurn({ before: saved(film), after: saved(after), current: saved(current) })
  expect(timeline.tracks[1]!.clips.map(({ id, start }) => [id, start])).toEqual([
    ['a', 0],
    ['b', 4],
    ['d', 12],
  ])
})

const lay = (trackId: string, one: TimelineClip): EditorAction => ({
  type: 'ADD_CLIP',
  payload: { trackId, clip: one },
})
const link = (clipId1: string, clipId2: string): EditorAction => ({
  type: 'LINK_CLIPS',
  payload: { clipId1, clipId2 },
})

// The key names the clip that must turn up in the list. The whale covers a, b and c, more than
// half of each, so these can't simply return; the caption at 17 loses the picture below it, e.
test.each<[string, EditorAction[], EditorAction[], 'dependent' | 'lost', string]>([
  [
    'a voice that was made for a shortened picture',
    [{ type: 'TRIM_CLIP', payload: { clipId: 'd', newDuration: 2 } }],
    [
      lay('music', sound('English', 20, 2)),
      { type: 'MOVE_CLIP', payload: { clipId: 'English', newStart: 12 } },
      link('English', 'd'),
    ],
    'dependent',
    'clip#d',
  ],
  [
    'a film in place of a deleted one',
    ['a', 'b', 'c', 'd'].map((clipId) => ({ type: 'DELETE_CLIP', payload: { clipId } })),
    [{ type: 'ADD_TRACK', payload: { track: track('ai', [clip('whale', 0, 12)]), position: 0 } }],
    'dependent',
    'clip#a',
  ],
  [
    'captions of a picture that was added',
    [lay('t1', take('e', 16))],
    [lay('names', text('Ende', 17, 1))],
    'lost',
    'clip#Ende',
  ],
  [
    'music for a film with a picture more',
    [lay('t1', take('e', 16))],
    [{ type: 'DELETE_CLIP', payload: { clipId: 'song' } }, lay('music', sound('hymn', 0, 20))],
    'lost',
    'clip#hymn',
  ],
])('%s goes along, or people are asked', (_, step, later, how, key) => {
  const after = run(film, ...step)
  const current = run(after, ...later)
  const left = undoTurn({ before: saved(film), after: saved(after), current: saved(current) })
  expect(left[how]).toContain(key)
  if (how === 'dependent') return
  const ends = left.timeline.tracks.flatMap(({ clips }) => clips.map(clipEnd))
  // The film ends at 16 again without e: the caption goes altogether, while the hymn is only cut
  // from 20 to 16 and is listed as lost all the same.
  expect(Math.max(...ends)).toBe(16)
})

// The caption lies over the second piece, which vanishes when d is whole. It still has its
// picture, as the piece and d are of one clip, so it must not go as an orphan.
test('captions over a picture that the assistant has cut stay when that is whole again', () => {
  const after = run(film, { type: 'SPLIT_CLIP', payload: { clipId: 'd', splitTime: 14 } })
  const current = run(after, lay('names', text('Ende', 14.5, 1)))
  const left = undoTurn({ before: saved(film), after: saved(after), current: saved(current) })
  expect([left.dependent, left.lost]).toEqual([[], []])
  expect(left.timeline.tracks[0]!.clips.map(({ id }) => id)).toContain('Ende')
})

/**
 * Compares each clip with the one before it on its track; an overlap within SAME_TIME_S counts as
 * touching.
 */
const overlapsIn = ({ tracks }: Timeline) =>
  tracks.flatMap(({ clips }) =>
    inTimeOrder(clips).flatMap(({ id, start }, at, row) => {
      const last = row[at - 1]
      return last && start < clipEnd(last) - SAME_TIME_S ? [`${last.id} and ${id}`] : []
    }),
  )

// The seed fixes both the interview and the choice of edits, so a film named in a failure can be
// made again.
test('in an interview a step goes alone, and leaves each voice with its picture and none over another', () => {
  const FILMS = 250
  let asked = 0
  for (let seed = 1; seed <= FILMS; seed++) {
    const by = chance(seed * 31)
    const history = createEditorHistory(interview(seed))
    const change = (isStep: boolean) => {
      const actions = actionsOf(history.getState(), anyEditOf(by))
      history.apply(isStep ? actions.map((action) => ({ ...action, takesAlong: true })) : actions)
      return history.getState()
    }
    // These three must run in this order, as each change moves the one history on and returns its
    // new state.
    const before = history.getState()
    const after = change(true)
    const current = change(false)
    const { timeline, dependent, lost } = reverseTurn({
      before: saved(before),
      after: saved(after),
      current: saved(current),
    })
    if (dependent.length + lost.length > 0) asked++
    else {
      expect(overlapsIn(timeline), `film ${seed}`).toEqual([])
      // The reversed timeline is laid over the current state, which fills in whatever fields of
      // the editor it lacks.
      const { drift } = watched({ ...current, ...(timeline as unknown as EditorState) })
      // Where the edits had already pulled a voice off its picture, the reversal isn't blamed for
      // it.
      if (!watched(current).drift) expect(drift, `film ${seed}`).toBeUndefined()
    }
  }
  // Films with something dependent or lost skip the checks above, so they have to stay rare: at
  // most 9 of 250.
  expect(asked).toBeLessThan(FILMS / 25)
})
