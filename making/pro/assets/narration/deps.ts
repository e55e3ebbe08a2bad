/*
 * Connects the narration to the desktop bridge, the voice services and the GPU lane; the key
 * status is awaited before a voice service is built.
 */
import { desktop } from '@/host/bridge'
import { freeCardTenants, withGpuLane } from '@/making/generation'
import { createDefaultTts, ElevenLabsClient } from '@/making/voices'
import { hasKey, initKeyStatus } from '@/making/world/proxy'
import type { NarrationDeps } from './types'

/** The voices of this installation. */
export function realNarrationDeps(signal?: AbortSignal): NarrationDeps {
  const { qwen, narration } = desktop()
  return {
    async createTts() {
      await initKeyStatus()
      return createDefaultTts({ hasKey })
    },
    elevenVoices: ElevenLabsClient.getVoices,
    makeRoom: () =>
      withGpuLane(
        'Sprecher: GPU freigeben',
        async () => {
          // A failed release is swallowed so that the other tenants of the card are still freed.
          await qwen.releaseGpu().catch(() => {})
          await freeCardTenants()
        },
        { signal },
      ),
    join: (request) => narration.join(request),
  }
}
