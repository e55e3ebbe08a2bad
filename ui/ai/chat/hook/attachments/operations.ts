import { inWords } from '@/common/reasons'
import type { LinkProgress } from '@/host/bridge'
import { chipsForItem, type SavedItem } from '@/making/chat/saved'
import { globalToast } from '@/ui/shell/toast'
import { changeAttachment } from '../room'
import { linkReason } from './linkReasons'
import { noteLook } from './looks'
import type { Attachments, ChatAttachment, Slot } from './types'
import { prepareUpload } from './uploadCopy'

const NEEDS_DESKTOP = 'Links laden geht nur in der Desktop-App.'
const CAME_LATE = (name: string) =>
  `„${name}“ kam nach der neueren Referenz an — als Ziel hinzugefügt (falls falsch: entfernen).`
/** A longer video is asked for twice: it takes long, and much room. */
const LONGEST_S = 3600

export interface LinkOptions {
  /** It may take as long as it likes. */
  isLongFine?: boolean
  signal?: AbortSignal
}

export interface LinkAnswer {
  ok: boolean
  error?: string | null
  /** It would load if the user insisted. */
  isLong?: boolean
}

interface Held {
  get(): Attachments
  set(next: Attachments): void
  /** Whether they will travel to the gateway. */
  areUploaded(): boolean
  /** Whether another computer will load links itself. */
  isForPc(): boolean
}

let attachments = 0
const newAttachment = (
  fields: Partial<ChatAttachment> & Pick<ChatAttachment, 'fileName'>,
): ChatAttachment => ({
  id: ++attachments,
  file: null,
  path: null,
  thumbnailUrl: null,
  state: 'optimizing',
  errorMessage: null,
  ...fields,
})

/** The videos beside a chat's field: how they get there, and what becomes of them. */
export function createAttachments({ get, set, areUploaded, isForPc }: Held) {
  /** A reference that comes from a link may be late. */
  let references = 0

  function place(slot: Slot, added: ChatAttachment) {
    const { reference, targets } = get()
    if (slot === 'reference') return set({ reference: added, targets })
    const isSame = ({ file, path }: ChatAttachment) =>
      (file !== null && file === added.file) || (path !== null && path === added.path)
    const known = targets.findIndex(isSame)
    set({ reference, targets: known < 0 ? [...targets, added] : targets.with(known, added) })
  }

  const isHeld = (id: number) => [get().reference, ...get().targets].some((one) => one?.id === id)

  /** Finds out where the video lies, and how it looks. */
  async function lookAt({
    id,
    file,
    path,
    fileName,
    saved,
  }: ChatAttachment): Promise<Partial<ChatAttachment>> {
    try {
      const { describeVideoAt, referenceFilePath } = await import('@/making/generation')
      const place = path ?? (await referenceFilePath(file!))
      const { thumbnailUrl, sizeBytes } = await describeVideoAt(place, fileName)
      if (!saved && areUploaded()) prepareUpload(place, sizeBytes, () => isHeld(id))
      return { path: place, thumbnailUrl, state: 'ready' }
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

  function attach(slot: Slot, fields: Parameters<typeof newAttachment>[0]) {
    const added = newAttachment(fields)
    place(slot, added)
    return prepare(added)
  }

  const ofFile = (file: File) => ({ file, fileName: file.name })

  return {
    attachReferenceVideo(file: File) {
      references++
      void attach('reference', ofFile(file))
    },
    attachTargetVideo(files: readonly File[]) {
      for (const file of files) void attach('target', ofFile(file))
    },
    async attachLink(
      slot: Slot,
      link: string,
      onProgress: (progress: LinkProgress) => void,
      { isLongFine = false, signal }: LinkOptions = {},
    ): Promise<LinkAnswer> {
      if (isForPc()) {
        const sourceUrl = link.trim()
        if (!/^https?:\/\//i.test(sourceUrl)) return { ok: false, error: 'Das ist kein Link.' }
        if (slot === 'reference') references++
        // The PC loads it itself.
        place(slot, newAttachment({ fileName: sourceUrl, sourceUrl, state: 'ready' }))
        return { ok: true }
      }
      const api = globalThis.desktopApi?.link
      if (!api) return { ok: false, error: NEEDS_DESKTOP }
      const jobId = crypto.randomUUID()
      const number = slot === 'reference' ? ++references : references
      const stop = api.onProgress((progress) => {
        if (progress.jobId === jobId) onProgress(progress)
      })
      // A reference is only looked at.
      const quality = slot === 'reference' ? 'analysis' : 'best'
      const cancel = () => void api.cancel(jobId)
      signal?.addEventListener('abort', cancel)
      const loaded = await api
        .download(link, { jobId, quality, ...(!isLongFine && { longestS: LONGEST_S }) })
        .finally(() => {
          stop()
          signal?.removeEventListener('abort', cancel)
        })
      if (!loaded.success)
        return {
          ok: false,
          error: linkReason(loaded.error || 'Das Video konnte nicht geladen werden.'),
          isLong: loaded.lengthS !== undefined,
        }
      const isLate = slot === 'reference' && number < references
      if (isLate) globalToast.info(CAME_LATE(loaded.fileName))
      const { path, fileName } = loaded
      await attach(isLate ? 'target' : slot, { path, fileName, sourceUrl: link.trim() })
      return { ok: true }
    },
    /** Takes the place of what stands there: a plan brings all of its videos. */
    attachSaved(item: SavedItem): LinkAnswer {
      const chips = chipsForItem(item)
      if (chips.length === 0) return { ok: false, error: 'Zu diesem Eintrag gibt es kein Video mehr.' }
      if (item.kind === 'editing_plan') set({ ...get(), targets: [] })
      for (const { slot, path, fileName, thumbnail: thumbnailUrl, saved } of chips) {
        if (slot === 'reference') references++
        const fields = { path, fileName, thumbnailUrl, saved }
        if (path) void attach(slot, fields)
        else place(slot, newAttachment({ ...fields, state: 'ready' }))
      }
      return { ok: true }
    },
    retryAttachment(id: number) {
      const { reference, targets } = get()
      const failed = [reference, ...targets].find((one) => one?.id === id && one.state === 'error')
      if (failed) void prepare(failed)
    },
    removeAttachment(id: number) {
      const { reference, targets } = get()
      set({
        reference: reference?.id === id ? null : reference,
        targets: targets.filter((one) => one.id !== id),
      })
    },
  }
}

export type AttachmentOperations = ReturnType<typeof createAttachments>
