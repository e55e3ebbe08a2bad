import type { Microphones } from '@/common/media'

/** What FFprobe says of a file, as far as we ask. */
export interface Probed {
  format?: {
    start_time?: string
    duration?: string
    size?: string
    bit_rate?: string
    format_name?: string
    tags?: Record<string, string>
    /** Nobody has written its end, neither its length nor where its pictures lie. */
    isUnfinished?: true
  }
  streams?: ProbedStream[]
}

export interface ProbedStream {
  index: number
  codec_type?: string
  codec_name?: string
  width?: number
  height?: number
  pix_fmt?: string
  r_frame_rate?: string
  avg_frame_rate?: string
  channels?: number
  channel_layout?: string
  sample_rate?: string
  duration?: string
  start_time?: string
  /** Pictures that are stored before one that is shown earlier. */
  has_b_frames?: number
  field_order?: string
  color_range?: string
  color_space?: string
  color_primaries?: string
  color_transfer?: string
  sample_aspect_ratio?: string
  tags?: Record<string, string>
  disposition?: Record<string, number>
  side_data_list?: { side_data_type?: string; rotation?: number }[]
}

/** The stream that players show: covers and thumbnails are streams of pictures too, and may come first. */
export const pictureOf = ({ streams = [] }: Probed): ProbedStream | undefined =>
  streams.find(({ codec_type, disposition }) => codec_type === 'video' && !disposition?.attached_pic)

/** As recorders and cameras write it; films on discs have codecs of their own. */
const isRecorded = ({ codec_name = '' }: ProbedStream) => /^pcm_[sfu]\d/.test(codec_name)

/** Those of which players play only the first, as recordings of a screen have them. What nobody can read has no codec. */
export function soundsToChoose(probed: Probed): ProbedStream[] {
  const sounds = (probed.streams ?? []).filter(
    ({ codec_type, codec_name }) => codec_type === 'audio' && codec_name && codec_name !== 'none',
  )
  return sounds.length > 1 && microphonesOf(probed) === 1 ? sounds : []
}

/** What these are called. */
export function soundTracksOf(probed: Probed): string[] {
  const sounds = soundsToChoose(probed)
  const names = (['title', 'handler_name', 'language'] as const)
    .map((tag) => sounds.map(({ tags }) => tags?.[tag]?.trim() ?? ''))
    .find((found) => new Set(found.filter(Boolean)).size === sounds.length)
  return names ?? sounds.map((_, i) => `Ton ${i + 1}`)
}

/** Each track says for which one it is; those of a camera say nothing, or all the same. */
const areLoudspeakers = (sounds: readonly ProbedStream[]) => {
  const places = new Set(sounds.map(({ channel_layout }) => channel_layout))
  return (
    places.size === sounds.length &&
    ['(FL)', '(FR)'].every((side) => [...places].some((place) => place?.endsWith(side)))
  )
}

/** Where a film's second lasts longer than the clock's, its hours do, too. */
const HOURS_S = [3600, 3603.6]

/** In other files one chooses between several tracks, such as languages, and players begin with the first. */
export function microphonesOf({ format, streams = [] }: Probed): Microphones {
  const sounds = streams.filter(({ codec_type }) => codec_type === 'audio')
  const [first] = sounds
  if (!first || !sounds.every(isRecorded)) return 1
  if (sounds.every(({ channels }) => channels === 1)) {
    if (new Set(sounds.map(({ tags }) => tags?.language)).size > 1) return 1
    return areLoudspeakers(sounds)
      ? { channels: sounds.length, isNamed: true, areTracks: true }
      : sounds.length
  }
  const { channels = 0, channel_layout: layout = 'unknown', sample_rate: rate } = first
  if (channels < 3) return 1
  // A recorder notes when it began, and what it calls its channels means nothing; a film is mixed from a full hour on.
  const began = Number(format?.tags?.time_reference ?? 0)
  const isMix = HOURS_S.some((hour) => began % Math.round(hour * Number(rate)) === 0)
  return { channels, isNamed: layout !== 'unknown' && isMix }
}

/** How much wider than high each pixel is shown. Programs that scale films leave a trace as 2136:2135. */
export function pixelAspectOf({ sample_aspect_ratio: aspect }: Partial<ProbedStream>): number {
  const [over, under] = (aspect ?? '').split(':').map(Number)
  return over && under && Math.abs(over / under - 1) > 0.01 ? over / under : 1
}
