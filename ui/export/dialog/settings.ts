import {
  CUSTOM_PRESET_ID,
  codecsOf,
  type ExportEncoderWish,
  type ExportPresetSettings,
  findExportPreset,
  findFormat,
  type HdrMode,
  isPresetOffered,
  presetAspectNote,
  presetExportSettings,
  usualCodec,
} from '@/common/export'
import type { Size } from '@/common/geometry'
import { shallowEqual } from '@/common/store'
import { type LastExport, loadLastExport } from './lastExport'
import { resolutionOf, resolutionsFor } from './sizes'

export interface ExportSettings extends ExportPresetSettings {
  presetId: string
  /** Leaves the ground behind the clips transparent. */
  alpha?: boolean
  /** More light than ordinary screens show; null for somebody who could have it and doesn't want it. */
  hdr?: HdrMode | null
  /** As somebody wanted the film, while an animation or a list of cuts is chosen. */
  film?: Pick<ExportPresetSettings, 'resolution' | 'fps'>
}

/** What is exported, as it is by itself. */
export interface ExportSource {
  fps: number
  canvas: Size
  /** For footage that has more light than ordinary screens show. */
  hdr?: HdrMode
}

/** A preset sets everything at once; the one for settings made by hand leaves them as they are. */
export function withPreset(
  settings: ExportSettings,
  presetId: string,
  { fps, hdr }: Pick<ExportSource, 'fps' | 'hdr'>,
): ExportSettings {
  const preset = presetExportSettings(findExportPreset(presetId), fps)
  return preset ? withLight({ ...preset, presetId }, hdr) : { ...settings, presetId: CUSTOM_PRESET_ID }
}

/** Small animations and lists of cuts have sizes and rates of their own, which no film should get. */
const purposeOf = (formatId: string) => {
  const { document, usualSize } = findFormat(formatId)!
  return document ?? usualSize ?? 'film'
}

/** A change by hand leaves the preset, unless it is none; another format has other codecs. */
export function changedByHand(
  settings: ExportSettings,
  change: Partial<Omit<ExportSettings, 'presetId'>>,
  { fps, canvas, hdr }: ExportSource,
): ExportSettings {
  if (shallowEqual({ ...settings, ...change }, settings)) return settings
  const changed = { ...settings, ...change, presetId: CUSTOM_PRESET_ID }
  const { format } = change
  if (!format) return changed
  const [before, purpose] = [settings.format, format].map(purposeOf)
  const film = before === 'film' ? { resolution: settings.resolution, fps: settings.fps } : settings.film
  const usual = { resolution: findFormat(format)!.usualSize ?? resolutionOf(canvas), fps }
  const own = (purpose === 'film' && film) || usual
  // Whoever had the choice and took ordinary light wants that in another file too.
  const isDeclined = settings.hdr && canHoldLight(settings) && !encoderOf(settings).hdrMode
  const wanted = isDeclined ? null : settings.hdr
  const light = wanted === undefined ? hdr : wanted
  return withLight(
    { ...changed, hdr: light, codec: undefined, ...(purpose !== before && own), film, ...change },
    light,
  )
}

const HAS_HDR = new Set([undefined, 'h264', 'h265'])

const canHoldLight = ({ format, codec }: ExportSettings) =>
  codecsOf(format).some(({ value }) => value === 'h265') && HAS_HDR.has(codec)

/** HDR footage keeps its light where the file can hold it. */
export const withLight = (settings: ExportSettings, hdr: ExportSettings['hdr']): ExportSettings =>
  hdr && canHoldLight(settings) ? { ...settings, codec: 'h265', hdr } : settings

/** What of them the next film gets, too: no film has the size of a small animation. */
export const lastingOf = (
  { presetId, format, film, resolution, quality, hdr }: ExportSettings,
  canvas: Size,
): LastExport => {
  const wanted = purposeOf(format) === 'film' ? resolution : film?.resolution
  return {
    presetId,
    ...(hdr === null && { hdr }),
    ...(wanted && { quality, ...(wanted !== resolutionOf(canvas) && { resolution: wanted }) }),
  }
}

/** What somebody wants this film's rate to be; presets and small animations have their own. */
export const chosenRate = ({ presetId, format, fps, film }: ExportSettings): number | undefined =>
  presetId === CUSTOM_PRESET_ID ? (purposeOf(format) === 'film' ? fps : film?.fps) : undefined

/** What the dialog opens with: as it was left, where that suits the film. */
export function firstSettings(source: ExportSource, fps = source.fps): ExportSettings {
  const { canvas } = source
  const { presetId, resolution, quality = 80, hdr = source.hdr } = loadLastExport()
  const size = resolutionsFor(canvas).find(({ id }) => id === resolution)?.id ?? resolutionOf(canvas)
  const own = { format: 'mp4', resolution: size, fps, quality, presetId: CUSTOM_PRESET_ID, hdr }
  const settings = withLight(own, hdr)
  const last = findExportPreset(presetId)
  const fits =
    last && isPresetOffered(last, 'desktop') && !presetAspectNote(last, canvas.width, canvas.height)
  return fits ? withPreset(settings, last.id, source) : settings
}

/** All that `filmRequest` doesn't read itself. */
type EncoderSettings = Omit<ExportSettings, 'presetId' | 'resolution' | 'fps' | 'alpha' | 'film'>
/** Light, graphics card, bitrate and sound are no settings of the dialog. */
type DialogWish = Omit<ExportEncoderWish, 'lightLevels' | 'preferHardware' | 'bitrate' | 'soundWord'>

/** What the film's encoder is told: a setting that it doesn't know, or a wish without its setting, doesn't compile. */
export function encoderOf({ format, quality, codec, hdr, ...unknown }: EncoderSettings) {
  unknown satisfies Record<string, never>
  return {
    hdrMode: (codec === 'h265' && hdr) || undefined,
    codecWord: codec ?? usualCodec(format),
    // Lower rates keep more of the picture: 30 for the smallest file, 18 for the best picture.
    crf: Math.round(30 - (quality * 12) / 100),
    preset: quality > 80 ? 'medium' : 'faster',
  } satisfies Record<keyof DialogWish, unknown>
}

/** Whether a graphics card may do the work: it knows the most usual codecs, and no more light than usual. */
export function takesHardware(settings: ExportSettings) {
  const { codecWord, hdrMode } = encoderOf(settings)
  return findFormat(settings.format)?.group === 'video' && !hdrMode && ['h264', 'h265'].includes(codecWord)
}
