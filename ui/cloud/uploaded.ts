import type { CloudAsset } from './cloudApi'

export interface UploadedFile {
  remoteKey: string
  contentHash: string
  sizeBytes: number
}

const keyOf = (projectId: string) => `zq_cloud_media_${projectId}`
const missingKeyOf = (projectId: string) => `zq_cloud_missing_${projectId}`

function read<Value>(key: string, otherwise: Value): Value {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') ?? otherwise
  } catch {
    return otherwise
  }
}

function write(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value))
  } catch {
    // without room for it, files are sent again next time
  }
}

/** What this page knows to be in the store, by asset. */
export const uploadedMedia = (projectId: string) => read<Record<string, UploadedFile>>(keyOf(projectId), {})

/** Media of a project that did not come with it: the cloud's copy goes on naming them. */
export const missingMedia = (projectId: string) => read<CloudAsset[]>(missingKeyOf(projectId), [])

export function rememberMissing(projectId: string, assets: readonly CloudAsset[]): void {
  if (assets.length > 0) write(missingKeyOf(projectId), assets)
}

export function rememberUploaded(projectId: string, assetId: string, file: UploadedFile): void {
  const { remoteKey, contentHash, sizeBytes } = file
  write(keyOf(projectId), { ...uploadedMedia(projectId), [assetId]: { remoteKey, contentHash, sizeBytes } })
}

/** Linked files have no checksum; their size tells most changes. */
export const isSameContent = (a: UploadedFile | undefined, b: Omit<UploadedFile, 'remoteKey'>) =>
  a?.contentHash === b.contentHash && a.sizeBytes === b.sizeBytes
