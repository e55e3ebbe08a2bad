import { PICTURE_CODECS } from '../codecs'

/** `desktop` where the host can render, `client` where a page stands alone. */
export type ExportMode = 'desktop' | 'client'

const FORMAT_GROUPS = [
  { id: 'video', label: 'Video' },
  { id: 'sequence', label: 'Bildsequenz' },
  { id: 'audio', label: 'Audio' },
  { id: 'interchange', label: 'Austausch' },
] as const

interface ExportFormat {
  id: string
  label: string
  extension: string
  description: string
  group: (typeof FORMAT_GROUPS)[number]['id']
  /** Only what works is offered. */
  status: 'working' | 'stub' | 'broken'
  /** Where it works; everywhere when absent. */
  modes?: readonly ExportMode[]
}

const row = (
  id: string,
  label: string,
  extension: string,
  description: string,
  group: ExportFormat['group'],
  status: ExportFormat['status'] = 'stub',
  modes?: readonly ExportMode[],
): ExportFormat => ({ id, label, extension, description, group, status, modes })

const DESKTOP = ['desktop'] as const
const onDesktop = (...[id, label, extension, description, group]: Parameters<typeof row>) =>
  row(id, label, extension, description, group, 'working', DESKTOP)

const EXPORT_FORMATS: readonly ExportFormat[] = [
  onDesktop('mp4', 'MP4', '.mp4', 'Beste Kompatibilität', 'video'),
  onDesktop('mov', 'MOV', '.mov', 'Apple QuickTime', 'video'),
  onDesktop('webm', 'WebM', '.webm', 'Web-optimiert', 'video'),
  onDesktop('gif', 'GIF', '.gif', 'Animiertes Bild', 'video'),
  onDesktop('png-seq', 'PNG Sequenz', '.zip', 'Bildsequenz mit Alpha-Kanal', 'sequence'),
  onDesktop('tiff-seq', 'TIFF Sequenz', '.zip', 'Verlustfreie Bildsequenz (16-bit)', 'sequence'),
  onDesktop('dpx-seq', 'DPX Sequenz', '.zip', 'Film-Standard Sequenz (10-bit)', 'sequence'),
  onDesktop('exr-seq', 'EXR Sequenz', '.zip', 'OpenEXR HDR Sequenz (32-bit)', 'sequence'),
  onDesktop('mp3', 'MP3', '.mp3', 'Nur der Ton, klein', 'audio'),
  onDesktop('wav', 'WAV', '.wav', 'Nur der Ton, verlustfrei (24-bit)', 'audio'),
  onDesktop('lottie', 'Lottie JSON', '.json', 'Web-Animation (Bodymovin)', 'interchange'),
  onDesktop('mogrt', 'MOGRT', '.mogrt', 'Lottie-based Motion Graphics Template', 'interchange'),
  onDesktop('otio', 'OTIO', '.otio', 'OpenTimelineIO Interchange', 'interchange'),
  onDesktop('edl', 'EDL', '.edl', 'Edit Decision List (CMX 3600)', 'interchange'),
  onDesktop('fcpxml', 'FCP XML', '.fcpxml', 'Final Cut Pro XML Interchange', 'interchange'),
  onDesktop('mxf', 'MXF', '.mxf', 'Material eXchange Format (Broadcast)', 'interchange'),
  row('aaf', 'AAF', '.aaf', 'Advanced Authoring Format (Avid)', 'interchange', 'broken'),
  row('resolve-xml', 'Resolve XML', '.xml', 'DaVinci Resolve XML Interchange', 'interchange', 'broken'),
  onDesktop('omf', 'OMF', '.omf.xml', 'Open Media Framework Audio (Pro Tools)', 'interchange'),
  onDesktop('adm', 'ADM', '.adm.xml', 'Audio Definition Model (Raumklang)', 'interchange'),
]

/** What the host calls the contents of the others. */
const CONTENTS: Readonly<Record<string, string>> = {
  gif: 'gif',
  'png-seq': 'png',
  'tiff-seq': 'tiff',
  'dpx-seq': 'dpx',
  'exr-seq': 'exr',
  mxf: 'xdcam',
}

export const codecsOf = (formatId: string) =>
  PICTURE_CODECS.filter(({ files }) => files.includes(`.${formatId}`))

/** The codec that goes into a file when nobody chose one. */
export const usualCodec = (formatId: string) => CONTENTS[formatId] ?? codecsOf(formatId)[0]?.value ?? 'h264'

/** Animations of more pictures a second play slower than they should in many programs. */
const MOST_GIF_FPS = 15

export const fpsOf = (formatId: string, fps: number) =>
  formatId === 'gif' ? Math.min(fps, MOST_GIF_FPS) : fps

/** For further work: they are as good as they can be. */
const LOSSLESS = new Set(['prores', 'dnxhd'])

export const findFormat = (formatId: string) => EXPORT_FORMATS.find(({ id }) => id === formatId)

export function isFormatOffered(formatId: string, mode: ExportMode): boolean {
  const format = findFormat(formatId)
  return format?.status === 'working' && (format.modes?.includes(mode) ?? true)
}

export const groupFormats = (mode: ExportMode) =>
  FORMAT_GROUPS.map(({ id, label }) => ({
    id,
    label,
    formats: EXPORT_FORMATS.filter((format) => format.group === id && isFormatOffered(format.id, mode)),
  })).filter(({ formats }) => formats.length > 0)

/** They hold drawings, cuts or sounds, which have no size of their own. */
const WITHOUT_SIZE = new Set(['mp3', 'wav', 'lottie', 'mogrt', 'otio', 'edl', 'omf', 'adm'])
const WITHOUT_RATE = new Set(['mp3', 'wav', 'omf', 'adm'])
const WITH_MIX = new Set(['mp3', 'wav', 'mxf'])

/** The controls that have an effect on a format. */
export const formatControls = (formatId: string, mode: ExportMode, codec?: string) => ({
  size: !WITHOUT_SIZE.has(formatId),
  rate: !WITHOUT_RATE.has(formatId),
  sound: codecsOf(formatId).length > 0 || WITH_MIX.has(formatId),
  quality: mode === 'desktop' && codecsOf(formatId).length > 0 && !LOSSLESS.has(codec ?? ''),
  alpha: formatId === 'png-seq' || formatId === 'tiff-seq',
  /** Spoken words, in the picture or beside it. */
  captions: !WITHOUT_SIZE.has(formatId) && formatId !== 'fcpxml',
  /** Texts that viewers switch on. */
  subtitles: codecsOf(formatId).length > 0,
})
