/*
 * Closes gaps in small films and compares whole layouts, so that clips which must stay are checked
 * along with those that move.
 */
import { expect, test } from 'vitest'
import { linkPair } from '../ops/links'
import { caption, layout, project, run, sound, take, track } from '../testing'

test('a gap that is closed beside a J-cut takes what was said there', () => {
  // B ends at 7.4 but its sound b1 at 8, so picture and sound leave gaps of different length.
  const pictures = [take('A', 0, 4), take('B', 4, 3.4), take('C', 7.4, 4.6)]
  const before = project(
    [
      track('captions', [caption('a', 1, 2), caption('b', 5, 2), caption('c', 9, 2)], {
        type: 'text',
        syncLock: true,
      }),
      track(
        't1',
        pictures.map((one) => ({ ...one, audio: { muted: true } })),
      ),
      track('sounds', [sound('a1', 0, 4), sound('b1', 4, 4), sound('c1', 8, 4)], { type: 'audio' }),
    ],
    { linkedPairs: ['A', 'B', 'C'].map((id) => linkPair(id, `${id.toLowerCase()}1`)) },
  )
  const closed = run(
    before,
    { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B', 'b1'], forceRipple: false } },
    { type: 'CLOSE_GAP', payload: { trackId: 't1', time: 5 } },
  )
  // The picture's gap of 3.4 decides: c1 goes from 8 to 4.6 and caption c from 9 to 5.6. Caption
  // b, which lay over the gap, is gone.
  expect(layout(closed, 'sounds')).toBe('a1 0–4, c1 4.6–8.6')
  expect(layout(closed, 'captions')).toBe('a 1–3, c 5.6–7.6')
})

test('a gap that is closed over the film moves what follows at once, and all others keep their pictures', () => {
  const film = project([
    track('logos', [take('a', 0, 2), take('b', 6, 2), take('c', 8, 1), take('d', 20, 2)], { syncLock: true }),
    track('t1', [take('A', 0, 12), take('B', 12, 12)]),
  ])
  const closed = run(film, { type: 'CLOSE_GAP', payload: { trackId: 'logos', time: 4 } })
  // The gap from 2 to 6 moves b and c by 4. A further gap lies before d, so d stays at 20.
  expect(layout(closed, 'logos')).toBe('a 0–2, b 2–4, c 4–5, d 20–22')
  expect(layout(closed, 't1')).toBe('A 0–12, B 12–24')
})

test('a gap too short to be seen closes with the one that several deleted pictures leave', () => {
  const film = project([track('t1', [take('A', 0, 2), take('B', 2, 2), take('C', 4, 2), take('D', 6.01, 2)])])
  const payload = { clipIds: ['B', 'C'], forceRipple: true }
  // D starts 0.01 after C. Moving it by the deleted 4 seconds alone would leave it at 2.01.
  expect(layout(run(film, { type: 'DELETE_SELECTED_CLIPS', payload }), 't1')).toBe('A 0–2, D 2–4')
})
