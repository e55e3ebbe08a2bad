import { withoutSlashes } from '@/common/basics'
import { type Endpoint, setting } from '../chat/endpoint'

const DEFAULT_BASE_URL = 'http://localhost:8000'
const DEFAULT_MODEL = 'zerquill-works-editor-v1'

/** The names of its own go first: the language model may use the shared ones for another server. */
export const getConfig = (): Endpoint => ({
  baseUrl: withoutSlashes(setting('ZQ_API_BASE', 'ZQ_MODEL_API_URL', 'BASE_URL')) || DEFAULT_BASE_URL,
  apiKey: setting('ZQ_API_KEY', 'ZQ_MODEL_API_KEY', 'API_KEY'),
  model: setting('ZQ_MODEL_NAME', 'MODEL') || DEFAULT_MODEL,
})

/** Only scheme, host and port of the base count; nothing comes of one that is no address. */
export const addressOf = (path: string, baseUrl: string): string | undefined => URL.parse(path, baseUrl)?.href
