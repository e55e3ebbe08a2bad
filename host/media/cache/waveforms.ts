import { dirname } from 'node:path'
import { whenSilent } from '@/common/async'
import type { HandlerResult } from '@/common/results'
import type { Waveform } from '@/host/bridge'
import { ensureFolder, mayFail, messageOf, readJsonFile, writeFileWithRetry } from '@/host/ground'
import { failureOf } from '@/host/ground/process'
import { runFfmpeg } from '../run/programs'
import { listenTo, soundInTime, streamsOf } from '../sound/channels'
import { soundArgs } from '../sound/microphones'
import { cachePath } from './folders'
import { createLevelMeter } from './levels'
import { stampPhase } from './phase'

const VERSION = 4
const LEVELS = 2000
/** So few would hide in which picture somebody claps: longer recordings have so many for each second. */
const FINE_RATE = 100
const SAMPLE_RATE = 8000
const MAX_DECODED_BYTES = 300 * 1024 * 1024
/** Hours of sound take their time; a reading that says nothing for so long has failed. */
const STANDSTILL_MS = 120_000

/** `cache/waveforms/<uuid>.json`; of a sound that was too long to read, the levels are all zero. */
interface WaveformPeaksFile extends Waveform {
  uuid: string
  generatedAt: string
}

/** There are hundreds of thousands of them. */
const shortened = (level: number) => Math.round(level * 10_000) / 10_000

const isLong = (duration: number) => duration * FINE_RATE > LEVELS

const fileOf = (projectPath: string, assetUuid: string) =>
  cachePath(projectPath, 'waveforms', assetUuid, '.json')

export async function getCachedWaveform(
  projectPath: string,
  assetUuid: string,
  isCoarseEnough = false,
): Promise<({ success: true; exists: true; cached: true } & Waveform) | { success: false; exists: false }> {
  try {
    const file = await readJsonFile<Partial<WaveformPeaksFile>>(await fileOf(projectPath, assetUuid))
    const { duration = 0, fine = [] } = file
    if (
      file.v === VERSION &&
      Array.isArray(file.peaks) &&
      (isCoarseEnough || !isLong(duration) || fine.length >= duration * FINE_RATE)
    )
      return {
        success: true,
        exists: true,
        cached: true,
        peaks: file.peaks,
        rms: Array.isArray(file.rms) ? file.rms : file.peaks,
        duration,
        sampleRate: file.sampleRate ?? SAMPLE_RATE,
        tooLarge: file.tooLarge === true,
        ...(file.fine && { fine: file.fine }),
        v: VERSION,
      }
  } catch {
    // Missing, damaged or of an older make: it is made anew.
  }
  return { success: false, exists: false }
}

/** Decodes a file's sound as it streams by; only its levels stay in memory. */
async function measure(path: string, sampleRate: number) {
  const meter = createLevelMeter()
  const stop = new AbortController()
  const fail = () => stop.abort(new Error('FFmpeg reads no further'))
  const { timer, heard } = whenSilent(STANDSTILL_MS, fail)
  let bytes = 0
  // What can't be read is told when it is decoded.
  const { microphones, pictureDelay } = await streamsOf(path).catch(() => ({
    microphones: 1,
    pictureDelay: 0,
  }))
  const result = await runFfmpeg(
    [
      ...['-nostdin', '-v', 'error', ...listenTo(path)],
      ...soundArgs(microphones, [soundInTime(pictureDelay)]),
      ...['-ac', '1', '-ar', `${sampleRate}`, '-f', 's16le', '-'],
    ],
    {
      signal: stop.signal,
      onOutput: (chunk) => {
        heard()
        bytes += chunk.length
        if (bytes > MAX_DECODED_BYTES) stop.abort()
        else meter.push(chunk)
      },
    },
  )
  clearTimeout(timer)
  return { result, meter, isTooLong: bytes > MAX_DECODED_BYTES }
}

/** Callers run one job for an identifier at a time. */
export async function generateWaveform(
  projectPath: string,
  assetUuid: string,
  assetPath: string,
): Promise<HandlerResult<Waveform, Waveform>> {
  stampPhase('waveform:enter', assetUuid)
  const path = await fileOf(projectPath, assetUuid)
  try {
    const cached = await getCachedWaveform(projectPath, assetUuid)
    if (cached.success) {
      stampPhase('waveform:cache-hit', assetUuid)
      return cached
    }

    stampPhase('waveform:ffmpeg-spawn', assetUuid)
    const { result, meter, isTooLong } = await measure(assetPath, SAMPLE_RATE)
    stampPhase('waveform:ffmpeg-exit', assetUuid)

    if (isTooLong) {
      console.warn(
        `[CacheManager] Waveform too large (over ${MAX_DECODED_BYTES} bytes) for ${assetUuid}, skipping`,
      )
      const nothing = { peaks: Array(LEVELS).fill(0), rms: Array(LEVELS).fill(0), duration: 0 }
      await save(path, assetUuid, nothing, true).catch(() => {})
      return {
        success: false,
        error: 'WAV too large',
        tooLarge: true,
        ...nothing,
        sampleRate: SAMPLE_RATE,
        v: VERSION,
      }
    }
    const failure = failureOf('FFmpeg', result)
    if (failure) throw new Error(failure)

    stampPhase('waveform:peaks-downsample', assetUuid)
    const { peaks, rms, samples } = meter.read(LEVELS)
    const duration = samples / SAMPLE_RATE
    const fine = isLong(duration) && meter.read(Math.ceil(duration * FINE_RATE)).rms.map(shortened)
    const waveform = { peaks, rms, duration, ...(fine && { fine }) }
    stampPhase('waveform:cache-write', assetUuid)
    // The project may have gone while its sound was read.
    const kept = await fileOf(projectPath, assetUuid)
    // People see it all the same where a disk is full or takes nothing.
    await mayFail('[CacheManager] The waveform is not kept:', () => save(kept, assetUuid, waveform))
    stampPhase('waveform:done', assetUuid)
    return { success: true, cached: false, ...waveform, sampleRate: SAMPLE_RATE, v: VERSION }
  } catch (error) {
    stampPhase('waveform:error', assetUuid)
    console.error('[CacheManager] Waveform failed:', messageOf(error))
    // Of a file on a disk that isn't there, an earlier version may have kept one that is less fine.
    const kept = await getCachedWaveform(projectPath, assetUuid, true)
    if (kept.success) return kept
    return { success: false, error: messageOf(error) }
  }
}

async function save(
  path: string,
  uuid: string,
  { fine, ...levels }: Pick<WaveformPeaksFile, 'peaks' | 'rms' | 'duration' | 'fine'>,
  tooLarge?: true,
) {
  const file: WaveformPeaksFile = {
    v: VERSION,
    uuid,
    ...levels,
    sampleRate: SAMPLE_RATE,
    ...(tooLarge && { tooLarge }),
    generatedAt: new Date().toISOString(),
    ...(fine && { fine }),
  }
  await ensureFolder(dirname(path))
  await writeFileWithRetry(path, JSON.stringify(file), undefined, { writeBackup: false })
}
