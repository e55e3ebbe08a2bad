import { succeeds } from '@/common/async'
import {
  freeCardTenants,
  isLocalFileListed,
  localVramFreeMb,
  waitForGpu,
  waitForServerBack,
  withGpuLane,
} from '@/making/generation'
import { getConfig } from '@/making/world/proxy'
import type { CardServices, LocalVideoOptions } from '../deps'

/** Which of the server's optional files are there. */
export async function localVideoOptions(): Promise<LocalVideoOptions> {
  const image = {
    'comfy:qwen-image-edit': isLocalFileListed('style-lora-image'),
    'comfy:qwen-image-2.1-turbo': isLocalFileListed('style-lora-image-qwen21'),
  }
  return {
    distilled: isLocalFileListed('wan-distill-lora'),
    upscale: isLocalFileListed('upscale-x2'),
    layoutLora: isLocalFileListed('layout-lora'),
    styleLora: isLocalFileListed('style-lora'),
    voiceLora: Boolean(await getConfig('LTX25_ID_LORA_FILE').catch(() => null)),
    styleLoraImage: Object.values(image).some(Boolean) ? image : false,
    vramFreeMb: localVramFreeMb(),
  }
}

export function cardServices(): CardServices {
  const api = globalThis.desktopApi
  return {
    systemMemory: api && (() => api.system.memory()),
    gpuBusy: async (isBusy) => api?.gpuFit.busy('auto-render', isBusy),
    releaseLocalEngine: ({ chatModel, keepComfy, onEvent }) =>
      withGpuLane(
        'Auto-Video: GPU freigeben',
        async () => {
          const released = chatModel ? await api?.qwen.releaseGpu().catch(() => null) : null
          if (released)
            onEvent?.({
              stage: 'queue',
              status: 'running',
              summary: 'Sprachmodell von der Grafikkarte genommen.',
            })
          await freeCardTenants({ keepComfy })
        },
        { onEvent },
      ),
    waitForGpu,
    restartLocalServer: async () =>
      api !== undefined && (await succeeds(api.comfy.restart())) && waitForServerBack(),
  }
}
