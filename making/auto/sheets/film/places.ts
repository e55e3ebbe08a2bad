import { counted } from '@/common/basics'
import type { Picture } from '@/common/media'
import { describeLook } from '@/making/lookup'
import { type Entity, referenceFrameForPlace, sceneFrameForPlaceName } from '@/making/script'
import { isAfterSameFilm } from '../../setup/series'
import { describeEntity } from '../known/photos'
import { atSecond, type Film } from './film'

const SEEN = 'As the reference shows it:'
const LONGEST = 900

/** Puts what a picture shows before what the script says of it. */
export async function describeAfter(picture: Picture, { id }: Entity, { deps, ctl }: Film): Promise<void> {
  const { name, descriptor } = ctl.state().storyboard!.entities.find((one) => one.id === id)!
  if (descriptor.startsWith(SEEN)) return
  const look = await describeLook(picture, { subject: name, ask: deps.vision?.ask ?? null }).catch(() => '')
  ctl.throwIfStopped()
  if (look) await describeEntity(ctl, id, `${SEEN} ${look} ${descriptor}`.trim().slice(0, LONGEST))
}

/**
 * How the film's places look there; the one with most scenes is its main room, unless an earlier episode has played
 * there.
 */
export async function readPlaces(
  film: Film,
  places: readonly Entity[],
  room: readonly Picture[],
  notes: string[],
) {
  const { story, ctl } = film
  const { scenes } = ctl.state().storyboard!
  const isLater = isAfterSameFilm(ctl.state())
  const count = ({ id }: Entity) => scenes.filter(({ environmentId }) => environmentId === id).length
  const looks: Record<string, Picture[]> = {}
  // When the film shows those that are not its main room.
  const times: Record<string, number> = {}
  for (const [index, place] of places.toSorted((a, b) => count(b) - count(a)).entries()) {
    if (index === 0 && room.length > 0 && !isLater) {
      looks[place.id] = [...room]
      continue
    }
    const at = (isLater ? sceneFrameForPlaceName : referenceFrameForPlace)(story, place)
    if (!at) {
      notes.push(`${place.name}: keine passende Stelle in der Vorlage`)
      continue
    }
    const picture = await film.frameAt(at.t, `${place.name} (bei ${atSecond(at.t)})`, notes)
    if (!picture) continue
    looks[place.id] = [picture]
    times[place.id] = at.t
  }
  const found = Object.keys(looks).length
  if (found > 0)
    film.tell(
      `${counted(found, 'Ort wird', 'Orte werden')} aus Bildern der Referenz gezeichnet (${counted(room.length, 'Ansicht', 'Ansichten')} des Hauptraums).`,
    )
  return { looks, times }
}
