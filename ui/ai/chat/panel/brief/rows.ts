import type { AutoBrief } from '@/making/auto'

/** What each group of fields gets. */
export interface RowProps {
  brief: AutoBrief
  onChange: (change: Partial<AutoBrief>) => void
  disabled: boolean
}

/** A list's button stays in its column, however long its words are. */
export const CHOICE_CLASS = 'max-w-64 bg-transparent! pr-1! text-xs! text-muted not-disabled:hover:text-text'
