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

export interface AttachmentSlotProps {
  label: string
  hint?: string
  video: AttachmentSlotItem | null
  /** One file; all of them where the slot takes several. */
  onAttach: (files: File[]) => void
  onRetry?: () => void
  onRemove?: () => void
  accent?: 'cyan'
  multiple?: boolean
  compact?: boolean
  accept?: string
  disabled?: boolean
}
