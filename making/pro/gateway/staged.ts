/** The name under which the gateway holds a copy of a local file already; null when it has none. */
export const stagedBlobFor = (path: string | null | undefined): string | null =>
  (path && globalThis.desktopApi?.remote?.stagedBlob(path)) || null
