import type { Picture } from '@/common/media'
import { cameraSetupsOf, type Entity, findReferencePerson } from '@/making/script'
import type { Shelf } from '../shelf'
import { atSecond, type Film } from './film'

/** No engine looks at more pictures of somebody. */
const MOST_VIEWS = 12

/** Who plays somebody in the reference film lends them the face. */
export async function readFaces(film: Film, people: readonly Entity[], shelf: Shelf) {
  const { story, deps, ctl, size } = film
  const faces: Record<string, Picture> = {}
  // More pictures of the same people.
  const faceViews: Record<string, Picture[]> = {}
  const pairs: string[] = []
  const notes: string[] = []
  const setups = cameraSetupsOf(story).filter(({ kind }) => kind === 'single')

  for (const { id, name, figure } of people) {
    const person = figure ? findReferencePerson(story.people, figure) : null
    if (!person) {
      notes.push(
        figure
          ? `${name}: „${figure}“ gibt es in der Vorlage nicht`
          : `${name}: spielt keine Person der Vorlage`,
      )
      continue
    }
    const who = person.name || person.label
    const { view } = person
    if (!view) {
      notes.push(`${name} (${who}): die Analyse hat kein Gesicht von ${who}`)
      continue
    }
    const face = await film.frameAt(view.t, `${name} (${who}, bei ${atSecond(view.t)})`, notes, {
      box: view.box,
    })
    if (!face) continue
    faces[id] = face
    await shelf.forget([id], [id])
    await shelf.give(id, face)

    const moments = setups
      .filter(({ labels }) => labels[0] === person.label)
      .flatMap(({ moments: all }) => all)
    const once = [...new Map(moments.map((moment) => [moment.start, moment])).values()]
    const views: Picture[] = []
    for (const { t } of once.slice(0, MOST_VIEWS)) {
      const picture = await film.frameAt(t, '', [], { fit: size })
      if (!picture) continue
      views.push(picture)
      await shelf.save(`${id}__real${views.length}`, picture)
    }
    if (views.length > 0) faceViews[id] = views
    const more =
      views.length > 0 ? ` (+${views.length} echte ${views.length === 1 ? 'Ansicht' : 'Ansichten'})` : ''
    pairs.push(`${name} ← ${who}${more}`)
  }
  if (pairs.length > 0) film.tell(`Gesicht aus der Vorlage: ${pairs.join(', ')}.`)
  if (notes.length > 0)
    deps.tell({
      phase: 'warning',
      message: `Gesicht NICHT aus der Vorlage (nach Worten gezeichnet): ${notes.join('; ')}.`,
    })
  const known = ctl.state().referenceFaces ?? []
  await ctl.keep({ referenceFaces: [...new Set([...known, ...Object.keys(faces)])] })
  return { faces, faceViews }
}
