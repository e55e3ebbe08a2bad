export interface SavedReference {
  id: string
  name?: string
}

export interface BriefMixSource {
  kind: 'image' | 'video'
  name: string
  /** On disk: the file's own place or a copy. */
  sourcePath: string
  /** 0 when it is not known, like the length. */
  sizeBytes: number
  mimeType: string
  durationS: number
  /** The address it was fetched from. */
  sourceUrl?: string
  saved?: SavedReference
}

/** A file that is attached to a brief: for its look, or as footage. */
export interface ReferenceDescriptor extends BriefMixSource {
  thumbnailUrl: string | null
}

/** With the size of a video's pictures, where that is known. */
export interface ShapedReference extends ReferenceDescriptor {
  shape: { w: number; h: number } | null
}
