import type { LinkProgress } from '@/host/bridge'
import type { Slot } from '../../hook'

export interface LinkItem {
  id: number
  slot: Slot
  url: string
  status: string
  error: string | null
  /** It loads if the user insists. */
  isLong?: boolean
  /** Ends it, also while it waits. */
  stop: AbortController
}

export const linksIn = (text: string): string[] => text.split(/\s+/).filter(Boolean)

const PHASES: Readonly<Record<string, string>> = {
  install: 'Downloader wird eingerichtet…',
  update: 'Downloader wird aktualisiert, neuer Versuch…',
  download: 'Lädt',
  done: 'Fertig',
}

export function progressText({ phase, percent = 0 }: Pick<LinkProgress, 'phase' | 'percent'>): string {
  const text = PHASES[phase] ?? ''
  return phase === 'download' ? `${text} ${Math.round(percent)} %` : text
}

let items = 0
export const newLinkItem = (slot: Slot, url: string): LinkItem => ({
  id: ++items,
  slot,
  url,
  status: 'Wartet…',
  error: null,
  stop: new AbortController(),
})
