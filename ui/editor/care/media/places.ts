import { filePathOf, toLocalMediaUrl, withSlashes } from '@/common/media'
import { type MediaItem, mediaItemOfAsset, neededMedia } from '@/common/project'
import { inWords } from '@/common/reasons'
import type { DesktopApi } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { forgetWaveform } from '@/ui/editor/waveforms'
import { listen } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

const pathOf = (item: MediaItem) => withSlashes(item.path || filePathOf(item.url))

/** With the separator: /p/Reise2 does not lie in /p/Reise. */
const isInside = (path: string, folder: string) =>
  withSlashes(path).startsWith(`${withSlashes(folder).replace(/\/+$/, '')}/`)

/** Media whose files the project folder does not hold. */
export const externalMedia = (media: readonly MediaItem[], folder: string | null) =>
  folder ? media.filter((item) => pathOf(item) && !isInside(pathOf(item), folder)) : [...media]

export const offlineMedia = (media: readonly MediaItem[]) =>
  media.filter(
    (item) => item.status === 'offline' || !(item.path || item.url || (item as { src?: string }).src),
  )

type Media = Pick<EditorContextValue, 'dispatch' | 'getState'>

/** Marks media whose files are gone, and those that are back; light copies that are gone are pending again. */
export async function checkFiles({ dispatch, getState }: Media) {
  const api = globalThis.desktopApi
  if (!api) return
  const isThere = async (path: string) => (await api.fs.exists(path).catch(() => ({ exists: true }))).exists
  await Promise.all(
    getState().media.map(async (item) => {
      const path = pathOf(item)
      if (!path.startsWith('/') && !/^[a-z]:\//i.test(path)) return
      const exists = await isThere(path)
      if (exists !== (item.status !== 'offline')) {
        const updates = { status: exists ? undefined : ('offline' as const) }
        dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId: item.id, updates } })
      }
      const { proxyPath } = item
      if (!proxyPath || !exists || (await isThere(proxyPath))) return
      const isSame = getState().media.find(({ id }) => id === item.id)?.proxyPath === proxyPath
      const payload = { assetId: item.id, proxyPath: null, proxyStatus: 'pending' as const }
      if (isSame) dispatch({ type: 'SET_ASSET_PROXY', payload })
    }),
  )
}

type Followed = Media & Pick<EditorContextValue, 'setShowRelinkMedia'>

/** Says at once what the film will lack, and offers to find it again. */
async function tellMissingFiles(editor: Followed, told: Set<string>) {
  await checkFiles(editor)
  const offline = neededMedia(editor.getState()).filter(({ status }) => status === 'offline')
  const missing = offline.filter(({ id }) => !told.has(id))
  told.clear()
  for (const { id } of offline) told.add(id)
  const [first] = missing
  if (!first) return
  const what = missing.length === 1 ? `Die Datei „${first.name}“ fehlt` : `${missing.length} Dateien fehlen`
  const action = {
    label: 'Neu verknüpfen',
    run: () => editor.setShowRelinkMedia(true),
    until: currentProject.get()?.signal,
  }
  globalToast.warning(`${what}.`, 12_000, action)
}

/** Files are moved and cleared up in other windows: whoever comes back from one learns of it. */
export function followFiles(editor: Followed): () => void {
  const told = new Set<string>()
  let isLooking = false
  const look = async () => {
    if (isLooking) return
    isLooking = true
    await tellMissingFiles(editor, told).finally(() => {
      isLooking = false
    })
  }
  void look()
  return listen(window, { focus: look })
}

/** Where other media are found that have moved along with one, such as all on a stick that has another name here. */
export async function movedAlong(
  { fs }: Pick<DesktopApi, 'fs'>,
  moved: MediaItem,
  newPath: string,
  others: readonly MediaItem[],
): Promise<Record<string, string>> {
  const [before, now] = [pathOf(moved).split('/'), withSlashes(newPath).split('/')]
  while (before.length > 1 && now.length > 1 && before.at(-1) === now.at(-1)) {
    before.pop()
    now.pop()
  }
  const [from, to] = [`${before.join('/')}/`, `${now.join('/')}/`]
  const found = others.map(async (item): Promise<[string, string][]> => {
    const path = pathOf(item)
    const there = to + path.slice(from.length)
    return path.startsWith(from) && (await fs.exists(there)).exists ? [[item.id, there]] : []
  })
  return Object.fromEntries((await Promise.all(found)).flat())
}

type Editor = Pick<EditorContextValue, 'dispatch' | 'view'>

/** Points a medium to another file and its facts, also for the next time that the project is opened. */
export async function relink(editor: Editor & Media, mediaId: string, chosenPath: string) {
  const { dispatch, getState, view } = editor
  const folder = view.get().currentProjectPath
  const point = (newPath: string) =>
    dispatch({ type: 'RELINK_MEDIA', payload: { mediaId, newPath, newUrl: toLocalMediaUrl(newPath)! } })
  if (!folder || !globalThis.desktopApi) return point(chosenPath)
  const answer = await globalThis.desktopApi.assetAPI.relink(folder, mediaId, chosenPath)
  const before = getState().media.find(({ id }) => id === mediaId)
  if (!answer.success)
    return globalToast.error(`„${before?.name ?? mediaId}“ bleibt ohne Datei: ${inWords(answer.error)}`)
  const item = mediaItemOfAsset(mediaId, answer.metadata, folder, before)
  point(item.path!)
  const { status: _, duration, ...facts } = item
  // Pictures last as long as people want.
  const updates = { ...facts, ...(item.type !== 'image' && { duration }) }
  dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId, updates } })
  forgetWaveform(mediaId)
}

export async function gather(api: DesktopApi, { dispatch }: Editor, folder: string, item: MediaItem) {
  const answer = await api.projectAPI.gatherMedium(folder, item.id, pathOf(item))
  if (!answer.success) throw new Error(answer.error)
  const newPath = `${withSlashes(folder)}/${answer.metadata.local_path}`
  dispatch({
    type: 'RELINK_MEDIA',
    payload: { mediaId: item.id, newPath, newUrl: toLocalMediaUrl(newPath)! },
  })
}

/** Where one fails, the others are done all the same; answers how many were, and why the rest was not. */
export async function doEach(
  items: readonly MediaItem[],
  work: (item: MediaItem) => Promise<void>,
  report: (percent: number, name: string) => void,
  signal: AbortSignal,
) {
  const left: string[] = []
  for (const [i, item] of items.entries()) {
    const name = item.title || item.name
    report(Math.round((i / items.length) * 100), name)
    await work(item).catch((error) => left.push(` „${name}“ wurde ausgelassen: ${inWords(error)}`))
    signal.throwIfAborted()
  }
  return { done: items.length - left.length, left: left.join('') }
}

/** The names of media that an archive lacks, since their files are gone. */
export async function missingMedia({ fs }: Pick<DesktopApi, 'fs'>, media: readonly MediaItem[]) {
  const areThere = await Promise.all(media.map((item) => fs.exists(pathOf(item))))
  return media.filter((_, i) => !areThere[i]!.exists).map((item) => item.title || item.name)
}

/** Has a light copy made; ends when it is there, or nobody wants to wait any longer. */
export function makeProxy(
  api: DesktopApi,
  folder: string,
  item: MediaItem,
  signal: AbortSignal,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const settle = (error?: string) => {
      for (const end of ends) end()
      signal.removeEventListener('abort', giveUp)
      if (error) reject(new Error(error))
      else resolve()
    }
    let jobId: string | undefined
    const giveUp = () => {
      if (jobId) void api.proxyAPI.cancel(jobId)
      settle('cancelled')
    }
    signal.addEventListener('abort', giveUp)
    const ends = [
      api.proxyAPI.onCompleted(({ assetUuid }) => assetUuid === item.id && settle()),
      api.proxyAPI.onFailed(({ assetUuid, error }) => assetUuid === item.id && settle(error)),
    ]
    api.proxyAPI.generate(folder, item.id, pathOf(item)).then(
      (answer) => {
        if (!answer.success) return settle(answer.error)
        jobId = answer.jobId
        if (signal.aborted) giveUp()
      },
      (error: Error) => settle(error.message),
    )
  })
}
