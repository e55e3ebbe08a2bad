import { type FieldOrder, isPlainPicture, type PictureTraits } from '@/common/media'
import { onceForEachState } from '../run/eachState'
import { probe } from '../run/probe'
import { runFfmpeg, runFfprobe } from '../run/programs'
import { timeArg } from '../run/seek'
import { type FieldCounts, readFieldCounts } from './fields'
import { hasOpenGroups } from './openGroups'
import { microphonesOf, type Probed, type ProbedStream, pictureOf, soundTracksOf } from './probed'

const FIELD_ORDERS: Record<string, FieldOrder> = {
  tt: 'upper-first',
  tb: 'upper-first',
  bb: 'lower-first',
  bt: 'lower-first',
}
const HDR: Record<string, PictureTraits['hdr']> = { smpte2084: 'pq', 'arib-std-b67': 'hlg' }
const WITH_ALPHA = /^(yuva|rgba|bgra|argb|abgr|gbrap|ya\d|pal8)/
const RGB = /^(rgb|bgr|argb|abgr|gbr|0rgb|0bgr|x2rgb|x2bgr|pal8)/

/** FFmpeg's own ones leave it out. */
const ALPHA_DECODERS: Record<string, string> = { vp8: 'libvpx', vp9: 'libvpx-vp9' }

/** Below this many lines players take a video that says nothing for one of old television. */
const HD_LINES = 720

/** FFmpeg reads two curves by other names than it prints. */
const CURVES: Record<string, string> = { bt470m: 'gamma22', bt470bg: 'gamma28' }

function coloursOf(stream: Partial<ProbedStream>) {
  const { color_space, color_primaries, color_transfer, codec_name, height = HD_LINES } = stream
  // Pages take the newest kinds for old ones at any size.
  const guess = height < HD_LINES || codec_name === 'vp9' || codec_name === 'av1' ? 'smpte170m' : 'bt709'
  const labels = [color_space, color_primaries, color_transfer]
  const isSaid = labels.every((label) => label && !/^(unknown|reserved|gbr)$/.test(label))
  const [matrix, primaries, transfer] = isSaid ? (labels as string[]) : [guess, guess, guess]
  return { matrix: matrix!, primaries: primaries!, transfer: CURVES[transfer!] ?? transfer! }
}

/** Seconds; B-frames alone delay the first picture of some files by less. */
const LATE = 0.1

/** Some files count the time that a coder needs to begin: in sound little, in pictures that of those stored first. */
function firstPictureOf({ start_time, has_b_frames = 0, r_frame_rate }: Partial<ProbedStream>): number {
  const start = Number(start_time) || 0
  const [count = 0, of = 1] = (r_frame_rate ?? '').split('/').map(Number)
  const stored = count > 0 ? (has_b_frames * of) / count : 0
  return start > 0 && start <= LATE + stored ? start : 0
}

/** Pages wait for the first picture of some files, and in others show later ones until the sound sets in. */
function startsLate({ format = {}, streams = [] }: Probed): boolean {
  const sound = streams.find(({ codec_type }) => codec_type === 'audio')
  const isMatroska = format.format_name?.includes('matroska')
  return Number(format.start_time) > LATE || Boolean(isMatroska && Number(sound?.start_time) > LATE)
}

export function traitsOf(probed: Probed): PictureTraits {
  const stream: Partial<ProbedStream> = pictureOf(probed) ?? {}
  const { pix_fmt: pixels = '', tags, sample_aspect_ratio: aspect, codec_name: codec = '' } = stream
  // Cameras count from any time: what plays is a copy, which begins where the file does.
  const begins = Number(probed.format?.start_time)
  const zero = begins > LATE ? begins : 0
  const firstPicture = firstPictureOf({ ...stream, start_time: `${Number(stream.start_time) - zero}` })
  const microphones = microphonesOf(probed)
  const soundTracks = soundTracksOf(probed)
  const hasHiddenAlpha = (tags?.alpha_mode ?? tags?.ALPHA_MODE) === '1' && codec in ALPHA_DECODERS
  return {
    fields: FIELD_ORDERS[stream.field_order ?? ''] ?? null,
    hdr: HDR[stream.color_transfer ?? ''] ?? null,
    hasAlpha: WITH_ALPHA.test(pixels) || hasHiddenAlpha,
    ...(hasHiddenAlpha && { decoder: ALPHA_DECODERS[codec] }),
    isRgb: RGB.test(pixels),
    startsLate: startsLate(probed),
    ...(firstPicture && { firstPicture }),
    ...(microphones !== 1 && { microphones }),
    ...(soundTracks.length > 0 && { soundTracks }),
    colours: coloursOf(stream),
    isStretched: Boolean(aspect && !['1:1', '0:1', 'N/A'].includes(aspect)),
  }
}

const FRAMES_TO_SEE = 60

async function countFields(path: string, from = 0): Promise<FieldCounts | null> {
  const frames = ['-an', '-vf', 'idet', '-frames:v', `${FRAMES_TO_SEE}`, '-f', 'null', '-']
  const place = ['-ss', timeArg(from), '-i', path, '-map', '0:V:0']
  const { stderr } = await runFfmpeg(['-hide_banner', '-nostats', ...place, ...frames])
  return readFieldCounts(stderr)
}

/** Cameras call whole pictures halves when they write them as television does; combing tells. */
async function hasHalves(path: string): Promise<boolean> {
  const counts = await countFields(path)
  return !counts || counts.tff + counts.bff >= counts.progressive
}

/** Kinds of films that nobody has written in halves, and pictures. */
const ALWAYS_WHOLE = /^(vp[89]|av1|hevc|gif|a?png|webp|qtrle)$/

/** Tapes and old cameras write halves and don't say so. Only where combing leaves no doubt, these are some. */
async function fieldsSeen(path: string, { format }: Probed): Promise<FieldOrder | null> {
  const places = [0, (Number(format?.duration) || 0) / 2]
  const seen = { tff: 0, bff: 0, progressive: 0 }
  for (const from of places) {
    const counts = await countFields(path, from)
    for (const order of ['tff', 'bff', 'progressive'] as const) seen[order] += counts?.[order] ?? 0
  }
  const sum = seen.tff + seen.bff + seen.progressive
  const isMost = (count: number) => count > FRAMES_TO_SEE / 4 && count > 0.9 * sum
  return isMost(seen.tff) ? 'upper-first' : isMost(seen.bff) ? 'lower-first' : null
}

/** Some files say it beside their pictures, most within the first of them. */
async function lightLevelsOf(path: string): Promise<PictureTraits['lightLevels']> {
  const entries = ['-show_entries', 'stream=index:stream_side_data:frame=pts:frame_side_data']
  const first = ['-select_streams', 'V:0', '-read_intervals', '%+#1', ...entries, path]
  type Noted = { side_data_list?: { side_data_type?: string; max_content?: number; max_average?: number }[] }
  const { streams = [], frames = [] } = await runFfprobe<{ streams?: Noted[]; frames?: Noted[] }>(first)
  const note = [...streams, ...frames]
    .flatMap(({ side_data_list = [] }) => side_data_list)
    .findLast(({ side_data_type }) => side_data_type === 'Content light level metadata')
  const { max_content: maxCLL, max_average: maxFALL } = note ?? {}
  return maxCLL || maxFALL ? { ...(maxCLL && { maxCLL }), ...(maxFALL && { maxFALL }) } : undefined
}

/** How a file's pictures are stored, as far as pages would show them wrong. */
export const readTraits = onceForEachState(read)

async function read(path: string): Promise<PictureTraits> {
  const probed = await probe(path)
  const traits = traitsOf(probed)
  const lightLevels = traits.hdr ? await lightLevelsOf(path).catch(() => undefined) : undefined
  if (lightLevels) traits.lightLevels = lightLevels
  const stream = pictureOf(probed)
  const { codec_name: codec = '', has_b_frames: reordered = 0, field_order: order = 'unknown' } = stream ?? {}
  if (codec === 'h264' && reordered > 0 && isPlainPicture(traits) && (await hasOpenGroups(path)))
    traits.hasOpenGroups = true
  if (traits.fields) return (await hasHalves(path)) ? traits : { ...traits, fields: null }
  const isOpen = stream && order === 'unknown' && !ALWAYS_WHOLE.test(codec)
  return isOpen ? { ...traits, fields: await fieldsSeen(path, probed) } : traits
}
