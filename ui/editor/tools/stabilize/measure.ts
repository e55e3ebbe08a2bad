import { compositionWith, type EditorAction, type OpenProject, piecesOfTake } from '@/common/editing'
import { type CameraMotion, STEADY_DEFAULTS, type SteadySettings, steady } from '@/common/motion'
import { mediumOf, type TimelineClip } from '@/common/project'
import { type SourceStretch, sourceStretchOf } from '@/common/timeline'
import { desktop, fileNow } from '@/host/bridge'
import { lastingWork, workOn } from '@/ui/editor/state'

const known = new Map<string, CameraMotion>()
const MOST_KNOWN = 20
/** Seconds that add up differently in a clip that was cut. */
const ALIKE = 0.001

/** Of one stretch of a file, whichever clip plays it, or a part of it since it was cut. */
export function measuringName({ path, start, end }: SourceStretch): string {
  const now = fileNow(path)
  const isWithin = (name: string) => {
    const [kind, from, to, ...file] = name.split('|')
    if (kind !== 'shaking' || file.join('|') !== now) return false
    return Number(from) <= start + ALIKE && end - ALIKE <= Number(to)
  }
  const names = [...known.keys(), ...Object.keys(lastingWork.get())]
  return names.find(isWithin) ?? `shaking|${start}|${end}|${now}`
}

export function knownMotion(stretch: SourceStretch | null): CameraMotion | undefined {
  const motion = stretch && known.get(measuringName(stretch))
  if (!motion) return undefined
  const { fps, start, moves } = motion
  const first = Math.max(0, Math.floor((stretch.start - start) * fps))
  const last = Math.ceil((stretch.end - start) * fps)
  return { ...motion, start: start + first / fps, moves: moves.slice(first, last + 1) }
}

/** Measures how the camera shook; `knownMotion` tells it afterwards. */
export async function measureMotion(stretch: SourceStretch): Promise<void> {
  const name = measuringName(stretch)
  if (known.has(name)) return
  await workOn(name, async (options) => {
    const motion = await desktop().motion.camera(stretch, options)
    if (known.size >= MOST_KNOWN) known.delete(known.keys().next().value!)
    known.set(name, motion)
  })
}

export function settingsOf({ stabilization }: TimelineClip): SteadySettings {
  const { mode, method, strength, smoothness, autoCrop } = stabilization ?? {}
  const given = Object.entries({ mode, method, strength, smoothness, autoCrop })
  return { ...STEADY_DEFAULTS, ...Object.fromEntries(given.filter(([, value]) => value !== undefined)) }
}

export function steadyAction(
  { id: clipId }: TimelineClip,
  motion: CameraMotion,
  settings: SteadySettings,
): EditorAction {
  const { width, height } = motion
  const stabilization = {
    status: 'applied' as const,
    ...settings,
    ...steady(motion, settings),
    width,
    height,
  }
  return { type: 'SET_STABILIZATION', payload: { clipId, stabilization } }
}

/** Holds a clip as still as another one. */
export async function steadyAnew(old: TimelineClip, clip: TimelineClip, film: OpenProject) {
  const project = compositionWith(film, clip.id)
  const stretch = sourceStretchOf(clip, mediumOf(clip, project.state().media))
  if (!stretch) return
  await measureMotion(stretch)
  const motion = knownMotion(stretch)
  const pieces = piecesOfTake(project.state(), clip)
  if (motion) project.apply(pieces.map((piece) => steadyAction(piece.clip, motion, settingsOf(old))))
}
