import { acceptedMediaKinds } from '@/making/chat/pieces'

/** The files that a slot takes, by the list that its file dialog has; files without a type pass. */
export function acceptedFiles(files: Iterable<File>, accept: string): File[] {
  const kinds = acceptedMediaKinds(accept)
  return [...files].filter(({ type }) => !type || kinds.some((kind) => type.startsWith(kind)))
}
