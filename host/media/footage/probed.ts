/** What FFprobe says of a file, as far as we ask. */
export interface Probed {
  format?: {
    start_time?: string
    duration?: string
    size?: string
    bit_rate?: string
    format_name?: string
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
  sample_rate?: string
  duration?: string
  start_time?: string
  /** Pictures that are stored before one that is shown earlier. */
  has_b_frames?: number
  field_order?: string
  color_space?: string
  color_primaries?: string
  color_transfer?: string
  sample_aspect_ratio?: string
  tags?: Record<string, string>
  disposition?: Record<string, number>
  side_data_list?: { rotation?: number }[]
}

/** The stream that players show: covers and thumbnails are streams of pictures too, and may come first. */
export const pictureOf = ({ streams = [] }: Probed): ProbedStream | undefined =>
  streams.find(({ codec_type, disposition }) => codec_type === 'video' && !disposition?.attached_pic)

/**
 * How many tracks hold what is heard: cameras of television store each microphone as a mono track of its own. In other
 * files one chooses between the tracks, such as languages, and players begin with the first.
 */
export function microphonesOf({ streams = [] }: Probed): number {
  const sounds = streams.filter(({ codec_type }) => codec_type === 'audio')
  const isEachAlone = sounds.every(
    ({ channels, codec_name }) => channels === 1 && /^pcm_/.test(codec_name ?? ''),
  )
  return isEachAlone && new Set(sounds.map(({ tags }) => tags?.language)).size === 1 ? sounds.length : 1
}
