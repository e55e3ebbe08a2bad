import { storedList, storeJson } from '@/common/basics'
import {
  FILM_FORMATS,
  type FilmFormat,
  PICTURE_CODECS,
  pictureContainers,
  SOUND_CONTAINERS,
} from '@/common/export'
import type { Size } from '@/common/geometry'
import type { RenderPass } from '@/common/project'
import { choicesOf } from '@/ui/shell/kit'
import { resolutionSize } from '../dialog/sizes'

/** How one file of a job is written. */
export interface OutputModule {
  id: string
  /** The preset's, while it is written as that says. */
  label?: string
  format: FilmFormat
  /** Null leaves the choice to the format. */
  codec: string | null
  width: number
  height: number
  fps: number
  bitrate?: string
  audioCodec?: string
}

export interface OutputPreset extends OutputModule {
  label: string
}

const preset = (id: string, label: string, more: Partial<OutputPreset>): OutputPreset => ({
  id,
  label,
  format: 'mp4',
  codec: null,
  width: 1920,
  height: 1080,
  fps: 30,
  ...more,
})

export const DEFAULT_PRESET_ID = 'mp4-1080'
export const CUSTOM_MODULE_ID = 'custom'
export const UPRIGHT_PRESET_ID = 'mp4-vertical'

export const BUILTIN_OUTPUT_MODULES: readonly OutputPreset[] = [
  preset(DEFAULT_PRESET_ID, 'MP4 1080p', {}),
  preset('mp4-720', 'MP4 720p', { width: 1280, height: 720 }),
  preset('mp4-2160', 'MP4 4K', { width: 3840, height: 2160 }),
  preset(UPRIGHT_PRESET_ID, 'MP4 vertikal', { width: 1080, height: 1920 }),
  preset('webm-1080', 'WebM 1080p', { format: 'webm' }),
  preset('prores-1080', 'ProRes 422 HQ', { format: 'mov', codec: 'prores' }),
  preset('gif-360', 'GIF 360p', { format: 'gif', width: 640, height: 360, fps: 15 }),
  preset('png-1080', 'PNG Sequenz 1080p', { format: 'png-seq' }),
  preset(CUSTOM_MODULE_ID, 'Custom', { codec: 'h264', bitrate: '8M', audioCodec: 'aac' }),
]

/**
 * In the film's own shape, as others would bring black bars, and with as many pictures a second as the project has,
 * where a preset says nothing else: another rate stutters.
 */
export const builtInModulesFor = (canvas: Size, fps: number): OutputPreset[] =>
  BUILTIN_OUTPUT_MODULES.map((one) => ({
    ...one,
    ...(one.id !== UPRIGHT_PRESET_ID && resolutionSize({ shortEdge: one.height }, canvas)),
    ...(one.format !== 'gif' && { fps }),
  }))

export const FRAME_RATES = [24, 25, 30, 48, 50, 60]
export const BITRATES = ['2M', '4M', '6M', '8M', '12M', '16M', '20M', '30M', '50M']

const AUDIO_CODECS = choicesOf({ aac: 'AAC', opus: 'Opus', mp3: 'MP3', pcm: 'PCM' })

const canHold = (format: FilmFormat, codec: string | null) => pictureContainers(codec).includes(`.${format}`)

export const codecsFor = (format: FilmFormat) => PICTURE_CODECS.filter(({ value }) => canHold(format, value))

const takesSound = (format: FilmFormat, audioCodec = '') =>
  SOUND_CONTAINERS[audioCodec]?.includes(`.${format}`) ?? false

/** The module as it can be written: another kind of file may not take its codecs. */
export const fitting = ({ codec, audioCodec, ...module }: OutputModule): OutputModule => ({
  ...module,
  codec: canHold(module.format, codec) ? codec : null,
  audioCodec: takesSound(module.format, audioCodec) ? audioCodec : undefined,
})

const filesFor = (codec: string | null) =>
  pictureContainers(codec).map((container) => container.slice(1) as FilmFormat)

export const soundsFor = (codec: string | null) =>
  AUDIO_CODECS.filter(({ value }) => filesFor(codec).some((format) => takesSound(format, value)))

/** Puts a codec into its usual file, with a sound that goes in there too. */
export function withCodec<T extends OutputModule>(module: T, codec: string): T {
  const [format] = filesFor(codec) as [FilmFormat]
  const audioCodec = takesSound(format, module.audioCodec)
    ? module.audioCodec
    : AUDIO_CODECS.find(({ value }) => takesSound(format, value))?.value
  return { ...module, codec, format, audioCodec }
}

/** Keeps the picture's codec, in a file that takes the sound as well. */
export const withSound = <T extends OutputModule>(module: T, audioCodec: string): T => ({
  ...module,
  audioCodec,
  format: filesFor(module.codec).find((format) => takesSound(format, audioCodec)) ?? module.format,
})

export const outputModuleFromPreset = (preset: OutputPreset, id: string): OutputModule => ({ ...preset, id })

export interface PassOption {
  id: 'beauty' | RenderPass
  label: string
  description: string
  isAlwaysOn?: true
}

export const RENDER_PASS_OPTIONS: readonly PassOption[] = [
  { id: 'beauty', label: 'Beauty', description: 'Der Film, wie ihn die Vorschau zeigt', isAlwaysOn: true },
  { id: 'shadow', label: 'Shadow', description: 'Nur die Schlagschatten der Clips' },
  { id: 'depth', label: 'Depth', description: 'Je näher, desto heller' },
  { id: 'normal', label: 'Normal', description: 'Wohin die Flächen schauen, als Farbe' },
  { id: 'ao', label: 'AO', description: 'Weiche Schatten um die Clips' },
]

const STORAGE_KEY = 'zq.export.outputModules'

/** A storage that is full or damaged costs saved modules, no export. */
export const loadUserOutputModules = (): OutputPreset[] =>
  storedList<Omit<OutputPreset, 'format'> & { format: string }>(STORAGE_KEY).flatMap((entry) => {
    // Earlier versions called its pictures alone.
    const name = entry?.format === 'png' ? 'png-seq' : entry?.format
    const format = FILM_FORMATS.find(({ id }) => id === name)?.id
    return format && entry.label ? [{ ...entry, format }] : []
  })

export function saveUserOutputModules(modules: readonly OutputPreset[]) {
  if (!storeJson(STORAGE_KEY, modules)) console.warn('[RenderQueue] Output modules are not remembered')
}
