import type { ListedProjectFolder } from '@/common/project'

const KINDS: Record<string, string> = { series: 'Serie', style: 'Schnittstil' }

export const kindLabel = ({ kind }: Pick<ListedProjectFolder, 'kind'>): string => KINDS[kind ?? ''] ?? ''

/** As names of folders may be written on every disk. */
export const cleanFolderName = (name: string): string =>
  name
    .replace(/[<>:"/\\|?*]+/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
