/*
 * Checks how loud the music step sets a song, with and without a speaker. Each case builds a
 * storyboard from one narration entry, runs the step alone through runSteps with a stubbed
 * library, and reads the volume from the final state.
 */
import { expect, test } from 'vitest'
import type { MusicDeps } from '@/making/music'
import { runSteps } from '@/making/runs'
import { storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps } from '../deps'
import { createManifest } from '../manifest'
import type { AutoVideoManifest } from '../records'
import { music } from './music'

const song = { id: 's', source: 'jamendo', type: 'audio', title: 'Song', duration: 90, downloadUrl: '/s.mp3' }

// A medium intensity asks for 18 dB less, a factor of about 0.126, hence 13. With nobody speaking,
// the song goes from -10 to -18 LUFS: 8 dB less, about 0.398, hence 40.
test.each([
  ['lies far under a narrator', 'speech', 13],
  ['is as loud as a voice where nobody speaks', 'beat', 40],
])('music %s', async (_, kind, volume) => {
  const narration = [{ kind, text: 'Das Meer ist heute ganz still.' }]
  const { storyboard } = storyboardFromModel(
    {
      title: 'Am Meer',
      music: { present: true, mood: 'calm', intensity: 'mid' },
      entities: [],
      scenes: [{ narration, shots: [{ action: 'Waves roll in' }] }],
    },
    { brief: DEFAULT_AUTO_BRIEF },
  )
  // Only what the step calls is stubbed, which is why the cast goes through unknown.
  const library = {
    searchJamendoTracks: async () => ({ tracks: [song] }),
    importStockAsset: async () => ({ ...song, assetPath: '/s.mp3' }),
    measureLufs: async () => -10,
  } as unknown as MusicDeps
  const { state } = await runSteps<AutoVideoManifest, AutoDeps>({
    steps: [music],
    state: {
      ...createManifest({ runId: 'r', brief: DEFAULT_AUTO_BRIEF, storyboard }),
      engineId: 'gen4.5',
    },
    world: { projectPath: '/p', tell() {}, hasKey: () => true, music: library } as unknown as AutoDeps,
    signal: new AbortController().signal,
    save: async () => {},
    approve: async () => true,
  })
  expect(state.music?.volume).toBe(volume)
})
