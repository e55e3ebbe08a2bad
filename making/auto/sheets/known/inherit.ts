import type { ProjectDetails } from '@/common/details'
import type { Entity } from '@/making/script'
import type { AutoDeps } from '../../deps'
import { loadReferenceImage } from '../../manifest'
import type { AutoVideoManifest } from '../../records'
import type { ReferencePack, Shelf } from '../shelf'
import { isPackView, type PackKey } from '../views'

interface Found {
  key: PackKey
  path: string
}

const keyOf = (name: string): PackKey => (name === 'sheet' || isPackView(name) ? (name as PackKey) : 'master')

const fromSeries = ({ series }: AutoVideoManifest, { id }: Entity): Found[] =>
  Object.entries(series?.packs[id] ?? {}).flatMap(([view, { path }]) =>
    path ? [{ key: keyOf(view), path }] : [],
  )

const MEMBERS = { character: 'characters', environment: 'places', object: 'objects' } as const
const plain = (name: string) => name.trim().toLowerCase()

/** Pictures that a folder of the user names for somebody: "anna__faceFront.png" shows a face, any other the whole. */
function fromFolder(details: ProjectDetails, folder: string, { kind, id, name }: Entity): Found[] {
  const entries: readonly { id: string; name: string; images: readonly string[] }[] = details[MEMBERS[kind]]
  const entry = entries.find((one) => one.id === id || plain(one.name) === plain(name))
  const separator = folder.includes('\\') ? '\\' : '/'
  return (entry?.images ?? []).map((image) => {
    const file = image.split(/[\\/]/).at(-1)!
    const view = /__([^_]+)\.[^.]+$/.exec(file)?.[1]
    return { key: view ? keyOf(view) : 'master', path: folder + separator + image }
  })
}

/** Takes over how everybody looked in earlier films. */
export async function inheritPictures(
  run: AutoVideoManifest,
  { fs, tell }: Pick<AutoDeps, 'fs' | 'tell'>,
  shelf: Shelf,
): Promise<void> {
  const { storyboard, details, brief, changedSheets = [] } = run
  const sources = [
    { from: 'series', found: (entity: Entity) => fromSeries(run, entity) },
    {
      from: 'folder',
      found: (entity: Entity) =>
        details && brief.projectFolder ? fromFolder(details, brief.projectFolder.path, entity) : [],
    },
  ]
  for (const { from, found } of sources) {
    let entities = 0
    for (const entity of storyboard!.entities) {
      // What the user wants to have drawn anew doesn't come back.
      if (changedSheets.includes(entity.id) || (await shelf.known(entity.id)).length > 0) continue
      const pack: ReferencePack = {}
      for (const { key, path } of found(entity)) {
        const picture = pack[key] ? null : await loadReferenceImage(fs, path)
        if (picture) pack[key] = picture
      }
      if (Object.keys(pack).length === 0) continue
      await shelf.keep(entity.id, pack, { inherited: from })
      entities++
    }
    if (entities > 0) tell({ phase: 'packs', status: 'inherited', entities, from })
  }
}
