import { gatewayAddress } from './gateway'
import type { UserKeys } from './userKeys'

const { env } = process

/** The web configuration of a cloud project, which is no secret; empty without one. */
function cloudProject(): string {
  if (!env.VITE_FIREBASE_API_KEY) return ''
  return JSON.stringify({
    apiKey: env.VITE_FIREBASE_API_KEY,
    authDomain: env.VITE_FIREBASE_AUTH_DOMAIN,
    projectId: env.VITE_FIREBASE_PROJECT_ID,
    storageBucket: env.VITE_FIREBASE_STORAGE_BUCKET,
    messagingSenderId: env.VITE_FIREBASE_MESSAGING_SENDER_ID,
    appId: env.VITE_FIREBASE_APP_ID,
    googleClientId: env.VITE_GOOGLE_CLIENT_ID,
    googleClientSecret: env.VITE_GOOGLE_CLIENT_SECRET,
    emulators: {
      auth: env.FIREBASE_AUTH_EMULATOR_HOST,
      firestore: env.FIRESTORE_EMULATOR_HOST,
      storage: env.FIREBASE_STORAGE_EMULATOR_HOST,
    },
  })
}

/** Settings that pages may read; everything else here stays in the host. */
const SETTINGS: Readonly<Record<string, () => string>> = {
  CLOUDINARY_CLOUD_NAME: () => env.VITE_CLOUDINARY_CLOUD_NAME || env.CLOUDINARY_CLOUD_NAME || '',
  CLOUDINARY_UPLOAD_PRESET: () => env.CLOUDINARY_UPLOAD_PRESET || env.VITE_CLOUDINARY_UPLOAD_PRESET || '',
  CLOUD_PROJECT: cloudProject,
  /** Public hosts that may take a start frame for services that only read web addresses; none unless set. */
  REFERENCE_UPLOAD_FILES: () => env.REFERENCE_UPLOAD_FILES || '',
  REFERENCE_UPLOAD_FILES_2: () => env.REFERENCE_UPLOAD_FILES_2 || '',
  REFERENCE_UPLOAD_PICTURES: () => env.REFERENCE_UPLOAD_PICTURES || '',
  /** The LoRA with which a local video model speaks like a recording; there is no usual one. */
  LTX25_ID_LORA_FILE: () => env.LTX25_ID_LORA_FILE || '',
  /** The address of the professional runs; the key stays here. */
  GATEWAY: gatewayAddress,
  /** Another server that answers as the one for pictures and videos. */
  CLOUDINARY_BASE: () => env.ZQ_CLOUDINARY_BASE || '',
  /** Where sign-ins come back from the browser; empty for the usual port. */
  OAUTH_PORT: () => env.ZRQ_OAUTH_PORT || '',
  AUTH_API_URL: () => env.VITE_AUTH_API_URL || 'http://127.0.0.1:8002',
}

/** The applications that the user registered with the platforms for publishing. Pages may read their ids. */
const PLATFORM_CREDENTIALS: ReadonlySet<string> = new Set([
  'YOUTUBE_CLIENT_ID',
  'YOUTUBE_CLIENT_SECRET',
  'TIKTOK_CLIENT_KEY',
  'TIKTOK_CLIENT_SECRET',
  'INSTAGRAM_APP_ID',
  'INSTAGRAM_APP_SECRET',
  'VIMEO_CLIENT_ID',
  'VIMEO_CLIENT_SECRET',
])

/** All that pages hear of a secret. */
const IS_THERE = 'set'

export function settingFor(name: string, userKeys: UserKeys): string | null {
  if (Object.hasOwn(SETTINGS, name)) return SETTINGS[name]!()
  if (!PLATFORM_CREDENTIALS.has(name)) return null
  const value = userKeys[name.toLowerCase()] ?? ''
  return name.endsWith('_ID') ? value : value && IS_THERE
}
