import type { RemoteConfig } from '@/host/bridge'
import { PLACEHOLDER_KEY, startForwarder } from './forwarder'
import { type LocalEngineStore, OWN_OLLAMA } from './localEngines'
import { connectPc, givenPc, HOST_RELAY } from './place'

let config: RemoteConfig | null = null

/** What pages read once, while they load; null where this copy works alone. */
export const remoteConfig = () => config

/** The models of the PC, which are larger than those of a small device. */
const DEVICE_VALUES = { QWEN_MODEL: 'qwen3.6', VISION_MODEL: 'qwen3-vl:2b', VISION_NUM_GPU: '-1' }

/** Where the editing backend finds its model. */
export const modelOfEditing = (isOwn: boolean) => (isOwn ? OWN_OLLAMA : `${config?.baseUrl}/v1/relay/ollama`)

/** Connects this copy to the PC that it was given, before anything asks where the heavy work is done. */
export async function bootRemote(engines: LocalEngineStore): Promise<void> {
  const pc = givenPc()
  if (!pc) return
  const { url } = await startForwarder(pc)
  const jobRunner = pc.role === 'runner'
  config = { baseUrl: url, apiKey: PLACEHOLDER_KEY, jobRunner }
  connectPc(pc)
  Object.assign(process.env, {
    COMFYUI_AUTOSTART: '0',
    QWEN_BASE_URL: url,
    QWEN_API_KEY: PLACEHOLDER_KEY,
    OLLAMA_BASE_URL: `${url}/v1/relay/ollama`,
    DUZ_OLLAMA_BASE_URL: modelOfEditing(!jobRunner && engines.get().duz),
    ...(!jobRunner && { ZQ_PC_STOCK_BASE: `${url}${HOST_RELAY}/stock`, ...DEVICE_VALUES }),
  })
  console.log(`[Remote] works against the PC at ${new URL(pc.base).host}`)
}
