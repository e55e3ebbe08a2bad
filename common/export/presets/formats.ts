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

/** What formats of one group have in common, for each to differ from. */
const format =
  <const Usual extends Pick<ExportFormat, 'group' | 'takes'> & Partial<ExportFormat>>(usual: Usual) =>
  <const More extends Partial<ExportFormat> = object>(
    label: string,
    extension: ExportFormat['extension'],
    description: string,
    more?: More,
  ) =>
    ({ ...usual, label, extension, description, ...more }) as Omit<Usual, keyof More> &
      More &
      Pick<ExportFormat, 'label' | 'extension' | 'description'>

const film = format({ group: 'video', takes: FILM })
const sequence = format({ group: 'sequence', takes: PICTURES })
const sound = format({ group: 'audio', takes: ['sound'] })
const drawing = format({ group: 'interchange', takes: ['rate'], document: 'drawing' })
const timeline = format({ group: 'interchange', takes: ['rate'], document: 'timeline' })

/** In the order in which people choose. */
const EXPORT_FORMATS = {
  mp4: film('MP4', '.mp4', 'Beste Kompatibilität'),
  mov: film('MOV', '.mov', 'Apple QuickTime'),
  webm: film('WebM', '.webm', 'Web-optimiert'),
  gif: film('GIF', '.gif', 'Animiertes Bild', {
    takes: PICTURES,
    contents: 'gif',
    mostFps: 15,
    usualSize: '360p',
  }),
  'png-seq': sequence('PNG Sequenz', '.zip', 'Bildsequenz mit Alpha-Kanal', {
    takes: [...PICTURES, 'alpha'],
    contents: 'png',
  }),
  'tiff-seq': sequence('TIFF Sequenz', '.zip', 'Verlustfreie Bildsequenz (16-bit)', {
    takes: [...PICTURES, 'alpha'],
    contents: 'tiff',
  }),
  'dpx-seq': sequence('DPX Sequenz', '.zip', 'Film-Standard Sequenz (10-bit)', { contents: 'dpx' }),
  'exr-seq': sequence('EXR Sequenz', '.zip', 'OpenEXR HDR Sequenz (32-bit)', { contents: 'exr' }),
  mp3: sound('MP3', '.mp3', 'Nur der Ton, klein'),
  wav: sound('WAV', '.wav', 'Nur der Ton, verlustfrei (24-bit)'),
  lottie: drawing('Lottie JSON', '.json', 'Web-Animation (Bodymovin)'),
  mogrt: drawing('MOGRT', '.mogrt', 'Lottie-based Motion Graphics Template'),
  otio: timeline('OTIO', '.otio', 'OpenTimelineIO Interchange'),
  edl: timeline('EDL', '.edl', 'Edit Decision List (CMX 3600)'),
  fcpxml: timeline('FCP XML', '.fcpxml', 'Final Cut Pro XML Interchange', { takes: ['size', 'rate'] }),
  mxf: film('MXF', '.mxf', 'Material eXchange Format (Broadcast)', {
    group: 'interchange',
    contents: 'xdcam',
  }),
  omf: timeline('OMF', '.omf.xml', 'Open Media Framework Audio (Pro Tools)', { takes: [] }),
  adm: timeline('ADM', '.adm.xml', 'Audio Definition Model (Raumklang)', { takes: [] }),
}

type Formats = typeof EXPORT_FORMATS
export type DocumentFormat = {
  [Id in keyof Formats]: Formats[Id] extends { document: string } ? Id : never
}[keyof Formats]

export type FilmFormat = Exclude<keyof Formats, DocumentFormat>

/** All that the host has to be able to write. */
export type FilmContents =
  PictureCodecWord | Extract<Formats[keyof Formats], { contents: string }>['contents']

const LIST = Object.entries<ExportFormat>(EXPORT_FORMATS).map(([id, format]) => ({ id, ...format }))

export const findFormat = (formatId: string) => LIST.find(({ id }) => id === formatId)

export const FILM_FORMATS = LIST.filter(({ document }) => !document) as (ExportFormat & { id: FilmFormat })[]

export const isDocumentFormat = (formatId: string): formatId is DocumentFormat =>
  findFormat(formatId)?.document !== undefined

export const codecsOf = (formatId: string) =>
  PICTURE_CODECS.filter(({ files }) => files.includes(`.${formatId}`))

/** The codec that goes into a file when nobody chose one. */
export const usualCodec = (formatId: string) =>
  findFormat(formatId)?.contents ?? codecsOf(formatId)[0]?.value ?? 'h264'

/** Of a film that has more pictures than a format takes, every second, third or fourth one: others would stutter. */
export const fpsOf = (formatId: string, fps: number) =>
  fps / Math.max(1, Math.ceil(fps / (findFormat(formatId)?.mostFps ?? fps)))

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
