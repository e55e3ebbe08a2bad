import { expect, test } from 'vitest'
import { createEditorState, type MediaItem } from '@/common/project'
import { film } from '../anyEdit/film'
import { clip, layout, project, run, track } from '../testing'

const placesOf = ({ tracks }: ReturnType<typeof film>) =>
  tracks.flatMap(({ name, clips }) => clips.map(({ type, start }) => [name, type, start]))

test('films go from the source monitor onto the tracks of the open composition', () => {
  const open = run(
    film(),
    { type: 'SET_TRACK_TARGET', payload: { type: 'video', trackId: 't1' } },
    { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp' } },
  )
  const next = run(open, { type: 'OVERWRITE_FROM_SOURCE', payload: { mediaId: 'm', targetTime: 10 } })
  expect(placesOf(next).at(-1)).toEqual(['comp-v', 'video', 10])
})

test('a narration from the source monitor leaves the music whole', () => {
  const talk = { id: 'talk', name: 'Sprecher', type: 'audio', duration: 4 } as MediaItem
  const music = project([track('t1', []), track('a2', [clip('music', 0, 30, { type: 'audio' })])], {
    media: [talk],
  })
  for (const type of ['INSERT_FROM_SOURCE', 'OVERWRITE_FROM_SOURCE'] as const) {
    const next = run(music, { type, payload: { mediaId: 'talk', targetTime: 10 } })
    expect(layout(next, 'a2')).toBe('music 0–30')
    expect(placesOf(next).at(-1)).toEqual(['Audio 2', 'audio', 10])
  }
})

test('who has pressed O at the first picture, in the film or in the source, can insert that as before', () => {
  const song = { id: 'song', name: 'Lied', type: 'audio', duration: 30 } as MediaItem
  const next = run(
    { ...createEditorState(), media: [song] },
    { type: 'SET_TIMELINE_OUT', payload: { time: 0 } },
    { type: 'SET_SOURCE_OUT', payload: { mediaId: 'song', time: 0 } },
    { type: 'INSERT_FROM_SOURCE', payload: { mediaId: 'song', targetTime: 2 } },
  )
  expect(placesOf(next)).toEqual([['Audio 2', 'audio', 2]])
})

test('marks that nobody has set are cleared without a step', () => {
  const looked = { ...film(), sourceMarks: { m: { playhead: 3 } } }
  for (const type of ['SET_SOURCE_IN', 'SET_SOURCE_OUT'] as const)
    expect(run(looked, { type, payload: { mediaId: 'm', time: null } })).toBe(looked)
})

test('a sound from the source monitor gets a track of its own where there is none', () => {
  const song = { id: 'song', name: 'Lied', type: 'audio', duration: 30 } as MediaItem
  const fresh = { ...createEditorState(), media: [song] }
  const next = run(fresh, { type: 'INSERT_FROM_SOURCE', payload: { mediaId: 'song', targetTime: 2 } })
  expect(placesOf(next)).toEqual([['Audio 2', 'audio', 2]])
})

test.each([
  ['an answer', undefined],
  ['an answer that was looked at before', { answer: { playhead: 3 } }],
])('%s that was kept of a recording goes into the film without the rest of it', (_, sourceMarks) => {
  const part = { isSubclip: true, subclipIn: 600, subclipOut: 607 }
  const answer = { id: 'answer', name: 'Antwort', type: 'video', duration: 3600, ...part } as MediaItem
  const before = project([track('t1', [])], { media: [answer], sourceMarks })
  const laid = run(
    before,
    { type: 'SET_SOURCE_MEDIA', payload: 'answer' },
    { type: 'OVERWRITE_FROM_SOURCE', payload: { targetTime: 0 } },
  )
  expect(laid.tracks[0]!.clips).toMatchObject([{ start: 0, duration: 7, inPoint: 600 }])
})

test('a photo that was opened at its last moment, as by matching the frame, is laid as long as ever', () => {
  const photo = { id: 'photo', name: 'Foto', type: 'image' } as MediaItem
  const laid = run(
    project([track('t1', [clip('X', 0, 5)])], { media: [photo] }),
    { type: 'SET_SOURCE_MEDIA', payload: { mediaId: 'photo', playhead: 4.9 } },
    { type: 'INSERT_FROM_SOURCE', payload: { targetTime: 5 } },
  )
  expect(laid.tracks[0]!.clips[1]).toMatchObject({ start: 5, duration: 5 })
})
