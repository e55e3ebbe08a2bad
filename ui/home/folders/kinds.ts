import type { ListedProjectFolder } from '@/common/project'

const KINDS: Record<string, string> = { series: 'Serie', style: 'Schnittstil' }

export const kindLabel = ({ kind }: Pick<ListedProjectFolder, 'kind'>): string => KINDS[kind ?? ''] ?? ''
