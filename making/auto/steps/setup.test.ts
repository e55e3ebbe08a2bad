import { expect, test, vi } from 'vitest'
import { runSteps } from '@/making/runs'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps } from '../deps'
import { createManifest } from '../manifest'
import type { AutoVideoManifest } from '../records'
import { setup } from './setup'

test('what was read of attached videos is kept when no engine is there, and not read again', async () => {
  const source = { kind: 'video', name: 'Meer.mp4', sourcePath: '/meer.mp4' }
  const brief = { ...DEFAULT_AUTO_BRIEF, prompt: 'Das Meer', mix: { sources: [source], saved: null } }
  let saved = createManifest({ runId: 'r', brief: brief as never })
  const resolveMix = vi.fn(async () => ({ said: [], context: 'Das Wasser steigt.', script: null }))
  const explainUnavailable = () => ({ code: 'key', message: null })
  const world = { tell() {}, hasKey: () => false, clients: {}, explainUnavailable, resolveMix }
  for (let attempt = 0; attempt < 2; attempt++)
    await expect(
      runSteps<AutoVideoManifest, AutoDeps>({
        steps: [setup],
        state: saved,
        world: world as unknown as AutoDeps,
        signal: new AbortController().signal,
        save: async (state) => {
          saved = state
        },
        approve: async () => true,
      }),
    ).rejects.toMatchObject({ fault: expect.anything() })
  expect(saved.mix).toMatchObject({ context: 'Das Wasser steigt.' })
  expect(resolveMix).toHaveBeenCalledTimes(1)
})
