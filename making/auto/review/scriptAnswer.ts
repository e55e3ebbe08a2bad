import { getOrMake, without } from '@/common/basics'
import type { ReviewAnswer, ReviewFlag } from '@/making/chat/messages'
import type { QwenTransport } from '@/making/model'
import type { StepControl } from '@/making/runs'
import { allShots, assignShotJoins, reviseFlaggedScene, type Scene, type Storyboard } from '@/making/script'
import { superviseContinuity } from '../bodies/supervise'
import type { AutoDeps } from '../deps'
import { factsOf, plannedShots } from '../facts'
import type { AutoVideoManifest } from '../records'
import { correctRoomPlan } from '../rooms/correct'
import { castOf } from '../rooms/plans'
import { askJsonWith, runTransport } from '../transport'
import { withNote } from './ask'
import { episodeContext } from './remove'
import { rewritten } from './rewrite'
import { shotAt } from './scenes'

type Ctl = StepControl<AutoVideoManifest>

interface Changed {
  items: string[]
  scenes: Set<string>
  /** Something is said otherwise, and has to be spoken. */
  hasNewWords: boolean
}

/** A scene of which nothing is left goes. */
const replaceScene = (storyboard: Storyboard, scene: Scene): Storyboard => ({
  ...storyboard,
  scenes: storyboard.scenes
    .map((one) => (one.id === scene.id ? scene : one))
    .filter(({ shots }) => shots.length > 0),
})

const shotsIn = (run: AutoVideoManifest, scenes: ReadonlySet<string>) =>
  new Set(plannedShots(run).flatMap(({ id, sceneId }) => (scenes.has(sceneId) ? [id] : [])))

/** Has marked sentences and pictures written anew, scene by scene. */
async function reviseWords(
  flags: readonly ReviewFlag[],
  transport: QwenTransport | null,
  deps: AutoDeps,
  ctl: Ctl,
): Promise<Changed> {
  const changed: Changed = { items: [], scenes: new Set(), hasNewWords: false }
  const asked = new Map<string, { id: string; note: string }[]>()
  for (const { itemId, note } of flags) {
    const [kind, sceneId, id] = itemId.split(':')
    if ((kind !== 'line' && kind !== 'shot') || !sceneId || !id) continue
    getOrMake(asked, sceneId, () => []).push({ id, note })
  }
  for (const [sceneId, notes] of asked) {
    ctl.throwIfStopped()
    const { storyboard } = ctl.state()
    const place = storyboard!.scenes.findIndex(({ id }) => id === sceneId)
    const scene = storyboard!.scenes[place]
    if (!scene) continue
    const context = episodeContext(ctl.state())
    const changes = await reviseFlaggedScene({
      transport,
      storyboard: storyboard!,
      scene,
      flags: notes,
      context,
    })
    const ids = changes ? [...changes.lines, ...changes.shots].map(({ id }) => id).concat(changes.cut) : []
    const next = changes && replaceScene(storyboard!, rewritten(scene, changes, storyboard!.entities))
    if (ids.length === 0 || !next?.scenes.length) {
      const message = `Szene ${place + 1}: Das Sprachmodell hat zu deinen Anmerkungen nichts geändert.`
      deps.tell({ phase: 'warning', message })
      continue
    }
    const isHeard = new Set(allShots(next).flatMap(({ id, sfx }) => (sfx ? [id] : [])))
    changed.items.push(...ids)
    changed.scenes.add(sceneId)
    if (changes!.lines.length > 0) changed.hasNewWords = true
    await ctl.keep((run) => ({
      storyboard: next,
      changedItems: changed.items,
      changedScenes: [...changed.scenes],
      sketchFiles: without(run.sketchFiles, shotsIn(run, new Set([sceneId]))),
      assets: {
        ...run.assets,
        lines: without(run.assets.lines, ids),
        sfx: Object.fromEntries(Object.entries(run.assets.sfx).filter(([id]) => isHeard.has(id))),
      },
    }))
  }
  return changed
}

/** The scene that a mark on a sketch or a floor plan speaks of. */
function markedScene({ scenes }: Storyboard, itemId: string): Scene | undefined {
  const [kind, id] = itemId.split(':')
  if (kind === 'scene') return scenes.find((scene) => scene.id === id)
  return kind === 'plan' ? scenes.find(({ environmentId }) => environmentId === id) : undefined
}

/** Changes rooms, or single shots in them, as the user has marked it in the sketches. */
async function correctRooms(
  flags: readonly ReviewFlag[],
  transport: QwenTransport | null,
  deps: AutoDeps,
  ctl: Ctl,
): Promise<Set<string>> {
  const changed = new Set<string>()
  for (const { itemId, note, atS } of flags) {
    ctl.throwIfStopped()
    const run = ctl.state()
    const storyboard = run.storyboard!
    const scene = markedScene(storyboard, itemId)
    const placeId = scene?.environmentId
    if (!scene || !placeId) continue
    const layout = storyboard.layouts?.[placeId]
    if (!layout) {
      changed.add(scene.id)
      await ctl.keep(({ layoutNotes }) => ({
        layoutNotes: { ...layoutNotes, [placeId]: withNote(layoutNotes?.[placeId], note) },
      }))
      continue
    }
    const shot = shotAt(run, scene.id, atS)
    const corrected = await correctRoomPlan({
      layout,
      shotLayout: atS === undefined ? null : shot?.layout,
      note,
      askJson: askJsonWith(transport),
      cast: castOf(storyboard, placeId),
    })
    if (!corrected) {
      const message = `Der Grundriss blieb, wie er war: Das Sprachmodell hat zu „${note}“ nichts geändert.`
      deps.tell({ phase: 'warning', message })
      continue
    }
    changed.add(corrected.layout ? placeId : scene.id)
    if (corrected.layout) {
      const room = corrected.layout
      for (const { id, environmentId } of storyboard.scenes) if (environmentId === placeId) changed.add(id)
      await ctl.keep(({ layoutPlans = {} }) => {
        const { [placeId]: _, ...others } = layoutPlans
        const layouts = { ...storyboard.layouts, [placeId]: room }
        return { storyboard: { ...storyboard, layouts }, layoutPlans: others }
      })
    }
    if (corrected.shot && shot)
      await ctl.keep(({ layoutOverrides }) => ({
        layoutOverrides: {
          ...layoutOverrides,
          [shot.id]: { ...layoutOverrides?.[shot.id], ...corrected.shot },
        },
      }))
  }
  return changed
}

/** Changes the script and the rooms as the user has marked them; true when words have to be spoken anew. */
export async function applyScriptNotes(
  { flags }: ReviewAnswer,
  deps: AutoDeps,
  ctl: Ctl,
): Promise<{ hasNewWords: boolean }> {
  const transport = runTransport(deps, ctl)
  const noted = flags.filter(({ note }) => note.trim())
  const { items, scenes, hasNewWords } = await reviseWords(noted, transport, deps, ctl)
  for (const id of await correctRooms(noted, transport, deps, ctl)) scenes.add(id)

  const run = ctl.state()
  const stale = shotsIn(run, scenes)
  let storyboard = run.storyboard!
  if (items.length > 0) {
    const { throwIfStopped } = ctl
    const followed = await superviseContinuity(storyboard, {
      askJson: askJsonWith(transport),
      throwIfStopped,
    })
    // What follows from the change in other scenes has changed as well.
    for (const { shotId } of followed.fixed) {
      items.push(shotId)
      const scene = storyboard.scenes.find(({ shots }) => shots.some(({ id }) => id === shotId))
      if (scene) scenes.add(scene.id)
      stale.add(shotId)
    }
    storyboard = assignShotJoins(followed.storyboard, { cuts: !factsOf(run).seamless })
  }
  await ctl.keep((now) => ({
    storyboard,
    changedItems: items,
    changedScenes: [...scenes],
    sketchFiles: without(now.sketchFiles, stale),
  }))
  return { hasNewWords }
}
