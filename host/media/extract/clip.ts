import { readFile, rm, stat } from 'node:fs/promises'
import { toEven } from '@/common/basics'
import { type Fit, fitFilter } from '../encode/fit'
import { colourLabels, decoderArgs, opaquePictures, readFrom, readTraits, wholePictures } from '../footage'
import { answer } from '../run/answer'
import { runBrief } from '../run/brief'
import { writeWhole } from '../run/makeFile'
import { tempPath } from '../run/temp'
import { streamsOf } from '../sound/channels'
import { soundArgs } from '../sound/microphones'
import { cutBottom } from './crop'

interface PieceOptions {
  startS?: number
  endS?: number
  /** Share of the height. */
  cropBottom?: number
  /** Pixels of the source. */
  crop?: { x: number; y: number; w: number; h: number }
  fit?: Fit
  fps?: number
  /** Hand the piece back as text and keep no file. */
  inline?: boolean
  keepAudio?: boolean
}

export const GOOD_H264 = [
  ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '17', '-pix_fmt', 'yuv420p'],
  ...['-movflags', '+faststart'],
]

/** Without a picture FFmpeg still writes a container, and calls it a success. */
const MIN_BYTES = 512

/** Cuts one stretch of a video into a file of its own in the temporary folder. */
export const extractVideoClip = (inputPath: string, options: PieceOptions = {}) =>
  answer('extractVideoClip', async () => {
    const { startS, endS, crop, inline, keepAudio } = options
    const durationS = Number(endS) - Number(startS)
    if (!inputPath || !Number.isFinite(startS) || !(durationS > 0))
      throw new Error('inputPath, startS and endS required')
    const [x, y, w, h] = [crop?.x, crop?.y, crop?.w, crop?.h].map(Number) as [number, number, number, number]
    const cropped = [x, y, w, h].every(Number.isFinite) && w > 0 && h > 0
    const { seek, picture, sound } = await readFrom(inputPath, startS!, durationS)
    const traits = await readTraits(inputPath).catch(() => null)
    const filters = [
      ...picture,
      // Who gets the piece takes it for one that ordinary screens show.
      ...(traits ? [...wholePictures({ fields: traits.fields }), ...opaquePictures(traits)] : []),
      ...(cropped ? [`crop=${[w, h, x, y].map(toEven).join(':')}`] : []),
      ...cutBottom(options.cropBottom),
      fitFilter(options.fit),
      options.fps! > 0 ? `fps=${options.fps}` : '',
      'setsar=1',
    ].filter(Boolean)

    const heard = keepAudio ? await streamsOf(inputPath) : null
    const path = tempPath('refpiece', '.mp4')
    await writeWhole(path, (partial) =>
      runBrief([
        ...[...decoderArgs(traits), ...seek, '-i', inputPath, '-map', '0:V:0', '-vf', filters.join(',')],
        ...(heard?.sound ? [...soundArgs(heard.microphones, sound), '-c:a', 'aac', '-b:a', '192k'] : ['-an']),
        ...[...GOOD_H264, ...(traits ? colourLabels(traits) : [])],
        // It would say that it began when the whole recording did.
        ...['-write_tmcd', '0', '-y', partial],
      ]),
    )
    if ((await stat(path)).size < MIN_BYTES) {
      await rm(path, { force: true })
      throw new Error('the cut piece was empty')
    }
    if (!inline) return { path, durationS, cropped }
    try {
      const base64 = (await readFile(path)).toString('base64')
      return { base64, mimeType: 'video/mp4', durationS, cropped }
    } finally {
      await rm(path, { force: true }).catch(() => {})
    }
  })
