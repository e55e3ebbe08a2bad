import { without } from '@/common/basics'
import type { Picture } from '@/common/media'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from '../deps'
import { loadReferenceImage, saveReferenceImage } from '../manifest'
import type { AutoVideoManifest, SheetPicture } from '../records'
import { isPackView, type PackKey } from './views'

/** Somebody's, something's or a place's pictures by their view. */
export type ReferencePack = Partial<Record<PackKey, Picture>>

/** Which of somebody's pictures the next ones are drawn after: in that of a whole figure, the face is small. */
export const MODELS: readonly PackKey[] = ['master', 'faceFront']

type Ctl = Pick<StepControl<AutoVideoManifest>, 'state' | 'keep'>

export const isPackKey = (key: string): key is PackKey => key === 'sheet' || isPackView(key)

/** The drawn pictures of a run, in its own folder: they are no media of the project. */
export function createShelf({ fs, projectPath }: Pick<AutoDeps, 'fs' | 'projectPath'>, ctl: Ctl) {
  const packs = () => ctl.state().references.packs

  return {
    /** Which pictures of somebody are there. */
    async known(id: string): Promise<PackKey[]> {
      const entries = Object.entries(packs()[id] ?? {})
      const isThere = await Promise.all(
        entries.map(async ([, { path }]) => Boolean(path && (await fs?.exists(path).catch(() => false)))),
      )
      return entries.flatMap(([key], index) => (isThere[index] && isPackKey(key) ? [key] : []))
    },
    async packOf(id: string): Promise<ReferencePack> {
      const pack: ReferencePack = {}
      for (const [key, { path }] of Object.entries(packs()[id] ?? {})) {
        const picture = isPackKey(key) ? await loadReferenceImage(fs, path) : null
        if (picture) pack[key as PackKey] = picture
      }
      return pack
    },
    /** One that was made for the run itself. */
    async save(name: string, picture: Pick<Picture, 'base64' | 'mimeType'>): Promise<string | null> {
      const { runId } = ctl.state()
      return (await saveReferenceImage(fs, projectPath, runId, name, picture))?.path ?? null
    },
    async keep(id: string, views: ReferencePack, facts: Partial<SheetPicture> = {}): Promise<void> {
      const kept: Record<string, SheetPicture> = {}
      for (const [view, picture] of Object.entries(views)) {
        const path = await this.save(`${id}__${view}`, picture)
        if (path) kept[view] = { ...facts, path }
      }
      await ctl.keep(({ references }) => {
        const { packs, given } = references
        const before = packs[id]?.master
        const isGiven = kept.master && before && before.inherited !== 'review'
        return {
          references: {
            ...references,
            packs: { ...packs, [id]: { ...packs[id], ...kept } },
            ...(isGiven && { given: { ...given, [id]: before } }),
          },
        }
      })
    },
    /** The face that a film shows of somebody. */
    async give(id: string, picture: Picture): Promise<void> {
      const path = await this.save(`${id}__given`, picture)
      if (path)
        await ctl.keep(({ references }) => ({
          references: { ...references, given: { ...references.given, [id]: { path } } },
        }))
    },
    /** What the first sheet was drawn after. */
    givenOf: (id: string): Promise<Picture | null> =>
      loadReferenceImage(fs, ctl.state().references.given?.[id]?.path),
    /** What is drawn anew is drawn after the pictures that were there, unless these show something else. */
    async forget(ids: readonly string[], others: readonly string[] = []): Promise<void> {
      if (ids.length === 0) return
      const left = Object.entries(packs()).flatMap(([id, pack]) => {
        if (!ids.includes(id)) return [[id, pack]]
        const models = MODELS.flatMap((view) =>
          pack[view] ? [[view, { inherited: 'review', ...pack[view] }]] : [],
        )
        return models.length > 0 && !others.includes(id) ? [[id, Object.fromEntries(models)]] : []
      })
      await ctl.keep(({ references }) => ({
        references: {
          ...references,
          packs: Object.fromEntries(left),
          photos: without(references.photos, others),
          given: without(references.given, others),
        },
      }))
    },
  }
}

export type Shelf = ReturnType<typeof createShelf>
