import { generateId, messageOf } from '@/common/basics'
import { isCancel } from '@/making/model'
import type { StepControl } from '@/making/runs'
import type { FloorPosition, PlannedShot, RoomPlan, ShotLayout } from '@/making/script'
import type { AutoDeps } from '../deps'
import { factsOf, plannedShots } from '../facts'
import { loadReferenceImage, runFolder, saveReferenceImage } from '../manifest'
import { readShot } from '../prompts/seen'
import type { AutoVideoManifest } from '../records'
import { roomPlanAtShot } from './atShot'
import { shotSeconds } from './blocking'
import type { BlockoutClient } from './blockout'
import { cameraAfter } from './camera'
import { sketchedOf, sketchOf } from './sketched'

export const SKETCH_FPS = 24
const LONG_SIDE = 1280
const SHORT_SIDE = 704
const NO_RENDERER =
  '3D-Skizzen fehlen in dieser App-Sitzung — bitte die App neu starten. Der Grundriss leitet trotzdem die Bilder und Texte.'

type Ctl = StepControl<AutoVideoManifest>

/** Engines take eight pictures at a time, and one to begin with. */
export const sketchFrames = (seconds: number): number =>
  Math.max(1, Math.round((seconds * SKETCH_FPS) / 8)) * 8 + 1

const sketchFolder = ({ projectPath }: AutoDeps, { runId }: AutoVideoManifest) =>
  `${runFolder(projectPath, runId)}/sketches`

/** Has the renderer there; false, and a word to the user, when it can't be had. */
async function isReady(blockout: BlockoutClient, { tell }: AutoDeps, { signal }: Ctl): Promise<boolean> {
  try {
    if ((await blockout.probe()).ready) return true
    tell({ phase: 'reference', message: '3D-Skizzen (Blender) werden eingerichtet — einmalig…' })
    await blockout.install({
      signal,
      onProgress({ label, fraction }) {
        const done = Math.round(Number(fraction ?? 0) * 100)
        tell({ phase: 'sketches', status: 'running', label: `${label} wird geladen`, done, total: 100 })
      },
    })
    return true
  } catch (error) {
    if (isCancel(error) || signal.aborted) throw error
    tell({ phase: 'warning', message: `3D-Skizzen nicht verfügbar: ${messageOf(error)}` })
    return false
  }
}

/** Draws each place from above, once. */
async function drawPlans(
  layouts: Readonly<Record<string, RoomPlan>>,
  blockout: BlockoutClient,
  deps: AutoDeps,
  ctl: Ctl,
): Promise<void> {
  const { fs, projectPath } = deps
  for (const [placeId, layout] of Object.entries(layouts)) {
    ctl.throwIfStopped()
    const run = ctl.state()
    const drawn = run.layoutPlans?.[placeId]
    if (drawn && (await fs?.exists(drawn))) continue
    const out = `${sketchFolder(deps, run)}/${generateId('plan')}.png`
    const { ok, path } = await blockout.plan({ layout, out, signal: ctl.signal })
    if (!ok) continue
    await ctl.keep(({ layoutPlans }) => ({ layoutPlans: { ...layoutPlans, [placeId]: path } }))
    const picture = await loadReferenceImage(fs, path)
    if (picture) await saveReferenceImage(fs, projectPath, run.runId, `${placeId}__plan`, picture)
  }
}

/** Whether the sketch of a shot is there and as long as its clip will be. */
async function isSketched(shot: PlannedShot, frames: number, { fs }: AutoDeps, ctl: Ctl): Promise<boolean> {
  const sketch = sketchOf(shot, ctl.state())
  if (!sketch || (sketch.frames ?? frames) !== frames) return false
  return (await fs?.exists(sketch.video)) ?? false
}

/** How far the first one who walks gets. */
const walkOf = ([walk]: ShotLayout['moves']): FloorPosition =>
  walk ? [walk.to[0] - walk.from[0], walk.to[1] - walk.from[1]] : [0, 0]

/** Draws a moving grey model of every shot whose place is planned. */
export async function drawSketches(
  layouts: Readonly<Record<string, RoomPlan>>,
  blockout: BlockoutClient | null | undefined,
  deps: AutoDeps,
  ctl: Ctl,
): Promise<void> {
  const { tell } = deps
  if (!blockout) return tell({ phase: 'warning', message: NO_RENDERER })
  if (!(await isReady(blockout, deps, ctl))) return
  await drawPlans(layouts, blockout, deps, ctl)

  const run = ctl.state()
  const { ratio } = factsOf(run)
  const isUpright = ratio.width < ratio.height
  const size = {
    width: isUpright ? SHORT_SIDE : LONG_SIDE,
    height: isUpright ? LONG_SIDE : SHORT_SIDE,
  }
  const shots = plannedShots(run).flatMap((shot) => {
    const shows = sketchedOf(readShot(shot, run.storyboard!))
    return shows && shot.layout && layouts[shot.layout.placeId] ? [{ shot, shows }] : []
  })
  const reasons = new Set<string>()
  let made = 0
  tell({ phase: 'sketches', status: 'running', done: 0, total: shots.length })
  for (const [index, { shot, shows }] of shots.entries()) {
    ctl.throwIfStopped()
    const { camera, moves, poses, placeId } = shot.layout!
    const frames = sketchFrames(shotSeconds(shot))
    if (await isSketched(shot, frames, deps, ctl)) made++
    else {
      const sketch = await blockout.render({
        layout: roomPlanAtShot(layouts[placeId]!, shot.layout!),
        shot: {
          fps: SKETCH_FPS,
          frames,
          ...size,
          camera,
          cameraEnd: cameraAfter(camera, shot.camera, walkOf(moves)),
          moves,
          poses: poses ?? [],
        },
        outDir: `${sketchFolder(deps, run)}/${generateId(shot.id.replace(/[^\w-]+/g, '_'))}`,
        signal: ctl.signal,
      })
      ctl.throwIfStopped()
      if (sketch.ok) {
        made++
        const { video, first } = sketch
        await ctl.keep(({ sketchFiles }) => ({
          sketchFiles: { ...sketchFiles, [shot.id]: { video, first, frames, shows } },
        }))
      } else reasons.add(sketch.error)
    }
    tell({ phase: 'sketches', status: 'running', done: index + 1, total: shots.length })
  }
  tell({ phase: 'sketches', status: 'done', done: made, total: shots.length })
  if (reasons.size > 0)
    tell({ phase: 'warning', message: `Ohne 3D-Skizze geblieben: ${[...reasons].join(' | ')}` })
  const hasPlans = Object.keys(ctl.state().layoutPlans ?? {}).length > 0
  const note = hasPlans ? ' (Grundriss im Ordner refs)' : ''
  tell({
    phase: 'reference',
    message: `3D-Skizzen: ${made} von ${shots.length} Einstellungen gerendert${note}.`,
  })
}
