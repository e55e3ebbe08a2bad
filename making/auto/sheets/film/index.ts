import { counted } from '@/common/basics'
import type { Picture } from '@/common/media'
import type { StepControl } from '@/making/runs'
import type { Entity } from '@/making/script'
import type { AutoDeps } from '../../deps'
import type { AutoVideoManifest } from '../../records'
import type { RoomView } from '../draw/sheets'
import type { FilmPictures } from '../drawSheets'
import { wantsSheets } from '../mode'
import type { Shelf } from '../shelf'
import { atSecond, type Film, openFilm, reasonAgainst } from './film'
import { readLook } from './look'
import { readFaces } from './people'
import { describeAfter, readPlaces } from './places'
import { pickRoomViews } from './rooms'
import { readThings } from './things'

/** Whether people, places and things can be taken from a reference film; told when they can't. */
export function hasFilm(run: AutoVideoManifest, deps: AutoDeps): boolean {
  const { reference } = run.brief
  // A picture lends its look in words.
  if (!reference || reference.kind === 'image') return false
  const reason = reasonAgainst(run, deps)
  if (reason)
    deps.tell({
      phase: 'warning',
      message: `Bilder aus der Vorlage: ${reason} — Orte, Look und Gesichter werden nach Worten gezeichnet.`,
    })
  return reason === null && !run.referenceStyle?.isOnlyLook
}

/** Each place from all sides that the film shows. */
async function readRooms(
  film: Film,
  places: readonly Entity[],
  times: Readonly<Record<string, number>>,
): Promise<Record<string, RoomView[]>> {
  const { story, deps, ctl } = film
  const rooms: Record<string, RoomView[]> = {}
  for (const place of places) {
    ctl.throwIfStopped()
    const views = await pickRoomViews({
      story,
      place,
      at: times[place.id],
      frameAt: (t) => film.frameAt(t, place.name, []),
      ask: deps.vision?.ask,
      throwIfStopped: ctl.throwIfStopped,
      onError: (error) =>
        deps.tell({
          phase: 'warning',
          message: `${place.name}: Ansichten nicht vom Bildmodell gewählt (${error}) — die leersten Bilder der Vorlage werden genommen.`,
        }),
    })
    if (views.length === 0) continue
    rooms[place.id] = views
    film.tell(
      `${place.name}: ${counted(views.length, 'Ansicht', 'Ansichten')} aus der Vorlage (bei ${views.map(({ t }) => atSecond(t)).join(', ')}).`,
    )
  }
  return rooms
}

/** Looks at a reference film for everybody, everything and every place that has no picture yet. */
export async function readFilm(
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
  shelf: Shelf,
): Promise<FilmPictures> {
  const film = openFilm(deps, ctl)
  if (!film) return {}
  const run = ctl.state()
  const isDrawn = new Set<string>()
  for (const { id } of run.storyboard!.entities) {
    const known = await shelf.known(id)
    if (known.includes('master') || known.includes('sheet')) isDrawn.add(id)
  }
  const missing = (kind: Entity['kind']) =>
    run.storyboard!.entities.filter((entity) => entity.kind === kind && !isDrawn.has(entity.id))
  /** Drawn for an earlier film, and not after the one that is followed now. */
  const isStranger = ({ id }: Entity) => {
    const { inherited, credit } = run.references.packs[id]?.master ?? {}
    return inherited === 'series' && !credit && !run.series?.referenceFaces?.[id]
  }
  const people = run.storyboard!.entities.filter(
    (entity) => entity.kind === 'character' && (!isDrawn.has(entity.id) || isStranger(entity)),
  )

  const notes: string[] = []
  const { room, looks: styleFrames } = await readLook(film, shelf, notes)
  if (run.referenceStyle?.isOnlyLook) return { styleFrames }
  const { looks: places, times } = await readPlaces(film, missing('environment'), room, notes)
  const things = await readThings(film, missing('object'), notes)
  const looks: Record<string, Picture[]> = { ...places, ...things }
  for (const entity of run.storyboard!.entities) {
    const [first] = looks[entity.id] ?? []
    if (first) await describeAfter(first, entity, film)
  }
  if (notes.length > 0)
    deps.tell({ phase: 'warning', message: `Orte aus der Vorlage — nicht verwendet: ${notes.join('; ')}.` })
  const { faces, faceViews } = await readFaces(film, people, shelf)
  const seen = missing('environment').filter(({ id }) => places[id])
  const roomFrames = wantsSheets(run, deps) ? await readRooms(film, seen, times) : {}
  return { styleFrames, looks, faces, faceViews, roomFrames }
}
