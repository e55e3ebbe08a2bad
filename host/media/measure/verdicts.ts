import { answer } from '../run/answer'
import { capture, positive, samplesOf } from './capture'
import { measure } from './thread'

const VERDICT_RATE = 16_000

/** Judges a spoken line. */
export const probeAudio = (audioPath: string) =>
  answer('probeAudio', async () => {
    if (!audioPath || typeof audioPath !== 'string') throw new Error('audioPath required')
    const sound = ['-i', audioPath, '-vn', '-f', 's16le', '-ac', '1', '-ar', `${VERDICT_RATE}`]
    const bytes = await capture(sound, { bytes: 1, otherwise: 'no audio decoded' })
    return measure('audioVerdict', samplesOf(bytes), VERDICT_RATE)
  })

/** Tells whether a generated clip moves. */
export const measureMotion = (videoPath: string, options: { width?: number; height?: number } = {}) =>
  answer('measureMotion', async () => {
    const width = positive(options.width, 106)
    const height = positive(options.height, 60)
    if (!videoPath || typeof videoPath !== 'string') throw new Error('videoPath required')
    const frames = await capture(
      ['-i', videoPath, '-an', '-vf', `scale=${width}:${height}`, '-f', 'rawvideo', '-pix_fmt', 'gray'],
      { bytes: width * height * 2, otherwise: 'fewer than two frames decoded' },
    )
    return measure('motionScore', frames, width, height)
  })
