/** A file as it lies in the cloud's store. */
export interface UploadedFile {
  remoteKey: string
  contentHash: string
  sizeBytes: number
}

const keyOf = (projectId: string) => `zq_cloud_media_${projectId}`

/** What this page knows to be in the store, by asset. */
export function uploadedMedia(projectId: string): Record<string, UploadedFile> {
  try {
    return JSON.parse(localStorage.getItem(keyOf(projectId)) ?? '{}')
  } catch {
    return {}
  }
}

export function rememberUploaded(projectId: string, assetId: string, file: UploadedFile): void {
  const { remoteKey, contentHash, sizeBytes } = file
  const all = { ...uploadedMedia(projectId), [assetId]: { remoteKey, contentHash, sizeBytes } }
  try {
    localStorage.setItem(keyOf(projectId), JSON.stringify(all))
  } catch {
    // without room for it, the file is sent again next time
  }
}

/** Linked files have no checksum; their size tells most changes. */
export const isSameContent = (a: UploadedFile | undefined, b: Omit<UploadedFile, 'remoteKey'>) =>
  a?.contentHash === b.contentHash && a.sizeBytes === b.sizeBytes

/** For a project that another computer has deleted in the cloud, with its media. */
export const forgetUploaded = (projectId: string): void => localStorage.removeItem(keyOf(projectId))
