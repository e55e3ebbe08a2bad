import { expect, test } from 'vitest'
import { clip, track } from './testing'
import type { TimelineTrack } from './track'
import { jsonPieces, workPieces } from './workPieces'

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

test.each(['the film', 'a nested composition'])('an edit in %s writes one clip anew', (place) => {
  const clips = Array.from({ length: 100 }, (_, i) => clip(`c${i}`, i, 1))
  const timelineOf = (tracks: TimelineTrack[]) =>
    place === 'the film'
      ? { tracks }
      : { tracks: [], editorExtensions: { compositions: [{ id: 'n', tracks }] } }
  const before = new Set(workPieces(timelineOf([track('v', clips)])))
  const edited = timelineOf([track('v', clips.with(50, clip('c50', 50, 0.5)))])
  const after = workPieces(edited)
  expect(after.join('')).toBe(JSON.stringify(edited))
  expect(after.filter((piece) => !before.has(piece))).toEqual([JSON.stringify(clip('c50', 50, 0.5))])
})
