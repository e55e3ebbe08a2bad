import { pasted, searchable } from '@/common/basics'
import type { FileFilter, FolderEntry } from '@/common/dialogs'
import { compareNames } from '@/common/names'

export type SortKey = 'name' | 'size' | 'modifiedAt'

export function fitsFilter(name: string, filter?: FileFilter): boolean {
  if (!filter || filter.extensions.includes('*') || filter.extensions.length === 0) return true
  const lower = name.toLowerCase()
  return filter.extensions.some((extension) => lower.endsWith(`.${extension.toLowerCase()}`))
}

/** What the list shows: folders first, always all of them, then the files that fit. */
export function visibleEntries(
  entries: readonly FolderEntry[],
  view: { filter?: FileFilter; search: string; sortBy: SortKey; descending: boolean; foldersOnly: boolean },
): FolderEntry[] {
  const { filter, search, sortBy, descending, foldersOnly } = view
  const wanted = searchable(search.trim())
  const direction = descending ? -1 : 1
  return entries
    .filter(({ name, isFolder }) => isFolder || (!foldersOnly && fitsFilter(name, filter)))
    .filter(({ name }) => !wanted || searchable(name).includes(wanted))
    .sort((a, b) => {
      if (a.isFolder !== b.isFolder) return a.isFolder ? -1 : 1
      const order = sortBy === 'name' ? 0 : a[sortBy] - b[sortBy]
      return direction * (order || compareNames(a.name, b.name))
    })
}

/** The name with the ending of the chosen file type, unless it has a fitting one. */
export function withExtension(name: string, filter?: FileFilter): string {
  const trimmed = name.trim()
  const extension = filter?.extensions.find((candidate) => candidate !== '*')
  return !trimmed || !extension || fitsFilter(trimmed, filter) ? trimmed : `${trimmed}.${extension}`
}

/** How much of a proposed name is written anew: all but its ending, which may have two parts. Folders have none. */
export function stemLength(name: string, filter?: FileFilter): number {
  if (!filter) return name.length
  const ending = filter.extensions.find((candidate) => name.toLowerCase().endsWith(`.${candidate}`))
  const end = ending ? name.length - ending.length - 1 : name.lastIndexOf('.')
  return end > 0 ? end : name.length
}

/** Whether a typed text names a place of its own instead of something in the folder shown. */
export const isWholePath = (text: string): boolean => /^(~?[\\/]|~$|[a-z]:[\\/])/i.test(pasted(text))

export const joinPath = (folder: string, name: string): string => {
  const separator = folder.includes('\\') ? '\\' : '/'
  return folder.endsWith(separator) ? folder + name : folder + separator + name
}

/** The folders above a path, each with the path that leads there. */
export function pathSteps(path: string): { name: string; path: string }[] {
  const separator = path.includes('\\') ? '\\' : '/'
  const names = path.split(separator).filter(Boolean)
  const root = separator === '/' ? [{ name: '/', path: '/' }] : []
  return [
    ...root,
    ...names.map((name, i) => ({
      name,
      path:
        (separator === '/' ? '/' : '') +
        names.slice(0, i + 1).join(separator) +
        (i === 0 && root.length === 0 ? separator : ''),
    })),
  ]
}
