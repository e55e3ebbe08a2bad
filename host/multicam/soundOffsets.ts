import { Worker } from 'node:worker_threads'
import type { SyncOffset } from '@/common/project'
import { failureOf } from '@/host/ground/process'
import { runFfmpeg, soundArgs, streamsOf } from '@/host/media'
import { levelOf, type SoundLag } from './correlate'

const SAMPLE_RATE = 16_000
/** Cameras are started within this time of each other. */
const WINDOW_S = 60
/** What two recordings have in common shows long before their end. */
const MOST_SECONDS = 600
const SILENCE = 0.00001

async function soundOf(path: string, signal: AbortSignal): Promise<Float32Array> {
  const { microphones } = await streamsOf(path)
  const input = ['-v', 'error', '-i', path, '-t', `${MOST_SECONDS}`, ...soundArgs(microphones)]
  const output = ['-ac', '1', '-ar', `${SAMPLE_RATE}`, '-f', 'f32le', 'pipe:1']
  const result = await runFfmpeg([...input, ...output], { signal })
  if (/does not contain any stream/.test(result.stderr)) return new Float32Array()
  const failure = failureOf('FFmpeg', result)
  if (failure) throw new Error(failure)
  const bytes = new Uint8Array(result.stdout)
  return new Float32Array(bytes.buffer, 0, Math.floor(bytes.length / 4))
}

/** In a thread of its own: long recordings take seconds. */
async function correlate(a: Float32Array, b: Float32Array, signal: AbortSignal): Promise<SoundLag> {
  const { correlateFile } = await import('./worker')
  signal.throwIfAborted()
  const data = { isCorrelation: true, a, b, maxLag: WINDOW_S * SAMPLE_RATE }
  const worker = new Worker(correlateFile, { workerData: data })
  const stop = () => void worker.terminate()
  signal.addEventListener('abort', stop)
  try {
    return await new Promise((resolve, reject) => {
      worker.on('message', resolve)
      worker.on('error', reject)
      worker.on('exit', () => reject(new Error('Die Synchronisierung wurde abgebrochen.')))
    })
  } finally {
    signal.removeEventListener('abort', stop)
  }
}

/** How much later than the first recording the others began, by what they hear. */
export async function soundOffsets(
  recordings: readonly { clipId: string; path: string }[],
  { signal, progress }: { signal: AbortSignal; progress(percent: number): void },
): Promise<SyncOffset[]> {
  const steps = 2 * recordings.length - 1
  let done = 0
  const step = () => progress(Math.round((++done / steps) * 100))
  const [reference, ...others] = recordings
  const first = await soundOf(reference!.path, signal)
  step()
  const offsets: SyncOffset[] = [{ clipId: reference!.clipId, offset: 0 }]
  for (const { clipId, path } of others) {
    const sound = await soundOf(path, signal)
    step()
    if (levelOf(first) < SILENCE || levelOf(sound) < SILENCE) {
      offsets.push({ clipId, offset: 0, correlation: 0, warning: 'silent_audio' })
    } else {
      const { lag, score } = await correlate(first, sound, signal)
      offsets.push({ clipId, offset: lag / SAMPLE_RATE, correlation: score })
    }
    step()
  }
  return offsets
}
