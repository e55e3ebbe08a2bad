/** What a slot shows of the file that it holds. */
export interface AttachmentSlotItem {
  fileName: string
  kind?: 'image' | 'video'
  state: 'optimizing' | 'ready' | 'error'
  thumbnailUrl?: string | null
  sourcePath?: string | null
  file?: File | null
  saved?: { id: string; kind?: string; name?: string } | null
  errorMessage?: string | null
}
