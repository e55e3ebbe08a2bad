import { cancelNamed, messageOf, runNamed } from '@/host/ground'
import { buildCodecOutputOptions } from '../encode/codecOptions'
import { SOFTWARE_ENCODER } from '../proxy'
import { type JobProgress, runJob } from '../run/job'
import { NOT_INITIALIZED, programs } from '../run/programs'
import { timeArg } from '../run/seek'

interface AnalysisOptions {
  targetBytes?: number
  /** Seconds to write. */
  durationS?: number
  /** Where to start in the source, in seconds. */
  startTimeSec?: number | null
  /** Cuts without encoding, for a source that fits already. */
  copyMode?: boolean
  hwEncoder?: string | null
  /** Under this name the job can be cancelled. */
  jobId?: string | null
  /** Of the page that asked for it. */
  signal?: AbortSignal
  onProgress?: (progress: JobProgress & { percent: number } & Partial<Budget> & { copyMode?: true }) => void
}

interface Budget {
  videoKbps: number
  /** Limit of the shorter side; 0 keeps the video's own size. */
  targetHeight: number
  codec: string
}

type AnalysisTranscodeResult =
  | ({ success: true; outputPath: string; copyMode?: true } & Partial<Budget> & {
        fellBackToCpu?: true
        originalEncoder?: string
        originalError?: string
      })
  | { success: false; error: string; cancelled?: true; codec?: string; copyMode?: true }

const AUDIO_BITS = 64_000

const SIZES = [
  { above: 6000, height: 0 },
  { above: 3000, height: 1080 },
  { above: 1500, height: 720 },
  { above: 600, height: 480 },
  { above: 200, height: 360 },
]

/** What a video of this length may cost, so that the file fits. */
export function analysisBudget(durationS: number, targetBytes: number) {
  const bits = Math.max(0, targetBytes * 8 - AUDIO_BITS * durationS)
  const videoKbps = Math.max(60, Math.floor(bits / durationS / 1000))
  return { videoKbps, targetHeight: SIZES.find(({ above }) => videoKbps > above)?.height ?? 240 }
}

/** How a hardware encoder that can't start words it. */
const NO_HARDWARE =
  /cannot load|nvcuda|nvenc|cuda|h264_(qsv|amf|vaapi)|videotoolbox|encoder.*(not found|failed)|conversion failed|exited with code (1|255|4294967295|-1)/i

const nameOf = (jobId: string) => `transcode ${jobId}`

export const cancelTranscode = (jobId: string): boolean => cancelNamed(nameOf(jobId))

/** Makes a copy of a video, or of a stretch of it, that is small enough to upload. */
export const transcodeForAnalysis = (
  inputPath: string,
  outputPath: string,
  options: AnalysisOptions = {},
): Promise<AnalysisTranscodeResult> =>
  runNamed(
    nameOf(options.jobId ?? outputPath),
    (signal) => transcode(inputPath, outputPath, options, signal),
    options.signal,
  )

async function transcode(
  inputPath: string,
  outputPath: string,
  options: AnalysisOptions,
  signal: AbortSignal,
): Promise<AnalysisTranscodeResult> {
  const { targetBytes = 60 * 1024 * 1024, durationS = 0, startTimeSec, copyMode, hwEncoder } = options
  if (!programs.initialized) return NOT_INITIALIZED
  if (!Number.isFinite(durationS) || durationS <= 0)
    return {
      success: false,
      error: 'transcodeForAnalysis: durationS is required (probe with getVideoMetadata first)',
    }

  const seek = Number.isFinite(startTimeSec) && startTimeSec! > 0 ? ['-ss', timeArg(startTimeSec!)] : []
  const run = async <Facts extends object>(
    args: string[],
    facts: Facts,
  ): Promise<
    ({ success: true; outputPath: string } & Facts) | { success: false; error: string; cancelled?: true }
  > => {
    try {
      await runJob(
        [
          ...seek,
          '-i',
          inputPath,
          '-t',
          timeArg(durationS),
          ...args,
          '-movflags',
          '+faststart',
          '-y',
          outputPath,
        ],
        {
          durationS,
          signal,
          onProgress: (progress) =>
            options.onProgress?.({ ...progress, percent: progress.percent ?? 0, ...facts }),
        },
      )
      return { success: true, outputPath, ...facts }
    } catch (error) {
      if (signal.aborted) return { success: false, error: 'cancelled', cancelled: true }
      return { success: false, error: messageOf(error) }
    }
  }

  if (copyMode) {
    const copy = { copyMode: true } as const
    const made = await run(['-c', 'copy'], copy)
    return made.success || made.cancelled ? made : { ...made, ...copy }
  }
  const budget = analysisBudget(durationS, targetBytes)
  const encode = async (codec: string) => {
    const made = await run(encoderArgs(codec, budget), { ...budget, codec })
    return made.success || made.cancelled ? made : { ...made, codec }
  }
  const first = hwEncoder || SOFTWARE_ENCODER
  const made = await encode(first)
  if (made.success || made.cancelled || first === SOFTWARE_ENCODER || !NO_HARDWARE.test(made.error))
    return made

  console.warn(
    `[FFmpeg] ${first} failed (${made.error.slice(0, 200)}), retrying with libx264 (CPU fallback).`,
  )
  const second = await encode(SOFTWARE_ENCODER)
  return second.success
    ? { ...second, fellBackToCpu: true, originalEncoder: first, originalError: made.error }
    : second
}

function encoderArgs(
  codec: string,
  { videoKbps, targetHeight: side }: { videoKbps: number; targetHeight: number },
) {
  const scale = side
    ? `scale=w='if(lt(iw,ih),min(iw,${side}),-2)':h='if(lt(iw,ih),-2,min(ih,${side}))'`
    : 'scale=trunc(iw/2)*2:trunc(ih/2)*2'
  return [
    ...['-c:a', 'aac', '-b:a', '64k', '-ac', '1', '-c:v', codec, '-r', '24', '-vf', scale],
    ...buildCodecOutputOptions(codec, 'veryfast', 28),
    // More than the budget at any time would let restless pictures outgrow the upload.
    ...['-b:v', `${videoKbps}k`, '-maxrate', `${videoKbps}k`, '-bufsize', `${videoKbps * 2}k`],
  ]
}
