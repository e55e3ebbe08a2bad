import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { HandlerResult } from '@/common/results'
import { createSerialQueue } from '@/host/ground'
import { type Fit, fitFilter } from '../encode/fit'
import { decoderArgs, photographed, readFrom, readTraits } from '../footage'
import { answer } from '../run/answer'
import { runBrief } from '../run/brief'
import { inTempFolder } from '../run/temp'
import { cutBottom } from './crop'

interface FrameOptions {
  width?: number
  height?: number
  position?: 'first' | 'last'
  /** Seconds; goes before `position`. */
  atS?: number
  /** [x1, y1, x2, y2] in pixels of the video. */
  box?: number[]
  /** Share of the height. */
  cropBottom?: number
  fit?: Fit
}

type ExtractedFrame = HandlerResult<{ base64: string; mimeType: string; bytes: number }>

/** Some decoders take gigabytes for one frame of a heavy source. */
const turns = createSerialQueue(3)

/** One frame of a video as JPEG; the last one unless told otherwise. */
export const extractFrame = (inputPath: string, options: FrameOptions = {}): Promise<ExtractedFrame> =>
  turns.enqueue(() =>
    answer('extractFrame', async () => {
      if (!inputPath || typeof inputPath !== 'string') throw new Error('inputPath required')
      const traits = await readTraits(inputPath).catch(() => null)
      // Whoever asks counts in pixels as they are stored.
      const look = traits ? photographed({ ...traits, isStretched: false }) : []
      const filters = [...frameFilters(options), ...look]
      return inTempFolder('frame', async (folder) => {
        const path = join(folder, 'frame.jpg')
        let failure: unknown
        for (const { atS, seek: ends = [], isLast } of windowsOf(options)) {
          try {
            const { seek, picture } = atS ? await readFrom(inputPath, atS) : { seek: ends, picture: [] }
            const all = [...picture, ...filters]
            await runBrief([
              ...['-threads', '1', ...decoderArgs(traits), ...seek, '-i', inputPath],
              // Every frame of the window is written over the one before: what stays is the last.
              ...(isLast ? [] : ['-frames:v', '1']),
              ...['-update', '1', '-q:v', '2'],
              ...(all.length > 0 ? ['-vf', all.join()] : []),
              ...['-y', path],
            ])
            // Past the end FFmpeg succeeds without a file.
            const jpeg = await readFile(path).catch(() => Buffer.alloc(0))
            if (jpeg.length === 0) throw new Error('decoded frame was empty')
            return { base64: jpeg.toString('base64'), mimeType: 'image/jpeg', bytes: jpeg.length }
          } catch (error) {
            failure = error
          }
        }
        console.warn('[FFmpeg] extractFrame failed:', inputPath)
        throw failure
      })
    }),
  )

/** Where to look, in this order: sparse files have nothing in the narrow windows. */
function windowsOf({ atS, position }: FrameOptions): { atS?: number; seek?: string[]; isLast?: true }[] {
  if (Number.isFinite(atS) && atS! >= 0) return [atS!, Math.max(0, atS! - 0.5)].map((atS) => ({ atS }))
  if (position === 'first') return [{}]
  return ['-0.2', '-1.0', '-3.0', '-12.0'].map((time) => ({ seek: ['-sseof', time], isLast: true }))
}

export function frameFilters({ box, cropBottom, fit, width, height }: FrameOptions): string[] {
  const filters: string[] = []
  if (Array.isArray(box) && box.length === 4 && box.every(Number.isFinite)) {
    const [x1, y1, x2, y2] = box.map((side) => Math.max(0, Math.round(side))) as [
      number,
      number,
      number,
      number,
    ]
    filters.push(
      `crop=w='min(${x2 - x1},iw)':h='min(${y2 - y1},ih)':x='min(${x1},iw-ow)':y='min(${y1},ih-oh)'`,
    )
  } else filters.push(...cutBottom(cropBottom))
  const fitted = fitFilter(fit)
  if (fitted) filters.push(fitted)
  else if (width! > 0 && height! > 0) filters.push(`scale=${Math.round(width!)}:${Math.round(height!)}`)
  return filters
}
