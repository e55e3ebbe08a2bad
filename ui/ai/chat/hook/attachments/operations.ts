import { withStop } from '@/common/async'
import { inWords } from '@/common/reasons'
import type { LinkProgress } from '@/host/bridge'
import { chipsForItem, type SavedItem } from '@/making/chat/saved'
import { globalToast } from '@/ui/shell/toast'
import { changeAttachment, changeRoom, isBesideField, roomOf } from '../room'
import { linkReason } from './linkReasons'
import { noteLook } from './looks'
import {
  type Attachments,
  type ChatAttachment,
  isReference,
  isTarget,
  newAttachment,
  type Slot,
  withMore,
} from './types'
import { prepareUpload } from './uploadCopy'

const CAME_LATE = (name: string) =>
  `„${name}“ kam nach der neueren Referenz an — als Ziel hinzugefügt (falls falsch: entfernen).`
/** A longer video is asked for twice: it takes long, and much room. */
const LONGEST_S = 3600

export interface LinkOptions {
  /** It may take as long as it likes. */
  isLongFine?: boolean
  signal?: AbortSignal
  /** Where the video belongs; the shown chat otherwise. */
  chatId?: string
}

export interface LinkAnswer {
  ok: boolean
  error?: string | null
  /** It would load if the user insisted. */
  isLong?: boolean
}

interface Held {
  chatId(): string
  /** Whether they will travel to the gateway. */
  areUploaded(): boolean
  /** Whether another computer will load links itself. */
  isForPc(): boolean
}

/** The videos beside a chat's field: how they get there, and what becomes of them. */
export function createAttachments({ chatId: shown, areUploaded, isForPc }: Held) {
  const get = (chatId = shown()) => roomOf(chatId).attachments
  const set = (attachments: Attachments, chatId = shown()) => changeRoom(chatId, { attachments })

  /** A reference that comes from a link may be late. */
  let references = 0

  function place(added: ChatAttachment, chatId = shown()) {
    const there = get(chatId)
    if (isReference(added)) return set(withMore([added], there), chatId)
    // Chosen twice, a file comes as another object.
    const keyOf = (file: File | null) => file && `${file.size} ${file.lastModified} ${file.name}`
    const isSame = ({ file, sourcePath: path }: ChatAttachment) =>
      (file !== null && keyOf(file) === keyOf(added.file)) || (path !== null && path === added.sourcePath)
    const known = there.findIndex((one) => isTarget(one) && isSame(one))
    set(known < 0 ? [...there, added] : there.with(known, added), chatId)
  }

  /** Finds out where the video lies, and how it looks. */
  async function lookAt({
    id,
    file,
    sourcePath,
    fileName,
    saved,
  }: ChatAttachment): Promise<Partial<ChatAttachment>> {
    try {
      const { describeVideoAt, referenceFilePath } = await import('@/making/generation')
      const place = sourcePath ?? (await referenceFilePath(file!))
      const { thumbnailUrl, sizeBytes } = await describeVideoAt(place, fileName)
      if (!saved && areUploaded()) prepareUpload(place, sizeBytes, () => isBesideField(id))
      return { sourcePath: place, thumbnailUrl, state: 'ready' }
    } catch (error) {
      return { state: 'error', errorMessage: inWords(error) || 'Video konnte nicht vorbereitet werden' }
    }
  }

  async function prepare(one: ChatAttachment) {
    changeAttachment(one.id, { state: 'optimizing', errorMessage: null })
    const look = lookAt(one).then((found) => {
      changeAttachment(one.id, found)
      return { ...one, ...found }
    })
    noteLook(one.id, look)
    await look
  }

  /** One that can't go along, which the line above the field may say. */
  const failedOne = (id: number) => get().find((one) => one.id === id && one.state === 'error')

  function attach(fields: Parameters<typeof newAttachment>[0], chatId = shown()) {
    const added = newAttachment(fields)
    place(added, chatId)
    return prepare(added)
  }

  return {
    attachReferenceVideo(file: File) {
      references++
      void attach({ slot: 'reference', file, fileName: file.name })
    },
    attachTargetVideo(files: readonly File[]) {
      for (const file of files) void attach({ slot: 'target', file, fileName: file.name })
    },
    async attachLink(
      slot: Slot,
      link: string,
      onProgress: (progress: LinkProgress) => void,
      { isLongFine = false, signal, chatId = shown() }: LinkOptions = {},
    ): Promise<LinkAnswer> {
      if (isForPc()) {
        const sourceUrl = link.trim()
        if (!/^https?:\/\//i.test(sourceUrl)) return { ok: false, error: 'Das ist kein Link.' }
        if (slot === 'reference') references++
        // The PC loads it itself.
        place(newAttachment({ slot, fileName: sourceUrl, sourceUrl, state: 'ready' }), chatId)
        return { ok: true }
      }
      const api = globalThis.desktopApi?.link
      if (!api) return { ok: false, error: 'Links laden geht nur in der Desktop-App.' }
      const jobId = crypto.randomUUID()
      const number = slot === 'reference' ? ++references : references
      const stop = api.onProgress((progress) => {
        if (progress.jobId === jobId) onProgress(progress)
      })
      // Films use both: the sheets of people, places and things are cut out of a reference.
      const options = { jobId, quality: 'best', ...(!isLongFine && { longestS: LONGEST_S }) } as const
      const load = () => api.download(link, options)
      const loaded = await withStop(signal, () => api.cancel(jobId), load).finally(stop)
      if (!loaded.success)
        return {
          ok: false,
          error: linkReason(loaded.error || 'Das Video konnte nicht geladen werden.'),
          isLong: loaded.lengthS !== undefined,
        }
      const isLate = slot === 'reference' && number < references
      if (isLate) globalToast.info(CAME_LATE(loaded.fileName))
      const { path: sourcePath, fileName } = loaded
      void attach({ slot: isLate ? 'target' : slot, sourcePath, fileName, sourceUrl: link.trim() }, chatId)
      return { ok: true }
    },
    /** Takes the place of what stands there, whole or not at all: a plan brings all of its videos. */
    async attachSaved(item: SavedItem): Promise<LinkAnswer> {
      const chips = chipsForItem(item)
      if (chips.length === 0) return { ok: false, error: 'Zu diesem Eintrag gibt es kein Video mehr.' }
      for (const { path, fileName } of chips)
        if (path && (await globalThis.desktopApi?.fs.exists(path))?.exists === false)
          return { ok: false, error: `Das Video „${fileName}“ ist nicht mehr lesbar.` }
      if (item.kind === 'editing_plan') set(get().filter(isReference))
      for (const { slot, path, fileName, thumbnail: thumbnailUrl, saved } of chips) {
        if (slot === 'reference') references++
        const fields = { slot, sourcePath: path, fileName, thumbnailUrl, saved }
        if (path) void attach(fields)
        else place(newAttachment({ ...fields, state: 'ready' }))
      }
      return { ok: true }
    },
    retryAttachment(id: number) {
      const failed = failedOne(id)
      if (!failed) return
      changeRoom(shown(), { error: null })
      void prepare(failed)
    },
    removeAttachment(id: number) {
      if (failedOne(id)) changeRoom(shown(), { error: null })
      set(get().filter((one) => one.id !== id))
    },
  }
}
