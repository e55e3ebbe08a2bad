/*
 * Checks captions that belong to a sound whose cuts lie elsewhere than those of its picture. A
 * state with four answers is built, a history applies the edits, and the sounds alone, before and
 * after, tell which sentences are still heard whole and where. That list is what the caption track
 * is held against, so no test contains fixed caption times. It relies on caption ids such as B1/2,
 * whose part before the slash names the sound.
 */
import { expect, test } from 'vitest'
import { clipEnd, type EditorState, sourceRange, type TimelineClip } from '@/common/project'
import { sourceTimeAt } from '@/common/timeline'
import { createEditorHistory } from '../history/history'
import { linkPair } from '../ops/links'
import type { EditorAction } from '../reducer/table'
import { caption, clip, project, round, track } from '../testing'

const NAMES = ['A', 'B', 'C', 'D']
const [EACH_S, SENTENCE_S] = [8, 2]

/** Four answers of one recording, each with its sound, which begins later or earlier than its picture; a sentence lasts 2 s. */
function interview(later: number): EditorState {
  // The first sound begins at 0 and the last ends at 32 whatever the offset is; just the three
  // cuts between them shift.
  const startOf = (i: number) => (i ? i * EACH_S + later : 0)
  const endOf = (i: number) => (i === 3 ? 4 * EACH_S : startOf(i + 1))
  const piece = (i: number, id: string, [from, to]: [number, number], type: 'video' | 'audio') => {
    // Picture and sound of an answer share this offset, which keeps them in step, and the answers
    // lie 100 s apart in the recording. For B it is 10 + 100 − 8 = 102: the picture at 8 to 16
    // shows 110 to 118, and with later at 2 the sound at 10 to 18 plays 112 to 120.
    const begins = 10 + i * 100 - i * EACH_S
    const props = { isSpeech: type === 'audio' }
    return clip(id, from, to - from, {
      type,
      props,
      mediaId: 'talk',
      ...sourceRange(begins + from, begins + to),
    })
  }
  const pictures = NAMES.map((id, i) => piece(i, id, [i * EACH_S, (i + 1) * EACH_S], 'video'))
  const sounds = NAMES.map((id, i) => piece(i, `${id}1`, [startOf(i), endOf(i)], 'audio'))
  // The sounds must last a multiple of 2 s, so later has to be even. With 2, A1 lasts 10 s and
  // gets five captions, D1 lasts 6 s and gets three.
  const captions = sounds.flatMap(({ id, start, duration }) =>
    Array.from({ length: duration / SENTENCE_S }, (_, at) =>
      caption(`${id}/${at}`, start + at * SENTENCE_S, SENTENCE_S - 0.2),
    ),
  )
  return project(
    [
      track('words', captions, { type: 'text', syncLock: true }),
      track('t1', pictures),
      track('a1', sounds, { type: 'audio' }),
    ],
    {
      linkedPairs: NAMES.map((id) => linkPair(id, `${id}1`)),
      media: [{ id: 'talk', name: 'talk', type: 'video', duration: 500 }],
    },
  )
}

const on = (state: EditorState, id: string) => state.tracks.find((one) => one.id === id)!.clips

/** Sentences that are heard whole, and where: "B1/2 at 10". */
function heardIn(before: EditorState, after: EditorState) {
  const spoken = new Map(on(before, 'a1').map((sound) => [sound.id, sound]))
  const momentOf = (one: TimelineClip) => {
    const sound = spoken.get(one.id.split('/')[0]!)!
    return sourceTimeAt(sound, one.start - sound.start)
  }
  return on(before, 'words').flatMap((one) => {
    // Sought by its old id, so the edits used here must not rename a sound; one that is gone has
    // no sentences left.
    const sound = on(after, 'a1').find(({ id }) => id === one.id.split('/')[0])
    // With later at 2, B1/2 begins 4 s into B1, at 116 of the recording. If B1 then stood at 8 and
    // began at 114, the sentence would come 2 s into it, at 10.
    const from = sound && momentOf(one) - sourceTimeAt(sound, 0)
    const isWhole = sound && from! > -0.01 && sound.start + from! + one.duration < clipEnd(sound) + 0.01
    return isWhole ? [`${one.id} at ${round(sound.start + from!)}`] : []
  })
}

const EDITS: [string, EditorAction][] = [
  ['is deleted', { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B', 'B1'], forceRipple: true } }],
  ['loses its end', { type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'B', time: 12 } }],
  ['loses its beginning', { type: 'TRIM_AWAY_BEFORE', payload: { clipId: 'B', time: 12 } }],
  [
    'ends where its cut is rolled to',
    { type: 'ROLL_EDIT', payload: { leftClipId: 'B', rightClipId: 'C', delta: -2 } },
  ],
  [
    'has another end alone',
    { type: 'ROLL_EDIT', payload: { leftClipId: 'B1', rightClipId: 'C1', delta: -2 } },
  ],
  ['comes later', { type: 'MOVE_CLIP', payload: { clipId: 'B', newStart: 0, beforeClipId: 'D' } }],
]

test.each(EDITS.flatMap(([name, edit]) => [-2, 2].map((later) => [name, later, edit] as const)))(
  'when an answer %s whose sound begins %s s beside its picture, captions stand under what is said',
  (_, later, edit) => {
    const before = interview(later)
    const history = createEditorHistory(before)
    history.apply([edit])
    const after = history.getState()
    const shown = on(after, 'words').map(({ id, start }) => `${id} at ${round(start)}`)
    // Both sides are sorted, because a moved answer changes the order in time while the expected
    // list keeps that of the old captions.
    expect(shown.toSorted()).toEqual(heardIn(before, after).toSorted())
  },
)

const rolled = (leftClipId: string, rightClipId: string, delta: number): EditorAction => ({
  type: 'ROLL_EDIT',
  payload: { leftClipId, rightClipId, delta },
})

// With later at 0, B and C meet at 16 on both tracks. The opposite deltas leave the cut of the
// sounds before that of the pictures for the J-cut, and behind it for the L-cut.
test.each<[string, number, EditorAction[]]>([
  [
    'the end of an answer whose sound ends beside its picture',
    -2,
    [
      { type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'B', time: 12 } },
      { type: 'TRIM_CLIP', payload: { clipId: 'B', newDuration: EACH_S } },
    ],
  ],
  ['their sound for a J-cut', 0, [rolled('B', 'C', 4), rolled('B1', 'C1', -4)]],
  ['their sound for an L-cut', 0, [rolled('B', 'C', -4), rolled('B1', 'C1', 4)]],
])('captions come back with %s', (_, later, edits) => {
  const before = interview(later)
  const history = createEditorHistory(before)
  // One at a time, so the second edit has to regain the captions from the state that the first one
  // left.
  for (const edit of edits) history.apply([edit])
  const after = history.getState()
  expect(on(after, 'words').map(({ id, start }) => `${id} at ${round(start)}`)).toEqual(
    heardIn(before, after),
  )
})
