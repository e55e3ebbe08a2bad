/*
 * Keeps the media records of a project: changes and removes them, finds the file to play and lists
 * them. Updates and removals run inside `changeIndex`, whose callback may run again on a fresh
 * index, so nothing is deleted from the disk in there; files go after the index is written.
 * Resolving and listing use `loadIndex` and correct what they return without saving it. Errors
 * become answers with `success: false` by way of `report`.
 */
import { randomUUID } from 'node:crypto'
import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { lookUp } from '@/common/basics'
import { isReading } from '@/common/media'
import type { AssetFacts, AssetFilter, AssetIndex, AssetRecord } from '@/common/project'
import type { Failure } from '@/common/results'
import type { Requests } from '@/host/bridge'
import { failed, isEqualOrUnder, isOwnPlace, isPlainFileName, mayFail, pathExists } from '@/host/ground'
import { assetSourcePath, readTraits } from '@/host/media'
import { refusalOfUse } from '../disk/inUse'
import { calculateChecksum } from './assetFile'
import { changeIndex, loadIndex } from './assetIndex'
import { importAsset } from './importAsset'
import { noteImport } from './imports'
import { removeMade } from './madeFiles'

export { changeIndex, loadIndex, saveIndex } from './assetIndex'
export { importAsset } from './importAsset'

/**
 * `report` compares an error's text with this one to tell an unknown uuid from a real failure, so
 * whoever throws it has to use the constant.
 */
const NOT_FOUND = 'Asset nicht gefunden'

export const linkExternalMedia = (projectPath: string, source: string, facts?: AssetFacts) =>
  importAsset(projectPath, source, 'link', facts)

export async function updateAsset(
  projectPath: string,
  uuid: string,
  updates: Partial<AssetRecord>,
): Promise<{ success: true; metadata: AssetRecord } | Failure> {
  try {
    // Reading a whole film for its checksum takes a while, so it happens before the index is
    // claimed and holds up no other change.
    const measured = updates.local_path ? await measureFile(projectPath, updates.local_path) : {}
    let old: string | null = null
    const metadata = await changeIndex(projectPath, (index) => {
      const record = lookUp(index.assets, uuid)
      if (!record) throw new Error(NOT_FOUND)
      if (updates.local_path && updates.local_path !== record.local_path) old = record.local_path
      // `old` stays null when the path is the same or the medium had no file in the project.
      // Spreading null adds nothing, so the proxy fields are kept then.
      const made = old && { proxy_available: false, proxy_path: null, proxy_status: 'pending' }
      if (old && isReading(old)) leaveReading(index, projectPath, record)
      // Later spreads win: a caller that passes its own `checksum` or `proxy_path` overrides what
      // was measured or reset.
      index.assets[uuid] = { ...record, ...made, ...measured, ...updates }
      return index.assets[uuid]
    })
    if (old && isPlainFileName(uuid))
      await mayFail('[AssetRegistry] Still in use:', () => removeMade(projectPath, uuid))
    return { success: true, metadata }
  } catch (error) {
    return report('updating asset', error)
  }
}

/** What a medium played until now may still be read, as by a film that is being made: it goes as a removed medium does. */
function leaveReading(index: AssetIndex, projectPath: string, record: AssetRecord) {
  const uuid = randomUUID()
  // The live record still names the display version. Were it named here too, `deleteFiles` would
  // take it along with the old reading.
  const made = { proxy_available: false, proxy_path: null, display_path: null }
  const original_path = join(projectPath, record.local_path!)
  index.assets[uuid] = { ...record, ...made, uuid, original_path, removed: true }
}

/** Another file in an asset's place has a size and a checksum of its own. */
async function measureFile(projectPath: string, localPath: string): Promise<Partial<AssetRecord>> {
  const path = join(projectPath, localPath)
  // An empty answer leaves size and checksum of the record as they were.
  if (!isEqualOrUnder(path, projectPath) || !(await pathExists(path))) return {}
  return { size: (await stat(path)).size, checksum: await calculateChecksum(path), container: null }
}

export async function removeAsset(
  projectPath: string,
  uuid: string,
  deleteFile = false,
): Promise<{ success: true } | Failure> {
  let forget = async () => {}
  try {
    // The note is taken before the record goes and dropped in `finally`, so it covers the time in
    // which files lie on the disk that no record names.
    if (deleteFile && isPlainFileName(uuid)) forget = await noteImport(projectPath, uuid)
    const { removed, isShared } = await changeIndex(projectPath, (index) => {
      const removed = lookUp(index.assets, uuid)
      if (!removed) throw new Error(NOT_FOUND)
      const refusal = deleteFile && removed.local_path && refusalOfUse(join(projectPath, removed.local_path))
      // Thrown before the record is deleted: the index is not written, and no file is touched.
      if (refusal) throw new Error(refusal.error)
      delete index.assets[uuid]
      // Built-in sounds are copied once and registered again and again.
      const isShared = Object.values(index.assets).some(({ local_path }) => local_path === removed.local_path)
      return { removed, isShared }
    })
    if (deleteFile) await deleteFiles(projectPath, removed, isShared)
    return { success: true }
  } catch (error) {
    return report('removing asset', error)
  } finally {
    await forget().catch(() => {})
  }
}

async function deleteFiles(projectPath: string, record: AssetRecord, isShared: boolean) {
  // The source of a linked medium is not in this list, as its `storage` is not internal; its proxy
  // and the other files made of it are.
  const files: [string, string | null | false][] = [
    ['file', !isShared && record.storage === 'internal' && record.local_path],
    ['proxy', record.proxy_available && record.proxy_path],
    ['display version', record.display_path],
    ['thumbnails', isPlainFileName(record.uuid) && `cache/thumbnails/${record.uuid}`],
    ['sound', isPlainFileName(record.uuid) && `.cache/conformed/${record.uuid}.wav`],
  ]
  for (const [name, path] of files) {
    if (!path) continue
    const target = join(projectPath, path)
    // Paths come from the index and may lead out of the project, as `../../Quellen/fremd.jpg` or a
    // symbolic link does.
    if (!(await isOwnPlace(target, projectPath))) continue
    // Thumbnails are a folder, hence `recursive`, and both kinds may not have been made yet, hence
    // `force`.
    const isRemade = name === 'thumbnails' || name === 'sound'
    await mayFail(`[AssetRegistry] Could not delete ${name}:`, () =>
      rm(target, { recursive: isRemade, force: isRemade }),
    )
  }
}

export async function resolveAssetPath(
  projectPath: string,
  uuid: string,
  useProxy = false,
): Promise<ReturnType<Requests['asset:resolve']>> {
  try {
    const metadata = lookUp((await loadIndex(projectPath)).assets, uuid)
    if (!metadata) return failed(NOT_FOUND)
    const proxy = useProxy && metadata.proxy_available && metadata.proxy_path
    // A proxy that is recorded but gone falls through to the original, which is answered with
    // `isProxy: false`.
    if (proxy && (await pathExists(join(projectPath, proxy))))
      return { success: true, path: join(projectPath, proxy), isProxy: true, metadata }
    const path =
      metadata.storage === 'internal' && metadata.local_path
        ? join(projectPath, metadata.local_path)
        : metadata.storage === 'external' && metadata.original_path
    if (!path) return failed('Asset ist nur als Proxy verfügbar')
    if (!(await pathExists(path))) return { ...failed('Asset-Datei nicht gefunden (offline)'), offline: true }
    return { success: true, path, isProxy: false, metadata }
  } catch (error) {
    return report('resolving asset path', error)
  }
}

/** People empty folders to get room: a light copy that is gone is none. */
async function withProxyAsItIs(projectPath: string, record: AssetRecord): Promise<AssetRecord> {
  const { proxy_available: isThere, proxy_path: path } = record
  if (!isThere || !path || (await pathExists(join(projectPath, path)))) return record
  return { ...record, proxy_available: false, proxy_path: null, proxy_status: 'pending' }
}

/** Recorders that were taken in before anybody asked how many microphones they had are heard like all others. */
async function withMicrophones(projectPath: string, record: AssetRecord): Promise<AssetRecord> {
  // A mono or stereo sound is passed on unread. Since the result is not saved, a recorder whose
  // traits stay null is read again at the next listing.
  if (record.type !== 'audio' || record.traits || !record.channels || record.channels < 3) return record
  const traits = await readTraits(assetSourcePath(projectPath, record)).catch(() => null)
  return { ...record, traits }
}

export async function listAssets(
  projectPath: string,
  { type, storage, proxyAvailable }: AssetFilter = {},
): Promise<ReturnType<Requests['asset:list']>> {
  try {
    const { assets } = await loadIndex(projectPath)
    const records = await Promise.all(
      Object.entries(assets).map(
        async ([uuid, record]) =>
          [uuid, await withMicrophones(projectPath, await withProxyAsItIs(projectPath, record))] as const,
      ),
    )
    // `false` is a filter of its own, so only a value that is no boolean counts as not asked.
    // Proxies are corrected before this, so a deleted one is found under `false`.
    const kept = records.filter(
      ([, record]) =>
        (!type || record.type === type) &&
        (!storage || record.storage === storage) &&
        (typeof proxyAvailable !== 'boolean' || record.proxy_available === proxyAvailable),
    )
    return { success: true, assets: Object.fromEntries(kept) }
  } catch (error) {
    return { ...report('listing assets', error), assets: {} }
  }
}

function report(doing: string, error: unknown): Failure {
  const answer = failed(error)
  if (answer.error !== NOT_FOUND) console.error(`[AssetRegistry] Error ${doing}:`, error)
  return answer
}
