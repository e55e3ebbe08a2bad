import { storedJson, storedList, storeJson } from '@/common/basics'
import type { CloudAsset } from './cloudApi'

export type UploadedFile = Pick<CloudAsset, 'remoteKey' | 'contentHash' | 'sizeBytes'>

const keyOf = (projectId: string) => `zq_cloud_media_${projectId}`
const missingKeyOf = (projectId: string) => `zq_cloud_missing_${projectId}`

/** What this page knows to be in the store, by asset; what it doesn't know is sent again. */
export const uploadedMedia = (projectId: string) =>
  storedJson<Record<string, UploadedFile>>(keyOf(projectId)) ?? {}

/** Media of a project that did not come with it: the cloud's copy goes on naming them. */
export const missingMedia = (projectId: string) => storedList<CloudAsset>(missingKeyOf(projectId))

export function rememberMissing(projectId: string, assets: readonly CloudAsset[]): void {
  if (assets.length > 0) storeJson(missingKeyOf(projectId), assets)
}

export function rememberUploaded(projectId: string, assetId: string, file: UploadedFile): void {
  const { remoteKey, contentHash, sizeBytes } = file
  storeJson(keyOf(projectId), {
    ...uploadedMedia(projectId),
    [assetId]: { remoteKey, contentHash, sizeBytes },
  })
}

/** Linked files have no checksum; their size tells most changes. */
export const isSameContent = (a: UploadedFile | undefined, b: Omit<UploadedFile, 'remoteKey'>) =>
  a?.contentHash === b.contentHash && a.sizeBytes === b.sizeBytes
