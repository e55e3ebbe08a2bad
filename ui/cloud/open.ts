import { messageOf } from '@/common/basics'
import { toLocalMediaUrl } from '@/common/media'
import { takenNames, uniqueProjectName } from '@/common/names'
import type { MediaItem, TimelineFile, TimelineState } from '@/common/project'
import type { Failure } from '@/common/results'
import { desktop } from '@/host/bridge'
import { checkCloudBudget, recordCloudUse } from './budget'
import { type CloudAsset, type CloudProjectManifest, cloudApi, cloudFileUrl } from './cloudApi'
import { CLOUD_LACKS_IT } from './inWords'
import { rememberMissing, rememberUploaded } from './uploaded'

type OpenAnswer = { success: true; projectPath: string; missing: string[] } | Failure

/** Replaces whole texts wherever they stand: ids, paths and addresses of media. */
function replaceTexts<Value>(value: Value, replacements: ReadonlyMap<string, string>): Value {
  if (typeof value === 'string') return (replacements.get(value) ?? value) as Value
  if (Array.isArray(value)) return value.map((entry) => replaceTexts(entry, replacements)) as Value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, inner]) => [key, replaceTexts(inner, replacements)]),
  ) as Value
}

interface LocalCopy {
  uuid: string
  path: string
}

/** No later try would bring such a file. */
const LASTING = /exceeds|HTTP 4\d\d/

/**
 * Loads one medium into the new project; null when the cloud doesn't have it. Without a connection the whole project
 * waits: half of it would look like all there is.
 */
async function loadAsset(
  projectPath: string,
  projectId: string,
  asset: CloudAsset,
): Promise<LocalCopy | null> {
  if (!asset.remoteKey) return null
  const refusal = await checkCloudBudget({ downloadBytes: asset.sizeBytes })
  if (refusal) throw new Error(refusal)
  const address = await cloudFileUrl(asset.remoteKey)
  if (!address.success) {
    if (address.error === CLOUD_LACKS_IT) return null
    throw new Error(address.error)
  }
  const { download, assetAPI } = desktop()
  const extension = /\.[a-z0-9]+$/i.exec(asset.remoteKey)?.[0] ?? ''
  const name = `${crypto.randomUUID()}${extension}`
  const loaded = await download.urlToFile(address.data, `${projectPath}/assets/media/${name}`, projectPath)
  if (!loaded.success) {
    if (LASTING.test(loaded.error)) return null
    throw new Error(loaded.error)
  }
  await recordCloudUse({ downloadBytes: loaded.size })
  const imported = await assetAPI.import(projectPath, loaded.path, 'link')
  if (!imported.success) return null
  const { uuid, metadata } = imported
  // What has just come from there need not be sent back.
  rememberUploaded(projectId, uuid, {
    remoteKey: asset.remoteKey,
    contentHash: metadata.checksum ?? '',
    sizeBytes: metadata.size,
  })
  return { uuid, path: loaded.path }
}

function replacementsFor(
  item: MediaItem | undefined,
  asset: CloudAsset,
  copy: LocalCopy,
): [string, string][] {
  const texts: [string | null | undefined, string][] = [
    [asset.assetId, copy.uuid],
    [item?.id, copy.uuid],
    [item?.path, copy.path],
    [item?.url, toLocalMediaUrl(copy.path)!],
  ]
  return texts.filter((entry): entry is [string, string] => Boolean(entry[0]))
}

async function fill(projectPath: string, manifest: CloudProjectManifest): Promise<string[]> {
  const timeline = manifest.timelineJson as unknown as TimelineState
  const missing: CloudAsset[] = []
  const replacements = new Map<string, string>()
  for (const asset of manifest.assets) {
    const copy = await loadAsset(projectPath, manifest.projectId, asset)
    if (!copy) {
      missing.push(asset)
      continue
    }
    const item = timeline.media?.find(({ id }) => id === asset.assetId)
    for (const [from, to] of replacementsFor(item, asset, copy)) replacements.set(from, to)
  }
  const saved = await desktop().timelineAPI.save(projectPath, replaceTexts(timeline, replacements), false)
  if (!saved.success) throw new Error(saved.error)
  // Whoever opens it next still hears of them.
  rememberMissing(manifest.projectId, missing)
  return missing.map(({ originalName }) => originalName)
}

/** Makes a project of this computer out of one that only the cloud has; both keep one identity. */
export async function openCloudProject(projectId: string): Promise<OpenAnswer> {
  const found = await cloudApi.getProject(projectId)
  if (!found.success) return found
  const { manifest } = found.data
  const timeline = manifest.timelineJson as unknown as Partial<TimelineFile>
  const { projectAPI } = desktop()
  const folderName = (manifest.projectName || 'Cloud-Projekt').replace(/[<>:"/\\|?*]+/g, '-')
  const name = uniqueProjectName(folderName, takenNames(await projectAPI.listAll()))
  const { width, height } = timeline.canvasSettings ?? {}
  const created = await projectAPI.create(name, {
    projectId,
    fps: timeline.fps ?? undefined,
    // The type decides which editor opens it.
    projectType: timeline.editorExtensions?.graphicDocument ? 'graphic' : 'video',
    ...(width && height && { resolution: { width, height } }),
  })
  if (!created.success) return created
  try {
    return {
      success: true,
      projectPath: created.projectPath,
      missing: await fill(created.projectPath, manifest),
    }
  } catch (error) {
    // Half a project would look like the whole one.
    await projectAPI.delete(created.projectPath, { projectId, force: true }).catch(() => {})
    return { success: false, error: messageOf(error) }
  }
}
