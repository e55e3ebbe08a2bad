/*
 * Lists the keys and names that the user can enter for outside services, as plain data for rows of
 * the settings. Rows with a `service` get their browser id from `browserKeyName`; the two for
 * Cloudinary write theirs out and have neither `service` nor `url`.
 */
import { browserKeyName } from '@/common/services'

export interface ServiceKeyRow {
  /** Where a plain browser keeps the value. */
  id: string
  label: string
  description?: string
  placeholder?: string
  /** Where the user gets such a key. */
  url?: string
  /** The host's name of the service; its key is kept there. */
  service?: string
}

/**
 * One `service` goes both into the row and into `browserKeyName`, so the two places of a key can't
 * drift apart. Renaming a service here therefore affects where a value kept earlier is looked for.
 */
const row = (service: string, label: string, description: string, url: string): ServiceKeyRow => ({
  id: browserKeyName(service),
  service,
  label,
  description,
  url,
})

/**
 * Whoever goes by `service` must expect `undefined` in the last two rows. Their ids have to stay
 * as they are, or values kept under them are no longer found.
 */
export const SERVICE_KEY_ROWS: readonly ServiceKeyRow[] = [
  row('openai', 'OpenAI', 'Bilder und Stimmen', 'https://platform.openai.com/api-keys'),
  row(
    'elevenlabs',
    'ElevenLabs',
    'Stimmen, Geräusche und Musik',
    'https://elevenlabs.io/app/settings/api-keys',
  ),
  row('stability', 'Stability AI', 'Bilder', 'https://platform.stability.ai/account/keys'),
  row('bfl', 'Black Forest Labs', 'Bilder', 'https://api.bfl.ai'),
  row('fal', 'fal', 'Videos', 'https://fal.ai/dashboard/keys'),
  row('runway', 'Runway', 'Videos', 'https://dev.runwayml.com'),
  row('kling', 'Kling', 'Videos', 'https://klingai.com/global/dev'),
  row('heygen', 'HeyGen', 'Sprechende Figuren', 'https://app.heygen.com/settings'),
  row('sync', 'Sync', 'Lippenbewegung', 'https://sync.so/keys'),
  row('assemblyai', 'AssemblyAI', 'Untertitel', 'https://www.assemblyai.com/app/api-keys'),
  row('giphy', 'GIPHY', 'GIFs und Sticker', 'https://developers.giphy.com/dashboard/'),
  {
    id: 'videoeditor_cloudinary_cloud',
    label: 'Cloudinary: Cloud-Name',
    description: 'Kleinere Kopien und Vorschaubilder von Videos',
    placeholder: 'Name der Cloud',
  },
  {
    id: 'videoeditor_cloudinary_preset',
    label: 'Cloudinary: Upload-Preset',
    placeholder: 'Name des Presets',
  },
]
