import { Worker } from 'node:worker_threads'
import { withStop } from '@/common/async'
import type { SyncOffset } from '@/common/project'
import { failureOf, listenTo, runFfmpeg, soundArgs, soundInTime, streamsOf, toMono } from '@/host/media'
import { clockSteps } from './clockSteps'
import type { SoundPlace } from './correlate'
import { SAMPLE_RATE } from './outline'

interface Recording {
  clipId: string
  sound: Int16Array
}

/** As its clips count: from the first picture. */
async function soundOf(path: string, signal: AbortSignal): Promise<Int16Array> {
  const { microphones, pictureDelay, sound } = await streamsOf(path)
  const filters = [soundInTime(pictureDelay), toMono(sound?.channels)]
  const input = ['-v', 'error', ...listenTo(path), ...soundArgs(microphones, filters)]
  const output = ['-ar', `${SAMPLE_RATE}`, '-f', 's16le', 'pipe:1']
  const result = await runFfmpeg([...input, ...output], { signal })
  if (/does not contain any stream/.test(result.stderr)) return new Int16Array()
  const failure = failureOf('FFmpeg', result)
  if (failure) throw new Error(failure)
  const bytes = new Uint8Array(result.stdout)
  return new Int16Array(bytes.buffer, 0, Math.floor(bytes.length / 2))
}

/** In a thread of its own: long recordings take seconds. */
async function correlate(a: Int16Array, b: Int16Array, signal: AbortSignal): Promise<SoundPlace | null> {
  const { correlateFile } = await import('./worker')
  signal.throwIfAborted()
  const worker = new Worker(correlateFile, { workerData: { isCorrelation: true, a, b } })
  const found = new Promise<SoundPlace | null>((resolve, reject) => {
    worker.on('message', resolve)
    worker.on('error', reject)
    worker.on('exit', () => reject(new Error('Die Synchronisierung wurde abgebrochen.')))
  })
  return withStop(
    signal,
    () => worker.terminate(),
    () => found,
  )
}

type Places = Map<Recording, SoundPlace>

/**
 * The most recordings that heard one scene, each with its place in the longest of them. Two takes have nothing in common,
 * but each of them with the recorder that ran on.
 */
async function placesOf(
  recordings: readonly Recording[],
  compare: (a: Recording, b: Recording) => Promise<SoundPlace | null>,
): Promise<Places> {
  let best: Places = new Map()
  let left = recordings.toSorted((one, other) => other.sound.length - one.sound.length)
  while (left.length > best.size) {
    const places: Places = new Map([[left[0]!, { offset: 0, pace: 1, score: 1 }]])
    for (const [known, { offset, pace }] of places) {
      for (const recording of left) {
        const found = places.has(recording) ? null : await compare(known, recording)
        if (!found) continue
        places.set(recording, { ...found, offset: offset + pace * found.offset, pace: pace * found.pace })
      }
    }
    left = left.filter((recording) => !places.has(recording))
    if (places.size > best.size) best = places
  }
  return best
}

/** How much later than the first recording the others began, by what they hear. */
export async function soundOffsets(
  recordings: readonly { clipId: string; path: string }[],
  { signal, progress }: { signal: AbortSignal; progress(percent: number): void },
): Promise<SyncOffset[]> {
  const steps = 2 * recordings.length - 1
  let done = 0
  const step = () => progress(Math.min(99, Math.round((++done / steps) * 100)))
  const heard: Recording[] = []
  for (const { clipId, path } of recordings) {
    heard.push({ clipId, sound: await soundOf(path, signal) })
    step()
  }
  const loud = heard.filter(({ sound }) => sound.some(Boolean))
  const places = await placesOf(loud, async (a, b) => {
    const place = await correlate(a.sound, b.sound, signal)
    step()
    return place
  })
  const first = heard.find((recording) => places.has(recording))
  return heard.map((recording): SyncOffset => {
    const { clipId, sound } = recording
    const place = places.get(recording)
    if (!place || !first)
      return {
        clipId,
        offset: 0,
        correlation: 0,
        warning: sound.some(Boolean) ? 'nothing_common' : 'silent_audio',
      }
    if (recording === first) return { clipId, offset: 0 }
    const clock = places.get(first)!
    const offset = (place.offset - clock.offset) / clock.pace
    return {
      clipId,
      ...clockSteps(sound, { offset, pace: place.pace / clock.pace }),
      correlation: place.score,
    }
  })
}
