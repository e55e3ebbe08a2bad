import {
  collection,
  type DocumentSnapshot,
  doc,
  getDoc,
  getDocs,
  orderBy,
  query,
  runTransaction,
  serverTimestamp,
  type Timestamp,
} from 'firebase/firestore/lite'
import {
  deleteObject,
  getDownloadURL,
  getMetadata,
  listAll,
  ref,
  type StorageReference,
  uploadBytesResumable,
  uploadString,
} from 'firebase/storage'
import { isReachable } from '@/ui/shell/account'
import { checkCloudBudget, recordCloudUse } from './budget'
import { CLOUD_AWAY, cloudReason, NOT_AUTHENTICATED } from './inWords'
import { type CloudStores, cloudStores } from './stores'

type CloudAnswer<Data = undefined> =
  { success: true; data: Data } | { success: false; error: string; code?: 'LIMIT_REACHED' }

export interface CloudAsset {
  assetId: string
  contentHash: string
  /** Where the file lies in the store; empty while it isn't there. */
  remoteKey: string
  sizeBytes: number
  mimeType: string
  originalName: string
}

export interface CloudProjectManifest {
  projectId: string
  projectName: string
  revision: number
  updatedAt: number
  appVersion: string
  checksum: string
  timelineJson: Record<string, unknown>
  assets: CloudAsset[]
}

export interface CloudProjectSummary
  extends Pick<CloudProjectManifest, 'projectId' | 'projectName' | 'revision' | 'updatedAt'> {
  assetCount: number
  totalSize: number
  thumbnailUrl: string | null
  facts?: CloudProjectFacts
}

/** What a card shows of a project that only the cloud has; earlier versions left it out. */
export interface CloudProjectFacts {
  projectType?: 'video' | 'graphic'
  durationSeconds?: number
  resolution?: string
  fps?: number
}

interface CloudProjectDoc extends Omit<CloudProjectSummary, 'projectId' | 'updatedAt'> {
  updatedAt: Timestamp | null
  /** Somebody deletes it: a film may still go after another computer has saved. */
  isLeaving?: boolean
}

/** Its `revision` is another one than that of any state before. */
interface SyncRequest
  extends Pick<CloudProjectManifest, 'projectId' | 'revision' | 'projectName' | 'timelineJson' | 'assets'> {
  appVersion?: string
  thumbnailUrl?: string | null
  facts?: CloudProjectFacts
}

/** The traffic that the user allows is used up. */
class LimitReached extends Error {}

async function spend(use: Parameters<typeof checkCloudBudget>[0]) {
  const refusal = await checkCloudBudget(use)
  if (refusal) throw new LimitReached(refusal)
}

/** Runs with the stores of the signed-in user; what the cloud refuses becomes an answer. */
async function withStores<Data>(work: (stores: CloudStores) => Promise<Data>): Promise<CloudAnswer<Data>> {
  const stores = cloudStores()
  if (!stores) return { success: false, error: NOT_AUTHENTICATED }
  try {
    if (!(await isReachable(stores.servers))) return { success: false, error: CLOUD_AWAY }
    return { success: true, data: await work(stores) }
  } catch (error) {
    if (error instanceof LimitReached) return { success: false, error: error.message, code: 'LIMIT_REACHED' }
    console.warn('[cloud]', error)
    return { success: false, error: cloudReason(error) }
  }
}

const documentsOf = ({ documents, uid }: CloudStores) => collection(documents, `projects/${uid}/projects`)
const folderOf = ({ uid }: CloudStores, projectId: string) => `projects/${uid}/${projectId}`
const manifestOf = (stores: CloudStores, projectId: string) =>
  ref(stores.files, `${folderOf(stores, projectId)}/timeline.json`)

const listProjects = () =>
  withStores<{ projects: CloudProjectSummary[]; totalCount: number }>(async (stores) => {
    await spend({ readOps: 1 })
    const found = await getDocs(query(documentsOf(stores), orderBy('updatedAt', 'desc')))
    await recordCloudUse({ readOps: Math.max(1, found.size) })
    const projects = found.docs.map((entry) => {
      const data = entry.data() as Partial<CloudProjectDoc>
      return {
        projectId: entry.id,
        projectName: data.projectName || 'Untitled',
        revision: data.revision ?? 0,
        updatedAt: data.updatedAt?.toMillis() ?? Date.now(),
        assetCount: data.assetCount ?? 0,
        totalSize: data.totalSize ?? 0,
        thumbnailUrl: data.thumbnailUrl ?? null,
        facts: data.facts,
      }
    })
    return { projects, totalCount: projects.length }
  })

/** What the cloud has of one project; null when it has none. */
const stateOf = (projectId: string) =>
  withStores<{ revision: number; updatedAt: number } | null>(async (stores) => {
    await spend({ readOps: 1 })
    const found = await getDoc(doc(documentsOf(stores), projectId))
    await recordCloudUse({ readOps: 1 })
    const data = found.data() as Partial<CloudProjectDoc> | undefined
    return data ? { revision: data.revision ?? 0, updatedAt: data.updatedAt?.toMillis() ?? 0 } : null
  })

const getProject = (projectId: string) =>
  withStores<{ manifest: CloudProjectManifest }>(async (stores) => {
    await spend({ downloadBytes: 1 })
    const found = await getDoc(doc(documentsOf(stores), projectId))
    const response = await fetch(await getDownloadURL(manifestOf(stores, projectId)))
    // It is there: its address was found.
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    const text = await response.text()
    await recordCloudUse({ downloadBytes: text.length, readOps: 1 })
    const manifest: CloudProjectManifest = JSON.parse(text)
    // A save that broke off has changed the file alone; everybody else goes by the document.
    const { revision = manifest.revision } = (found.data() ?? {}) as Partial<CloudProjectDoc>
    return { manifest: { ...manifest, revision } }
  })

const syncProject = (request: SyncRequest) =>
  withStores<{ manifest: CloudProjectManifest; revision: number; isMixed: boolean }>(async (stores) => {
    const {
      projectId,
      revision,
      projectName,
      timelineJson,
      assets,
      appVersion = '1.0.0',
      thumbnailUrl = null,
      facts = {},
    } = request
    await spend({ uploadOps: 1, writeOps: 1 })
    const manifest: CloudProjectManifest = {
      projectId,
      projectName,
      revision,
      updatedAt: Date.now(),
      appVersion,
      checksum: '',
      timelineJson,
      assets,
    }
    const file = manifestOf(stores, projectId)
    const { metadata } = await uploadString(file, JSON.stringify(manifest), 'raw', {
      contentType: 'application/json',
    })
    await recordCloudUse({ uploadOps: 1 })
    const summary = {
      projectName,
      revision,
      updatedAt: serverTimestamp(),
      assetCount: assets.length,
      totalSize: assets.reduce((sum, { sizeBytes }) => sum + (sizeBytes || 0), 0),
      thumbnailUrl,
      facts,
      isLeaving: false,
    }
    const document = doc(documentsOf(stores), projectId)
    const wasLeaving = await runTransaction(stores.documents, async (transaction) => {
      const found = (await transaction.get(document)).data() as Partial<CloudProjectDoc> | undefined
      transaction.set(document, summary, { merge: true })
      return found?.isLeaving === true
    })
    await recordCloudUse({ readOps: 1, writeOps: 1 })
    // Another computer that saves or deletes the project at the same moment changes the file in between.
    const there = await unlessMissing(getMetadata(file))
    return { manifest, revision, isMixed: wasLeaving || there?.generation !== metadata.generation }
  })

const unlessMissing = <Answer>(answer: Promise<Answer>): Promise<Answer | null> =>
  answer.catch((error) => {
    if (/object-not-found$/.test(String(error?.code))) return null
    throw error
  })

const sizeOf = async (file: StorageReference) => (await unlessMissing(getMetadata(file)))?.size ?? 0

/** Gives the room back that a file took. */
async function removeFile(file: StorageReference, size: number): Promise<void> {
  await unlessMissing(deleteObject(file))
  if (size > 0) await recordCloudUse({ storedBytes: -size })
}

const mediaOf = (stores: CloudStores, projectId: string) =>
  listAll(ref(stores.files, `${folderOf(stores, projectId)}/media`)).then(({ items }) => items)

const listMedia = (projectId: string) =>
  withStores<ReadonlySet<string>>(async (stores) => {
    return new Set((await mediaOf(stores, projectId)).map(({ fullPath }) => fullPath))
  })

const removeMedia = (remoteKeys: readonly string[]) =>
  withStores(async ({ files }) => {
    for (const file of remoteKeys.map((key) => ref(files, key))) await removeFile(file, await sizeOf(file))
  })

/**
 * Deletes a project as long as it is the state that was deleted; what another computer has saved since then stays. Its
 * document goes last: by that a later try finds what is left.
 */
const deleteProject = (projectId: string, isDeleted: (revision: number) => boolean) =>
  withStores<{ livesOn: boolean }>(async (stores) => {
    const document = doc(documentsOf(stores), projectId)
    const isOther = async (found: DocumentSnapshot) => {
      await recordCloudUse({ readOps: 1 })
      return found.exists() && !isDeleted((found.data() as Partial<CloudProjectDoc>).revision ?? 0)
    }
    const livesOn = { livesOn: true }
    const isTaken = await runTransaction(stores.documents, async (transaction) => {
      const found = await transaction.get(document)
      if (await isOther(found)) return true
      if (found.exists()) transaction.update(document, { isLeaving: true })
      return false
    })
    if (isTaken) return livesOn
    await recordCloudUse({ writeOps: 1 })
    const media = await mediaOf(stores, projectId)
    const sizes = await Promise.all(media.map(sizeOf))
    const steps = [
      ...media.map((file, i) => () => removeFile(file, sizes[i]!)),
      () => unlessMissing(deleteObject(manifestOf(stores, projectId))),
    ]
    for (const remove of steps) {
      // Many films take a while, and somebody may go on with the project meanwhile.
      if (await isOther(await getDoc(document))) return livesOn
      await remove()
    }
    const isKept = await runTransaction(stores.documents, async (transaction) => {
      if (await isOther(await transaction.get(document))) return true
      transaction.delete(document)
      return false
    })
    if (isKept) return livesOn
    await recordCloudUse({ deleteOps: 1 })
    return { livesOn: false }
  })

/** All files below a folder, with those of its sub-folders. */
async function sizeBelow(folder: StorageReference): Promise<number> {
  const { items, prefixes } = await listAll(folder)
  const sizes = await Promise.all(
    items.map(async (file) => (await getMetadata(file).catch(() => null))?.size ?? 0),
  )
  let total = sizes.reduce((sum, size) => sum + size, 0)
  for (const inner of prefixes) total += await sizeBelow(inner)
  return total
}

const measureCloudStorage = () =>
  withStores<{ bytes: number }>(async ({ files, uid }) => {
    const bytes = await sizeBelow(ref(files, `projects/${uid}`))
    await globalThis.desktopApi?.usage.setStoredBytes(bytes)
    return { bytes }
  })

const uploadAsset = (
  assetKey: string,
  projectId: string,
  data: Blob,
  contentType: string,
  extension: string,
  onProgress: (percent: number) => void = () => {},
) =>
  withStores(async (stores) => {
    const file = ref(stores.files, `${folderOf(stores, projectId)}/media/${assetKey}.${extension}`)
    const upload = uploadBytesResumable(file, data, { contentType })
    upload.on('state_changed', ({ bytesTransferred, totalBytes }) =>
      onProgress(Math.round((bytesTransferred / (totalBytes || 1)) * 100)),
    )
    await upload
    const uploadUrl = await getDownloadURL(file)
    return { uploadUrl, remoteKey: file.fullPath, expiresAt: Date.now() + 3_600_000, alreadyExists: false }
  })

/** Whether a file lies where the signed-in user's do: two people may use one computer. */
export const isOwnFile = (remoteKey: string): boolean =>
  remoteKey.startsWith(`projects/${cloudStores()?.uid}/`)

/** The address from which a file of the store can be loaded. */
export const cloudFileUrl = (remoteKey: string): Promise<CloudAnswer<string>> =>
  withStores(({ files }) => getDownloadURL(ref(files, remoteKey)))

export const cloudApi = {
  listProjects,
  stateOf,
  getProject,
  syncProject,
  listMedia,
  removeMedia,
  deleteProject,
  measureCloudStorage,
  uploadAsset,
}
