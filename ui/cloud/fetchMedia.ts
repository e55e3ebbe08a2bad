import { lookUp } from '@/common/basics'
import { filePathOf, toLocalMediaUrl, withSlashes, withTexts } from '@/common/media'
import { type MediaItem, migrated, refusalOf, type TimelineState } from '@/common/project'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { checkCloudBudget, recordCloudUse } from './budget'
import { type CloudAsset, type CloudProjectManifest, cloudFileUrl } from './cloudApi'
import { CLOUD_LACKS_IT } from './inWords'
import { rememberMissing, rememberUploaded, type UploadedFile, uploadedMedia } from './uploaded'

/** Replaces whole texts wherever they stand, names of fields too: ids, paths and addresses of media. */
function replaceTexts<Value>(value: Value, replacements: ReadonlyMap<string, string>): Value {
  if (typeof value === 'string') return (replacements.get(value) ?? value) as Value
  if (Array.isArray(value)) return value.map((entry) => replaceTexts(entry, replacements)) as Value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, inner]) => [
      replacements.get(key) ?? key,
      replaceTexts(inner, replacements),
    ]),
  ) as Value
}

interface LocalCopy {
  uuid: string
  path: string
}

/** No later try would bring such a file, as it would where the cloud has had too many requests for now. */
const LASTING = /exceeds|leere Datei|HTTP 4(?!02|08|29)\d\d/

interface Place {
  projectPath: string
  /** The project in the cloud whose files these stay; null for a copy that will have files of its own there. */
  cloudId: string | null
}

/**
 * Loads one medium into a project; null when the cloud doesn't have it. Without a connection the whole project waits:
 * half of it would look like all there is.
 */
async function loadAsset({ projectPath, cloudId }: Place, asset: CloudAsset): Promise<LocalCopy | null> {
  if (!asset.remoteKey) return null
  const refusal = await checkCloudBudget({ downloadBytes: asset.sizeBytes })
  if (refusal) throw new Error(refusal)
  const address = await cloudFileUrl(asset.remoteKey)
  if (!address.success && address.error === CLOUD_LACKS_IT) return null
  const { data: source } = orThrow(address)
  const { download, assetAPI } = desktop()
  const extension = /\.[a-z0-9]+$/i.exec(asset.remoteKey)?.[0] ?? ''
  const name = `${crypto.randomUUID()}${extension}`
  const place = `${projectPath}/assets/media/${name}`
  const loaded = await download.urlToFile(source, place, projectPath, asset.sizeBytes)
  if (!loaded.success && LASTING.test(loaded.error)) return null
  const { path, size } = orThrow(loaded)
  await recordCloudUse({ downloadBytes: size })
  const imported = await assetAPI.import(projectPath, path, 'link')
  if (!imported.success) return null
  const { uuid, metadata } = imported
  // What has just come from there need not be sent back.
  if (cloudId)
    rememberUploaded(cloudId, uuid, {
      remoteKey: asset.remoteKey,
      contentHash: metadata.checksum ?? '',
      sizeBytes: metadata.size,
    })
  return { uuid, path }
}

/** The media of a project that this computer and the cloud had alike, by their place there. */
async function mediaHere({ projectPath, cloudId }: Place) {
  const listed = orThrow(await desktop().assetAPI.list(projectPath))
  const known = Object.entries(cloudId ? uploadedMedia(cloudId) : {})
  return new Map(
    known.flatMap(([uuid, file]): [string, LocalCopy & UploadedFile][] => {
      const asset = lookUp(listed.assets, uuid)
      if (!asset || (asset.checksum ?? '') !== file.contentHash) return []
      const path = asset.local_path ? `${projectPath}/${asset.local_path}` : asset.original_path
      return [[file.remoteKey, { ...file, uuid, path }]]
    }),
  )
}

/** Where one of both only links to the file, sizes tell whether another one has taken its place. */
const isStill = (copy: UploadedFile, { contentHash, sizeBytes }: CloudAsset) =>
  copy.contentHash && contentHash ? copy.contentHash === contentHash : copy.sizeBytes === sizeBytes

function replacementsFor(item: MediaItem | undefined, asset: CloudAsset, copy: LocalCopy) {
  const texts: [string | null | undefined, string][] = [
    [asset.assetId, copy.uuid],
    [item?.id, copy.uuid],
    [item?.path, copy.path],
    [item?.url, toLocalMediaUrl(copy.path)!],
  ]
  return texts.filter((entry): entry is [string, string] => Boolean(entry[0]))
}

/** What names the file alone, such as a cleaned voice, finds it by the name that it had. */
const withFilesNamed = <Saved>(saved: Saved, files: ReadonlyMap<string, string>): Saved =>
  withTexts(saved, (text) => {
    const file = withSlashes(filePathOf(text))
    const path = file.includes('/assets/') && files.get(file.slice(file.lastIndexOf('/') + 1))
    if (!path) return text
    return text.startsWith('local-media:') ? toLocalMediaUrl(path)! : path
  })

/**
 * Brings a state of the cloud into a project of this computer; answers what the cloud lacks of its media. They take their
 * time: what the project was until then can be kept right before it is replaced.
 */
export async function fetchInto(
  place: Place,
  manifest: CloudProjectManifest,
  keepFormer?: () => Promise<void>,
): Promise<string[]> {
  // Other computers get new versions of the program earlier or later than this one.
  const refusal = refusalOf(manifest.timelineJson)
  if (refusal) throw new Error(refusal)
  const timeline = migrated(manifest.timelineJson) as unknown as TimelineState
  const here = await mediaHere(place)
  const missing: CloudAsset[] = []
  const replacements = new Map<string, string>()
  const files = new Map<string, string>()
  for (const asset of manifest.assets) {
    const former = here.get(asset.remoteKey)
    const copy = former && isStill(former, asset) ? former : await loadAsset(place, asset)
    if (!copy) {
      missing.push(asset)
      continue
    }
    if (former && copy !== former)
      orThrow(await desktop().assetAPI.update(place.projectPath, former.uuid, { removed: true }))
    const item = timeline.media?.find(({ id }) => id === asset.assetId)
    if (!item) files.set(asset.originalName, copy.path)
    for (const [from, to] of replacementsFor(item, asset, copy)) replacements.set(from, to)
  }
  await keepFormer?.()
  const saved = withFilesNamed(replaceTexts(timeline, replacements), files)
  orThrow(await desktop().timelineAPI.save(place.projectPath, saved, true))
  // Whoever opens it next still hears of them.
  if (place.cloudId) rememberMissing(place.cloudId, missing)
  return missing.map(({ originalName }) => originalName)
}
