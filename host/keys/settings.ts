import type { UserKeys } from './userKeys'

const { env } = process

/** Settings that pages may read; everything else here stays in the host. */
const SETTINGS: Readonly<Record<string, () => string>> = {
  CLOUDINARY_CLOUD_NAME: () => env.VITE_CLOUDINARY_CLOUD_NAME || env.CLOUDINARY_CLOUD_NAME || '',
  CLOUDINARY_UPLOAD_PRESET: () => env.CLOUDINARY_UPLOAD_PRESET || env.VITE_CLOUDINARY_UPLOAD_PRESET || '',
  AUTH_API_URL: () => env.VITE_AUTH_API_URL || 'http://127.0.0.1:8002',
}

/** The applications that the user registered with the platforms for publishing. */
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

export function settingFor(name: string, userKeys: UserKeys): string | null {
  if (Object.hasOwn(SETTINGS, name)) return SETTINGS[name]!()
  return PLATFORM_CREDENTIALS.has(name) ? (userKeys[name.toLowerCase()] ?? '') : null
}
