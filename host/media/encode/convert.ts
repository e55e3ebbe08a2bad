/*
 * Builds FFmpeg command lines that turn one clip into another format, through either a plain chain
 * of picture filters or a whole filter graph. Both entry points settle how the picture is filtered
 * and mapped, then leave the rest to `encode`, which first asks which streams exist, because that
 * decides the mapping, the padding and where the result ends. A run whose output is discarded
 * skips `encode`, and with it the sound and codec options. Errors thrown inside `answer` reach the
 * caller as a failed result.
 */
import { devNull } from 'node:os'
import { answer } from '../run/answer'
import { type JobProgress, runJob } from '../run/job'
import { writeWhole } from '../run/makeFile'
import { SAMPLE_RATE, SILENCE, stereoSound, streamsOf } from '../sound/channels'
import { buildCodecOutputOptions } from './codecOptions'

interface ConvertOptions {
  codec?: string
  preset?: string
  crf?: number
  fps?: number
  /** As 5000k. */
  bitrate?: string
  audioCodec?: string
  audioBitrate?: string
  audioFilters?: string[]
  /** Seconds into the source. */
  startTime?: number
  /** Seconds of the result. */
  duration?: number
}

interface PlainOptions extends ConvertOptions {
  /** WxH, to which the picture is stretched after its filters. */
  resolution?: string
  videoFilters?: string[]
  /** `null` looks at a file and writes none. */
  outputFormat?: string
}

interface GraphOptions extends ConvertOptions {
  complexFilter: string
  mapLabel?: string
}

export type OnProgress = (progress: JobProgress & { percent: number }) => void

/**
 * Without a listener the job gets `undefined` and no wrapper; a report that has no percentage yet
 * counts as 0.
 */
export const reporting = (onProgress?: OnProgress | null) =>
  onProgress
    ? (progress: JobProgress) => onProgress({ ...progress, percent: progress.percent ?? 0 })
    : undefined

export function convertVideo(
  inputPath: string,
  outputPath: string,
  options: PlainOptions = {},
  onProgress?: OnProgress | null,
) {
  const { resolution, videoFilters = [], outputFormat } = options
  const scale = resolution ? [`scale=${resolution.replace('x', ':')}`] : []
  const filters = [...videoFilters, ...scale]
  const picture = filters.length > 0 ? ['-vf', filters.join(',')] : []
  return answer('Conversion', async () => {
    if (outputFormat === 'null' || outputPath === devNull) {
      const seek = options.startTime ? ['-ss', `${options.startTime}`] : []
      const limit = options.duration ? ['-t', `${options.duration}`] : []
      await runJob([...seek, '-i', inputPath, ...picture, '-an', ...limit, '-f', 'null', '-'], {
        onProgress: reporting(onProgress),
      })
    } else {
      const format = outputFormat ? ['-f', outputFormat] : []
      // `V` passes over cover art, and the `?` lets a file with sound alone through instead of
      // failing on the missing picture.
      await encode(inputPath, outputPath, options, ['-map', '0:V:0?', ...picture], format, onProgress)
    }
    return { outputPath }
  })
}

/** Sends a clip through a filter graph that ends in `mapLabel`. */
export function convertVideoComplex(
  inputPath: string,
  outputPath: string,
  options: GraphOptions,
  onProgress?: OnProgress | null,
) {
  const { complexFilter, mapLabel = 'vout' } = options
  const picture = ['-filter_complex', complexFilter, '-map', `[${mapLabel}]`]
  return answer('Complex conversion', async () => {
    await encode(inputPath, outputPath, options, picture, [], onProgress)
    return { outputPath }
  })
}

/** Every clip gets 48 kHz stereo sound as long as its picture: only then can clips be joined in step. */
async function encode(
  inputPath: string,
  outputPath: string,
  options: ConvertOptions,
  pictureArgs: string[],
  formatArgs: string[],
  onProgress?: OnProgress | null,
) {
  const { codec = 'libx264', preset, crf, fps, bitrate, startTime = 0, duration = 0 } = options
  const { picture, sound } = await streamsOf(inputPath)
  // Silence alone would never end.
  if (!picture && !sound) throw new Error('The file has neither picture nor sound')
  // Extra audio filters apply to real sound only; the silence put in for a mute clip takes none.
  const filters = sound ? stereoSound(sound.channels, options.audioFilters) : []
  // `apad` makes the sound endless and `-shortest` then stops at the picture: 8 seconds of sound
  // under a 10-second picture gain 2 of silence, 12 seconds lose 2. Without a picture both are
  // left out, since the padding would never end.
  if (picture && sound) filters.push('apad')
  // The order counts: `-ss` before `-i` seeks in the source, while `-t` behind the inputs limits
  // the result. `SILENCE` must follow the source directly, as the sound is then mapped from input
  // 1.
  const args = [
    ...(startTime > 0 ? ['-ss', `${startTime}`] : []),
    ...['-i', inputPath],
    ...(sound ? [] : SILENCE),
    ...pictureArgs,
    ...['-map', sound ? '0:a:0' : '1:a:0'],
    ...['-c:a', options.audioCodec ?? 'aac', '-b:a', options.audioBitrate ?? '128k', '-ar', `${SAMPLE_RATE}`],
    ...(filters.length > 0 ? ['-af', filters.join(',')] : []),
    ...['-c:v', codec, ...(fps ? ['-r', `${fps}`] : []), ...(bitrate ? ['-b:v', bitrate] : [])],
    ...(picture ? ['-shortest'] : []),
    ...(duration > 0 ? ['-t', `${duration}`] : []),
    ...buildCodecOutputOptions(codec, preset, crf),
    ...formatArgs,
  ]
  console.log('[FFmpeg] Command:', args.join(' '), outputPath)
  await writeWhole(outputPath, (partial) =>
    runJob([...args, '-y', partial], {
      durationS: duration > 0 ? duration : undefined,
      onProgress: reporting(onProgress),
    }),
  )
  console.log('[FFmpeg] Conversion complete:', outputPath)
}
