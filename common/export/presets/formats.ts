import { PICTURE_CODECS, type PictureCodecWord } from '../codecs'

/** `desktop` where the host can render, `client` where a page stands alone. */
export type ExportMode = 'desktop' | 'client'

const FORMAT_GROUPS = [
  { id: 'video', label: 'Video' },
  { id: 'sequence', label: 'Bildsequenz' },
  { id: 'audio', label: 'Audio' },
  { id: 'interchange', label: 'Austausch' },
] as const

/** A control that has an effect on a format; `captions`: spoken words, in the picture or beside it. */
type FormatControl = 'size' | 'rate' | 'sound' | 'alpha' | 'captions'

interface ExportFormat {
  label: string
  extension: `.${string}`
  description: string
  group: (typeof FORMAT_GROUPS)[number]['id']
  takes: readonly FormatControl[]
  /** What the host calls its contents, where nobody chooses a codec. */
  contents?: string
  /** Animations of more pictures a second play slower than they should in many programs. */
  mostFps?: number
  /** In the size of a film they would have hundreds of megabytes. */
  usualSize?: string
  /** It holds cuts and places of clips, or drawings, instead of pictures. */
  document?: 'timeline' | 'drawing'
}

const PICTURES = ['size', 'rate', 'captions'] as const
const FILM = [...PICTURES, 'sound'] as const

/** In the order in which people choose. */
const EXPORT_FORMATS = {
  mp4: {
    label: 'MP4',
    extension: '.mp4',
    description: 'Beste Kompatibilität',
    group: 'video',
    takes: FILM,
  },
  mov: {
    label: 'MOV',
    extension: '.mov',
    description: 'Apple QuickTime',
    group: 'video',
    takes: FILM,
  },
  webm: {
    label: 'WebM',
    extension: '.webm',
    description: 'Web-optimiert',
    group: 'video',
    takes: FILM,
  },
  gif: {
    label: 'GIF',
    extension: '.gif',
    description: 'Animiertes Bild',
    group: 'video',
    takes: PICTURES,
    contents: 'gif',
    mostFps: 15,
    usualSize: '360p',
  },
  'png-seq': {
    label: 'PNG Sequenz',
    extension: '.zip',
    description: 'Bildsequenz mit Alpha-Kanal',
    group: 'sequence',
    takes: [...PICTURES, 'alpha'],
    contents: 'png',
  },
  'tiff-seq': {
    label: 'TIFF Sequenz',
    extension: '.zip',
    description: 'Verlustfreie Bildsequenz (16-bit)',
    group: 'sequence',
    takes: [...PICTURES, 'alpha'],
    contents: 'tiff',
  },
  'dpx-seq': {
    label: 'DPX Sequenz',
    extension: '.zip',
    description: 'Film-Standard Sequenz (10-bit)',
    group: 'sequence',
    takes: PICTURES,
    contents: 'dpx',
  },
  'exr-seq': {
    label: 'EXR Sequenz',
    extension: '.zip',
    description: 'OpenEXR HDR Sequenz (32-bit)',
    group: 'sequence',
    takes: PICTURES,
    contents: 'exr',
  },
  mp3: {
    label: 'MP3',
    extension: '.mp3',
    description: 'Nur der Ton, klein',
    group: 'audio',
    takes: ['sound'],
  },
  wav: {
    label: 'WAV',
    extension: '.wav',
    description: 'Nur der Ton, verlustfrei (24-bit)',
    group: 'audio',
    takes: ['sound'],
  },
  lottie: {
    label: 'Lottie JSON',
    extension: '.json',
    description: 'Web-Animation (Bodymovin)',
    group: 'interchange',
    takes: ['rate'],
    document: 'drawing',
  },
  mogrt: {
    label: 'MOGRT',
    extension: '.mogrt',
    description: 'Lottie-based Motion Graphics Template',
    group: 'interchange',
    takes: ['rate'],
    document: 'drawing',
  },
  otio: {
    label: 'OTIO',
    extension: '.otio',
    description: 'OpenTimelineIO Interchange',
    group: 'interchange',
    takes: ['rate'],
    document: 'timeline',
  },
  edl: {
    label: 'EDL',
    extension: '.edl',
    description: 'Edit Decision List (CMX 3600)',
    group: 'interchange',
    takes: ['rate'],
    document: 'timeline',
  },
  fcpxml: {
    label: 'FCP XML',
    extension: '.fcpxml',
    description: 'Final Cut Pro XML Interchange',
    group: 'interchange',
    takes: ['size', 'rate'],
    document: 'timeline',
  },
  mxf: {
    label: 'MXF',
    extension: '.mxf',
    description: 'Material eXchange Format (Broadcast)',
    group: 'interchange',
    takes: FILM,
    contents: 'xdcam',
  },
  omf: {
    label: 'OMF',
    extension: '.omf.xml',
    description: 'Open Media Framework Audio (Pro Tools)',
    group: 'interchange',
    takes: [],
    document: 'timeline',
  },
  adm: {
    label: 'ADM',
    extension: '.adm.xml',
    description: 'Audio Definition Model (Raumklang)',
    group: 'interchange',
    takes: [],
    document: 'timeline',
  },
} as const satisfies Record<string, ExportFormat>

type Formats = typeof EXPORT_FORMATS
export type DocumentFormat = {
  [Id in keyof Formats]: Formats[Id] extends { document: string } ? Id : never
}[keyof Formats]

/** All that the host has to be able to write. */
export type FilmContents =
  PictureCodecWord | Extract<Formats[keyof Formats], { contents: string }>['contents']

const LIST = Object.entries<ExportFormat>(EXPORT_FORMATS).map(([id, format]) => ({ id, ...format }))

export const findFormat = (formatId: string) => LIST.find(({ id }) => id === formatId)

export const isDocumentFormat = (formatId: string): formatId is DocumentFormat =>
  findFormat(formatId)?.document !== undefined

export const codecsOf = (formatId: string) =>
  PICTURE_CODECS.filter(({ files }) => files.includes(`.${formatId}`))

/** The codec that goes into a file when nobody chose one. */
export const usualCodec = (formatId: string) =>
  findFormat(formatId)?.contents ?? codecsOf(formatId)[0]?.value ?? 'h264'

export const fpsOf = (formatId: string, fps: number) =>
  Math.min(fps, findFormat(formatId)?.mostFps ?? Number.POSITIVE_INFINITY)

/** Only the host writes files. */
export const isFormatOffered = (formatId: string, mode: ExportMode): boolean =>
  mode === 'desktop' && findFormat(formatId) !== undefined

export const groupFormats = (mode: ExportMode) =>
  FORMAT_GROUPS.map(({ id, label }) => ({
    id,
    label,
    formats: LIST.filter((format) => format.group === id && isFormatOffered(format.id, mode)),
  })).filter(({ formats }) => formats.length > 0)

export function formatControls(formatId: string, mode: ExportMode, codec?: string) {
  const takes = (control: FormatControl) => findFormat(formatId)?.takes.includes(control) ?? false
  const isPacked = codecsOf(formatId).length > 0
  const isLossless = PICTURE_CODECS.some(({ value, isLossless }) => value === codec && isLossless)
  return {
    size: takes('size'),
    rate: takes('rate'),
    sound: takes('sound'),
    quality: mode === 'desktop' && isPacked && !isLossless,
    alpha: takes('alpha'),
    captions: takes('captions'),
    /** Texts that viewers switch on. */
    subtitles: isPacked,
  }
}
