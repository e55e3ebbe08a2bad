import { pictureDelay } from '../footage/delay'
import { microphonesOf, pictureOf } from '../footage/probed'
import { probe } from '../probe'
import { timeArg } from '../run/seek'

export const SAMPLE_RATE = 48_000

/** Mono is heard fully on both sides, as pages play it; FFmpeg by itself makes it 3 dB quieter. */
const BOTH_SIDES = 'pan=stereo|c0=c0|c1=c0'

/**
 * Sound that begins after the picture stays there: filters that follow count samples, not times. Where it also has to
 * mix channels down, it doesn't make them quieter.
 */
export const SOUND_IN_TIME = 'aresample=async=1:first_pts=0:rematrix_maxval=100'

/** The same for films whose pictures begin a moment after the file: clips count from the first one. */
export const soundInTime = (pictureDelay: number) =>
  pictureDelay > 0
    ? `${SOUND_IN_TIME},atrim=start=${timeArg(pictureDelay)},asetpts=PTS-STARTPTS`
    : SOUND_IN_TIME

/**
 * Opens a file to hear it from a second on. Without a place FFmpeg lets some begin with their sound, however much later than
 * their pictures that comes; a shift of nothing keeps it from that.
 */
export const listenTo = (path: string, from = 0): string[] => [
  // Some containers can't be asked for a place, not even for their beginning.
  ...(from > 0.0005 ? ['-ss', timeArg(from)] : ['-itsoffset', '0.000001']),
  ...['-i', path],
]

/** Brings sound of any channel count to stereo without changing how loud it is. */
export const toStereo = (channels: number | undefined) =>
  channels === 1 ? BOTH_SIDES : 'aformat=sample_fmts=fltp:channel_layouts=stereo'

/** Both sides at once, also of a wrongly wired microphone: there they are opposite, and half of each would be silence. */
export const toMono = (channels: number | undefined) => `${toStereo(channels)},pan=mono|c0=0.6*c0+0.4*c1`

/** From whatever a source has to 48 kHz stereo. */
export const stereoSound = (channels: number | undefined) => [toStereo(channels), `aresample=${SAMPLE_RATE}`]

export async function streamsOf(path: string) {
  const probed = await probe(path)
  const { format, streams = [] } = probed
  const picture = pictureOf(probed)
  const first = streams.find((stream) => stream.codec_type === 'audio')
  const microphones = microphonesOf(probed)
  // As it is heard: with two channels where there are several microphones.
  const sound = first && microphones !== 1 ? { ...first, channels: 2 } : first
  const duration = Number(picture?.duration) || Number(format?.duration) || 0
  return { picture, sound, microphones, duration, pictureDelay: pictureDelay(probed) }
}
