import { filterValues, messageOf } from '@/common/basics'
import { contentTypeOf, inNewPlace, toLocalMediaUrl } from '@/common/media'
import { type AssetRecord, computeTracksDuration, forgottenAssets } from '@/common/project'
import { orThrow } from '@/common/results'
import type { SavedProject } from '@/ui/editor/features'
import {
  type CloudCopy,
  cloudCopyOf,
  cloudUser,
  isOwnRevision,
  isRemovalPending,
  isTombstoned,
  nextRevision,
  registerProjectCompanion,
  rememberRevision,
  rememberSending,
  setCloudCopy,
  wasDeleted,
} from '@/ui/projects'
import { checkCloudBudget, recordCloudUse, refusalOf } from './budget'
import { type CloudAsset, type CloudProjectFacts, cloudApi, isOwnFile } from './cloudApi'
import { CLOUD_AWAY, cloudErrorText } from './inWords'
import { isSameContent, missingMedia, rememberUploaded, type UploadedFile, uploadedMedia } from './uploaded'

interface LocalFile extends CloudAsset {
  /** Where it lies by now: its project can be moved before its turn comes. */
  path: () => string
  extension: string
}

function localFile(project: Saved, asset: AssetRecord): LocalFile {
  const path = () => (asset.local_path ? `${project.projectPath}/${asset.local_path}` : asset.original_path)
  return {
    assetId: asset.uuid,
    contentHash: asset.checksum ?? '',
    remoteKey: '',
    sizeBytes: asset.size,
    mimeType: contentTypeOf(path()),
    originalName: asset.filename,
    path,
    extension: /\.([a-z0-9]+)$/i.exec(path())?.[1]?.toLowerCase() ?? 'bin',
  }
}

async function readFile(path: string): Promise<Blob | null> {
  const response = await fetch(toLocalMediaUrl(path)!).catch(() => null)
  return response?.ok ? response.blob() : null
}

const MEASURED_EVERY_MS = 10 * 60_000
let measuredAt = Number.NEGATIVE_INFINITY

/** Why there is no room for a file; other computers give room back without this one counting it. */
async function refusalOfRoom({ sizeBytes }: LocalFile): Promise<string | null> {
  const use = { uploadOps: 1, storedBytes: sizeBytes }
  if (!(await refusalOf(use))) return null
  if (Date.now() - measuredAt > MEASURED_EVERY_MS) {
    measuredAt = Date.now()
    await cloudApi.measureCloudStorage()
  }
  return checkCloudBudget(use)
}

/** Uploads a file whose content the store doesn't have; answers its place. */
async function uploadFile(projectId: string, file: LocalFile, former?: UploadedFile): Promise<string> {
  const refusal = await refusalOfRoom(file)
  if (refusal) throw new Error(refusal)
  const data = await readFile(file.path())
  if (!data) throw new Error('Die Datei ist nicht mehr zu lesen.')
  const answer = await cloudApi.uploadAsset(file.assetId, projectId, data, file.mimeType, file.extension)
  const { remoteKey } = orThrow(answer).data
  const replaced = former?.remoteKey === remoteKey ? former.sizeBytes : 0
  await recordCloudUse({ uploadOps: 1, storedBytes: data.size - replaced })
  return remoteKey
}

/** Until the new content is there, the cloud's copy goes on with what it has. */
const assetOf = (
  { path: _path, extension: _extension, ...asset }: LocalFile,
  uploaded: Record<string, UploadedFile>,
): CloudAsset => ({ ...asset, ...uploaded[asset.assetId] })

/** Files of the signed-in user that this computer has sent to the store; others delete there, too. */
const uploadedTo = (projectId: string): Record<string, UploadedFile> =>
  filterValues(uploadedMedia(projectId), ({ remoteKey }) => isOwnFile(remoteKey))

/** Another computer has saved the project since this one looked. */
class NewerThereError extends Error {
  readonly at: number
  constructor(at: number) {
    super('In der Cloud liegt ein neuerer Stand.')
    this.at = at
  }
}

/** The project was deleted while it was on its way. */
class DeletedError extends Error {
  constructor() {
    super('Die letzte Übertragung wurde unterbrochen.')
  }
}

function dataOf<Data>(answer: { success: true; data: Data } | { success: false; error: string }): Data {
  if (!answer.success) throw new Error(cloudErrorText(answer.error))
  return answer.data
}

/** The revision in the cloud; what is sent replaces what is there. */
async function expectOwn(projectId: string): Promise<number | undefined> {
  const there = dataOf(await cloudApi.stateOf(projectId))
  if (!there) return
  if (!isOwnRevision(projectId, there.revision)) throw new NewerThereError(there.updatedAt)
  // Its answer may have been lost, and the next one's too.
  rememberRevision(projectId, there.revision)
  return there.revision
}

function factsOf({
  tracks,
  canvasSettings,
  fps,
  editorExtensions,
}: SavedProject['timeline']): CloudProjectFacts {
  const { width, height } = canvasSettings ?? {}
  return {
    projectType: editorExtensions?.graphicDocument ? 'graphic' : 'video',
    durationSeconds: computeTracksDuration(tracks),
    ...(width && height && { resolution: `${width}x${height}` }),
    ...(fps && { fps }),
  }
}

type Saved = Omit<SavedProject, 'state' | 'takenAt'>
/** On its way to the cloud of whoever saved it. */
type Sent = Saved & { owner: string }

/** What the store has of a project that nothing names any more takes room that others need. */
async function clearStore(inStore: Set<string>, assets: readonly CloudAsset[]) {
  const named = new Set(assets.map(({ remoteKey }) => remoteKey))
  // Its next content comes to the same place.
  const ids = new Set(assets.map(({ assetId }) => assetId))
  const left = [...inStore].filter(
    (key) => !named.has(key) && !ids.has(key.slice(key.lastIndexOf('/') + 1).replace(/\.[^.]*$/, '')),
  )
  if (left.length === 0) return
  const answer = await cloudApi.removeMedia(left)
  if (answer.success) for (const key of left) inStore.delete(key)
}

async function syncOnce(project: Sent): Promise<void> {
  const { projectId, projectName, timeline } = project
  await deletions.get(projectId)
  // Without its answer the cloud's copy would lose its media.
  const listed = orThrow(await globalThis.desktopApi!.assetAPI.list(project.projectPath))
  const forgotten = new Set(forgottenAssets(listed.assets, timeline))
  const files = Object.values(listed.assets)
    .filter(({ uuid }) => !forgotten.has(uuid))
    .map((asset) => localFile(project, asset))
  const used = new Set(timeline.media?.map(({ id }) => id))
  const elsewhere = missingMedia(projectId).filter(
    ({ assetId }) => used.has(assetId) && !files.some((file) => file.assetId === assetId),
  )
  const goOn = () => {
    if (isTombstoned(projectId)) throw new DeletedError()
    if (cloudUser() !== project.owner) throw new Error('Inzwischen ist ein anderes Konto angemeldet.')
  }
  /** Answers whether the cloud's copy is of one piece. */
  const send = async (assets: CloudAsset[]): Promise<boolean> => {
    // Each time: while films are on their way, another computer can go on with the project.
    const there = await expectOwn(projectId)
    goOn()
    const revision = nextRevision(projectId, there)
    rememberSending(projectId, revision)
    const answer = await cloudApi.syncProject({
      projectId,
      revision,
      projectName,
      timelineJson: timeline as unknown as Record<string, unknown>,
      assets,
      facts: factsOf(timeline),
    })
    const sent = dataOf(answer)
    rememberRevision(projectId, sent.revision)
    return !sent.isMixed
  }
  let known = uploadedTo(projectId)
  const failures = new Map<string, string>()
  const sendFile = async (file: LocalFile): Promise<boolean> => {
    const { assetId, originalName, contentHash, sizeBytes } = file
    if (failures.has(assetId) || isSameContent(known[assetId], file)) return false
    goOn()
    try {
      const remoteKey = await uploadFile(projectId, file, known[assetId])
      known[assetId] = { remoteKey, contentHash, sizeBytes }
      rememberUploaded(projectId, assetId, known[assetId])
      return true
    } catch (error) {
      if (messageOf(error) === CLOUD_AWAY) throw error
      failures.set(assetId, `„${originalName}“ fehlt dort: ${messageOf(error)}`)
      return false
    }
  }
  goOn()
  for (let isWhole = false; !isWhole; ) {
    const assets = [...files.map((file) => assetOf(file, known)), ...elsewhere]
    isWhole = await send(assets)
    // Only now: whoever was deleting the project stops at what has been sent.
    const inStore = new Set(dataOf(await cloudApi.listMedia(projectId)))
    // Else what another computer has just added would go.
    if (isWhole) await clearStore(inStore, assets)
    known = filterValues(known, ({ remoteKey }) => inStore.has(remoteKey))
    // The cloud's copy has to say where they are.
    for (const file of files) if (await sendFile(file)) isWhole = false
  }
  const [first, ...others] = failures.values()
  if (first) throw new Error(others.length > 0 ? `${first} Weitere Medien fehlen: ${others.length}.` : first)
}

let running: Promise<void> | null = null
/** The project that is on its way, until it has arrived or failed. */
let current: { projectId: string; project: Sent; done: Promise<unknown> } | null = null
const waiting = new Map<string, Sent>()
const deletions = new Map<string, ReturnType<typeof cloudApi.deleteProject>>()

const AGAIN_AFTER_MS = 30_000
let again: ReturnType<typeof setTimeout>

async function work() {
  for (let [next] = waiting.values(); next; [next] = waiting.values()) {
    waiting.delete(next.projectId)
    const { projectId } = next
    const done = syncOnce(next).then(
      (): CloudCopy => ({ kind: 'current', at: Date.now() }),
      (error): CloudCopy | null => {
        // As long as the deletion can be taken back, it counts what the cloud lacks.
        if (error instanceof DeletedError && !isRemovalPending(projectId)) return null
        console.warn('[EditorLayout] Cloud sync skipped:', messageOf(error))
        if (error instanceof NewerThereError) return { kind: 'newer', at: error.at }
        return { kind: 'behind', reason: messageOf(error) }
      },
    )
    current = { projectId, project: next, done }
    const copy = await done
    current = null
    // A newer state has been saved meanwhile.
    if (waiting.has(projectId)) continue
    setCloudCopy(projectId, copy)
    if (copy?.kind !== 'behind' || copy.reason !== CLOUD_AWAY || held.has(projectId)) continue
    // Other computers would go on with an older state until somebody saves here again.
    waiting.set(projectId, next)
    clearTimeout(again)
    again = setTimeout(() => void (running ??= work()), AGAIN_AFTER_MS)
    break
  }
  running = null
}

registerProjectCompanion({
  onMoved(from, to) {
    for (const project of [current?.project, ...waiting.values()])
      if (project) project.projectPath = inNewPlace(project.projectPath, from, to)
  },
})

const held = new Set<string>()

/** For work that replaces the project by what is in the cloud: what is saved meanwhile must not replace that. */
export async function withoutSync<T>(projectId: string, work: () => Promise<T>): Promise<T> {
  held.add(projectId)
  waiting.delete(projectId)
  try {
    if (current?.projectId === projectId) await current.done
    return await work()
  } finally {
    held.delete(projectId)
  }
}

/** Brings a saved project and its new media to the cloud, the newest state of each project in turn. */
export async function syncSavedProject(project: Saved): Promise<void> {
  if (held.has(project.projectId)) return
  waiting.set(project.projectId, { ...project, owner: cloudUser() })
  // Whoever puts off the question of the newer state is not asked anew with each edit.
  if (cloudCopyOf(project.projectId)?.kind !== 'newer') setCloudCopy(project.projectId, { kind: 'sending' })
  running ??= work()
  return running
}

/** Deletes a project in the cloud, after what was on its way there; what others have saved since then lives on. */
export function deleteInCloud(projectId: string): ReturnType<typeof cloudApi.deleteProject> {
  const known = deletions.get(projectId)
  if (known) return known
  waiting.delete(projectId)
  const onItsWay = current?.projectId === projectId ? current.done : undefined
  const deletion = (async () => {
    await onItsWay
    return cloudApi.deleteProject(projectId, (revision) => wasDeleted(projectId, revision))
  })().finally(() => deletions.delete(projectId))
  deletions.set(projectId, deletion)
  return deletion
}
