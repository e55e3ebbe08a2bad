import { mapValues } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import type { Entity, RoomPlan, Storyboard } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'
import { askJsonWith, runTransport } from '../transport'
import { askRoomPlan } from './ask'
import { normaliseRoomPlan, type RoomCast } from './normalise'
import { roomPictures } from './pictures'

const NOBODY_LOOKS = '3D-Grundriss: kein Bildmodell erreichbar — ohne ihn gibt es keine 3D-Skizze.'

export function castOf({ scenes, entities }: Storyboard, placeId: string): (RoomCast & { figure: string })[] {
  const shots = scenes.filter(({ environmentId }) => environmentId === placeId).flatMap(({ shots }) => shots)
  const ids = new Set(shots.flatMap(({ entityIds }) => entityIds))
  return entities
    .filter(({ id, kind }) => kind === 'character' && ids.has(id))
    .map(({ id, name, descriptor, figure }) => ({ id, name: name || id, looks: descriptor, figure }))
}

/** Whoever was put into a place by a note stands there as well. */
function peopled(plan: RoomPlan, cast: readonly RoomCast[]): RoomPlan {
  const isThere = ({ id }: RoomCast) => plan.people.some((person) => person.id === id)
  return cast.every(isThere) ? plan : normaliseRoomPlan({ ...plan }, { cast })
}

/** Lays out every place that the film plays in; who has a plan keeps it. */
export async function planRooms(
  run: AutoVideoManifest & { storyboard: Storyboard },
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
) {
  const { storyboard, layoutNotes = {} } = run
  const layouts = mapValues(storyboard.layouts ?? {}, (plan, id) => peopled(plan, castOf(storyboard, id)))
  /** Why places have none. */
  const errors: Record<string, string> = {}
  const isUsed = ({ id, kind }: Entity) =>
    kind === 'environment' && storyboard.scenes.some(({ environmentId }) => environmentId === id)
  const places = storyboard.entities.filter((entity) => isUsed(entity) && !layouts[entity.id])
  if (places.length === 0) return { layouts, errors }

  const ask = deps.vision?.ask
  const askJson = askJsonWith(runTransport(deps, ctl))
  if (!ask && !askJson) {
    deps.tell({ phase: 'warning', message: NOBODY_LOOKS })
    return { layouts, errors }
  }
  const { frames, peopleOf } = await roomPictures(run, deps, ctl)
  const items = (storyboard.referenceItems ?? run.referenceItems ?? []).filter(
    ({ role }) => role !== 'held' && role !== 'worn',
  )
  for (const place of places) {
    ctl.throwIfStopped()
    const cast = castOf(storyboard, place.id)
    let reason = 'unbekannt'
    const plan = await askRoomPlan({
      place,
      frames,
      cast,
      items,
      ask,
      askJson,
      personFrames: await peopleOf(cast),
      note: layoutNotes[place.id],
      onError: (message) => {
        reason = message
      },
    })
    ctl.throwIfStopped()
    if (plan) layouts[place.id] = plan
    else {
      errors[place.id] = reason
      const message = `3D-Grundriss für ${place.name} nicht gelungen: ${reason} — ohne ihn gibt es keine 3D-Skizze.`
      deps.tell({ phase: 'warning', message })
    }
  }
  return { layouts, errors }
}

export const plansInWords = (
  layouts: Readonly<Record<string, RoomPlan>>,
  entities: readonly Entity[],
): string => {
  const words = Object.entries(layouts).map(([id, { room, objects, people }]) => {
    const name = entities.find((entity) => entity.id === id)?.name || id
    return `${name} ${room.width} × ${room.depth} m, ${objects.length} Dinge, ${people.length} Personen`
  })
  return `3D-Grundriss: ${words.join('; ')}.`
}
