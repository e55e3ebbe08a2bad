import { expect, test } from 'vitest'
import { MAIN_COMPOSITION_ID } from './composition'
import { mainComposition } from './defaults'
import { clipsOfFilm, footageOf } from './footage'
import type { MediaItem } from './media'
import { clip, track } from './testing'

const medium = (id: string, more: Partial<MediaItem> = {}): MediaItem => ({
  id,
  name: id,
  type: 'video',
  ...more,
})
const media = [
  medium('talk'),
  medium('short', { excerptOf: 'talk', excerptStartS: 100 }),
  medium('shorter', { excerptOf: 'short', excerptStartS: 5 }),
  medium('orphan', { excerptOf: 'deleted', excerptStartS: 5 }),
  medium('one', { excerptOf: 'other', excerptStartS: 1 }),
  medium('other', { excerptOf: 'one', excerptStartS: 1 }),
]

test.each([
  ['talk', 'talk', 0],
  ['shorter', 'talk', 105],
  ['orphan', 'orphan', 0],
  ['one', 'other', 1],
])('the footage of %s is %s from second %d', (mediaId, id, offset) => {
  expect(footageOf({ mediaId }, media)).toEqual({ medium: media.find((one) => one.id === id), offset })
})

test('a film has the clips of its nested compositions, and none twice', () => {
  const tracks = [track('v', [clip('a', 0, 4)])]
  const nested = { ...mainComposition([track('n', [clip('b', 0, 4)])]), id: 'nested' }
  const film = { tracks, compositions: [mainComposition(tracks), nested] }
  const ids = clipsOfFilm({ ...film, activeCompositionId: MAIN_COMPOSITION_ID }).map(({ id }) => id)
  expect(ids).toEqual(['a', 'b'])
})
