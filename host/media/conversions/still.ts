/*
 * Loops one picture beside generated silence; both are endless, so the time limit ends the output.
 * A failed start and a bad exit code come back as failed results.
 */
import type { HandlerResult } from '@/common/results'
import { failed } from '@/host/ground'
import { NOT_INITIALIZED, programs, runFfmpeg } from '../run/programs'

/** A picture as a short video with silence, for analysers that open nothing else. */
export async function stillVideoFromImage(
  inputPath: string,
  outputPath: string,
  { seconds = 4, fps = 25 } = {},
): Promise<HandlerResult> {
  if (!programs.initialized) return NOT_INITIALIZED
  // Scaling rounds 65x49 down to 64x48, because yuv420p needs even sides.
  const { code, stderr, spawnError } = await runFfmpeg([
    ...['-y', '-loop', '1', '-framerate', `${fps}`, '-i', inputPath],
    ...['-f', 'lavfi', '-i', 'anullsrc=r=48000:cl=stereo', '-t', `${seconds}`, '-shortest'],
    ...['-vf', 'scale=trunc(iw/2)*2:trunc(ih/2)*2', '-c:v', 'libx264', '-pix_fmt', 'yuv420p'],
    ...['-c:a', 'aac', outputPath],
  ])
  if (spawnError) return failed(`ffmpeg konnte nicht gestartet werden: ${spawnError}`)
  // The last lines of stderr usually hold the reason.
  if (code !== 0) return failed(`ffmpeg exit ${code}: ${stderr.trim().split('\n').slice(-3).join(' ')}`)
  return { success: true }
}
