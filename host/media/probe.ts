import type { MediaFacts, VideoMetadata } from '@/common/media'
import { type Probed, pictureOf, pixelAspectOf } from './footage/probed'
import { traitsOf } from './footage/traits'
import { probe } from './run/probe'
import { NOT_INITIALIZED, programs } from './run/programs'

export { probe } from './run/probe'

/** A share above this between the two frame rates means that the rate varies. */
const VARIABLE_RATE = 0.1

const number = (text: unknown) => {
  const value = Number.parseFloat(String(text))
  return Number.isFinite(value) ? value : 0
}

/** Reads 30000/1001 or 29.97; 0 when it says nothing. */
function parseRate(text: string | undefined): number {
  const [over, under] = (text ?? '').split('/')
  const rate = under === undefined ? number(over) : Number.parseInt(over!, 10) / Number.parseInt(under, 10)
  return Number.isFinite(rate) ? rate : 0
}

/** No camera takes more a second; with more, a file names the clock that its pictures are timed by. */
const MOST_FPS = 240

/** How many pictures a second are enough to show all of a film that is timed by a clock: screens stand still meanwhile. */
const rateBehindClock = (average: number) => (average > 20 && average < 31 ? 30 : Math.max(60, average))

export function factsOf(probed: Probed): MediaFacts {
  const { format = {}, streams = [] } = probed
  const facts: MediaFacts = {
    duration: number(format.duration),
    size: Math.trunc(number(format.size)),
    bitrate: Math.trunc(number(format.bit_rate)),
    format: format.format_name ?? '',
  }
  const picture = pictureOf(probed)
  const traits = traitsOf(probed)
  if (picture) {
    // Phones store an upright film lying down; players and FFmpeg's filters see it upright.
    const rotation = picture.side_data_list?.find((data) => data.rotation !== undefined)?.rotation ?? 0
    const isTurned = Math.abs(rotation) % 180 === 90
    const nominal = parseRate(picture.r_frame_rate) || 30
    const average = parseRate(picture.avg_frame_rate) || nominal
    // Some formats count halves of pictures.
    const rate = traits.fields && Math.abs(nominal / average - 2) < 0.01 ? average : nominal
    const isVFR = Math.abs(rate - average) / Math.max(rate, average) > VARIABLE_RATE
    const width = Math.round((picture.width ?? 0) * pixelAspectOf(picture)) || picture.width
    Object.assign(facts, {
      width: isTurned ? picture.height : width,
      height: isTurned ? width : picture.height,
      codec: picture.codec_name,
      fps: isVFR && rate > MOST_FPS ? rateBehindClock(average) : rate,
      pixelFormat: picture.pix_fmt,
      traits,
      isVFR,
      avgFps: average,
    })
  } else if (traits.microphones) facts.traits = traits
  const sound = streams.find((stream) => stream.codec_type === 'audio')
  if (sound) {
    facts.audioCodec = sound.codec_name
    facts.audioChannels = sound.channels
    facts.audioSampleRate = Math.trunc(number(sound.sample_rate))
  }
  return facts
}

export async function getVideoMetadata(path: string): Promise<VideoMetadata> {
  if (!programs.initialized) return NOT_INITIALIZED
  try {
    const facts = factsOf(await probe(path))
    console.log('[FFmpeg] Metadata retrieved:', facts)
    return { success: true, ...facts }
  } catch (error) {
    console.error('[FFmpeg] Metadata error:', (error as Error).message)
    return { success: false, error: (error as Error).message }
  }
}
