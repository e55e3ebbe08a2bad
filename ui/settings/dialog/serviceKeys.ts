import { browserKeyName, isAsked } from '@/common/services'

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

const row = (service: string, label: string, description: string, url: string): ServiceKeyRow => ({
  id: browserKeyName(service),
  service,
  label,
  description,
  url,
})

const ALL_ROWS: readonly ServiceKeyRow[] = [
  row('openai', 'OpenAI', 'Bilder, Sprache und Untertitel', 'https://platform.openai.com/api-keys'),
  row(
    'elevenlabs',
    'ElevenLabs',
    'Stimmen, Geräusche und Musik',
    'https://elevenlabs.io/app/settings/api-keys',
  ),
  row('stability', 'Stability AI', 'Bilder', 'https://platform.stability.ai/account/keys'),
  row('bfl', 'Black Forest Labs', 'Bilder', 'https://api.bfl.ai'),
  row('fal', 'fal', 'Bilder und Videos', 'https://fal.ai/dashboard/keys'),
  row('replicate', 'Replicate', 'Bilder und Videos', 'https://replicate.com/account/api-tokens'),
  row('runway', 'Runway', 'Videos', 'https://dev.runwayml.com'),
  row('luma', 'Luma', 'Videos', 'https://lumalabs.ai/dream-machine/api/keys'),
  row('kling', 'Kling', 'Videos', 'https://klingai.com/global/dev'),
  row('pika', 'Pika', 'Videos', 'https://pika.art'),
  row('heygen', 'HeyGen', 'Sprechende Figuren', 'https://app.heygen.com/settings'),
  row('sync', 'Sync', 'Lippenbewegung', 'https://sync.so/keys'),
  row('assemblyai', 'AssemblyAI', 'Untertitel', 'https://www.assemblyai.com/app/api-keys'),
  row('revai', 'Rev AI', 'Untertitel', 'https://www.rev.ai/access-token'),
  row(
    'googleCloud',
    'Google Cloud',
    'Sprache und Übersetzung',
    'https://console.cloud.google.com/apis/credentials',
  ),
  row('twelvelabs', 'TwelveLabs', 'Videosuche', 'https://playground.twelvelabs.io/dashboard/api-key'),
  row('huggingface', 'Hugging Face', 'Modelle', 'https://huggingface.co/settings/tokens'),
  row('removebg', 'remove.bg', 'Freistellen', 'https://www.remove.bg/dashboard#api-key'),
  row('giphy', 'GIPHY', 'GIFs und Sticker', 'https://developers.giphy.com/dashboard/'),
  row('mubert', 'Mubert', 'Musik', 'https://mubert.com/api'),
  {
    id: 'videoeditor_cloudinary_cloud',
    label: 'Cloudinary: Cloud-Name',
    placeholder: 'Name der Cloud',
    url: 'https://console.cloudinary.com',
  },
  {
    id: 'videoeditor_cloudinary_preset',
    label: 'Cloudinary: Upload-Preset',
    placeholder: 'Name des Presets',
  },
]

export const SERVICE_KEY_ROWS = ALL_ROWS.filter(({ service }) => isAsked(service))
