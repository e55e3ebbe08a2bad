import { createHash } from 'node:crypto'
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { dirname, extname, join, relative, resolve } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { SOUND_LEAD } from '@/common/audio'
import type { PictureTraits } from '@/common/media'
import { cancelNamed, createSerialQueue, isOwnPlace, runNamed } from '@/host/ground'
import { endingWith } from '@/host/ground/process'
import {
  colourLabels,
  copyEncoder,
  copyExtension,
  decoderArgs,
  readFrom,
  readTraits,
  screenPictures,
  wholePictures,
} from '../footage'
import { pictureOf } from '../footage/probed'
import { factsOf, probe } from '../probe'
import { runJob } from '../run/job'
import { hasContent, makeFile } from '../run/makeFile'
import { timeArg } from '../run/seek'
import { stereoSound, streamsOf } from '../sound/channels'
import { soundArgs } from '../sound/microphones'
import { reverseFrames } from './frames'
import { reversedSamples } from './samples'

export interface ReverseOptions {
  /** Seconds in the source. */
  inSec?: number
  outSec?: number
  hasAudio?: boolean
  hasVideo?: boolean
}

interface ReverseClipResult {
  success: true
  cached: boolean
  outputPath: string
  relativePath: string
  /** Seconds; only of a copy that was made now. */
  duration?: number
}

/** Every frame is a key frame: it can be shown, and moved, without its neighbours. */
const INTRA = [
  ...['-c:v', 'libx264', '-preset', 'ultrafast', '-tune', 'fastdecode', '-crf', '23', '-pix_fmt', 'yuv420p'],
  ...['-profile:v', 'baseline', '-g', '1', '-bf', '0'],
]
/** Quick to make, and good enough at its own size. */
const CLEAR_QUALITY = { h264: 23, vp9: 24 }
const RAW_SOUND = ['-f', 's16le', '-ar', '48000', '-ac', '2']

/** Reversing needs disk and every core, so clips wait for each other. */
const renders = createSerialQueue(1)
const nameOf = (jobId: string) => `reverse ${jobId}`

/** Stops a waiting or running job; false when there is none. */
export const cancelJob = (jobId: string): boolean => cancelNamed(nameOf(jobId))

/** Makes a copy of a stretch of a medium that plays backwards, or finds it. */
export async function reverseClip(
  jobId: string,
  sourcePath: string,
  { inSec = 0, outSec, hasAudio = true, hasVideo = true }: ReverseOptions,
  projectPath: string | null | undefined,
  onProgress: (progress: number) => void = () => {},
  owner?: AbortSignal,
): Promise<ReverseClipResult> {
  const duration = outSec ? outSec - inSec : 0
  if (!(duration > 0)) throw new Error('Invalid clip duration')

  const { size, mtimeMs } = await stat(sourcePath)
  const identity = [sourcePath, inSec, outSec, hasVideo, hasAudio, size, mtimeMs].join(':')
  const key = createHash('md5').update(identity).digest('hex').slice(0, 12)
  const base = resolve(projectPath || '.')
  const job = { sourcePath, inSec, duration, hasAudio, hasVideo, onProgress }
  // A source may take long to answer: whoever waits for it can give up from the first moment on.
  const copy = await runNamed(
    nameOf(jobId),
    async (signal) => {
      const extension = hasVideo
        ? copyExtension(await endingWith(signal, () => readTraits(sourcePath)))
        : '.m4a'
      const outputPath = join(base, 'cache', 'reversed', `${key}_reversed${extension}`)
      const result = { success: true, outputPath, relativePath: relative(base, outputPath) } as const
      if (await hasContent(outputPath)) return { ...result, cached: true }
      const make = () => makeFile(outputPath, (partial) => render({ ...job, partial, signal }))
      await renders.enqueue(() => endingWith(signal, make), signal)
      return { ...result, cached: false, duration }
    },
    owner,
  )
  if (!copy.cached) onProgress(100)
  return copy
}

interface Render extends Required<Pick<ReverseOptions, 'inSec' | 'hasAudio' | 'hasVideo'>> {
  sourcePath: string
  duration: number
  partial: string
  signal: AbortSignal
  onProgress: (progress: number) => void
}

/** Sound alone begins rightly only a little later than FFmpeg begins to read. */
function soundFrom({ inSec, duration }: Pick<Render, 'inSec' | 'duration'>) {
  const early = Math.min(SOUND_LEAD, inSec)
  return {
    seek: [...(inSec > early ? ['-ss', timeArg(inSec - early)] : []), '-t', (duration + early).toFixed(3)],
    picture: [],
    sound: early > 0 ? [`atrim=start=${early}`, 'asetpts=PTS-STARTPTS'] : [],
  }
}

async function render({ partial, signal, ...job }: Render) {
  const probed = await probe(job.sourcePath)
  const picture = job.hasVideo ? pictureOf(probed) : undefined
  const traits = picture && (await readTraits(job.sourcePath))
  // It has to look like the copy that plays forwards; the shape of its pixels is kept as it is.
  const look = traits
    ? [
        ...wholePictures({ fields: traits.fields }),
        'crop=trunc(iw/2)*2:trunc(ih/2)*2',
        ...screenPictures({ ...traits, isStretched: false }),
      ]
    : []
  const heard = await streamsOf(job.sourcePath)
  const sound = job.hasAudio ? heard.sound : undefined
  if (!picture && !sound) throw new Error('The clip has neither picture nor sound')

  const reading = pictureOf(probed) ? await readFrom(job.sourcePath, job.inSec, job.duration) : soundFrom(job)
  const work = `${partial.slice(0, -extname(partial).length)}.work`
  await removeLeftovers(dirname(partial))
  await mkdir(work)
  const extension = extname(partial)
  const [forward, backward, samples] = [`forward${extension}`, `backward${extension}`, 'sound.pcm'].map(
    (name) => join(work, name),
  )
  try {
    await runJob(
      [
        ...[...decoderArgs(traits), ...reading.seek, '-i', job.sourcePath],
        ...(picture
          ? [
              ...['-map', `0:${picture.index}`],
              ...['-vf', [...reading.picture, ...look].join()],
              ...['-r', `${factsOf(probed).fps}`, ...(traits ? encoderOf(traits) : INTRA), '-y', forward!],
            ]
          : []),
        // Padded to the full length, or sound that ends early would start early.
        ...(sound
          ? [
              ...soundArgs(heard.microphones, [
                `${stereoSound(sound.channels).join()}:async=1:first_pts=0`,
                ...reading.sound,
                `apad=whole_dur=${job.duration.toFixed(3)}`,
              ]),
              ...[...RAW_SOUND, '-y', samples!],
            ]
          : []),
      ],
      {
        signal,
        durationS: job.duration,
        onProgress: ({ percent = 0 }) => job.onProgress(Math.min(99, Math.round(percent))),
      },
    )
    if (picture) await reverseFrames(forward!, backward!, job.duration, signal)
    await rm(forward!, { force: true })
    await runJob(
      [
        ...(picture ? ['-i', backward!] : []),
        ...(sound ? [...RAW_SOUND, '-i', 'pipe:0', ...soundEncoder(extension)] : []),
        ...(picture ? ['-c:v', 'copy'] : []),
        ...['-movflags', '+faststart', '-y', partial],
      ],
      {
        signal,
        // A program that ends early closes the pipe; its own failure tells why.
        onStart: (child) =>
          void pipeline(
            sound ? Readable.from(reversedSamples(samples!)) : Readable.from([]),
            child.stdin!,
          ).catch(() => {}),
      },
    )
  } finally {
    await rm(work, { recursive: true, force: true })
  }
}

const encoderOf = (traits: PictureTraits) =>
  traits.hasAlpha
    ? copyEncoder(traits, { quality: CLEAR_QUALITY, keyEvery: 0 })
    : [...INTRA, ...colourLabels(traits)]

const soundEncoder = (extension: string) => [
  '-c:a',
  extension === '.webm' ? 'libopus' : 'aac',
  '-b:a',
  '128k',
]

const WORK = /^[0-9a-f]{12}_reversed\.partial\.work$/

/** Work of a render that the end of the editor cut off. */
async function removeLeftovers(folder: string) {
  const projectPath = resolve(folder, '../..')
  if (!(await isOwnPlace(join(folder, 'x'), projectPath))) return
  for (const name of await readdir(folder)) {
    if (WORK.test(name)) await rm(join(folder, name), { recursive: true, force: true })
  }
}
