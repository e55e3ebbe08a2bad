import {
  CUSTOM_PRESET_ID,
  codecsOf,
  type ExportPresetSettings,
  findExportPreset,
  findFormat,
  type HdrMode,
  isPresetOffered,
  presetAspectNote,
  presetExportSettings,
  usualCodec,
} from '@/common/export'
import { loadLastPreset } from './lastPreset'
import { resolutionOf, type Size } from './sizes'

export interface ExportSettings extends ExportPresetSettings {
  presetId: string
  /** Leaves the ground behind the clips transparent. */
  alpha?: boolean
  /** More light than ordinary screens show. */
  hdr?: HdrMode
}

/** A preset sets everything at once; the one for settings made by hand leaves them as they are. */
export function withPreset(settings: ExportSettings, presetId: string, projectFps: number): ExportSettings {
  const preset = presetExportSettings(findExportPreset(presetId), projectFps)
  return preset ? { ...preset, presetId } : { ...settings, codec: undefined, presetId: CUSTOM_PRESET_ID }
}

/** A change by hand leaves the preset; another format has other codecs. */
export const changedByHand = (
  settings: ExportSettings,
  change: Partial<Omit<ExportSettings, 'presetId'>>,
): ExportSettings => ({
  ...settings,
  ...(change.format && { codec: undefined }),
  ...change,
  presetId: CUSTOM_PRESET_ID,
})

const HAS_HDR = new Set([undefined, 'h264', 'h265'])

/** What the dialog opens with: the last preset, where it suits the film. HDR footage keeps its light. */
export function firstSettings(projectFps: number, canvas: Size, hdr?: HdrMode): ExportSettings {
  const settings = lastSettings(projectFps, canvas)
  const { format, codec } = settings
  const canHold = codecsOf(format).some(({ value }) => value === 'h265') && HAS_HDR.has(codec)
  return hdr && canHold ? changedByHand(settings, { codec: 'h265', hdr }) : settings
}

function lastSettings(projectFps: number, canvas: Size): ExportSettings {
  const settings: ExportSettings = {
    format: 'mp4',
    resolution: resolutionOf(canvas),
    fps: projectFps,
    quality: 80,
    presetId: CUSTOM_PRESET_ID,
  }
  const last = findExportPreset(loadLastPreset())
  const fits =
    last && isPresetOffered(last, 'desktop') && !presetAspectNote(last, canvas.width, canvas.height)
  return fits ? withPreset(settings, last.id, projectFps) : settings
}

/** Lower rates keep more of the picture: 30 for the smallest file, 18 for the best picture. */
export const encoderOf = ({
  format,
  quality,
  codec,
  hdr,
}: Pick<ExportSettings, 'format' | 'quality' | 'codec' | 'hdr'>) => ({
  hdrMode: codec === 'h265' ? hdr : undefined,
  codecWord: codec ?? usualCodec(format),
  crf: Math.round(30 - (quality * 12) / 100),
  preset: quality > 80 ? 'medium' : 'faster',
})

/** Whether a graphics card may do the work: it knows the most usual codecs, and no more light than usual. */
export function takesHardware(settings: ExportSettings) {
  const { codecWord, hdrMode } = encoderOf(settings)
  return findFormat(settings.format)?.group === 'video' && !hdrMode && ['h264', 'h265'].includes(codecWord)
}
