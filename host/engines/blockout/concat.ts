/*
 * Builds one ffmpeg call that brings the videos to a common shape and joins their pictures without
 * sound. The result is encoded into a side file and renamed when ffmpeg succeeds, so a failed run
 * leaves `path` as it was.
 */
import { rename, rm } from 'node:fs/promises'
import { EngineError } from '@/host/engines/child'
import { runProgram } from '@/host/ground/process'
import { resolveFfmpegPath, runFfprobe } from '@/host/media'

interface Probed {
  streams: { width: number; height: number; r_frame_rate: string }[]
}

/** Joins sketches in their order. All take the size and the rate of the first one: mixed rates would stretch time. */
export async function concat(videos: readonly string[], path: string): Promise<void> {
  // Needs at least one video; `joinSketches` refuses an empty list before it calls.
  const { streams } = await runFfprobe<Probed>(['-select_streams', 'v:0', '-show_streams', videos[0]!])
  const { width, height, r_frame_rate: rate } = streams[0]!
  const size = `${width}:${height}`
  // Scales each film to fit inside the size and centres it on bars: 640x480 into 160x90 becomes
  // 120x90 with 20 at either side. `setsar=1` evens out the pixel shape, which ffmpeg's concat
  // filter wants equal.
  const fit = `fps=${rate},scale=${size}:force_original_aspect_ratio=decrease,pad=${size}:-1:-1,setsar=1`
  const parts = videos.map((_, i) => `[${i}:v]${fit}[v${i}]`)
  const all = videos.map((_, i) => `[v${i}]`).join('')
  const part = `${path}.part.mp4`
  const { code, stderr, spawnError } = await runProgram(
    process.env.ZQ_BLOCKOUT_FFMPEG || resolveFfmpegPath(),
    [
      ...['-y', '-v', 'error', ...videos.flatMap((video) => ['-i', video])],
      ...['-filter_complex', `${parts.join(';')};${all}concat=n=${videos.length}:v=1[out]`, '-map', '[out]'],
      ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23', '-pix_fmt', 'yuv420p', '-an', part],
    ],
  )
  if (code === 0) return rename(part, path)
  await rm(part, { force: true })
  throw new EngineError(spawnError ?? `ffmpeg ${code}: ${stderr.slice(-400)}`)
}
