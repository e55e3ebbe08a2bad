import { withoutSlashes } from '@/common/basics'
import { ownServers } from '@/host/servers'
import { type Endpoint, setting } from '../chat/endpoint'

const DEFAULT_MODEL = 'qwen3.6'

/** Read at every call: the start of a device and the user's file of settings change them while the host runs. */
export function getConfig(): Endpoint {
  const { modelAddress, modelKey, modelName } = ownServers()
  return {
    baseUrl: modelAddress || withoutSlashes(setting('QWEN_BASE_URL', 'BASE_URL')),
    // The key of the environment is meant for the server that is named there.
    apiKey: modelKey || (modelAddress ? '' : setting('QWEN_API_KEY', 'API_KEY')),
    model: modelName || setting('QWEN_MODEL') || DEFAULT_MODEL,
  }
}

export const ollamaAddress = (): string =>
  withoutSlashes(setting('OLLAMA_BASE_URL')) || 'http://localhost:11434'

/** Why an address cannot be used, or null. */
export const addressFault = (address: string): string | null =>
  URL.canParse(address) ? null : 'Invalid Qwen base URL: Invalid URL'
