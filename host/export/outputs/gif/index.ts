import { Worker } from 'node:worker_threads'
import { withStop } from '@/common/async'
import { resolveFfmpegPath } from '@/host/media'
import { againIfKilled } from '../../encoding/pieces'
import { listPieces } from '../joinFilm'
import type { FilmParts } from '../types'
import type { GifData, GifNews } from './worker'

/** Makes an animation in a thread of its own: choosing colours takes a second for every few pictures. */
export async function makeGif(target: string, parts: FilmParts) {
  const { width, height, totalFrames, fps, onProgress, signal } = parts
  const listPath = await listPieces(parts)
  const { gifFile } = await import('./worker')
  signal.throwIfAborted()
  const data: GifData = {
    isGif: true,
    program: resolveFfmpegPath(),
    listPath,
    target,
    width,
    height,
    totalFrames,
    fps,
  }
  await againIfKilled(async () => {
    const worker = new Worker(gifFile, { workerData: data })
    const made = new Promise<void>((resolve, reject) => {
      worker.on('message', (news: GifNews) => onProgress?.(news.done))
      worker.on('error', reject)
      worker.on('exit', (code) => (code === 0 ? resolve() : reject(new Error('the animation was given up'))))
    })
    await withStop(
      signal,
      () => worker.terminate(),
      () => made,
    )
    signal.throwIfAborted()
  })
}
