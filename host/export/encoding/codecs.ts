import { cpus } from 'node:os'
import { type FilmContents, pictureContainers, SOUND_CONTAINERS } from '@/common/export'

interface EncoderWish {
  /** Lower is better. */
  crf: number
  /** "8M" and the like, in place of a likeness. */
  bitrate?: string
  preset?: string
  threads: number
  hasAlpha: boolean
}

interface Codec {
  /** FFmpeg's name of the encoder. */
  encoder: string
  containers: readonly string[]
  options(wish: EncoderWish): string[]
  /** How films with it keep their sound; otherwise as their container does. */
  sound?: SoundCodec
}

export interface SoundCodec {
  /** Of the file that waits beside the pictures. */
  extension: string
  options: readonly string[]
}

const AAC: SoundCodec = { extension: '.m4a', options: ['-c:a', 'aac', '-b:a', '192k'] }
const OPUS: SoundCodec = { extension: '.ogg', options: ['-c:a', 'libopus', '-b:a', '160k'] }
/** Films for further work are not packed twice. Four hours are more than a usual file's head can tell. */
const PCM: SoundCodec = { extension: '.wav', options: ['-c:a', 'pcm_s24le', '-rf64', 'auto'] }

/** The same likeness has other numbers in other encoders. */
const scaled = (crf: number, at18: number, step: number) => `${Math.round(at18 + (crf - 18) * step)}`

/** As much as people asked for, and no more at any moment; else as much as the likeness needs. */
export const rateOr = (bitrate: string | undefined, likeness: readonly string[]) =>
  bitrate ? ['-b:v', bitrate, '-maxrate', bitrate, '-bufsize', bitrate] : likeness

const UNITS: Readonly<Record<string, number>> = { k: 1, m: 1000, g: 1_000_000 }
/** Of "8M" and the like. */
const kilobitsOf = (bitrate: string) =>
  Math.max(1, Math.round(Number.parseFloat(bitrate) * (UNITS[bitrate.at(-1)!.toLowerCase()] ?? 0.001)))

const usualOptions = ({ crf, bitrate, preset, threads }: EncoderWish) => [
  ...['-preset', preset || 'faster', ...rateOr(bitrate, ['-crf', `${crf}`])],
  ...['-pix_fmt', 'yuv420p', '-threads', `${threads}`],
]

const H265: Codec = { encoder: 'libx265', containers: pictureContainers('h265'), options: usualOptions }

/** Pictures that become single files afterwards. */
const STILLS: Codec = {
  encoder: 'png',
  containers: ['.zip'],
  options: ({ hasAlpha }) => [
    ...['-pix_fmt', hasAlpha ? 'rgba' : 'rgb24', '-compression_level', '2', '-threads', '2'],
  ],
}

/** One for all that a format can hold, and what older orders ask for. */
const WRITTEN: Readonly<Record<FilmContents | 'hevc' | 'vp8', Codec>> = {
  h264: { encoder: 'libx264', containers: pictureContainers('h264'), options: usualOptions },
  h265: H265,
  hevc: H265,
  vp9: {
    encoder: 'libvpx-vp9',
    containers: pictureContainers('vp9'),
    options: ({ crf, bitrate, threads, hasAlpha }) => [
      ...['-deadline', 'good', '-cpu-used', '5', '-row-mt', '1'],
      ...rateOr(bitrate, ['-crf', scaled(crf, 24, 1.3), '-b:v', '0']),
      // What can be seen through is a second picture, which hidden frames would not have.
      ...(hasAlpha ? ['-auto-alt-ref', '0'] : []),
      ...['-pix_fmt', hasAlpha ? 'yuva420p' : 'yuv420p', '-threads', `${threads}`],
    ],
  },
  vp8: {
    encoder: 'libvpx',
    containers: ['.webm'],
    options: ({ crf, bitrate }) => [
      ...['-deadline', 'good', '-cpu-used', '4'],
      ...rateOr(bitrate, ['-crf', scaled(crf, 8, 1.5), '-b:v', '12M']),
      // More of them wait for each other in loops: ten times the work, and slower beside anything else.
      ...['-pix_fmt', 'yuv420p', '-threads', '2'],
    ],
  },
  av1: {
    encoder: 'libsvtav1',
    containers: pictureContainers('av1'),
    // Aiming at a rate, it needs some ten seconds to find it, and short films became several times as large. Kept
    // below the rate, films of all lengths look the same and are smaller.
    options: ({ crf, bitrate }) => [
      ...['-preset', '8', '-crf', bitrate ? '20' : scaled(crf, 25, 1.4)],
      ...(bitrate ? ['-svtav1-params', `mbr=${kilobitsOf(bitrate)}:mbr-overshoot-pct=0`] : []),
      ...['-pix_fmt', 'yuv420p'],
    ],
  },
  prores: {
    encoder: 'prores_ks',
    containers: pictureContainers('prores'),
    options: ({ hasAlpha }) =>
      hasAlpha
        ? ['-profile:v', '4', '-pix_fmt', 'yuva444p10le', '-alpha_bits', '16']
        : ['-profile:v', '3', '-pix_fmt', 'yuv422p10le'],
    sound: PCM,
  },
  dnxhd: {
    encoder: 'dnxhd',
    containers: pictureContainers('dnxhd'),
    options: () => ['-profile:v', 'dnxhr_hq', '-pix_fmt', 'yuv422p'],
    sound: PCM,
  },
  /** What broadcasters take. */
  xdcam: {
    encoder: 'mpeg2video',
    containers: ['.mxf'],
    options: () => [
      ...['-b:v', '50M', '-maxrate', '50M', '-bufsize', '36M'],
      ...['-g', '12', '-bf', '2', '-pix_fmt', 'yuv422p'],
    ],
  },
  /** Pictures that are not lost: what is made of them is made afterwards. */
  gif: { encoder: 'ffv1', containers: ['.gif'], options: () => ['-pix_fmt', 'bgr0'] },
  png: STILLS,
  tiff: STILLS,
  dpx: STILLS,
  exr: STILLS,
}

export const CODECS: Readonly<Record<string, Codec>> = WRITTEN

const SOUNDS: Readonly<Record<string, SoundCodec>> = { '.mp4': AAC, '.mov': AAC, '.webm': OPUS, '.mxf': PCM }

const USUAL: Readonly<Record<string, string>> = {
  '.webm': 'vp9',
  '.gif': 'gif',
  '.zip': 'png',
  '.mxf': 'xdcam',
}

/** The codec that a file of this kind has when nobody chose one. */
export const codecWordOf = (wanted: string | null | undefined, extension = '') =>
  (wanted || USUAL[extension] || 'h264').toLowerCase()

const MP3: SoundCodec = { extension: '.mp3', options: ['-c:a', 'libmp3lame', '-b:a', '192k'] }

/** Files without pictures. */
export const SOUND_FILES: Readonly<Record<string, SoundCodec>> = {
  '.mp3': MP3,
  '.wav': PCM,
  '.m4a': AAC,
}

const CHOSEN_SOUNDS: Readonly<Record<string, SoundCodec>> = { aac: AAC, opus: OPUS, mp3: MP3, pcm: PCM }

/** Null for files that have no sound. What a file can't hold is replaced by what it usually has. */
export function soundCodecOf(word: string, extension: string, wanted?: string): SoundCodec | null {
  const chosen = wanted ? CHOSEN_SOUNDS[wanted] : undefined
  if (chosen && SOUND_CONTAINERS[wanted!]?.includes(extension)) return chosen
  return CODECS[word]?.sound ?? SOUNDS[extension] ?? null
}

/** Why a file of this kind can't hold the codec; null when it can. */
export function codecRefusal(codec: string | undefined, extension: string): string | null {
  const word = codecWordOf(codec, extension)
  const known = Object.hasOwn(CODECS, word) ? CODECS[word] : null
  if (!known || known.containers.includes(extension)) return null
  return `${extension.slice(1).toUpperCase()}-Dateien können kein ${word.toUpperCase()} enthalten.`
}

export const cores = () => Number(process.env.ZRQ_CORES) || cpus().length || 4
