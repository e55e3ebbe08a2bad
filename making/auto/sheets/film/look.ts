import { counted } from '@/common/basics'
import type { Picture } from '@/common/media'
import { pickLookFrames } from '@/making/script'
import { loadReferenceImage } from '../../manifest'
import type { FilmPicture } from '../../records'
import type { StyleFrame } from '../draw/options'
import type { Shelf } from '../shelf'
import { atSecond, type Film } from './film'

const MAIN_ROOM_TRIES = 6
const MAIN_ROOM_FRAMES = 2

/** Pictures of the film's main room, which most scenes take place in. */
async function mainRoom(film: Film, notes: string[]): Promise<{ t: number; picture: Picture }[]> {
  const found: { t: number; picture: Picture }[] = []
  for (const t of film.story.candidateTimes.slice(0, MAIN_ROOM_TRIES)) {
    if (found.length === MAIN_ROOM_FRAMES) break
    const picture = await film.frameAt(t, `Hauptraum bei ${atSecond(t)}`, notes, { isLit: true })
    if (picture) found.push({ t, picture })
  }
  return found
}

/** The pictures that give the new film its look; they are kept for the pictures of its shots. */
export async function readLook(film: Film, shelf: Shelf, notes: string[]) {
  const { deps, ctl, story } = film
  const known = ctl.state().references.film
  if (known) {
    const load = ({ path }: FilmPicture) => loadReferenceImage(deps.fs, path)
    const room = (await Promise.all(known.room.map(load))).filter((picture) => picture !== null)
    const looks = await Promise.all(
      known.looks.map(async (look) => {
        const picture = await load(look)
        return picture && { ...picture, role: look.role }
      }),
    )
    return { room, looks: looks.filter((look) => look !== null) }
  }

  const keep = async (name: string, picture: Picture, role: string, t: number): Promise<FilmPicture[]> => {
    const path = await shelf.save(name, picture)
    return path ? [{ path, role, t }] : []
  }
  const room = await mainRoom(film, notes)
  const kept: { looks: FilmPicture[]; room: FilmPicture[] } = { looks: [], room: [] }
  for (const [index, { t, picture }] of room.entries())
    kept.room.push(...(await keep(`film__room${index + 1}`, picture, 'wide', t)))

  const { styleMoments = [], styleBible } = ctl.state().referenceStyle ?? {}
  // A film with a look of its own takes none from there.
  const moments = styleBible === null ? [] : styleMoments.length > 0 ? styleMoments : pickLookFrames(story)
  const unused: string[] = []
  const looks: StyleFrame[] = []
  for (const [index, { t, role }] of moments.entries()) {
    const picture = await film.frameAt(t, `${role} bei ${atSecond(t)}`, unused, { isLit: true })
    if (!picture) continue
    looks.push({ ...picture, role })
    kept.looks.push(...(await keep(`film__look${index + 1}`, picture, role, t)))
  }
  if (looks.length > 0)
    film.tell(
      `${counted(looks.length, 'Bild', 'Bilder')} der Referenz ${looks.length === 1 ? 'gibt' : 'geben'} jedem Bild den Look vor (${looks.map(({ role }) => role).join(', ')}).`,
    )
  if (unused.length > 0)
    deps.tell({
      phase: 'warning',
      message: `Look-Bilder der Vorlage — nicht verwendet: ${unused.join('; ')}.`,
    })
  await ctl.keep(({ references }) => ({ references: { ...references, film: kept } }))
  return { room: room.map(({ picture }) => picture), looks }
}
