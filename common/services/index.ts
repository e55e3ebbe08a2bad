type KeyInjection =
  | { injection: 'bearer' }
  | { injection: 'header'; header: string; prefix?: string }
  | { injection: 'query'; param: string }
  | { injection: 'none' }

type ServiceEntry = KeyInjection & {
  /** Where the key may go: these hosts and those below them. */
  hosts: readonly string[]
  /** The environment variable that may hold the key. */
  env?: string
  /** The user's key for that service serves this one too. */
  aliasOf?: string
}

const bearer = { injection: 'bearer' } as const
const header = (name: string, prefix?: string) =>
  ({ injection: 'header', header: name, ...(prefix && { prefix }) }) as const
const query = (param: string) => ({ injection: 'query', param }) as const
const none = { injection: 'none', hosts: [] } as const

const openai = { env: 'OPENAI_API_KEY', ...bearer, hosts: ['openai.com'] }
/** Named one by one: other hosts of that domain serve what anybody stores there. */
const google = [
  'customsearch',
  'generativelanguage',
  'language',
  'speech',
  'texttospeech',
  'translation',
  'videointelligence',
  'vision',
  'www',
  'youtube',
].map((name) => `${name}.googleapis.com`)

export const SERVICE_KEY_MAP: Readonly<Record<string, ServiceEntry>> = {
  google: { env: 'GOOGLE_API_KEY', ...query('key'), hosts: google },
  openai,
  'openai-whisper': { ...openai, aliasOf: 'openai' },
  'openai-image': { ...openai, aliasOf: 'openai' },
  'openai-tts': { ...openai, aliasOf: 'openai' },
  stability: { env: 'STABILITY_API_KEY', ...bearer, hosts: ['stability.ai'] },
  elevenlabs: { env: 'ELEVENLABS_API_KEY', ...header('xi-api-key'), hosts: ['elevenlabs.io'] },
  runway: { env: 'RUNWAY_API_KEY', ...bearer, hosts: ['runwayml.com'] },
  assemblyai: { env: 'ASSEMBLYAI_API_KEY', ...header('Authorization'), hosts: ['assemblyai.com'] },
  heygen: { env: 'HEYGEN_API_KEY', ...header('X-Api-Key'), hosts: ['heygen.com'] },
  sync: { env: 'SYNC_API_KEY', ...header('x-api-key'), hosts: ['sync.so', 'synclabs.so'] },
  huggingface: { env: 'HUGGINGFACE_API_KEY', ...bearer, hosts: ['huggingface.co'] },
  pexels: { env: 'PEXELS_API_KEY', ...header('Authorization'), hosts: ['pexels.com'] },
  pixabay: { env: 'PIXABAY_API_KEY', ...query('key'), hosts: ['pixabay.com'] },
  freesound: { env: 'FREESOUND_API_KEY', ...header('Authorization', 'Token '), hosts: ['freesound.org'] },
  jamendo: { env: 'JAMENDO_CLIENT_ID', ...query('client_id'), hosts: ['jamendo.com'] },
  giphy: { env: 'GIPHY_SDK_KEY', ...query('api_key'), hosts: ['giphy.com'] },
  fal: { env: 'FAL_API_KEY', ...header('Authorization', 'Key '), hosts: ['fal.run', 'fal.ai'] },
  pollinations: { env: 'POLLINATIONS_API_KEY', ...query('key'), hosts: ['pollinations.ai'] },
  googleCloud: { env: 'GOOGLE_CLOUD_API_KEY', ...query('key'), hosts: google },
  twelvelabs: { env: 'TWELVELABS_API_KEY', ...bearer, hosts: ['twelvelabs.io'] },
  revai: { env: 'REVAI_API_KEY', ...bearer, hosts: ['rev.ai'] },
  replicate: { env: 'REPLICATE_API_TOKEN', ...bearer, hosts: ['replicate.com'] },
  cloudinary: { env: 'CLOUDINARY_API_KEY', ...none },
  comfy: none,
  synthesia: { env: 'SYNTHESIA_API_KEY', ...bearer, hosts: ['synthesia.io'] },
  youtube: { env: 'YOUTUBE_API_KEY', ...query('key'), hosts: google },
  deepai: { env: 'DEEPAI_API_KEY', ...header('api-key'), hosts: ['deepai.org'] },
  bfl: { env: 'BFL_API_KEY', ...header('x-key'), hosts: ['bfl.ai', 'bfl.ml'] },
  kling: { env: 'KLING_ACCESS_KEY', ...header('Authorization', 'Bearer '), hosts: ['klingai.com'] },
  luma: { env: 'LUMA_API_KEY', ...bearer, hosts: ['lumalabs.ai'] },
  pika: { env: 'PIKA_API_KEY', ...bearer, hosts: ['pika.art'] },
  removebg: { env: 'REMOVEBG_API_KEY', ...header('X-Api-Key'), hosts: ['remove.bg'] },
  /** Cuts films after a reference. It has no usual host: address and key are entered together. */
  gateway: { ...bearer, hosts: [] },
  mubert: { env: 'MUBERT_API_KEY', ...bearer, hosts: ['mubert.com'] },
}

export const serviceEntry = (service: string): ServiceEntry | undefined =>
  Object.hasOwn(SERVICE_KEY_MAP, service) ? SERVICE_KEY_MAP[service] : undefined

export const browserKeyName = (service: string) =>
  `videoeditor_${service === 'googleCloud' ? 'google' : service}_key`

/** Services that accept the one Google key. */
export const SHARE_GOOGLE_KEY: ReadonlySet<string> = new Set(['youtube', 'googleCloud', 'google'])

/** Stock and music services that a PC host answers for a device, with the origins of their APIs. */
export const PC_STOCK_HOSTS: Readonly<Record<string, string>> = {
  pexels: 'https://api.pexels.com',
  pixabay: 'https://pixabay.com',
  freesound: 'https://freesound.org',
  jamendo: 'https://api.jamendo.com',
}
