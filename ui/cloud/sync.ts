import { messageOf } from '@/common/basics'
import { contentTypeOf, toLocalMediaUrl } from '@/common/media'
import { type AssetRecord, computeTracksDuration } from '@/common/project'
import type { SavedProject } from '@/ui/editor/features'
import { type CloudCopy, setCloudCopy } from '@/ui/projects'
import { checkCloudBudget, recordCloudUse } from './budget'
import { type CloudAsset, type CloudProjectFacts, cloudApi, isOwnFile } from './cloudApi'
import { CLOUD_AWAY, cloudErrorText } from './inWords'
import { rememberRevision, seenRevision } from './revisions'
import { isSameContent, missingMedia, rememberUploaded, type UploadedFile, uploadedMedia } from './uploaded'

interface LocalFile extends CloudAsset {
  path: string
  extension: string
}

function localFile(projectPath: string, asset: AssetRecord): LocalFile {
  const path = asset.local_path ? `${projectPath}/${asset.local_path}` : asset.original_path
  return {
    assetId: asset.uuid,
    contentHash: asset.checksum ?? '',
    remoteKey: '',
    sizeBytes: asset.size,
    mimeType: contentTypeOf(path),
    originalName: asset.filename,
    path,
    extension: /\.([a-z0-9]+)$/i.exec(path)?.[1]?.toLowerCase() ?? 'bin',
  }
}

async function readFile(path: string): Promise<Blob | null> {
  const response = await fetch(toLocalMediaUrl(path)!).catch(() => null)
  return response?.ok ? response.blob() : null
}

/** Uploads a file whose content the store doesn't have; answers its place. */
async function uploadFile(projectId: string, file: LocalFile, former?: UploadedFile): Promise<string> {
  const refusal = await checkCloudBudget({ uploadOps: 1, storedBytes: file.sizeBytes })
  if (refusal) throw new Error(refusal)
  const data = await readFile(file.path)
  if (!data) throw new Error('Die Datei ist nicht mehr zu lesen.')
  const answer = await cloudApi.uploadAsset(file.assetId, projectId, data, file.mimeType, file.extension)
  if (!answer.success) throw new Error(answer.error)
  const { remoteKey } = answer.data
  const replaced = former?.remoteKey === remoteKey ? former.sizeBytes : 0
  await recordCloudUse({ uploadOps: 1, storedBytes: data.size - replaced })
  return remoteKey
}

/** Until the new content is there, the cloud's copy goes on with what it has. */
const assetOf = (
  { path: _path, extension: _extension, ...asset }: LocalFile,
  uploaded: Record<string, UploadedFile>,
): CloudAsset => ({ ...asset, ...uploaded[asset.assetId] })

/** What lies in the store of whoever is signed in. */
const uploadedByUser = (projectId: string): Record<string, UploadedFile> =>
  Object.fromEntries(
    Object.entries(uploadedMedia(projectId)).filter(([, { remoteKey }]) => isOwnFile(remoteKey)),
  )

/** Another computer has saved the project since this one looked. */
class NewerThereError extends Error {
  readonly at: number
  constructor(at: number) {
    super('In der Cloud liegt ein neuerer Stand.')
    this.at = at
  }
}

/** What is sent replaces what is there. */
async function expectSeen(projectId: string) {
  const there = await cloudApi.stateOf(projectId)
  if (!there.success) throw new Error(cloudErrorText(there.error))
  if (there.data && there.data.revision > (seenRevision(projectId) ?? 0))
    throw new NewerThereError(there.data.updatedAt)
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

async function syncOnce({ projectPath, projectId, projectName, timeline }: Saved): Promise<void> {
  const listed = await globalThis.desktopApi!.assetAPI.list(projectPath)
  // Without this the cloud's copy would lose its media.
  if (!listed.success) throw new Error(listed.error)
  const files = Object.values(listed.assets)
    .filter(({ removed }) => !removed)
    .map((asset) => localFile(projectPath, asset))
  const used = new Set(timeline.media?.map(({ id }) => id))
  const elsewhere = missingMedia(projectId).filter(({ assetId }) => used.has(assetId))
  await expectSeen(projectId)
  const send = async () => {
    const uploaded = uploadedByUser(projectId)
    const answer = await cloudApi.syncProject({
      projectId,
      projectName,
      timelineJson: timeline as unknown as Record<string, unknown>,
      assets: [...files.map((file) => assetOf(file, uploaded)), ...elsewhere],
      facts: factsOf(timeline),
    })
    if (!answer.success) throw new Error(cloudErrorText(answer.error))
    rememberRevision(projectId, answer.data.revision)
  }
  await send()
  const failures: string[] = []
  let isNew = false
  const known = uploadedByUser(projectId)
  for (const file of files) {
    const former = known[file.assetId]
    if (isSameContent(former, file)) continue
    try {
      const remoteKey = await uploadFile(projectId, file, former)
      rememberUploaded(projectId, file.assetId, { ...file, remoteKey })
      isNew = true
    } catch (error) {
      if (messageOf(error) === CLOUD_AWAY) throw error
      failures.push(`„${file.originalName}“ fehlt dort: ${messageOf(error)}`)
    }
  }
  // Only now does the cloud's copy say where its media are.
  if (isNew) await send()
  const [first, ...others] = failures
  if (first) throw new Error(others.length > 0 ? `${first} Weitere Medien fehlen: ${others.length}.` : first)
}

let running: Promise<void> | null = null
const waiting = new Map<string, Saved>()

async function work() {
  for (let [next] = waiting.values(); next; [next] = waiting.values()) {
    waiting.delete(next.projectId)
    const { projectId } = next
    const copy = await syncOnce(next).then(
      (): CloudCopy => ({ kind: 'current', at: Date.now() }),
      (error): CloudCopy => {
        console.warn('[EditorLayout] Cloud sync skipped:', messageOf(error))
        if (error instanceof NewerThereError) return { kind: 'newer', at: error.at }
        return { kind: 'behind', reason: messageOf(error) }
      },
    )
    // A newer state has been saved meanwhile.
    if (!waiting.has(projectId)) setCloudCopy(projectId, copy)
  }
  running = null
}

/** Brings a saved project and its new media to the cloud, the newest state of each project in turn. */
export function syncSavedProject(project: Saved): Promise<void> {
  waiting.set(project.projectId, project)
  setCloudCopy(project.projectId, { kind: 'sending' })
  running ??= work()
  return running
}
