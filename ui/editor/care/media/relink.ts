import { createKeyedQueue } from '@/common/async'
import { generateId } from '@/common/basics'
import {
  actionWith,
  compositionWith,
  type EditOptions,
  type OpenProject,
  sameShownLater,
} from '@/common/editing'
import { filePathOf, toLocalMediaUrl, withSlashes } from '@/common/media'
import { type AssetRecord, clipsOfFilm, type MediaItem, mediaItemOfAsset, mediumOf } from '@/common/project'
import { inWords } from '@/common/reasons'
import { createStore, endingAll } from '@/common/store'
import { runsForwards } from '@/common/timeline'
import type { DesktopApi } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { endClipsWithFile, examine, formerFiles, pathOf, reversedAnew, whereItPlays } from '@/ui/editor/media'
import type { EditorContextValue } from '@/ui/editor/state'
import { forgetDrawn } from '@/ui/editor/waveforms'
import { globalToast } from '@/ui/shell/toast'

/** A medium that somebody wants to link again, though its file is there. */
export const linkedAgain = createStore<string | null>(null)

type Api = Pick<DesktopApi, 'assetAPI' | 'fs'>

/** Whether a place holds the very file that a medium was cut from. Older media know its size alone. */
export async function holdsFileOf({ assetAPI }: Api, { fileMark, size }: MediaItem, path: string) {
  // Elsewhere, films of one camera can have their time in common, too.
  const found = await assetAPI.look(path, fileMark && { ...fileMark, time: 0 })
  return found.success && (fileMark ? !found.isOther : found.mark.size === size)
}

/** Where other media are found that lie beside one, or have moved along, such as all on a stick that has another name here. */
export async function movedAlong(
  api: Api,
  moved: MediaItem,
  newPath: string,
  others: readonly MediaItem[],
): Promise<Record<string, string>> {
  const [before, now] = [pathOf(moved).split('/'), withSlashes(newPath).split('/')]
  while (before.length > 1 && now.length > 1 && before.at(-1)!.normalize() === now.at(-1)!.normalize()) {
    before.pop()
    now.pop()
  }
  const [from, to] = [`${before.join('/')}/`, `${now.join('/')}/`]
  const folder = withSlashes(newPath).replace(/[^/]*$/, '')
  const found = others.map(async (item): Promise<[string, string][]> => {
    const path = pathOf(item)
    // The project names its copies otherwise than the files that they were made of.
    const beside = [folder, item.name]
    const places = path.startsWith(from) ? [[to, path.slice(from.length)], beside] : [beside]
    // Some disks write "ü" as two signs.
    const written = places.flatMap(([place, name = '']) =>
      [name, name.normalize('NFC'), name.normalize('NFD')].map((form) => place + form),
    )
    // Cameras name the films of each week alike.
    for (const there of written)
      if ((await api.fs.exists(there)).exists && (await holdsFileOf(api, item, there)))
        return [[item.id, there]]
    return []
  })
  return Object.fromEntries((await Promise.all(found)).flat())
}

/** Has a medium be what its file says, also for the next time that the project is opened. */
function takeFacts(
  editor: EditorContextValue,
  folder: string,
  mediaId: string,
  record: AssetRecord,
  isSame: boolean,
  { interpretation, interpretedFrom, originalPath, metadata, isGrowing = false }: Partial<MediaItem> = {},
) {
  if (!isSame) editor.dispatch({ type: 'SET_MEDIA_GROWING', payload: { mediaId, isGrowing } })
  const known = editor.getState().media.find(({ id }) => id === mediaId)
  const item = mediaItemOfAsset(mediaId, record, folder, known)
  const { status: _, fileMark: __, ...facts } = item
  const updates = {
    ...facts,
    ...(!isSame && {
      // These were found out about the former file.
      conformedPath: undefined,
      conformStatus: undefined,
      isVFR: undefined,
      missingFrom: undefined,
      interpretation,
      interpretedFrom,
      originalPath,
      metadata: { ...item.metadata, vdm2: metadata?.vdm2 },
    }),
  }
  // The smaller copy of a large picture lies where that of the former one did.
  if (item.displayUrl) globalThis.zerquillWindow?.noteChange(filePathOf(item.displayUrl))
  editor.dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId, updates } })
  forgetDrawn(mediaId)
  if (!isSame) examine(globalThis.desktopApi!, editor, item, item.path!)
  return item
}

/** Clips that play a short working file of a medium play it itself: they would go on showing its old file. */
function playWhole(project: OpenProject, whole: MediaItem, step: EditOptions) {
  for (const clip of clipsOfFilm(project.state())) {
    const { source, excerptOf, excerptStartS = 0 } = mediumOf(clip, project.state().media) ?? {}
    if (source !== 'excerpt' || excerptOf !== whole.id || !runsForwards(clip)) continue
    const shown = sameShownLater(whole, clip, excerptStartS)
    compositionWith(project, clip.id).apply([actionWith('REPLACE_CLIP_SOURCE', shown)], step)
  }
}

/** A large file is read for a while: what was chosen, or gone back to, after it comes after it. */
const links = createKeyedQueue()

/** Points a medium to another file, or to what lies in its place now, with all that is made of that. */
export async function relink(
  editor: EditorContextValue,
  chosen: MediaItem,
  chosenPath: string,
  partOf = generateId('relink'),
) {
  const { apply, getState, view } = editor
  const mediaId = chosen.id
  const folder = view.get().currentProjectPath
  const step = { label: 'Medium neu verknüpfen', partOf }
  const point = (newPath: string, how = {}) => {
    const payload = { mediaId, newPath, newUrl: toLocalMediaUrl(newPath)!, ...how }
    apply([{ type: 'RELINK_MEDIA', payload }], step)
  }
  const api = globalThis.desktopApi
  if (!folder || !api) return point(chosenPath)
  const project = currentProject.get()!
  const { before, isSame, answer } = await links.enqueue(mediaId, async () => {
    const before = getState().media.find(({ id }) => id === mediaId) ?? chosen
    const isSame = await holdsFileOf(api, before, chosenPath)
    const wasOther = before.status === 'replaced'
    const answer = await api.assetAPI.relink(folder, mediaId, chosenPath, isSame, wasOther)
    return { before, isSame, answer }
  })
  if (currentProject.get() !== project) return
  const state = getState()
  if (!answer.success)
    return globalToast.error(`„${before.name}“ ist nicht neu verknüpft: ${inWords(answer.error)}`)
  const other = mediaItemOfAsset(mediaId, answer.metadata, folder, before)
  const path = other.path!
  if (!isSame) globalThis.zerquillWindow?.noteChange(path)
  formerFiles.set(mediaId, [{ path }, before, ...(formerFiles.get(mediaId) ?? [])])
  // The new file has its own pace and colours.
  const wasRead = !isSame && before.interpretedFrom
  const rate = wasRead && before.interpretation?.conformFrameRate
  if (!isSame) playWhole(project, before, step)
  point(path, { pace: rate ? (answer.metadata.fps || rate) / rate : 1, ...(!isSame && { other }) })
  if (wasRead)
    globalToast.info(
      `„${before.title || before.name}“ hat wieder Tempo und Farben der Datei selbst. „Interpret Footage“ ändert das.`,
    )
  const item = takeFacts(editor, folder, mediaId, answer.metadata, isSame)
  if (isSame) return
  // Whoever links what somebody else has linked before knows its size already.
  if (state.collaborationConnected && state.collaborators?.[1] && item.size !== before.size)
    globalToast.warning(`Die anderen sehen noch die alte Datei. Verknüpft „${before.name}“ auch dort neu.`)
  const file = { path, end: item.duration }
  const copies = await reversedAnew(getState(), item, file, folder)
  if (Object.keys(copies).length > 0)
    whereItPlays(editor, item, { type: 'REPLACE_MEDIA_FILE', payload: { mediaId, ...file, copies } })
  endClipsWithFile(editor, item, step)
  // It comes with the editor's panels, later than this.
  const { measureAnew } = await import('@/ui/editor/timeline')
  measureAnew(state, item, step, mediaId)
}

/** Undo and redo point media to files that they had before: the project's folder has to know that, too. */
export function followLinks(editor: EditorContextValue) {
  let { media } = editor.getState()
  const stop = editor.subscribe(() => {
    const now = editor.getState().media
    if (now === media) return
    media = now
    const folder = editor.view.get().currentProjectPath
    for (const [mediaId, places] of formerFiles) {
      const { path, name } = now.find(({ id }) => id === mediaId) ?? {}
      const former = places.find((file) => file.path === path)
      if (!folder || !former || former === places[0]) continue
      formerFiles.set(mediaId, [former, ...places.filter((other) => other !== former)])
      void links.enqueue(mediaId, async () => {
        const answer = await globalThis.desktopApi!.assetAPI.relink(folder, mediaId, path!, false)
        if (formerFiles.get(mediaId)?.[0] !== former) return
        if (answer.success) takeFacts(editor, folder, mediaId, answer.metadata, false, former)
        else
          globalToast.error(
            `„${name}“ hat beim nächsten Öffnen wieder die andere Datei: ${inWords(answer.error)}`,
          )
      })
    }
  })
  // A copy of the project names its media alike.
  return endingAll(stop, () => formerFiles.clear())
}
