import { generateId, tenths } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import type { PlannedShot } from '@/making/script'
import type { AutoDeps } from '../deps'
import { plannedShots } from '../facts'
import { runFolder } from '../manifest'
import type { AutoVideoManifest } from '../records'
import { shotSeconds } from '../rooms/blocking'
import { SKETCH_FPS } from '../rooms/sketches'

export function sketchedShots(run: AutoVideoManifest, sceneId: string) {
  let end = 0
  return plannedShots(run).flatMap((shot) => {
    const sketch = shot.sceneId === sceneId ? run.sketchFiles?.[shot.id] : undefined
    if (!sketch?.video) return []
    const start = end
    end += sketch.frames ? sketch.frames / SKETCH_FPS : shotSeconds(shot)
    return [{ shot, start, end, first: sketch.first }]
  })
}

/** Which shot a moment of a scene's sketch belongs to; the first one without a moment. */
export const shotAt = (
  run: AutoVideoManifest,
  sceneId: string,
  atS: number | undefined,
): PlannedShot | undefined =>
  sketchedShots(run, sceneId).find(
    ({ start, end }) => atS !== undefined && tenths(atS) >= tenths(start) && tenths(atS) < tenths(end),
  )?.shot ?? plannedShots(run).find((shot) => shot.sceneId === sceneId)

/** Makes one film of the sketches of each scene; what was joined before and has not changed stays. */
export async function joinSketches(
  { blockout, fs, projectPath }: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<void> {
  if (!blockout) return
  for (const { id } of ctl.state().storyboard!.scenes) {
    ctl.throwIfStopped()
    const run = ctl.state()
    const joined = run.sceneSketches?.[id]
    const isFresh = joined && !run.changedScenes?.includes(id) && (await fs?.exists(joined))
    const videos = sketchedShots(run, id).map(({ shot }) => run.sketchFiles![shot.id]!.video)
    if (isFresh || videos.length === 0) continue
    const out = `${runFolder(projectPath, run.runId)}/sketches/${generateId('scene')}.mp4`
    const { ok, path } = await blockout.concat({ videos, out })
    await ctl.keep(({ sceneSketches = {} }) => {
      const { [id]: _, ...others } = sceneSketches
      return { sceneSketches: ok ? { ...others, [id]: path } : others }
    })
  }
}
