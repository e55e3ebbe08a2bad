/*
 * Checks the timeline's dialogs, and some dragging and inserting beside them, without rendering
 * anything. A test typically builds a small project, asks a function for its actions and either
 * reads their payloads or runs them and looks at the resulting tracks. Clip helpers take an id, a
 * start and a duration in seconds, and keyframe times count from the clip's start. Tracks are
 * listed from front to back, which is why a track added in front turns up earlier in the expected
 * rows.
 */
import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { linkPair } from '@/common/editing/ops/links'
import { clipOf, layout, payloadOf, project, run } from '@/common/editing/testing'
import { ASPECT_RATIOS } from '@/common/geometry'
import { frameAspectProps, SPLIT_LAYOUTS, splitLayoutProps } from '@/common/layout'
import { createEditorState, type Keyframe, type TimelineClip } from '@/common/project'
import { clip, track } from '@/common/project/testing'
import { showsComposition } from '@/common/timeline'
import { removeKeyframesAt } from '@/ui/editor/commands'
import { keyframeMarks } from '../clip/KeyframeMarkers'
import { insertedComposition } from '../drops/insertedComposition'
import { draggedWorkArea } from '../lanes/WorkAreaBar'
import { flagUpdates } from '../panel/TrackListHeader'
import { leftBehind, replaceSourceActions } from './replaceSource'
import { sequenceActions } from './sequence'
import { stretchActions, stretchedWith } from './timeStretch'
import {
  type WiggleSettings,
  wiggleAction,
  wiggleActions,
  wiggleKeyframes,
  wigglingPropertiesOf,
} from './wiggle'

// `a` stays at 1 and ends at 4, so `b` begins at 4 - 1 = 3 and ends at 7, and `c` begins at 6.
// Clips that are already in place get no action, hence only two moves.
test('layers follow one another, the one in front fades where they overlap', () => {
  const faint = { props: { opacity: 60 } }
  const tracks = [
    track('over', [clip('b', 9, 4, faint)]),
    track('under', [clip('a', 1, 3), clip('c', 20, 2)]),
  ]
  const actions = sequenceActions(tracks, ['a', 'b', 'c'], { overlap: 1, addTransition: true }, 30)
  const starts = actions.filter(({ type }) => type === 'TRIM_CLIP_FULL')
  expect(starts.map(payloadOf).map((payload) => [payload.clipId, payload.newStart])).toEqual([
    ['b', 3],
    ['c', 6],
  ])
  // Only `b` fades, as it lies in front of both neighbours: in over its first second and out over
  // its last, from 3 to 4. It rises to its own opacity of 60, not to 100.
  const fades = actions.filter(({ type }) => type === 'ADD_KEYFRAME')
  expect(
    fades.map(payloadOf).map((payload) => [payload.clipId, payload.keyframe.time, payload.keyframe.value]),
  ).toEqual([
    ['b', 0, 0],
    ['b', 1, 60],
    ['b', 3, 60],
    ['b', 4, 0],
  ])
})

test('of two titles that overlap in a sequence one fades into the other', () => {
  const titles = ['a', 'b'].map((id, i) => clip(id, 5 * i, 3, { type: 'text' }))
  const settings = { overlap: 0.5, addTransition: true }
  // The first action moves `b` to 2.5 and is left out. Titles don't fill the picture, so one
  // fading in would not hide the other; both change over the shared half second.
  const fades = sequenceActions([track('v', titles)], ['a', 'b'], settings, 30)
    .map(payloadOf)
    .slice(1)
  expect(fades.map(({ clipId, keyframe: { time, value } }) => [clipId, time, value])).toEqual([
    ['a', 2.5, 100],
    ['a', 3, 0],
    ['b', 0, 0],
    ['b', 0.5, 100],
  ])
})

// The clip `b` has an opacity keyframe set by hand, which must survive both passes, while the
// fades made by the first pass must be gone after the second.
test('laid one after another again without an overlap, clips fade no more, but as somebody wants it', () => {
  const own = [{ time: 1.5, value: 40, easing: 'linear' as const }]
  const titles = ['a', 'b', 'c'].map((id, i) =>
    track(`v${id}`, [
      clip(id, 5 * i, 3, { type: 'text', ...(id === 'b' && { keyframes: { opacity: own } }) }),
    ]),
  )
  // The second pass works on the film the first one left: starts of 0, 2.5 and 5 with fades become
  // 0, 3 and 6 without. An emptied property stays as an empty list.
  const laid = [0.5, 0].reduce((film, overlap) => {
    const settings = { overlap, addTransition: overlap > 0 }
    return run(film, ...sequenceActions(film.tracks, ['a', 'b', 'c'], settings, 30))
  }, project(titles))
  const clips = laid.tracks.flatMap((row) => row.clips)
  expect(clips.map(({ start, keyframes }) => [start, keyframes?.opacity])).toEqual([
    [0, []],
    [3, own],
    [6, []],
  ])
})

// Clips on this track stay end to end, so the overlap becomes a transition on the cut instead of a
// move and keyframes. Its duration is half the overlap, 0.7 / 2 = 0.35, and `c`, which was not
// chosen, gets nothing.
test('clips of the main track get their overlap as transitions on their cuts', () => {
  const tracks = [track('t1', [clip('a', 0, 3), clip('b', 3, 3), clip('c', 6, 2)])]
  const [fade, ...more] = sequenceActions(tracks, ['a', 'b'], { overlap: 0.7, addTransition: true }, 30)
  expect(payloadOf(fade)).toMatchObject({ clipAId: 'a', clipBId: 'b', transition: { duration: 0.35 } })
  expect(more).toEqual([])
})

test('a sound follows its picture in a sequence instead of standing behind it', () => {
  const tracks = [
    track('v2', [clip('a', 0, 3), clip('b', 9, 3)]),
    track('a1', [clip('sound', 0, 3, { type: 'audio' })]),
  ]
  const settings = { overlap: 0, addTransition: false }
  // The linked sound takes no turn of its own. If it did, `b` would land at 6 instead of 3.
  const actions = sequenceActions(tracks, ['a', 'sound', 'b'], settings, 30, [linkPair('a', 'sound')])
  expect(actions.map(payloadOf).map(({ clipId, newStart }) => [clipId, newStart])).toEqual([['b', 3]])
})

// `B` belongs at 3, right behind `A`, but `other` fills 3 to 7 on that track without being chosen.
// So `B` goes to a new track in front, and `other` is neither moved nor covered.
test('in a sequence a clip covers no other one, and a sound stays with its picture on the main track', () => {
  const sound = (id: string, start: number) => clip(id, start, 3, { type: 'audio' })
  const state = project(
    [
      track('v2', [clip('A', 0, 3), clip('other', 3, 4), clip('B', 9, 3)]),
      track('t1', [clip('M', 0, 3)]),
      track('a1', [sound('m', 0), sound('song', 20)]),
    ],
    { linkedPairs: [linkPair('M', 'm')] },
  )
  const settings = { overlap: 0, addTransition: false }
  // Only the sound `m` is chosen, not its picture `M`. It stays at 0 with the picture and takes no
  // turn, so `song` follows `B` at 6.
  const actions = sequenceActions(state.tracks, ['A', 'B', 'm', 'song'], settings, 30, state.linkedPairs)
  const edited = run(state, ...actions)
  expect(edited.tracks.map((row) => row.clips.map(({ id, start }) => `${id} ${start}`))).toEqual([
    ['B 3'],
    ['A 0', 'other 3'],
    ['M 0'],
    ['m 0', 'song 6'],
  ])
})

// Two clips find their places taken: `B` at 3 to 6 by `other`, `C` at 6 to 9 by `more`. Each gets
// a track of its own, and names made in one go must still differ from one another.
test('tracks that a sequence adds have a name each', () => {
  const state = project([
    track('v3', [clip('A', 0, 3), clip('other', 3, 4), clip('B', 9, 3)]),
    track('v2', [clip('more', 5, 5), clip('C', 12, 3)]),
  ])
  const settings = { overlap: 0, addTransition: false }
  const { tracks } = run(state, ...sequenceActions(state.tracks, ['A', 'B', 'C'], settings, 30))
  expect(tracks).toHaveLength(4)
  expect(new Set(tracks.map(({ name }) => name)).size).toBe(4)
})

// The locked clip takes no turn although it is among the ids: `B` follows `A` at 3. As that would
// run into 4 to 7, where the locked clip lies, `B` moves to a new track.
test('in a sequence a locked clip stays where it is, and no other covers it', () => {
  const locked = clip('held', 4, 3, { locked: true })
  const state = project([track('v2', [clip('A', 0, 3), locked, clip('B', 9, 3)])])
  const settings = { overlap: 0, addTransition: false }
  const edited = run(state, ...sequenceActions(state.tracks, ['A', 'held', 'B'], settings, 30))
  expect(edited.tracks.map((row) => row.clips.map(({ id, start }) => `${id} ${start}`))).toEqual([
    ['B 3'],
    ['A 0', 'held 4'],
  ])
})

// The columns after the title are: what the new film has besides its length, how many seconds the
// old sound began before the picture, and the media and in point the sound must have afterwards.
test.each([
  ['with its sound', {}, 0, 'new', 0],
  ['with its sound, which began earlier', {}, 1, 'new', 0],
  ['without one, beside which the old sound stays', { hasAudio: false }, 0, 'm', 10],
])('a picture is replaced by a shorter film %s', (_, more, early, mediaId, inPoint) => {
  const range = { inPoint: 10, outPoint: 14 }
  const item = { id: 'new', name: 'Neu', type: 'video' as const, duration: 2, ...more }
  const state = project(
    [
      track('v2', [clip('P', 5, 4, range)]),
      track('a1', [clip('s', 5 - early, 4 + early, { type: 'audio', inPoint: 10 - early, outPoint: 14 })]),
    ],
    { media: [item], linkedPairs: [linkPair('P', 's')] },
  )
  // The new film lasts 2 s, so the picture shrinks from 4 s to 2 and starts at its source's
  // beginning. The sound is cut to the same 2 s at 5, also where it used to begin at 4. A film
  // without sound leaves the old recording in place at its in point of 10.
  const replaced = run(state, ...replaceSourceActions(state, clipOf(state, 'P'), item))
  expect(clipOf(replaced, 'P')).toMatchObject({ mediaId: 'new', inPoint: 0, outPoint: 2, duration: 2 })
  expect(clipOf(replaced, 's')).toMatchObject({ start: 5, mediaId, inPoint, duration: 2 })
})

// The clip plays up to second 10 of its source. Where the source ended there, the new recording of
// 14 s leaves 14 - 10 = 4 s unheard, which is worth telling. Where the source ran to 30, the clip
// was already a piece, and the answer is 0.
test.each([
  ['the whole old one was heard', 10, 4],
  ['a piece of the old one was heard', 30, 0],
])('a longer recording that is cut off is told where %s', (_, duration, seconds) => {
  const sound = clip('s', 0, 4, { type: 'audio', inPoint: 6, outPoint: 10 })
  expect(leftBehind(sound, { duration }, { type: 'audio', duration: 14 })).toBeCloseTo(seconds)
})

// `B` shrinks from 4 s to 2, and `C` moves up from 8 to 6 to close the gap.
test('on the main track a shorter film leaves no hole', () => {
  const item = { id: 'new', name: 'Neu', type: 'video' as const, duration: 2 }
  const state = project([track('t1', [clip('A', 0, 4), clip('B', 4, 4), clip('C', 8, 4)])], { media: [item] })
  const replaced = run(state, ...replaceSourceActions(state, clipOf(state, 'B'), item))
  expect(clipOf(replaced, 'C').start).toBe(6)
})

test('a clip beside another one fills its half also with a film of another shape', () => {
  const film = { type: 'video' as const, width: 1920, height: 1080 }
  const wide = { ...film, id: 'wide', name: 'Breit' }
  const upright = { ...film, id: 'upright', name: 'Hoch', width: 1080, height: 1920 }
  const props = splitLayoutProps(SPLIT_LAYOUTS[1]!, film)
  const state = project([track('v2', [clip('A', 0, 4, { mediaId: 'wide', props })])], {
    media: [wide, upright],
  })
  const { apply, getState } = createEditorHistory(state)
  // Reads the clip afresh on each call, since every `apply` leads to a new state.
  const now = () => clipOf(getState(), 'A')
  apply(replaceSourceActions(state, now(), upright))
  // Fitted into a frame of 1920 by 1080, the upright film is 607.5 wide. Filling a half of 960
  // takes 960 / 607.5, about 158.025 percent; the expected 158.03 is rounded up, so no gap is
  // left. -480 is the middle of the left half.
  expect(now().props).toMatchObject({ scale: 158.03, posX: -480 })
  // Going back to the wide film must give the first values again, so the fitting may not pile up
  // from one replacement to the next.
  apply(replaceSourceActions(getState(), now(), wide))
  expect(now().props).toMatchObject(props)
})

// A square from 1080 by 1920 loses (1920 - 1080) / 2 = 420 at the top and at the bottom, 420 /
// 1920 = 21.88 percent each. The crop at the sides, which the wide film needed, has to go back to
// 0.
test('a clip that was cut to a square stays one with a film of another shape', () => {
  const square = ASPECT_RATIOS.find(({ id }) => id === '1:1')!
  const wide = { id: 'wide', name: 'Breit', type: 'video' as const, width: 1920, height: 1080 }
  const upright = { ...wide, id: 'upright', name: 'Hoch', width: 1080, height: 1920 }
  const props = frameAspectProps(square, wide)
  const state = project([track('v2', [clip('A', 0, 4, { type: 'video', mediaId: 'wide', props })])], {
    media: [wide, upright],
  })
  const replaced = run(state, ...replaceSourceActions(state, clipOf(state, 'A'), upright))
  expect(clipOf(replaced, 'A').props).toMatchObject({ cropLeft: 0, cropTop: 21.88, cropBottom: 21.88 })
})

// The composition lasts 3 s. At 1 it ends at 4, just as the cutaway begins, so the free track
// behind it will do. At 5 the cutaway would hide it there.
test.each([
  [1, 'free'],
  [5, undefined],
])('a composition at %i s lies in front of a cutaway', (time, expected) => {
  const cutaways = [track('upper', [clip('cutaway', 4, 5)]), track('free', [])]
  const state = project([...cutaways, track('t1', [clip('A', 0, 9)])])
  const inner = { ...state.compositions[0]!, id: 'c', duration: 3, tracks: [] }
  const film = { ...state, compositions: [...state.compositions, inner] }
  const added = insertedComposition(film, 'c', time).at(-1)
  // Looks among the tracks from before the insertion: `undefined` means that the clip goes to a
  // track that is yet to be added.
  const place = film.tracks.find(({ id }) => id === payloadOf(added).trackId)
  expect(place?.id).toBe(expected)
})

test('a composition is laid at the playhead also where the main track has clips, covers no titles and shows no film around it', () => {
  const inner = { ...createEditorState().compositions[0]!, id: 'c', name: 'Innen', duration: 3, tracks: [] }
  const titles = track('titles', [clip('title', 4, 3, { type: 'text' })], { type: 'text' })
  const background = track('v2', [clip('B', 0, 3)])
  const state = project([titles, track('t1', [clip('A', 0, 9)]), background])
  const film = { ...state, compositions: [...state.compositions, inner] }
  // The second row is the new track, behind the titles and in front of the main track. `v2` has
  // room at 4 but lies behind `A`, where the composition would not be seen.
  const [, added] = run(film, ...insertedComposition(film, 'c', 4)).tracks
  expect(added!.clips).toMatchObject([{ type: 'precomp', start: 4, duration: 3 }])
  // Also checks that a composition holding just this track counts as showing the inner one.
  const outer = { ...inner, id: 'outer', tracks: [added!] }
  expect(showsComposition(outer, 'c', [inner, outer])).toBe(true)
})

// The clip lasts 3 s, so of -2, 1 and 4 only 1 lies between its ends.
test('a piece of an animated clip marks only the keyframes that lie in it', () => {
  const keyframes = { scale: [-2, 1, 4].map((time) => ({ time, value: time })) }
  expect(keyframeMarks(clip('a', 5, 3, { keyframes }), { pxPerSec: 50 }).map(({ time }) => time)).toEqual([1])
})

/**
 * Shared by the wiggle tests, which spread it and change what they need. Tests that count on 25
 * keyframes or on the end at 5 s depend on these numbers.
 */
const settings: WiggleSettings = {
  property: 'scaleX',
  start: 0,
  end: 5,
  frequency: 5,
  strength: 50,
  noise: 'jagged',
}

// 5 s at 5 a second make 25 keyframes, the last one exactly at the end. A chance of 1 gives the
// full strength upwards, 100 + 50 = 150, and 0 would give 50.
test('wiggles fill their stretch around the base value', () => {
  const keyframes = wiggleKeyframes(settings, () => 1)
  expect(keyframes).toHaveLength(25)
  expect(keyframes.at(-1)).toMatchObject({ time: 5, value: 150, easing: 'linear' })
  // A stretch too short for even one keyframe at this frequency still gets two.
  expect(wiggleKeyframes({ ...settings, end: 0.1, frequency: 1 })).toHaveLength(2)
  // These chances give 50, 150 and 100 before smoothing. Averaged with their neighbours they
  // become (50 + 150) / 2 = 100, (50 + 150 + 100) / 3 = 100 and (150 + 100) / 2 = 125.
  const values = [0, 1, 0.5]
  const smooth = wiggleKeyframes(
    { ...settings, end: 3, frequency: 1, noise: 'smooth' },
    () => values.shift()!,
  )
  expect(smooth.map(({ value }) => value)).toEqual([100, 100, 125])
})

test('keyframes outside of the wiggled stretch stay', () => {
  const of = clip('a', 0, 10, {
    keyframes: {
      scaleX: [
        { time: 2, value: 1 },
        { time: 8, value: 2 },
      ],
    },
  })
  // 5 s at 0.4 a second make two keyframes, at 0 and 5. The old one at 2 lies between them and is
  // replaced; the one at 8 stays.
  const action = wiggleAction(of, 'scaleX', wiggleKeyframes({ ...settings, frequency: 0.4 }))
  expect(payloadOf(action).keyframes.map((keyframe: { time: number }) => keyframe.time)).toEqual([0, 5, 8])
})

test('a title in a corner wiggles there, and each of its keyframes can be moved alone', () => {
  const title = clip('a', 0, 10, { type: 'text', props: { posX: -600 } })
  // Chance is not fixed here, so the checks below ask only for values within the strength of 50
  // around -600.
  const wiggled = (of: TimelineClip, start: number, end: number): Keyframe<number>[] =>
    payloadOf(wiggleAction(of, 'posX', wiggleKeyframes({ ...settings, property: 'posX', start, end })))
      .keyframes
  const first = wiggled(title, 0, 2)
  const all = wiggled({ ...title, keyframes: { posX: first } }, 5, 7)
  expect(all.every(({ value }) => Math.abs(value + 600) <= settings.strength)).toBe(true)
  // Both stretches have the same number of keyframes, and no id may occur twice, or moving one
  // keyframe would take another along.
  expect(new Set(all.map(({ id }) => id)).size).toBe(2 * first.length)
  // Keyframes without the `wiggle` entry, far off at 900: wiggling the same stretch again must
  // still settle around the clip's own -600.
  const older = first.map(({ wiggle: _, ...one }) => ({ ...one, value: 900 }))
  const anew = wiggled({ ...title, keyframes: { posX: older } }, 0, 2)
  expect(anew.every(({ value }) => Math.abs(Number(value) + 600) <= settings.strength)).toBe(true)
})

// The clip moves 100 a second. The wiggle is added to that path and does not replace it, and a
// second pass must start from the path again, not from the first wiggle.
test.each([
  [2, 4],
  [0, 10],
])('a clip that moves wiggles on its way from %d to %d s, also once that was tried', (start, end) => {
  const posX = [0, 10].map((time): Keyframe => ({ time, value: 100 * time, easing: 'linear' }))
  const wiggled = [1, 2].reduce(
    (of) => {
      // The settings still name `scaleX`, whose values start from 100. With a strength of 10 and a
      // chance of 1 the distance from the path is therefore 110 after both passes; piled up, it
      // would be larger.
      const keyframes = wiggleKeyframes({ ...settings, start, end, strength: 10 }, () => 1)
      return { ...of, keyframes: { posX: payloadOf(wiggleAction(of, 'posX', keyframes)).keyframes } }
    },
    clip('a', 0, 10, { keyframes: { posX } }),
  )
  const inside = wiggled.keyframes!.posX!.filter(({ time }) => time > 0 && time < 10)
  expect(inside.map(({ time, value }) => Number(value) - 100 * time)).toEqual(
    inside.map(() => expect.closeTo(110)),
  )
})

// Around 100 with a strength of 300 the values would reach from -200 to 400. They are held to 0
// and 100.
test('an opacity wiggles no further than there is any', () => {
  const opacity = { ...settings, property: 'opacity', strength: 300 }
  const values = [0, 1].flatMap((chance) => {
    const action = wiggleAction(
      clip('a', 0, 5),
      'opacity',
      wiggleKeyframes(opacity, () => chance),
    )
    return payloadOf(action).keyframes[0].value
  })
  expect(values).toEqual([0, 100])
})

// The end of 5 is the whole length of `a`, so for `b`, which lasts 9 s, it means that clip's end
// too.
test('all chosen clips wiggle to their end, each in its own way', () => {
  const titles = [clip('a', 0, 5, { type: 'text' }), clip('b', 5, 9, { type: 'text' })]
  const film = project([track('t', titles)], { selectedClipIds: ['a', 'b'] })
  const actions = wiggleActions(film, titles[0]!, { ...settings, property: 'posX' })
  const [a, b] = actions.map((action) => payloadOf(action).keyframes)
  expect([a.at(-1).time, b.at(-1).time]).toEqual([5, 9])
  expect(a[0].value).not.toBe(b[0].value)
  // A stretch from 6 to 8 counts within each clip. `a` is over after 5 s and gets no action.
  const late = wiggleActions(film, titles[1]!, { ...settings, property: 'posX', start: 6, end: 8 })
  expect(late.map((action) => payloadOf(action).clipId)).toEqual(['b'])
})

test('a keyframe mark takes away the keyframes of all properties at its time', () => {
  const keyframes = {
    opacity: [{ time: 1, value: 0 }],
    scale: [{ time: 1.0005, value: 50 }],
    posX: [{ time: 1.003, value: 5 }],
  }
  // Half a thousandth of a second away still counts as the same time, three thousandths do not, so
  // `posX` is not named. The last action carries no property.
  const removed = removeKeyframesAt(clip('a', 0, 5, { keyframes }), 1)
  expect(removed.map((action) => payloadOf(action)?.property)).toEqual(['opacity', 'scale', undefined])
})

test('the work area keeps its length against time 0 and its ends apart', () => {
  const area = { in: 2, out: 6 }
  const cut = 91 / 30
  const film = { fps: 30, tracks: [track('v', [clip('a', 0, cut), clip('b', cut, 9)])] }
  // The fourth argument is how far the pointer moved. The body would go to -7 and stops at 0 with
  // its length of 4; the start would pass the end at 6 and stops 0.1 before it; the end stops at
  // the film's 30 s.
  expect(draggedWorkArea(film, area, 'body', -9, 30)).toEqual({ workAreaIn: 0, workAreaOut: 4 })
  expect(draggedWorkArea(film, area, 'in', 9, 30)).toEqual({ workAreaIn: 5.9 })
  expect(draggedWorkArea(film, area, 'out', 99, 30)).toEqual({ workAreaOut: 30 })
  // Nothing of the clip before the cut is in the film.
  expect(draggedWorkArea(film, area, 'in', 1.02, 30)).toEqual({ workAreaIn: cut })
})

test('the buttons for all tracks first undo what some have', () => {
  const tracks = [track('a', [], { muted: true }), track('b', [])]
  // One muted track is enough for the button to unmute, and `b`, which is not muted, gets no
  // update. No track is locked, so the same button locks both.
  expect(flagUpdates(tracks, 'muted')).toEqual({ a: { muted: false } })
  expect(flagUpdates(tracks, 'locked')).toEqual({ a: { locked: true }, b: { locked: true } })
})

test.each(['t1', 'v2'])('600 chosen photos on %s all last twice as long, one behind the other', (trackId) => {
  const photos = Array.from({ length: 600 }, (_, i) => clip(`p${i}`, 3 * i, 3, { type: 'image' }))
  const film = clip('film', 1800, 4, { inPoint: 0, outPoint: 4 })
  const state = project([track(trackId, [...photos, film])], {
    selectedClipIds: [...photos, film].map(({ id }) => id),
  })
  // The film is chosen as well but is not stretched with the photos; it only moves, from 1800 to
  // 3600, as they grow.
  const meant = stretchedWith(state, photos[7]!)
  expect(meant).toHaveLength(600)
  const longer = run(state, ...stretchActions(meant, 200, 30))
  expect(longer.tracks[0]!.clips.map(({ start, duration }) => [start, duration])).toEqual([
    ...photos.map((_, i) => [6 * i, 6]),
    [3600, 4],
  ])
  // Half a second can't be told exactly in percent; as many thousandths too long, the last one would be late.
  const shorter = run(state, ...stretchActions(meant, 16.67, 30))
  // 16.67 percent of 3 s is 0.5001 s. Over 600 photos the surplus would add up to 0.06 s, nearly
  // two frames, so the length has to be brought to exactly half a second.
  expect(clipOf(shorter, 'p599').duration).toBeCloseTo(0.5, 6)
  expect(stretchedWith(state, film).map(({ clip }) => clip.id)).toEqual(['film'])
})

// At 83.33 percent the photos last 5 s. The title at 8 began 2 s into the second photo, now 5 + 2
// × 5/6 = 6.667, and reached 1 s into the third, which now begins at 10, so it ends at 11.
test('a title that reaches over the next photo does so when all get shorter, and is whole again with them', () => {
  const photos = Array.from({ length: 5 }, (_, i) => clip(`p${i}`, 6 * i, 6, { type: 'image' }))
  const titles = [8, 20].map((start) => clip(`t${start}`, start, 5, { type: 'text' }))
  const state = project([track('t1', photos), track('titles', titles, { type: 'text', syncLock: true })], {
    selectedClipIds: photos.map(({ id }) => id),
  })
  const atPercent = (before: typeof state, percent: number) =>
    run(before, ...stretchActions(stretchedWith(before, photos[0]!), percent, 25))
  const shorter = atPercent(state, 83.33)
  expect(layout(shorter, 'titles')).toBe('t8 6.667–11, t20 16.667–21')
  // Percent refers to the original length, so 100 undoes the first change and the titles must be
  // back where they were, without loss from rounding.
  expect(layout(atPercent(shorter, 100), 'titles')).toBe('t8 8–13, t20 20–25')
})

test.each([
  ['text', 'posX posY scale rotation opacity'],
  ['video', 'posX posY scale rotation opacity'],
  ['shape', 'posX posY scale rotation opacity scaleX scaleY anchorX anchorY skew'],
  ['effect', ''],
] as const)('of a %s only wiggles what is seen there', (type, names) => {
  // Both sides are sorted, so the order in the menu is not checked. Splitting the empty text gives
  // one empty name, which the filter takes out to leave an empty list for the effect.
  expect(wigglingPropertiesOf(clip('a', 0, 4, { type })).toSorted()).toEqual(
    names.split(' ').filter(Boolean).toSorted(),
  )
})
