import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import { type ExportSurfaceMeta, frameTime } from '@/common/export'
import type { ExportTimelinePayload, MediaItem } from '@/common/project'
import { isOnlyPlaced, type Timeline, visibleClipsAt } from '@/common/timeline'
import { createSerialQueue } from '@/host/ground'
import { resolveFfmpegPath } from '@/host/media'
import type { FrameRange } from '../framePlan'
import { buildMixedArgs, type ShardEncode } from '../wysiwygEncode'
import type { ExportWindow } from '../wysiwygWindow'
import { createRecipeReader, type MixedStretch } from './recipes'
import type { MixJob, MixNews } from './thread'

/** Decoders, a mixing thread and an encoder keep about two cores busy. */
const lanes = () => Math.max(1, Math.ceil(availableParallelism() / 2))
const MOST_FRAMES = 240
const LEAST_FRAMES = 45
/** How many frames the page is asked about at once: films begin before it knows all of them. */
const SECTION = 900

/** Whether clips that are only placed make up enough of these frames for a page to be asked before others open. */
export function isMostlyMixed(
  { tracks, media, editorState, canvasSettings }: ExportTimelinePayload,
  film: ExportSurfaceMeta,
  open: readonly FrameRange[],
): boolean {
  if (!COLOUR.test(canvasSettings.backgroundColor)) return false
  const timeline: Timeline = {
    ...{ tracks, trackControls: editorState.trackControls, compositions: editorState.compositions },
    mediaById: new Map((media as MediaItem[]).map((item) => [item.id, item])),
  }
  const placed = new Set(tracks.flatMap(({ clips }) => clips.filter(isOnlyPlaced)).map(({ id }) => id))
  const isMixed = (frame: number) => {
    const videos = visibleClipsAt(timeline, frameTime(film, frame)).filter(({ type }) => type === 'video')
    // Nobody can say where a picture of unknown size lies.
    return videos.length > 0 && videos.every(({ id, mediaItem }) => placed.has(id) && mediaItem?.width)
  }
  const asked = open.flatMap(({ from, to }) =>
    Array.from({ length: Math.ceil((to - from) / ASKED_FRAMES) }, (_, i) => from + i * ASKED_FRAMES),
  )
  return asked.filter(isMixed).length > asked.length / 4
}

const COLOUR = /^#[0-9a-f]{6}$/i
const ASKED_FRAMES = 15

interface MixOptions extends Pick<ShardEncode, 'fps' | 'codec' | 'encoderArgs'> {
  fileOf(part: FrameRange): string
  /** Of the colour behind all clips. */
  background: string
  onFrame(): void
  signal: AbortSignal
}

/** Cuts a stretch into parts of about this many frames, where possible at pictures that need no earlier one. */
function partsOf({ from, to, frames, isKey }: MixedStretch, length: number): MixedStretch[] {
  const count = Math.max(1, Math.round(frames.length / length))
  const edges = [0]
  for (let i = 1; i < count; i++) {
    const wanted = Math.round((i * frames.length) / count)
    const reach = Math.floor(frames.length / count / 4)
    const near = Array.from({ length: 2 * reach + 1 }, (_, k) => wanted + (k % 2 ? (k + 1) / 2 : -k / 2))
    edges.push(near.find((at) => isKey[at]) ?? wanted)
  }
  edges.push(frames.length)
  return edges.slice(1).map((end, i) => ({
    ...{ from: from + edges[i]!, to: end === frames.length ? to : from + end },
    ...{ frames: frames.slice(edges[i], end), isKey: isKey.slice(edges[i], end) },
  }))
}

/** Runs one part in a thread of its own. */
async function mixPart(job: MixJob, onFrame: () => void, signal: AbortSignal) {
  signal.throwIfAborted()
  const { threadFile } = await import('./thread')
  const worker = new Worker(threadFile, { workerData: job })
  const stop = () => worker.postMessage('stop')
  signal.addEventListener('abort', stop)
  try {
    await new Promise<void>((resolve, reject) => {
      worker.on('message', (news: MixNews) => {
        if (news === 'frame') onFrame()
        else if (news === 'done') resolve()
        else reject(new Error(news.error))
      })
      worker.on('error', reject)
      worker.on('exit', () => reject(new Error('the mixing thread has ended')))
    })
  } finally {
    signal.removeEventListener('abort', stop)
    await worker.terminate()
  }
  signal.throwIfAborted()
}

/**
 * Mixes what a page would only put together from pictures of videos: FFmpeg reads them, a thread lays them over each
 * other as the page says. Answers which frames it takes as soon as that is known; `done` then says that they are there.
 */
export async function mixFilm(window: ExportWindow, open: readonly FrameRange[], options: MixOptions) {
  const { fileOf, background, onFrame, signal, ...encode } = options
  const ground = [1, 3, 5].map((at) => Number.parseInt(background.slice(at, at + 2), 16))
  const reader = createRecipeReader(window, signal)
  const { film, sources, stills } = reader
  const queue = createSerialQueue(lanes())
  const parts: FrameRange[] = []
  const running: Promise<void>[] = []

  const start = ({ from, to, frames }: MixedStretch) => {
    const part = { from, to }
    const used = new Set(frames.flatMap(({ still }) => still ?? []))
    parts.push(part)
    const job: MixJob = {
      ...{ isMix: true, film, ground, frames, sources: [...sources], program: resolveFfmpegPath() },
      // Others would be copied into the thread for nothing.
      stills: stills.map((still, i) => (used.has(i) ? still : { ...still, planes: [] })),
      encodeArgs: buildMixedArgs({ ...encode, ...film, dst: fileOf(part) }),
    }
    const made = queue.enqueue(() => mixPart(job, onFrame, signal))
    made.catch(() => {})
    running.push(made)
  }

  for (const { from, to } of open)
    for (let at = from; at < to; at += SECTION) {
      const stretches = await reader.read({ from: at, to: Math.min(to, at + SECTION) })
      const found = stretches.reduce((sum, { frames }) => sum + frames.length, 0)
      const length = Math.min(MOST_FRAMES, Math.max(LEAST_FRAMES, found / lanes()))
      for (const part of stretches.flatMap((stretch) => partsOf(stretch, length))) start(part)
    }
  return { parts, done: Promise.all(running) }
}
