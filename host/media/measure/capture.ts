import { runFfmpeg } from '../run/programs'

/** What a decode must yield, and what to say when it doesn't. */
interface Least {
  bytes: number
  otherwise: string
}

/** What FFmpeg prints for these arguments: raw samples or pixels. Fails with its last words. */
export async function capture(args: readonly string[], least?: Least): Promise<Buffer> {
  const { code, stdout, stderr, spawnError } = await runFfmpeg(['-v', 'error', ...args, '-'])
  if (spawnError) throw new Error(`ffmpeg: ${spawnError}`)
  if (code !== 0 || (least && stdout.length < least.bytes))
    throw new Error(`ffmpeg ${code}: ${stderr.slice(-200) || (least?.otherwise ?? '')}`)
  return stdout
}

/** Samples of 16 bits; a byte left over is dropped. */
export function samplesOf(bytes: Buffer): Int16Array {
  const samples = new Int16Array(bytes.length >> 1)
  for (let i = 0; i < samples.length; i++) samples[i] = bytes.readInt16LE(i * 2)
  return samples
}

/** A size or rate that a page asks for; it becomes part of a filter. */
export const positive = (value: unknown, fallback: number) =>
  Number.isFinite(value) && (value as number) > 0 ? (value as number) : fallback
