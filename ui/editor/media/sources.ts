import { contributed, type MediaPanelTab } from '@/ui/editor/features'

/** The sources that the panel always has; further ones come with features. */
export const POOL = { id: 'importieren', label: 'Medien', icon: 'folder_open' }
export const EFFECTS = { id: 'effekte', label: 'Effekte', icon: 'auto_fix_high' }

/** What one needs every day comes first. */
export const GROUPS: readonly { id: MediaPanelTab['group']; heading: string }[] = [
  { id: undefined, heading: '' },
  { id: 'library', heading: 'Bibliothek' },
  { id: 'ai', heading: 'Mit KI erzeugen' },
]

/** What stands in the panel's list of sources, from top to bottom. */
export const mediaSources = (): string[] => {
  const further = contributed('mediaTabs')
  const named = GROUPS.flatMap(({ id }) => further.filter(({ group }) => group === id))
  return [POOL, EFFECTS, ...named].map(({ label }) => label)
}
