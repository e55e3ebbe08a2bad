/** How a service wants its key. */
type KeyInjection =
  | { injection: 'bearer' }
  | { injection: 'header'; header: string; prefix?: string }
  | { injection: 'query'; param: string }
  | { injection: 'none' }

/**
 * The injection field decides which other fields exist: header and prefix can only be read once it
 * is known to be 'header', param once it is 'query'. Both fields below are optional, as a service
 * may have no variable and no relative.
 */
type ServiceEntry = KeyInjection & {
  /** The environment variable that may hold the key. */
  env?: string
  /** The user's key for that service serves this one too. */
  aliasOf?: string
}

/**
 * Without as const the type of injection would widen to string, and the entries that spread this
 * object would no longer fit KeyInjection.
 */
const bearer = { injection: 'bearer' } as const
/**
 * The prefix stands directly before the key and so has to bring its own space: 'Token ' and the
 * key abc give "Token abc". Without a prefix the field is left out.
 */
const header = (name: string, prefix?: string) =>
  ({ injection: 'header', header: name, ...(prefix && { prefix }) }) as const
/**
 * The name goes into the address as written here, with only the key being encoded: client_id and
 * the key abc give client_id=abc.
 */
const query = (param: string) => ({ injection: 'query', param }) as const
/**
 * Matches none of the cases in injectKey, so address and headers stay as they were, even where an
 * entry also names a variable.
 */
const none = { injection: 'none' } as const

/**
 * The names on the left are what callers pass as service, so renaming one also cuts off user keys
 * stored under it. An alias has to be such a name too.
 */
export const SERVICE_KEY_MAP: Readonly<Record<string, ServiceEntry>> = {
  google: { env: 'GOOGLE_API_KEY', ...query('key') },
  openai: { env: 'OPENAI_API_KEY', ...bearer },
  'openai-whisper': { env: 'OPENAI_API_KEY', ...bearer, aliasOf: 'openai' },
  'openai-image': { env: 'OPENAI_API_KEY', ...bearer, aliasOf: 'openai' },
  'openai-tts': { env: 'OPENAI_API_KEY', ...bearer, aliasOf: 'openai' },
  stability: { env: 'STABILITY_API_KEY', ...bearer },
  elevenlabs: { env: 'ELEVENLABS_API_KEY', ...header('xi-api-key') },
  runway: { env: 'RUNWAY_API_KEY', ...bearer },
  assemblyai: { env: 'ASSEMBLYAI_API_KEY', ...header('Authorization') },
  heygen: { env: 'HEYGEN_API_KEY', ...header('X-Api-Key') },
  sync: { env: 'SYNC_API_KEY', ...bearer },
  huggingface: { env: 'HUGGINGFACE_API_KEY', ...bearer },
  pexels: { env: 'PEXELS_API_KEY', ...header('Authorization') },
  pixabay: { env: 'PIXABAY_API_KEY', ...query('key') },
  freesound: { env: 'FREESOUND_API_KEY', ...header('Authorization', 'Token ') },
  jamendo: { env: 'JAMENDO_CLIENT_ID', ...query('client_id') },
  giphy: { env: 'GIPHY_SDK_KEY', ...query('api_key') },
  fal: { env: 'FAL_API_KEY', ...header('Authorization', 'Key ') },
  pollinations: { env: 'POLLINATIONS_API_KEY', ...query('key') },
  googleCloud: { env: 'GOOGLE_CLOUD_API_KEY', ...query('key') },
  twelvelabs: { env: 'TWELVELABS_API_KEY', ...bearer },
  revai: { env: 'REVAI_API_KEY', ...bearer },
  replicate: { env: 'REPLICATE_API_TOKEN', ...bearer },
  cloudinary: { env: 'CLOUDINARY_API_KEY', ...none },
  comfy: none,
  synthesia: { env: 'SYNTHESIA_API_KEY', ...bearer },
  youtube: { env: 'YOUTUBE_API_KEY', ...query('key') },
  deepai: { env: 'DEEPAI_API_KEY', ...header('api-key') },
  bfl: { env: 'BFL_API_KEY', ...header('x-key') },
  kling: { env: 'KLING_ACCESS_KEY', ...header('Authorization', 'Bearer ') },
  luma: { env: 'LUMA_API_KEY', ...bearer },
  pika: { env: 'PIKA_API_KEY', ...bearer },
  removebg: { env: 'REMOVEBG_API_KEY', ...header('X-Api-Key') },
  mubert: { env: 'MUBERT_API_KEY', ...bearer },
}

/**
 * The check for an own property keeps inherited names such as toString from passing as entries. An
 * unknown service gives undefined, which callers have to expect.
 */
export const serviceEntry = (service: string): ServiceEntry | undefined =>
  Object.hasOwn(SERVICE_KEY_MAP, service) ? SERVICE_KEY_MAP[service] : undefined

/** Services that accept the one Google key. */
export const SHARE_GOOGLE_KEY: ReadonlySet<string> = new Set(['youtube', 'googleCloud', 'google'])

/** Stock and music services that a PC host answers for a device, with the origins of their APIs. */
export const PC_STOCK_HOSTS: Readonly<Record<string, string>> = {
  pexels: 'https://api.pexels.com',
  pixabay: 'https://pixabay.com',
  freesound: 'https://freesound.org',
  jamendo: 'https://api.jamendo.com',
}
