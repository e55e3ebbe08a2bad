import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import type { TimelineClip } from '@/common/project'
import { caption, clip, clipOf, layout, project, round, track } from '../testing'

const corner = (x: number) => [{ x, y: 0 }]

/** Somebody who speaks from the second to the sixth second, with a mask on the face. */
function speech() {
  const mask = {
    id: 'm',
    vertices: corner(0),
    keyframes: { vertices: [2, 4, 6].map((time) => ({ time, vertices: corner(time) })) },
  }
  const film = clip('film', 0, 8, { bezierMasks: [mask] } as unknown as Partial<TimelineClip>)
  const words = [caption('eins', 2, 2), caption('zwei', 4, 2)]
  const tracks = [
    track('t', words, { type: 'text', syncLock: true }),
    track('v', [film], { isMainTrack: true }),
  ]
  const history = createEditorHistory(project(tracks))
  return {
    remap(enabled: boolean, ...points: [number, number][]) {
      const keyframes = points.map(([time, value]) => ({ time, value }))
      const edit = history.beginGesture('Keyframes verschieben')
      // On the way nothing is left of the words.
      history.apply([
        {
          type: 'SET_TIME_REMAP',
          payload: { clipId: 'film', enabled, keyframes: [0, 8].map((time) => ({ time, value: 0 })) },
        },
      ])
      history.apply([{ type: 'SET_TIME_REMAP', payload: { clipId: 'film', enabled, keyframes } }])
      edit.end()
    },
    turn(isReversed: boolean) {
      const copy = isReversed && { reversedMediaPath: '/back.mp4', reversedSourceIn: 0, reversedSourceOut: 8 }
      history.apply([{ type: 'UPDATE_CLIP_REVERSED', payload: { clipId: 'film', isReversed, ...copy } }])
    },
    captions: () => layout(history.getState(), 't'),
    mask: () =>
      clipOf(history.getState(), 'film').bezierMasks![0]!.keyframes!.vertices!.map(({ time, vertices }) => [
        round(time),
        vertices[0]!.x,
      ]),
  }
}

test.each<[string, [number, number][], string, [number, number][]]>([
  [
    'as it is',
    [
      [0, 0],
      [8, 8],
    ],
    'eins 2–4, zwei 4–6',
    [
      [2, 2],
      [4, 4],
      [6, 6],
    ],
  ],
  [
    'twice as fast at first',
    [
      [0, 0],
      [2, 4],
      [8, 8],
    ],
    'eins 1–2, zwei 2–5',
    [
      [1, 2],
      [2, 4],
      [5, 6],
    ],
  ],
  [
    'with a still',
    [
      [0, 0],
      [3, 3],
      [5, 3],
      [8, 6],
    ],
    'eins 2–6, zwei 6–8',
    [
      [2, 2],
      [6, 4],
      [8, 6],
    ],
  ],
  [
    'there and back',
    [
      [0, 0],
      [4, 8],
      [8, 0],
    ],
    'eins 1–2, zwei 2–3',
    [
      [1, 2],
      [2, 4],
      [3, 6],
      [5, 6],
      [6, 4],
      [7, 2],
    ],
  ],
])(
  'captions and masks are where words and faces are in a clip that plays %s',
  (_, points, captions, mask) => {
    const film = speech()
    film.remap(true, ...points)
    expect(film.captions()).toBe(captions)
    expect(film.mask()).toEqual(mask)
    film.remap(false, ...points)
    expect(film.captions()).toBe('eins 2–4, zwei 4–6')
    expect(film.mask()).toEqual([
      [2, 2],
      [4, 4],
      [6, 6],
    ])
  },
)

test('a caption whose words a remap leaves out comes back with them', () => {
  const film = speech()
  film.remap(true, [0, 0], [8, 4])
  expect(film.captions()).toBe('eins 4–8')
  film.remap(false, [0, 0], [8, 4])
  expect(film.captions()).toMatch(/eins 2–4, zwei\w* 4–6/)
})

test('a mask stays on the face in a film that runs backwards, and forwards again', () => {
  const { turn, mask } = speech()
  const before = mask()
  turn(true)
  // The picture that began at 6 s ends at 2 s.
  expect(mask()).toEqual([6, 4, 2].map((time) => [round(8 - time - 1 / 30), time]))
  turn(false)
  expect(mask()).toEqual(before)
})
