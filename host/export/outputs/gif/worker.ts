import { open } from 'node:fs/promises'
import { isMainThread, parentPort, workerData } from 'node:worker_threads'
import { type GifFilm, writeGif } from './writeGif'

export interface GifData extends Omit<GifFilm, 'write' | 'onProgress'> {
  isGif: true
  target: string
}

export interface GifNews {
  /** From 0 to 1. */
  done: number
}

/** This file as the host finds it, to start a thread from. */
export const gifFile = import.meta.filename

async function run({ target, ...film }: GifData) {
  const file = await open(target, 'w')
  const write = (bytes: Uint8Array) => file.appendFile(bytes)
  const onProgress = (done: number) => parentPort!.postMessage({ done } satisfies GifNews)
  await writeGif({ ...film, write, onProgress }).finally(() => file.close())
}

if (!isMainThread && (workerData as GifData | null)?.isGif) await run(workerData)
