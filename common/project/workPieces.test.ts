import { expect, test } from 'vitest'
import { jsonPieces } from './workPieces'

test('a timeline is written as JSON writes it, also after an edit of one clip', () => {
  const clip = (id: string, props: object) => ({ id, title: 'Größe "1"\n', start: 0.5, props })
  const timeline = {
    tracks: [
      { id: 't', clips: [clip('a', { keys: [1, undefined, null] }), clip('b', { 'a"b': true })] },
      undefined,
    ],
    at: new Date(0),
    left: undefined,
    run: () => {},
    none: null,
    far: Number.POSITIVE_INFINITY,
  }
  expect(jsonPieces(timeline, 4).join('')).toBe(JSON.stringify(timeline))
  const [track] = timeline.tracks
  const edited = { ...timeline, tracks: [{ ...track, clips: [track!.clips[0], clip('b', { scale: 50 })] }] }
  expect(jsonPieces(edited, 4).join('')).toBe(JSON.stringify(edited))
})
