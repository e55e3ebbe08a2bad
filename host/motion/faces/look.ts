import { join } from 'node:path'
import { enginesFolder } from '@/host/analysis'
import { lineReader } from '@/host/ground/process'
import { failureOf, readFrom, resolveFfmpegPath, runProgram } from '@/host/media'
import type { MotionJob } from '../camera'
import { MARK_CUTS } from '../cuts'
import { even, openStretch, type Stretch } from '../stretch'

/** Places and sizes are shares of the picture. */
export interface SeenFace {
  x: number
  y: number
  width: number
  height: number
  /** From 0 to 1. */
  light: number
  /** How much its mouth moves; 0 for one that is alone. */
  mouth: number
}

export interface Look {
  /** Source seconds. */
  time: number
  faces: SeenFace[]
}

/** Mouths are watched in all pictures, faces looked for in some only. */
const TALK = { rate: 12, every: 3 }
export const LOOK_SECONDS = TALK.every / TALK.rate
const LONGEST_SIDE = 640

/** Finds the faces and the cuts in a stretch of a film. A program of its own does it: the host has others to answer. */
export async function lookForFaces(job: Stretch, { signal, progress }: MotionJob, { rate, every } = TALK) {
  const { width, height, first, seconds, fps } = await openStretch(job)
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  const small = { width: even(width * scale), height: even(height * scale) }
  const { seek, picture } = await readFrom(job.path, first, seconds)
  const filters = [
    ...picture,
    `scale=${small.width}:${small.height}:flags=area`,
    MARK_CUTS,
    `fps=${rate}:eof_action=pass`,
    'format=rgb24',
  ]
  const input = [...seek, '-i', job.path, '-map', '0:V:0']
  const options = ['-v', 'error', ...input, '-vf', filters.join(), '-f', 'rawvideo', 'pipe:1']
  const task = { ffmpeg: resolveFfmpegPath(), options, ...small, rate, every }
  const looks: Look[] = []
  const cuts: number[] = []
  const take = (line: string) => {
    const told = JSON.parse(line) as Look | { cut: number }
    if ('cut' in told) return void cuts.push(first + told.cut)
    const faces = told.faces.map(({ x, y, width: w, height: h, light, mouth }) => ({
      x: x / small.width,
      y: y / small.height,
      width: w / small.width,
      height: h / small.height,
      light,
      mouth,
    }))
    looks.push({ time: first + told.time, faces })
    progress(Math.min(100, Math.round((100 * told.time) / seconds)))
  }
  const result = await runProgram(
    process.execPath,
    [join(enginesFolder(), 'faces/look.mjs'), JSON.stringify(task)],
    {
      signal,
      background: true,
      onOutput: lineReader(take),
    },
  )
  signal.throwIfAborted()
  const failure = failureOf('The search for faces', result)
  if (failure) throw new Error(failure)
  return { looks, cuts: cuts.sort((a, b) => a - b).filter((cut) => cut > first), fps }
}
