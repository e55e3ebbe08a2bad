import type { ListedProjectFolder } from '@/common/project'

export const KINDS = { series: 'Serie', style: 'Schnittstil' }

export const kindLabel = ({ kind }: Pick<ListedProjectFolder, 'kind'>): string =>
  KINDS[kind as keyof typeof KINDS] ?? ''
