/*
 * Finds photographs for the things in a storyboard and puts them on the shelf as master pictures,
 * so that later views have something real to follow. The first pass looks up entities marked as
 * real by name and checks that the article means the same thing. The second pass takes photos that
 * the run's research has already brought, and is left out when a film is followed. Both passes
 * skip whatever has a master or a sheet, so a repeated run doesn't search for those again, and a
 * photo from the first pass wins over one from the second.
 */
import { isRecord } from '@/common/basics'
import type { Picture } from '@/common/media'
import { lookupSubject } from '@/making/lookup'
import type { StepControl } from '@/making/runs'
import type { Entity } from '@/making/script'
import type { AutoDeps } from '../../deps'
import { loadReferenceImage } from '../../manifest'
import type { AutoVideoManifest, SheetPicture } from '../../records'
import { askJsonWith, runTransport } from '../../transport'
import type { Shelf } from '../shelf'

/**
 * The most characters that a descriptor may have once an encyclopedia text was put in front of it.
 */
const LONGEST = 600
/**
 * So many first characters are compared to tell whether a descriptor already begins with the
 * article's text.
 */
const SAME_START = 20

/**
 * Works on the state that `keep` hands over, and replaces one descriptor while all other entities
 * stay as they are.
 */
export const describeEntity = (ctl: StepControl<AutoVideoManifest>, id: string, descriptor: string) =>
  ctl.keep(({ storyboard }) => ({
    storyboard: {
      ...storyboard!,
      entities: storyboard!.entities.map((entity) => (entity.id === id ? { ...entity, descriptor } : entity)),
    },
  }))

const SAME_THING = `A film needs a picture of something. An encyclopedia was searched by its name alone, which may mean other things, too. Answer with JSON: {"same": true} when the article is about what the film means, {"same": false} when it is about something else.`

/** Names have several meanings: "Bremse" is a horsefly, and the brake of a car. */
async function isMeant(
  { name, descriptor }: Entity,
  { description }: { description: string },
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<boolean> {
  // Without a text on both sides there is nothing to compare, and the article is taken as meant.
  if (!description || !descriptor) return true
  const user = `THE FILM MEANS: ${name} — ${descriptor}\nTHE ARTICLE SAYS: ${description}`
  const answer = await askJsonWith(runTransport(deps, ctl))?.({ system: SAME_THING, user })
  // Only a clear {"same": false} rejects the article. No transport, or an answer that isn't an
  // object, lets it pass.
  return !isRecord(answer) || answer.same !== false
}

/** Photos of real things: every view is drawn after them, and compared with them. */
export async function findPhotos(
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
  shelf: Shelf,
  { hasFilm }: { hasFilm: boolean },
): Promise<void> {
  const { lookups, tell, fs } = deps
  // A sheet counts as well as a master: whoever has one has been drawn or found already.
  const hasMaster = async ({ id }: Entity) => {
    const known = await shelf.known(id)
    return known.includes('master') || known.includes('sheet')
  }

  // Saves a photo as a file, records its path in the run and puts it on the shelf. Without a path
  // nothing is recorded under `references.photos`, but the shelf still gets the picture.
  async function keepPhoto({ id }: Entity, picture: Picture, facts: Partial<SheetPicture>) {
    const path = await shelf.save(`${id}__photo`, picture)
    if (path)
      await ctl.keep(({ references }) => ({
        references: { ...references, photos: { ...references.photos, [id]: { ...facts, path } } },
      }))
    await shelf.keep(id, { master: picture }, facts)
  }

  for (const entity of ctl.state().storyboard!.entities) {
    // What was found under its name before was something else.
    const isOther = ctl.state().otherSheets?.includes(entity.id)
    // The cheap conditions come first, and the shelf is asked last. Places are left out: a lookup
    // is only for persons and objects.
    if (!lookups || !entity.real || entity.kind === 'environment' || isOther || (await hasMaster(entity)))
      continue
    ctl.throwIfStopped()
    const { fetchBytes } = lookups
    const { language } = ctl.state().brief
    // A failed lookup counts as nothing found, so one entity can't end the whole search. The catch
    // would hide a stop, too, which is why it is checked again below.
    const named = await lookupSubject(entity, { fetchBytes, language }).catch(() => null)
    const found = named && (await isMeant(entity, named, deps, ctl)) ? named : null
    ctl.throwIfStopped()
    if (found?.reference) {
      const { reference, source, url, credit } = found
      await keepPhoto(entity, reference, { source, url, credit })
      const message = `Foto von „${entity.name}" gefunden (${source}) — jede Ansicht wird davon gezeichnet.`
      tell({ phase: 'packs', status: 'photo', message })
    } else
      tell({
        phase: 'warning',
        message: `Kein Foto von „${entity.name}" gefunden — wird nach dem Namen gezeichnet.`,
      })
    // An article without a picture still helps: the warning above is told, and its description is
    // used all the same.
    const { description = '' } = found ?? {}
    const { descriptor } = entity
    // The article's text goes first, so the cut at 600 takes from the older descriptor. The check
    // on the first 20 characters keeps a second run from adding the same text again.
    if (description && !descriptor.startsWith(description.slice(0, SAME_START)))
      await describeEntity(ctl, entity.id, `${description} ${descriptor}`.trim().slice(0, LONGEST))
  }

  // Where a film is followed, things look as they do there.
  if (hasFilm) return
  // Read anew, because the first pass may have changed the descriptors and the references.
  const { storyboard, research = {} } = ctl.state()
  for (const entity of storyboard!.entities) {
    const { photo, source } = research[entity.id] ?? {}
    // Researched photos serve objects and places; characters never get theirs from here.
    if (!photo || entity.kind === 'character' || (await hasMaster(entity))) continue
    const picture = await loadReferenceImage(fs, photo)
    if (!picture) continue
    await keepPhoto(entity, picture, { source })
    const message = `Foto von „${entity.name}" recherchiert (${source}) — die Ansichten werden davon gezeichnet.`
    tell({ phase: 'packs', status: 'photo', message })
  }
}
