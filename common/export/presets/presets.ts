import { type ExportMode, type FilmFormat, isFormatOffered } from './formats'

export interface ExportPresetSettings {
  format: string
  resolution: string
  fps: number
  /** 1 to 100. */
  quality: number
  codec?: string
}

interface ExportPreset {
  id: string
  label: string
  description: string
  aspect?: 'landscape' | 'portrait'
  modes?: readonly ExportMode[]
  settings?: Omit<ExportPresetSettings, 'format' | 'fps'> & { format: FilmFormat; fps: number | 'project' }
}

/** Settings made by hand. */
export const CUSTOM_PRESET_ID = 'custom'

export const EXPORT_PRESETS: readonly ExportPreset[] = [
  { id: CUSTOM_PRESET_ID, label: 'Benutzerdefiniert', description: 'Eigene Einstellungen' },
  {
    id: 'youtube-1080p',
    label: 'YouTube 1080p',
    description: 'MP4 · H.264 · 1080p · Projekt-Bildrate',
    aspect: 'landscape',
    settings: { format: 'mp4', resolution: '1080p', fps: 'project', quality: 85 },
  },
  {
    id: 'youtube-4k',
    label: 'YouTube 4K',
    description: 'MP4 · H.264 · 2160p · Projekt-Bildrate',
    aspect: 'landscape',
    settings: { format: 'mp4', resolution: '4k', fps: 'project', quality: 90 },
  },
  {
    id: 'social-vertical',
    label: 'Social vertikal',
    description: 'MP4 · 1080×1920 · 30 fps',
    aspect: 'portrait',
    settings: { format: 'mp4', resolution: '1080p', fps: 30, quality: 80 },
  },
  {
    id: 'hq-1080p',
    label: 'Hohe Qualität 1080p',
    description: 'MP4 · H.264 · 1080p · höchste Qualität',
    settings: { format: 'mp4', resolution: '1080p', fps: 'project', quality: 100 },
  },
  {
    id: 'prores-422',
    label: 'ProRes 422 HQ',
    description: 'MOV · ProRes 422 HQ · 10-bit 4:2:2',
    modes: ['desktop'],
    settings: { format: 'mov', resolution: '1080p', fps: 'project', quality: 100, codec: 'prores' },
  },
  {
    id: 'gif',
    label: 'Animiertes GIF',
    description: 'GIF · 640×360 · max. 15 fps',
    settings: { format: 'gif', resolution: '360p', fps: 'project', quality: 80 },
  },
]

export const findExportPreset = (presetId: string | null) => EXPORT_PRESETS.find(({ id }) => id === presetId)

export const isPresetOffered = ({ settings, modes }: ExportPreset, mode: ExportMode): boolean =>
  !settings || ((modes?.includes(mode) ?? true) && isFormatOffered(settings.format, mode))

export const offeredPresets = (mode: ExportMode) =>
  EXPORT_PRESETS.filter((preset) => isPresetOffered(preset, mode))

/** Null for settings made by hand. */
export function presetExportSettings(
  preset: ExportPreset | undefined,
  projectFps?: number,
): ExportPresetSettings | null {
  if (!preset?.settings) return null
  const { fps } = preset.settings
  return { ...preset.settings, fps: fps === 'project' ? Number(projectFps) || 30 : fps }
}

function aspectOf(width: number, height: number): 'landscape' | 'portrait' | 'square' {
  if (!width || !height || width === height) return 'square'
  return width > height ? 'landscape' : 'portrait'
}

/** Tells when a preset is meant for films of another shape. */
export function presetAspectNote(
  preset: ExportPreset | undefined,
  width: number,
  height: number,
): string | null {
  if (!preset?.aspect || preset.aspect === aspectOf(width, height)) return null
  const form = preset.aspect === 'portrait' ? 'Hochformat (9:16)' : 'Querformat (16:9)'
  return `Dieses Preset ist für ${form} gedacht. Das Projekt (${width}×${height}) bleibt unverändert und wird in seinem eigenen Seitenverhältnis exportiert.`
}
