import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { VideoMetadata } from '@/common/media'
import type { HandlerResult } from '@/common/results'
import { createSerialQueue, failed, freeBytes, isPlainFileName } from '@/host/ground'
import { runJob } from '../run/job'
import { hasContent, makeFile } from '../run/makeFile'
import { probe } from '../run/probe'
import { NOT_INITIALIZED, programs } from '../run/programs'
import { listenTo, SAMPLE_RATE, soundInTime, stereoSound, streamsOf } from './channels'
import { soundArgs } from './microphones'

interface ConformVerdict {
  needsConform: boolean
  reason: string | null
}

const EDITABLE = new Set(['pcm_s24le', 'pcm_s16le'])

/** Whether sound has to be converted before it can be edited smoothly; `word` puts a reason into text. */
function judgeSound(
  facts: VideoMetadata,
  word: { rate(rate: number): string; codec(codec: string): string },
): ConformVerdict {
  if (!facts.success || !facts.audioCodec) return { needsConform: false, reason: null }
  const { audioCodec: codec, audioSampleRate: rate } = facts
  if (rate === SAMPLE_RATE && EDITABLE.has(codec)) return { needsConform: false, reason: null }
  const reasons = [
    ...(rate && rate !== SAMPLE_RATE ? [word.rate(rate)] : []),
    ...(EDITABLE.has(codec) ? [] : [word.codec(codec)]),
  ]
  return { needsConform: reasons.length > 0, reason: reasons.join(', ') }
}

export const needsAudioConform = (facts: VideoMetadata) =>
  judgeSound(facts, {
    rate: (rate) => `${rate}Hz→${SAMPLE_RATE}Hz`,
    codec: (codec) => `${codec}→pcm_s24le`,
  })

/** Written into each copy: older ones lacked a microphone, and one under way may be of a file replaced since. */
async function markOf(inputPath: string): Promise<string> {
  const file = await stat(inputPath).catch(() => null)
  // While its drive is away, any copy is right.
  return file ? `3 ${file.size} B` : '3 '
}

async function isMade(path: string, mark: string): Promise<boolean> {
  if (!(await hasContent(path))) return false
  const { format } = await probe(path).catch(() => ({ format: undefined }))
  return Boolean(format?.tags?.comment?.startsWith(mark))
}

const BYTES_A_SECOND = SAMPLE_RATE * 2 * 3
/** The rest of the disk is for the user's own work, which needs no copy. */
const MOST_OF_FREE = 1 / 20

/** Makes sound that pages play where they can't play a film's own: 48 kHz stereo, uncompressed, one file at a time. */
export class AudioConformer {
  private jobs = createSerialQueue(1)
  private stop = new AbortController()

  constructor(private readonly freeIn = freeBytes) {}

  needsConform(facts: VideoMetadata): ConformVerdict {
    return judgeSound(facts, {
      rate: (rate) => `sample rate ${rate}Hz -> ${SAMPLE_RATE}Hz`,
      codec: (codec) => `codec ${codec} -> pcm_s24le`,
    })
  }

  async conform(
    mediaId: string,
    inputPath: string,
    projectPath: string,
    onProgress: (percent: number) => void = () => {},
  ): Promise<HandlerResult<{ conformedPath: string }>> {
    const { signal } = this.stop
    if (!programs.initialized) return NOT_INITIALIZED
    if (!isPlainFileName(mediaId)) return failed(`Invalid media identifier: ${mediaId}`)
    const conformedPath = join(projectPath, '.cache', 'conformed', `${mediaId}.wav`)
    try {
      const mark = await markOf(inputPath)
      if (await isMade(conformedPath, mark)) {
        console.log(`[AudioConformer] Already conformed: ${mediaId}`)
        return { success: true, conformedPath }
      }
      await this.jobs.enqueue(async () => {
        // Somebody may have asked for the same sound just before.
        if (await isMade(conformedPath, mark)) return
        console.log(`[AudioConformer] Conforming ${mediaId}: ${inputPath} -> ${conformedPath}`)
        await this.requireRoom(inputPath, projectPath)
        await makeFile(conformedPath, (partial) => convert(inputPath, partial, mark, signal, onProgress))
      })
      console.log(`[AudioConformer] Done: ${mediaId}`)
      onProgress(100)
      return { success: true, conformedPath }
    } catch (error) {
      console.error(`[AudioConformer] Failed: ${mediaId}`, error)
      return failed(error)
    }
  }

  private async requireRoom(inputPath: string, projectPath: string) {
    const free = await this.freeIn(projectPath)
    const { duration } = await streamsOf(inputPath)
    if (free !== null && duration * BYTES_A_SECOND > free * MOST_OF_FREE)
      throw new Error('Für eine Kopie des Tons ist auf dem Datenträger zu wenig Platz.')
  }

  /** Ends the running conversion and those that wait; their callers hear of it. */
  cancelAll() {
    this.stop.abort()
    this.stop = new AbortController()
  }
}

async function convert(
  inputPath: string,
  partial: string,
  mark: string,
  signal: AbortSignal,
  onProgress: (percent: number) => void,
) {
  const { sound, microphones, pictureDelay } = await streamsOf(inputPath)
  if (!sound) throw new Error('The file has no sound')
  await runJob(
    [
      ...listenTo(inputPath),
      ...soundArgs(microphones, [soundInTime(pictureDelay), ...stereoSound(sound.channels)]),
      ...['-c:a', 'pcm_s24le', '-metadata', `comment=${mark}`],
      // A plain WAV ends at 4 GB, which is four hours.
      ...['-f', 'wav', '-rf64', 'auto', '-y', partial],
    ],
    {
      signal,
      background: true,
      onProgress: ({ percent }) => percent !== undefined && onProgress(Math.round(percent)),
    },
  )
}

export const audioConformer = new AudioConformer()
