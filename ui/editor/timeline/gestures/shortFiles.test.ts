/*
 * Checks that clips cut from short excerpt files can be pulled past the ends of those files, and
 * then play the long recording instead. Each test builds the same small project, edits it through
 * a held drag or dispatched actions, and compares what the clips show in seconds of the recording.
 */
import { expect, test } from 'vitest'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import { linkPair } from '@/common/editing/ops/links'
import { project, round } from '@/common/editing/testing'
import { footageOf } from '@/common/project'
import { clip, track } from '@/common/project/testing'
import { sourceRangeOf } from '@/common/speed'
import type { DragMode } from './press'
import { hold } from './testing'

/** Two answers of an hour's interview, cut by a run: each plays a short working file, the first with its own sound. */
function interview() {
  // Each short file holds 14 seconds and the clips use 2 to 12 of them, which leaves 2 seconds
  // spare on either side.
  const short = { excerptOf: 'talk', source: 'excerpt', type: 'video' as const, fps: 25, path: '/s.mp4' }
  const media = [
    { id: 'talk', name: 'Interview', type: 'video' as const, duration: 3600, fps: 25, path: '/talk.mp4' },
    { ...short, id: 's1', name: 'a', duration: 14, excerptStartS: 98 },
    { ...short, id: 's2', name: 'b', duration: 14, excerptStartS: 998 },
  ]
  // With the excerpt starting at 98, an in point of 2 shows second 100 of the recording, so the
  // first clip shows 100–110 and the second 1000–1010.
  const piece = { inPoint: 2, outPoint: 12 }
  const state = project(
    [
      track(
        't1',
        [clip('a', 0, 10, { mediaId: 's1', ...piece }), clip('b', 10, 10, { mediaId: 's2', ...piece })],
        {
          name: 'Main Track',
        },
      ),
      track('t2', [clip('sound', 0, 10, { type: 'audio', mediaId: 's1', ...piece })], { type: 'audio' }),
    ],
    { media },
  )
  return createEditorHistory({ ...state, linkedPairs: [linkPair('a', 'sound')] })
}

/** What each clip shows of the interview, and from which file. */
function shown({ tracks, media }: ReturnType<ReturnType<typeof createEditorHistory>['getState']>) {
  const places = tracks.flatMap(({ clips }) =>
    clips.map((one) => {
      // The offset puts both files on one scale, so a clip reads the same range whether it plays
      // the excerpt or the recording.
      const { offset } = footageOf(one, media)!
      const range = sourceRangeOf(one)
      return [one.id, `${round(range.in + offset)}–${round(range.out + offset)} ${one.mediaId} ${one.path}`]
    }),
  )
  return Object.fromEntries(places)
}

// The first file reaches second 112: pulling the end by 1 to 111 keeps it, while pulling by 30 to
// 140 needs the recording. A clip whose range still fits, such as the second one after the roll,
// keeps its short file.
test.each<[string, string, DragMode, number, Record<string, string>]>([
  ['its end', 'a', 'trimEnd', 30, { a: '100–140 talk', sound: '100–140 talk', b: '1000–1010 s2' }],
  ['its end by little', 'a', 'trimEnd', 1, { a: '100–111 s1', sound: '100–111 s1', b: '1000–1010 s2' }],
  ['its start', 'b', 'trimStart', -20, { b: '980–1010 talk', a: '100–110 s1' }],
  ['what it shows', 'a', 'slip', -50, { a: '50–60 talk', sound: '50–60 talk', b: '1000–1010 s2' }],
  ['the cut behind it', 'a', 'rollRight', 8, { a: '100–118 talk', b: '1008–1010 s2' }],
])('past the short file of a run, %s can be pulled on in the recording', (_, id, mode, travel, places) => {
  const history = interview()
  const before = history.getState()
  const drag = hold(history, id, mode)
  // The halfway stop shows that travel counts from the press: if steps added up, a pull of 30
  // would end at 45.
  drag.to(travel / 2)
  drag.to(travel)
  drag.release()
  const now = shown(history.getState())
  // Only the clips named in the case are compared, and the path at the end of each text is left
  // open.
  expect(Object.fromEntries(Object.keys(places).map((one) => [one, now[one]]))).toEqual(
    Object.fromEntries(Object.entries(places).map(([one, place]) => [one, expect.stringContaining(place)])),
  )
  // One undo has to take back the whole drag, both steps and any change of file included.
  history.undo()
  expect(history.getState().tracks).toEqual(before.tracks)
})

test('the assistant can, too, and back again', () => {
  const history = interview()
  history.dispatch({ type: 'TRIM_CLIP', payload: { clipId: 'b', newStart: 10, newDuration: 60 } })
  expect(shown(history.getState()).b).toBe('1000–1060 talk /talk.mp4')
  // The shorter range would fit the excerpt again, yet the clip stays on the recording.
  history.dispatch({ type: 'TRIM_CLIP', payload: { clipId: 'b', newStart: 10, newDuration: 5 } })
  expect(shown(history.getState()).b).toBe('1000–1005 talk /talk.mp4')
})

test('two pieces that play different files of the recording can be made one again', () => {
  const history = interview()
  history.dispatch({ type: 'SPLIT_CLIP', payload: { clipId: 'b', splitTime: 15 } })
  const [, left, right] = history.getState().tracks[0]!.clips.map(({ id }) => id)
  // The right half now shows 1005–1035 from the recording, while the left half still ends at 1005
  // in the short file.
  history.dispatch({ type: 'TRIM_CLIP', payload: { clipId: right!, newStart: 15, newDuration: 30 } })
  const joining: EditorAction[] = [
    { type: 'HEAL_THROUGH_EDIT', payload: { leftClipId: left!, rightClipId: right! } },
    { type: 'MERGE_CLIPS', payload: { clipIds: [left!, right!] } },
  ]
  for (const action of joining) {
    history.dispatch(action)
    // Taken by position, second after the untouched first clip, so the test does not depend on
    // which id the joined clip keeps.
    expect(Object.values(shown(history.getState()))[1]).toBe('1000–1035 talk /talk.mp4')
    // Brings the two pieces back, so that the other action starts from the same state.
    history.undo()
  }
})
