import { runFfmpeg } from './programs'

/** Runs FFmpeg for a small cut; what went wrong fits into one line. */
export async function runBrief(args: readonly string[]): Promise<void> {
  const { code, stderr, spawnError } = await runFfmpeg(['-hide_banner', '-nostats', ...args])
  if (spawnError) throw new Error(`ffmpeg spawn failed: ${spawnError}`)
  if (code !== 0) throw new Error(`ffmpeg ${code}: ${stderr.trim().slice(-200)}`)
}
