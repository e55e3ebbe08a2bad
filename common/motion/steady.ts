import { countPassing } from '@/common/basics'
import type { Stabilization, SteadyCorrection } from '@/common/project'
import { smoothed } from './smooth'
import type { CameraMotion } from './types'

export type SteadySettings = Required<
  Pick<Stabilization, 'mode' | 'method' | 'strength' | 'smoothness' | 'autoCrop'>
>

export const STEADY_DEFAULTS: Readonly<SteadySettings> = {
  mode: 'smooth',
  method: 'position-scale-rotation',
  strength: 100,
  smoothness: 50,
  autoCrop: true,
}

interface Steadied {
  corrections: SteadyCorrection[]
  /** Shares of the picture that stay, around its middle. */
  cropRect: { x: number; y: number; width: number; height: number }
  /** 0 to 100. */
  shakiness: number
}

/** More of a picture is never cut away; the steadying gives way instead. */
const MOST_ZOOM = 1.3
/** Seconds of the bell for the least and the most smoothness. */
const REACH = [0.08, 1.2] as const
/** Slower movements than this are meant. */
const SHAKE_SECONDS = 0.3

interface Paths {
  x: number[]
  y: number[]
  turn: number[]
  zoom: number[]
}

/** Where the contents are in each picture, against the first one. */
function pathsOf({ moves }: CameraMotion, method: SteadySettings['method']): Paths {
  const paths: Paths = { x: [], y: [], turn: [], zoom: [] }
  const at = { x: 0, y: 0, turn: 0, zoom: 0 }
  const isWhole = method === 'position-scale-rotation'
  for (const move of moves) {
    at.x += move.x
    at.y += move.y
    at.turn += isWhole ? move.turn : 0
    at.zoom += isWhole ? Math.log(move.zoom) : 0
    for (const key of ['x', 'y', 'turn', 'zoom'] as const) paths[key].push(at[key])
  }
  return paths
}

const middleOf = (path: readonly number[]) =>
  path.length ? (path.reduce((a, b) => Math.min(a, b)) + path.reduce((a, b) => Math.max(a, b))) / 2 : 0

/** How far a picture must be enlarged so that a move bares none of its edges. */
function zoomFor(move: { x: number; y: number; turn: number; zoom: number }, width: number, height: number) {
  const angle = Math.abs((move.turn * Math.PI) / 180)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const room = (way: number, length: number) =>
    Math.max(0.01, Math.exp(move.zoom) - (2 * Math.abs(way)) / length)
  return Math.max(
    (cos + (height / width) * sin) / room(move.x, width),
    (cos + (width / height) * sin) / room(move.y, height),
  )
}

/** 0 for a camera on a stand, 100 for one that is thrown about; the size of the picture plays no part. */
function shakinessOf(motion: CameraMotion): number {
  const { x, y } = pathsOf(motion, 'position')
  if (x.length < 2) return 0
  const reach = SHAKE_SECONDS * motion.fps
  const [meantX, meantY] = [smoothed(x, reach), smoothed(y, reach)]
  const sum = x.reduce((total, value, i) => total + Math.hypot(value - meantX[i]!, y[i]! - meantY[i]!), 0)
  return Math.min(100, Math.round((10 * sum * 1080) / (x.length * motion.height)))
}

/** What moves every picture against the camera's shaking: the way it should have gone, less the one it went. */
export function steady(motion: CameraMotion, settings: SteadySettings): Steadied {
  const { width, height, fps, start } = motion
  const paths = pathsOf(motion, settings.method)
  const strength = Math.min(1, Math.max(0, settings.strength / 100))
  const movesWith = (reach: number) => {
    const wanted = (path: readonly number[]) =>
      settings.mode === 'no-motion' ? path.map(() => middleOf(path)) : smoothed(path, reach)
    const away = (path: readonly number[]) => wanted(path).map((value, i) => (value - path[i]!) * strength)
    const [y, turn, zoom] = [away(paths.y), away(paths.turn), away(paths.zoom)]
    return away(paths.x).map((x, i) => ({ x, y: y[i]!, turn: turn[i]!, zoom: zoom[i]! }))
  }
  const zoomOf = (moves: ReturnType<typeof movesWith>) =>
    moves.reduce((most, move) => Math.max(most, zoomFor(move, width, height)), 1)

  let reach = (REACH[0] + ((REACH[1] - REACH[0]) * settings.smoothness) / 100) * fps
  let moves = movesWith(reach)
  // A quick pan would need more room than there is: then the picture follows it more closely.
  while (settings.mode === 'smooth' && zoomOf(moves) > MOST_ZOOM && reach > 2) {
    reach *= 0.8
    moves = movesWith(reach)
  }
  const zoom = Math.min(MOST_ZOOM, zoomOf(moves))
  const held = moves.map((move) => {
    const share = Math.min(1, (1 - 1 / zoom) / Math.max(1e-9, 1 - 1 / zoomFor(move, width, height)))
    return { x: move.x * share, y: move.y * share, turn: move.turn * share, zoom: move.zoom * share }
  })
  const size = settings.autoCrop ? 1 / zoom : 1
  const round = (value: number, steps = 100) => Math.round(value * steps) / steps
  return {
    corrections: held.map((move, i) => ({
      time: round(start + i / fps, 1e5),
      translateX: round(move.x),
      translateY: round(move.y),
      rotation: round(move.turn, 1e3),
      scaleX: round(Math.exp(move.zoom), 1e4),
      scaleY: round(Math.exp(move.zoom), 1e4),
    })),
    cropRect: { x: (1 - size) / 2, y: (1 - size) / 2, width: size, height: size },
    shakiness: shakinessOf(motion),
  }
}

export function correctionBetween(a: SteadyCorrection, b: SteadyCorrection, share: number): SteadyCorrection {
  const at = (key: keyof SteadyCorrection) => a[key] + (b[key] - a[key]) * share
  return {
    time: at('time'),
    translateX: at('translateX'),
    translateY: at('translateY'),
    rotation: at('rotation'),
    scaleX: at('scaleX'),
    scaleY: at('scaleY'),
  }
}

/**
 * The correction of the picture that is shown at a time of the source. Where slowed clips have pictures of their own
 * between two of the source, what moves there is on its way, and so is the correction.
 */
export function correctionAt(
  { corrections }: { corrections: readonly SteadyCorrection[] },
  time: number,
  hasPicturesBetween = false,
): SteadyCorrection | undefined {
  const passed = Math.max(
    1,
    countPassing(corrections, (one) => one.time <= time + ROUNDED_S),
  )
  const [shown, next] = [corrections[passed - 1], corrections[passed]]
  if (!hasPicturesBetween || !shown || !next || time <= shown.time) return shown
  return correctionBetween(shown, next, (time - shown.time) / (next.time - shown.time))
}

/** By which times are rounded; more would take the correction of the next picture. */
const ROUNDED_S = 2e-5

/** Longer than the last picture of a stretch, which is corrected at its start. */
const ONE_PICTURE = 0.1

/** Whether there are corrections for a whole stretch of the source; a clip may play more than it did when measured. */
export function steadiesAll(
  { corrections }: { corrections: readonly SteadyCorrection[] },
  { start, end }: { start: number; end: number },
): boolean {
  const [first, last] = [corrections[0], corrections.at(-1)]
  return Boolean(first && last && start > first.time - ONE_PICTURE && end < last.time + ONE_PICTURE)
}
