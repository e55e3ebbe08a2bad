import { contentTypeOf, toLocalMediaUrl } from '@/common/media'
import type { AssetRecord } from '@/common/project'
import type { SavedProject } from '@/ui/editor/features'
import { checkCloudBudget, recordCloudUse } from './budget'
import { type CloudAsset, cloudApi } from './cloudApi'
import { isSameContent, rememberUploaded, type UploadedFile, uploadedMedia } from './uploaded'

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

/** Uploads a file whose content the store doesn't have; answers its place, or null when that has to wait. */
async function uploadFile(projectId: string, file: LocalFile, former?: UploadedFile): Promise<string | null> {
  if (await checkCloudBudget({ uploadOps: 1, storedBytes: file.sizeBytes })) return null
  const data = await readFile(file.path)
  if (!data) return null
  const answer = await cloudApi.uploadAsset(file.assetId, projectId, data, file.mimeType, file.extension)
  if (!answer.success) {
    console.warn('[CloudSync] Upload failed:', file.originalName, answer.error)
    return null
  }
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

async function syncOnce({ projectPath, projectId, projectName, timeline }: SavedProject): Promise<void> {
  const listed = await globalThis.desktopApi!.assetAPI.list(projectPath)
  // Without this the cloud's copy would lose its media.
  if (!listed.success) throw new Error(listed.error)
  const files = Object.values(listed.assets)
    .filter(({ removed }) => !removed)
    .map((asset) => localFile(projectPath, asset))
  const send = async () => {
    const uploaded = uploadedMedia(projectId)
    const answer = await cloudApi.syncProject({
      projectId,
      projectName,
      timelineJson: timeline as unknown as Record<string, unknown>,
      assets: files.map((file) => assetOf(file, uploaded)),
    })
    if (!answer.success) throw new Error(answer.error)
  }
  await send()
  let isNew = false
  const known = uploadedMedia(projectId)
  for (const file of files) {
    const former = known[file.assetId]
    if (isSameContent(former, file)) continue
    const remoteKey = await uploadFile(projectId, file, former)
    if (!remoteKey) continue
    rememberUploaded(projectId, file.assetId, { ...file, remoteKey })
    isNew = true
  }
  // Only now does the cloud's copy say where its media are.
  if (isNew) await send()
}

let running: Promise<void> | null = null
const waiting = new Map<string, SavedProject>()

async function work() {
  for (let [next] = waiting.values(); next; [next] = waiting.values()) {
    waiting.delete(next.projectId)
    await syncOnce(next).catch((error) =>
      console.warn('[EditorLayout] Cloud sync skipped:', error instanceof Error ? error.message : error),
    )
  }
  running = null
}

/** Brings a saved project and its new media to the cloud, the newest state of each project in turn. */
export function syncSavedProject(project: SavedProject): Promise<void> {
  waiting.set(project.projectId, project)
  running ??= work()
  return running
}
