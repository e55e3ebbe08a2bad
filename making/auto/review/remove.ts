import type { QwenTransport } from '@/making/model'
import type { StepControl } from '@/making/runs'
import { type RoomPlan, reviseFlaggedScene, type Scene, type Storyboard } from '@/making/script'
import { superviseContinuity } from '../bodies/supervise'
import type { AutoVideoManifest } from '../records'
import { askJsonWith } from '../transport'
import { rewritten } from './rewrite'

interface Removal {
  ids: readonly string[]
  transport: QwenTransport | null
  ctl: StepControl<AutoVideoManifest>
}

/** What an episode is about, for whoever changes its words. */
export const episodeContext = ({ storyboard, worldContext }: AutoVideoManifest): string => {
  const { text = '' } = (worldContext ?? {}) as { text?: string }
  return [storyboard!.logline, text.slice(0, 1500)].filter(Boolean).join('\n')
}

const without = <Value>(record: Readonly<Record<string, Value>> | undefined, ids: ReadonlySet<string>) =>
  record && Object.fromEntries(Object.entries(record).filter(([id]) => !ids.has(id)))

/** A scene in which nobody speaks or acts any more who is gone. */
function emptied(scene: Scene, gone: ReadonlySet<string>): Scene {
  const narration = scene.narration.filter(({ speaker }) => !speaker || !gone.has(speaker))
  const kept = new Set(narration.map(({ id }) => id))
  return {
    ...scene,
    narration,
    environmentId: scene.environmentId && gone.has(scene.environmentId) ? null : scene.environmentId,
    shots: scene.shots.map((shot) => ({
      ...shot,
      entityIds: shot.entityIds.filter((id) => !gone.has(id)),
      stage: shot.stage.filter(({ id }) => !gone.has(id)),
      lineId: shot.lineId && kept.has(shot.lineId) ? shot.lineId : null,
    })),
  }
}

const roomWithout = (plan: RoomPlan, gone: ReadonlySet<string>, names: ReadonlySet<string>): RoomPlan => ({
  ...plan,
  people: plan.people.filter(({ id }) => !gone.has(id)),
  objects: plan.objects.filter(({ id, name }) => !gone.has(id) && !names.has(name.toLowerCase())),
})

/** Takes people, things and places out of a film; scenes in which people are missing are written anew. */
export async function removeEntitiesFromFilm({ ids, transport, ctl }: Removal): Promise<string[]> {
  const run = ctl.state()
  const { storyboard } = run
  const gone = new Set(ids)
  const removed = storyboard!.entities.filter(({ id }) => gone.has(id))
  const people = removed.filter(({ kind }) => kind === 'character')
  const peopleIds = new Set(people.map(({ id }) => id))
  const note = `${people.map(({ name }) => name).join(', ')} is not in this film any more: give their lines and actions to the others or cut them; nobody mentions them.`

  const scenes: Scene[] = []
  for (const scene of storyboard!.scenes) {
    ctl.throwIfStopped()
    const flags = [
      ...scene.narration.filter(({ speaker }) => speaker && peopleIds.has(speaker)),
      ...scene.shots.filter(({ entityIds }) => entityIds.some((id) => peopleIds.has(id))),
    ].map(({ id }) => ({ id, note }))
    const context = episodeContext(run)
    const changes = await reviseFlaggedScene({ transport, storyboard: storyboard!, scene, flags, context })
    scenes.push(emptied(changes ? rewritten(scene, changes) : scene, gone))
  }
  const names = new Set(removed.map(({ name }) => name.toLowerCase()))
  const layouts = Object.entries(storyboard!.layouts ?? {}).flatMap(([id, plan]) =>
    gone.has(id) ? [] : [[id, roomWithout(plan, gone, names)]],
  )
  let left: Storyboard = {
    ...storyboard!,
    entities: storyboard!.entities.filter(({ id }) => !gone.has(id)),
    scenes,
    ...(storyboard!.layouts && { layouts: Object.fromEntries(layouts) }),
  }
  const askJson = askJsonWith(transport)
  if (people.length > 0 && askJson) {
    const { throwIfStopped } = ctl
    left = (await superviseContinuity(left, { askJson, throwIfStopped })).storyboard
  }

  const seen = storyboard!.scenes.flatMap(({ shots }) => shots)
  const sketched = new Set(
    seen.filter(({ entityIds }) => entityIds.some((id) => gone.has(id))).map(({ id }) => id),
  )
  await ctl.keep(({ references, voices, voiceRefs, voicePreviews, sketchFiles, deletedEntities = [] }) => ({
    storyboard: left,
    references: { ...references, packs: without(references.packs, gone)! },
    voices: without(voices, gone),
    voiceRefs: without(voiceRefs, gone),
    voicePreviews: without(voicePreviews, gone),
    sketchFiles: without(sketchFiles, sketched),
    sceneSketches: {},
    layoutPlans: {},
    deletedEntities: [...deletedEntities, ...removed.map(({ id }) => id)],
  }))
  return removed.map(({ name }) => name)
}
