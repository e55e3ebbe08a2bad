/*
 * Checks that soundingTracks looks inside compositions. Both outer tracks hold nothing but a
 * nested composition, one with a film in it and the other with a text, and just the first may
 * appear.
 */
import { expect, test } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { soundingTracks } from './TrackMixer'

test('each track that is heard has its fader, also where the sound lies in a composition', () => {
  const film = { id: 'film', name: 'Film', type: 'video' as const, url: 'local-media://%2Ffilm.mp4' }
  // Composition id to media id; null makes the inner clip a text without sound.
  const scenes = { cameras: 'film', titles: null }
  const compositions = Object.entries(scenes).map(([id, mediaId]) => ({
    id,
    tracks: [track('inner', [clip('a', 0, 4, { mediaId, type: mediaId ? 'video' : 'text' })])],
  }))
  const nested = Object.keys(scenes).map((id) =>
    track(id, [clip(`${id} clip`, 0, 4, { type: 'precomp', mediaId: null, compositionId: id })]),
  )
  const state = project(nested, { media: [film], compositions: compositions as never })
  expect(soundingTracks(state).map(({ id }) => id)).toEqual(['cameras'])
})
