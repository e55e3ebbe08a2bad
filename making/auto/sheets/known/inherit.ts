import { type Entity, isDrawnLook, knownOf } from '@/making/script'
import type { AutoDeps } from '../../deps'
import { loadReferenceImage } from '../../manifest'
import type { AutoVideoManifest } from '../../records'
import { isPackKey, MODELS, type ReferencePack, type Shelf } from '../shelf'
import type { PackKey } from '../views'

interface Found {
  key: PackKey
  path: string
  /** Of the film that it was drawn for, where that is known. */
  look?: string
}

const keyOf = (name: string): PackKey => (isPackKey(name) ? name : 'master')

const fromSeries = ({ series }: AutoVideoManifest, { id }: Entity): Found[] =>
  Object.entries(series?.packs[id] ?? {}).flatMap(([view, { path }]) =>
    path ? [{ key: keyOf(view), path, look: series?.styleBible?.look }] : [],
  )

const inFolder = ({ details, storyboard }: AutoVideoManifest, entity: Entity) =>
  knownOf(details, entity, storyboard!.entities)

/** "anna-1f3a5c7e__faceFront.png": whose pictures came together, and the view that it shows. */
export function readName(image: string) {
  const [, of, view = ''] = /([^\\/]+)__([^_\\/]+)\.[^.]+$/.exec(image) ?? []
  // Earlier versions named the pictures that a user adds one by one.
  const isOfMany = of && (isPackKey(view) || /^\d+$/.test(view))
  return { image, of: isOfMany ? of : image, key: keyOf(view) }
}

/** The newest picture that a folder has of each view. What is older than the newest main picture may show another look. */
function fromFolder(run: AutoVideoManifest, entity: Entity): Found[] {
  const folder = run.brief.projectFolder?.path ?? ''
  const separator = folder.includes('\\') ? '\\' : '/'
  const images = (inFolder(run, entity)?.images ?? []).map(readName).toReversed()
  const found: Found[] = []
  for (const name of new Set(images.map(({ of }) => of))) {
    const together = images.filter(({ of }) => of === name)
    const film = run.details?.episodes.find(({ runId }) => runId && name.endsWith(runId.slice(-8)))
    const look = film && (film.look || run.series?.styleBible?.look)
    const fresh = together.filter(({ key }) => !found.some((newer) => newer.key === key))
    found.push(...fresh.map(({ image, key }) => ({ key, path: folder + separator + image, look })))
    if (together.some(({ key }) => key === 'master')) break
  }
  return found
}

/** Takes over how everybody looked in earlier films. */
export async function inheritPictures(
  run: AutoVideoManifest,
  { fs, tell }: Pick<AutoDeps, 'fs' | 'tell'>,
  shelf: Shelf,
): Promise<void> {
  const { storyboard, changedSheets = [] } = run
  const { look: now } = storyboard!.styleBible
  const isOther = (look?: string) => Boolean(look && now) && isDrawnLook(look!) !== isDrawnLook(now)
  const sources = [
    { from: 'folder', found: (entity: Entity) => fromFolder(run, entity) },
    // What the user has taken out of the folder doesn't come back.
    { from: 'series', found: (entity: Entity) => (inFolder(run, entity) ? [] : fromSeries(run, entity)) },
  ]
  for (const { from, found } of sources) {
    let entities = 0
    for (const entity of storyboard!.entities) {
      // What the user wants to have drawn anew doesn't come back.
      if (changedSheets.includes(entity.id) || (await shelf.known(entity.id)).length > 0) continue
      const pack: ReferencePack = {}
      for (const { key, path, look } of found(entity)) {
        // Their face stays; all else is drawn as it is now.
        if ((entity.change || isOther(look)) && (entity.kind !== 'character' || !MODELS.includes(key)))
          continue
        const picture = await loadReferenceImage(fs, path)
        // Of several photos that somebody has added at once the largest shows most.
        if (picture && picture.base64.length > (pack[key]?.base64.length ?? 0)) pack[key] = picture
      }
      if (Object.keys(pack).length === 0) continue
      await shelf.keep(entity.id, pack, { inherited: from })
      entities++
    }
    if (entities > 0) tell({ phase: 'packs', status: 'inherited', entities, from })
  }
}
