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

export const EXPORT_FORMATS: readonly ExportFormat[] = [
  row('mp4', 'MP4', '.mp4', 'Beste Kompatibilität', 'video', 'working', ['desktop']),
  row('mov', 'MOV', '.mov', 'Apple QuickTime', 'video', 'working', ['desktop']),
  row('webm', 'WebM', '.webm', 'Web-optimiert', 'video'),
  row('gif', 'GIF', '.gif', 'Animiertes Bild', 'video'),
  row('png-seq', 'PNG Sequenz', '.zip', 'Bildsequenz mit Alpha-Kanal', 'sequence'),
  row('tiff-seq', 'TIFF Sequenz', '.zip', 'Verlustfreie Bildsequenz (16-bit)', 'sequence'),
  row('dpx-seq', 'DPX Sequenz', '.zip', 'Film-Standard Sequenz (10-bit)', 'sequence'),
  row('exr-seq', 'EXR Sequenz', '.zip', 'OpenEXR HDR Sequenz (32-bit)', 'sequence'),
  row('lottie', 'Lottie JSON', '.json', 'Web-Animation (Bodymovin)', 'interchange', 'working', ['desktop']),
  row('mogrt', 'MOGRT', '.mogrt', 'Lottie-based Motion Graphics Template', 'interchange', 'working', [
    'desktop',
  ]),
  row('otio', 'OTIO', '.otio', 'OpenTimelineIO Interchange', 'interchange'),
  row('edl', 'EDL', '.edl', 'Edit Decision List (CMX 3600)', 'interchange'),
  row('fcpxml', 'FCP XML', '.fcpxml', 'Final Cut Pro XML Interchange', 'interchange'),
  row('mxf', 'MXF', '.mxf', 'Material eXchange Format (Broadcast)', 'interchange', 'broken'),
  row('aaf', 'AAF', '.aaf', 'Advanced Authoring Format (Avid)', 'interchange', 'broken'),
  row('resolve-xml', 'Resolve XML', '.xml', 'DaVinci Resolve XML Interchange', 'interchange', 'broken'),
  row('omf', 'OMF', '.omf.xml', 'Open Media Framework Audio (Pro Tools)', 'interchange'),
]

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

/** The controls that a format needs beside size and rate. */
export const formatControls = (formatId: string, mode: ExportMode, codec?: string) => ({
  quality: mode === 'desktop' && ['mp4', 'mov'].includes(formatId) && codec !== 'prores',
  alpha: formatId === 'png-seq',
})

/** A page alone records WebM, whatever the film is called. */
export const outputExtension = (formatId: string, mode: ExportMode): string =>
  mode === 'client' && ['mp4', 'mov', 'webm'].includes(formatId)
    ? '.webm'
    : (findFormat(formatId)?.extension ?? `.${formatId}`)
