import { answer } from '../run/answer'
import { runJob } from '../run/job'

/** A picture as a short video with silence, for analysers that open nothing else. */
export function stillVideoFromImage(inputPath: string, outputPath: string, { seconds = 4, fps = 25 } = {}) {
  return answer('Still video', async () => {
    await runJob([
      ...['-y', '-loop', '1', '-framerate', `${fps}`, '-i', inputPath],
      ...['-f', 'lavfi', '-i', 'anullsrc=r=48000:cl=stereo', '-t', `${seconds}`, '-shortest'],
      ...['-vf', 'scale=trunc(iw/2)*2:trunc(ih/2)*2', '-c:v', 'libx264', '-pix_fmt', 'yuv420p'],
      ...['-c:a', 'aac', outputPath],
    ])
    return {}
  })
}
