/*
 * Takes characters, objects and places out of a film. For each scene, flagsIn marks what touches
 * them, a model rewrites it, and emptied then clears the remaining references by id, also where
 * the model gave no answer. Once the scenes are done, continuity and the joins between shots are
 * worked out again for the film that is left. The run is written in a single keep at the end, so a
 * stop before that leaves the stored film as it was.
 */
import { getOrMake, without } from '@/common/basics'
import type { QwenTransport } from '@/making/model'
import type { StepControl } from '@/making/runs'
import {
  assignShotJoins,
  type Entity,
  type RoomPlan,
  reviseFlaggedScene,
  type Scene,
  type Storyboard,
  wholeWords,
} from '@/making/script'
import { superviseContinuity } from '../bodies/supervise'
import { factsOf } from '../facts'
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

/** Where a scene plays whose place is taken out: in that of the scene beside it, else in any other of the film. */
function otherPlace(
  { scenes, entities }: Storyboard,
  scene: Scene,
  gone: ReadonlySet<string>,
): Entity | null {
  const { environmentId } = scene
  if (!environmentId || !gone.has(environmentId)) return null
  const at = scenes.indexOf(scene)
  // The sort is stable, so at equal distance the earlier scene wins: for the second of three
  // scenes, the place of the first is tried before that of the third. The scene itself has
  // distance 0, but its place is gone and finds no match.
  const near = scenes
    .map((other, index) => ({ id: other.environmentId, away: Math.abs(index - at) }))
    .toSorted((a, b) => a.away - b.away)
  const left = entities.filter(({ id, kind }) => kind === 'environment' && !gone.has(id))
  return near.flatMap((other) => left.find(({ id }) => id === other.id) ?? [])[0] ?? left[0] ?? null
}

/** A scene in which nobody speaks or acts any more who is gone. */
function emptied(scene: Scene, gone: ReadonlySet<string>, place: Entity | null): Scene {
  // Lines without a speaker stay, whoever is removed.
  const narration = scene.narration.filter(({ speaker }) => !speaker || !gone.has(speaker))
  // A picture outlives its line: it stays in the scene, with lineId null.
  const kept = new Set(narration.map(({ id }) => id))
  return {
    ...scene,
    narration,
    environmentId:
      scene.environmentId && gone.has(scene.environmentId) ? (place?.id ?? null) : scene.environmentId,
    shots: scene.shots.map((shot) => ({
      ...shot,
      entityIds: shot.entityIds.flatMap((id) =>
        !gone.has(id) ? id : id === scene.environmentId && place ? place.id : [],
      ),
      stage: shot.stage.filter(({ id }) => !gone.has(id)),
      lineId: shot.lineId && kept.has(shot.lineId) ? shot.lineId : null,
    })),
  }
}

/**
 * Objects in a plan are matched by name as well as by id. The names have to come in lower case, as
 * only the plan's side is lowered here.
 */
const roomWithout = (plan: RoomPlan, gone: ReadonlySet<string>, names: ReadonlySet<string>): RoomPlan => ({
  ...plan,
  people: plan.people.filter(({ id }) => !gone.has(id)),
  objects: plan.objects.filter(({ id, name }) => !gone.has(id) && !names.has(name.toLowerCase())),
})

/** What in a scene has to be written anew without somebody or something. */
function flagsIn(
  scene: Scene,
  removed: readonly Entity[],
  place: Entity | null,
): { id: string; note: string }[] {
  // Notes are gathered by id, because one line or picture can be touched by several removals; they
  // go out as one flag with the notes joined.
  const notes = new Map<string, string[]>()
  for (const { id, kind, name } of removed) {
    const isPerson = kind === 'character'
    const isHere = scene.environmentId === id
    // When the place itself goes, all shots of its scene are affected, otherwise only those in
    // which the removed one is seen.
    const shots = scene.shots.filter(({ entityIds }) => isHere || entityIds.includes(id))
    const lineIds = new Set(shots.map(({ lineId }) => lineId))
    // "Hanna" is not Anna.
    const called = isPerson && wholeWords([name, `${name}s`])
    // A person is found as a whole word, with or without an s: "Anna" or "Annas". Things and
    // places are also found inside longer words, as "Axt" in "Axtstiel".
    const isNamed = (text: string) =>
      called ? called.test(text) : text.toLowerCase().includes(name.toLowerCase())
    // For a thing or place, the line spoken over an affected picture is flagged even if it names
    // nothing. For a person it takes their own line or their name.
    const lines = scene.narration.filter(
      (line) =>
        (isPerson && line.speaker === id) || isNamed(line.text) || (!isPerson && lineIds.has(line.id)),
    )
    const note = isPerson
      ? `${name} is not in this film any more: give their lines and actions to the others or cut them; nobody mentions them.`
      : isHere
        ? `This doesn't happen in "${name}" any more, but ${place ? `in "${place.name}" (${place.descriptor})` : 'in no place that is known'}. Change only what doesn't fit there.`
        : `"${name}" is not in this film any more: nobody uses, sees or mentions it. What doesn't speak of it stays as it is.`
    for (const { id } of [...lines, ...shots]) getOrMake(notes, id, () => []).push(note)
  }
  return [...notes].map(([id, said]) => ({ id, note: said.join(' ') }))
}

/** Takes people, things and places out of a film; the scenes that they were in are written anew. */
export async function removeEntitiesFromFilm({ ids, transport, ctl }: Removal) {
  const run = ctl.state()
  const { storyboard } = run
  const gone = new Set(ids)
  const removed = storyboard!.entities.filter(({ id }) => gone.has(id))
  // Somewhere they are still spoken of: the model gave no answer.
  let isNamed = false
  // Where scenes play now that have lost their place; null for nowhere.
  const places = new Set<string | null>()
  const scenes: Scene[] = []
  for (const scene of storyboard!.scenes) {
    ctl.throwIfStopped()
    const place = otherPlace(storyboard!, scene, gone)
    if (scene.environmentId && gone.has(scene.environmentId)) places.add(place?.name ?? null)
    const flags = flagsIn(scene, removed, place)
    const context = episodeContext(run)
    const changes = await reviseFlaggedScene({ transport, storyboard: storyboard!, scene, flags, context })
    // Scenes without flags go through the request as well, so missing changes are a failure only
    // where something was flagged.
    if (flags.length > 0 && !changes) isNamed = true
    // The order matters: emptied comes after the rewriting, so a model that lets somebody removed
    // speak or appear again can't bring them back.
    scenes.push(emptied(changes ? rewritten(scene, changes, storyboard!.entities) : scene, gone, place))
  }
  // Scenes left without pictures are dropped. If that would drop all of them, the scenes as they
  // were are used instead, merely emptied and without a substitute place.
  const filled = scenes.filter(({ shots }) => shots.length > 0)
  const names = new Set(removed.map(({ name }) => name.toLowerCase()))
  const layouts = Object.entries(storyboard!.layouts ?? {}).flatMap(([id, plan]) =>
    gone.has(id) ? [] : [[id, roomWithout(plan, gone, names)]],
  )
  let left: Storyboard = {
    ...storyboard!,
    entities: storyboard!.entities.filter(({ id }) => !gone.has(id)),
    scenes: filled.length > 0 ? filled : storyboard!.scenes.map((scene) => emptied(scene, gone, null)),
    ...(storyboard!.layouts && { layouts: Object.fromEntries(layouts) }),
  }
  const askJson = askJsonWith(transport)
  if (askJson && removed.some(({ kind }) => kind === 'character')) {
    // Handed on as a bare function, so it must work without being called on ctl.
    const { throwIfStopped } = ctl
    left = (await superviseContinuity(left, { askJson, throwIfStopped })).storyboard
  }
  // Comes after the continuity pass, which returns a new storyboard, and after scenes have been
  // dropped, which gives shots new neighbours.
  left = assignShotJoins(left, { cuts: !factsOf(run).seamless })

  const seen = storyboard!.scenes.flatMap(({ shots }) => shots)
  // Looked up in the old storyboard, since the ids of the removed are no longer in the new one.
  const sketched = new Set(
    seen.filter(({ entityIds }) => entityIds.some((id) => gone.has(id))).map(({ id }) => id),
  )
  // Script and assets change in one write, so no stored state has the new script with the old
  // voices or sketches. isHalfRevised stays set until a later step clears it.
  await ctl.keep(({ references, voices, voiceRefs, voicePreviews, sketchFiles, deletedEntities = [] }) => ({
    storyboard: left,
    isHalfRevised: true,
    references: { ...references, packs: without(references.packs, gone) },
    voices: without(voices, gone),
    voiceRefs: without(voiceRefs, gone),
    voicePreviews: without(voicePreviews, gone),
    sketchFiles: without(sketchFiles, sketched),
    sceneSketches: {},
    layoutPlans: {},
    deletedEntities: [...deletedEntities, ...removed.map(({ id }) => id)],
  }))
  // isNamed tells the caller that words about the removed may remain; a null among the places
  // means that a scene now plays nowhere.
  return { names: removed.map(({ name }) => name), isNamed, places: [...places] }
}
