import { join } from 'node:path'
import { messageOf } from '@/host/ground'
import { buildCodecOutputOptions } from '../encode/codecOptions'
import { colourLabels, decoderArgs, opaquePictures, readTraits, wholePictures } from '../footage'
import { SOFTWARE_ENCODER } from '../proxy'
import { type JobProgress, runJob } from '../run/job'
import { NOT_INITIALIZED, programs } from '../run/programs'
import { timeArg } from '../run/seek'
import { inTempFolder } from '../run/temp'
import { soundArgs } from '../sound/microphones'

interface AnalysisOptions {
  targetBytes: number
  durationS: number
  /** It becomes part of a film: as good as its size allows. For whoever only analyses it 24 pictures a second are enough. */
  isShown?: boolean
  /** Pictures a second, where the video has too many. */
  fps?: number
  hwEncoder?: string | null
  signal?: AbortSignal
  onProgress?: (progress: JobProgress) => void
}

interface Budget {
  videoKbps: number
  /** Limit of the shorter side; 0 keeps the video's own size. */
  targetHeight: number
}

type AnalysisTranscodeResult =
  | ({ success: true; outputPath: string; codec: string } & Budget)
  | { success: false; error: string; cancelled?: true }

const AUDIO_BITS = 64_000

const SIZES = [
  { above: 6000, height: 0 },
  { above: 3000, height: 1080 },
  { above: 1500, height: 720 },
  { above: 600, height: 480 },
  { above: 200, height: 360 },
]

/** What becomes part of a film needs so many lines, and so many thousand bits a second for them; larger ones need more. */
const SHOWN = { height: 720, kbps: 600, largeFrom: 20_000 }

/** What a video of this length may cost, so that the file fits. */
export function analysisBudget(durationS: number, targetBytes: number, isShown = false): Budget {
  const bits = Math.max(0, targetBytes * 8 - AUDIO_BITS * durationS)
  const videoKbps = Math.max(60, Math.floor(bits / durationS / 1000))
  const height = SIZES.find(({ above }) => videoKbps > above)?.height ?? 240
  if (!isShown) return { videoKbps, targetHeight: height }
  const most = videoKbps > SHOWN.largeFrom ? 0 : 1080
  return { videoKbps, targetHeight: height ? Math.max(height, SHOWN.height) : most }
}

/** The bytes that a copy has at least which can be shown; `side` is the video's own shorter one. */
export const leastShownBytes = (durationS: number, side: number) =>
  (durationS * (AUDIO_BITS + 1000 * SHOWN.kbps * Math.min(1, side / SHOWN.height) ** 2)) / 8

/** How a hardware encoder that can't start words it. */
const NO_HARDWARE =
  /cannot load|nvcuda|nvenc|cuda|h264_(qsv|amf|vaapi)|videotoolbox|encoder.*(not found|failed)|conversion failed|exited with code (1|255|4294967295|-1)/i

/** Makes a copy of a video, with its sound, that is small enough to travel. */
export async function transcodeForAnalysis(
  inputPath: string,
  outputPath: string,
  { targetBytes, durationS, isShown, fps, hwEncoder, signal, onProgress }: AnalysisOptions,
): Promise<AnalysisTranscodeResult> {
  if (!programs.initialized) return NOT_INITIALIZED
  const budget = analysisBudget(durationS, targetBytes, isShown)
  // What can't be read is told when it is encoded.
  const traits = await readTraits(inputPath).catch(() => null)
  const picture = [
    ...(traits ? wholePictures(traits) : []),
    ...(isShown ? (fps ? [`fps=${fps}`] : []) : ['fps=24']),
    scaleOf(budget),
    // Who gets the copy takes it for one that ordinary screens show. Small pictures get there sooner.
    ...(traits ? opaquePictures(traits) : []),
  ]
  const filmed = [
    ...[...decoderArgs(traits), '-i', inputPath, '-map', '0:V:0?', ...soundArgs(traits?.microphones)],
    ...['-t', timeArg(durationS), '-vf', picture.join()],
  ]
  const output = [...(traits ? colourLabels(traits) : []), '-movflags', '+faststart', '-y', outputPath]
  const encode = async (codec: string): Promise<AnalysisTranscodeResult> => {
    try {
      const watch = { durationS, signal, onProgress }
      if (isShown) await encodeTwice(filmed, output, budget, watch)
      else await runJob([...filmed, ...encoderArgs(codec, budget), ...output], watch)
      return { success: true, outputPath, codec, ...budget }
    } catch (error) {
      if (signal?.aborted) return { success: false, error: 'cancelled', cancelled: true }
      return { success: false, error: messageOf(error) }
    }
  }
  const first = (!isShown && hwEncoder) || SOFTWARE_ENCODER
  const made = await encode(first)
  if (made.success || made.cancelled || first === SOFTWARE_ENCODER || !NO_HARDWARE.test(made.error))
    return made
  console.warn(
    `[FFmpeg] ${first} failed (${made.error.slice(0, 200)}), retrying with libx264 (CPU fallback).`,
  )
  return encode(SOFTWARE_ENCODER)
}

const scaleOf = ({ targetHeight: side }: Budget) =>
  side
    ? `scale=w='if(lt(iw,ih),min(iw,${side}),-2)':h='if(lt(iw,ih),-2,min(ih,${side}))'`
    : 'scale=trunc(iw/2)*2:trunc(ih/2)*2'

const SOUND = ['-c:a', 'aac', '-b:a', '64k', '-ac', '1']

const encoderArgs = (codec: string, { videoKbps }: Budget) => [
  ...[...SOUND, '-c:v', codec],
  ...buildCodecOutputOptions(codec, 'veryfast', 28),
  // More than the budget at any time would let restless pictures outgrow the upload.
  ...['-b:v', `${videoKbps}k`, '-maxrate', `${videoKbps}k`, '-bufsize', `${videoKbps * 2}k`],
]

/** Looking at all pictures first, the encoder spends the whole budget where it is seen. */
const encodeTwice = (
  input: readonly string[],
  output: readonly string[],
  { videoKbps }: Budget,
  { onProgress, ...watch }: Pick<AnalysisOptions, 'durationS' | 'signal' | 'onProgress'>,
) =>
  inTempFolder('two-passes', async (folder) => {
    const coder = [
      ...['-c:v', SOFTWARE_ENCODER, '-preset', 'fast'],
      ...['-pix_fmt', 'yuv420p', '-b:v', `${videoKbps}k`],
    ]
    const half = (done: number) => (progress: JobProgress) =>
      onProgress?.({ ...progress, percent: done + (progress.percent ?? 0) / 2 })
    const pass = (number: number) => ['-pass', `${number}`, '-passlogfile', join(folder, 'pictures')]
    const looked = ['-an', '-f', 'null', '-']
    await runJob([...input, ...coder, ...pass(1), ...looked], { ...watch, onProgress: half(0) })
    await runJob([...input, ...SOUND, ...coder, ...pass(2), ...output], { ...watch, onProgress: half(50) })
  })
