import type { HandlerResult } from '@/common/results'
import type { FrameStrip, StripOptions } from '@/host/bridge'
import { readFrom } from '../footage'
import { answer } from '../run/answer'
import { ffmpegOutput } from '../run/programs'

const MOST_FRAMES = 2000
const MOST_BYTES = 256 * 1024 ** 2

/** Many small frames of one stretch from a single run: each by itself would take a third of a second. */
export function frameStrip(inputPath: string, options: StripOptions): Promise<HandlerResult<FrameStrip>> {
  return answer('frameStrip', async () => {
    const { fromS, toS, everyS, isGrey = false } = options
    const [width, height] = [options.width, options.height].map(Math.round) as [number, number]
    const count = Math.ceil((toS - fromS) / everyS - 1e-6)
    if (!inputPath || !(fromS >= 0) || !(everyS > 0) || !(count > 0) || !(width > 0 && height > 0))
      throw new Error('inputPath, fromS, toS, everyS, width and height required')
    const frameBytes = width * height * (isGrey ? 1 : 3)
    if (count > MOST_FRAMES || count * frameBytes > MOST_BYTES) throw new Error('too many frames at once')
    // Rounded up, each moment has the picture that stands at it, not the one that comes next.
    const { seek, picture } = await readFrom(inputPath, fromS, toS - fromS)
    const size = `scale=${width}:${height}:flags=area`
    const filters = [...picture, 'setpts=PTS-STARTPTS', `fps=1/${everyS}:round=up`, size]
    const output = await ffmpegOutput([
      ...['-v', 'error', ...seek, '-i', inputPath, '-an'],
      ...['-vf', [...filters, `format=${isGrey ? 'gray' : 'rgb24'}`].join(), '-frames:v', String(count)],
      ...['-f', 'rawvideo', '-'],
    ])
    const frames = Math.floor(output.length / frameBytes)
    if (frames === 0) throw new Error('no frame in this stretch')
    return {
      data: output.subarray(0, frames * frameBytes),
      times: Array.from({ length: frames }, (_, at) => Number((fromS + at * everyS).toFixed(3))),
    }
  })
}
