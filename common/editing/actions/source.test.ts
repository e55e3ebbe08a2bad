import { expect, test } from 'vitest'
import { createEditorState, type MediaItem } from '@/common/project'
import { film } from '../anyEdit/film'
import { run } from '../testing'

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

test('a sound from the source monitor gets a track of its own where there is none', () => {
  const song = { id: 'song', name: 'Lied', type: 'audio', duration: 30 } as MediaItem
  const fresh = { ...createEditorState(), media: [song] }
  const next = run(fresh, { type: 'INSERT_FROM_SOURCE', payload: { mediaId: 'song', targetTime: 2 } })
  expect(placesOf(next)).toEqual([['Audio 2', 'audio', 2]])
})
