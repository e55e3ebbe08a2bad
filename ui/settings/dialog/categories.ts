/*
 * Defines the categories of the settings dialog, their order and the section each one adds to the
 * rows from the settings store. The full table is cut down once, when the module loads, to those
 * with something to show. The dialog draws its navigation from the result, and links in messages
 * find their category through it.
 */
import { type ComponentType, lazy } from 'react'
import { settingRowsOf } from '@/ui/settings'
import { cloudProject } from '@/ui/shell/account'
import { AboutSection } from './AboutSection'
import { AccountSection } from './AccountSection'
import { PerformanceSection } from './PerformanceSection'
import { ServiceKeysSection } from './ServiceKeysSection'
import { StockMediaSection } from './StockMediaSection'
import { UsageLimitsSection } from './UsageLimitsSection'

// It names the editor's commands, which the first page can do without.
const ShortcutsSection = lazy(async () => ({
  default: (await import('./ShortcutsSection')).ShortcutsSection,
}))

// It knows the generation server.
const AiSection = lazy(async () => ({ default: (await import('./AiSection')).AiSection }))

interface SettingsCategory {
  id: string
  name: string
  icon: string
  /** Beside or in place of the rows that the settings store has for this id. */
  Section?: ComponentType<{ onClose: () => void }>
}

/**
 * The order here is the order in the navigation. Conditions such as the one on desktopApi are
 * evaluated once at load, so the bridge must exist by then for the AI section to appear.
 */
const ALL_CATEGORIES: readonly SettingsCategory[] = [
  { id: 'account', name: 'Account', icon: 'user', Section: AccountSection },
  { id: 'general', name: 'Allgemein', icon: 'settings' },
  { id: 'ai', name: 'KI', icon: 'auto_awesome', Section: globalThis.desktopApi && AiSection },
  { id: 'stockmedia', name: 'Stock Medien', icon: 'video', Section: StockMediaSection },
  { id: 'appearance', name: 'Darstellung', icon: 'palette' },
  { id: 'timeline', name: 'Timeline', icon: 'timeline' },
  { id: 'preview', name: 'Vorschau', icon: 'video' },
  { id: 'playback', name: 'Wiedergabe', icon: 'play' },
  { id: 'export', name: 'Export', icon: 'export' },
  { id: 'audio', name: 'Audio', icon: 'audio' },
  { id: 'performance', name: 'Leistung', icon: 'memory', Section: PerformanceSection },
  { id: 'shortcuts', name: 'Tastaturkürzel', icon: 'keyboard', Section: ShortcutsSection },
  { id: 'apikeys', name: 'API-Schlüssel', icon: 'lock', Section: ServiceKeysSection },
  {
    id: 'usage',
    name: 'Nutzung & Limits',
    icon: 'savings',
    // It counts what the cloud costs.
    Section: cloudProject ? UsageLimitsSection : undefined,
  },
  { id: 'privacy', name: 'Datenschutz', icon: 'lock' },
  { id: 'accessibility', name: 'Barrierefreiheit', icon: 'accessibility' },
  { id: 'about', name: 'Über', icon: 'info', Section: AboutSection },
]

/**
 * A category stays if it has a section or at least one row in the store. Without a cloud project
 * the usage category has no section, so it then depends on store rows alone.
 */
export const SETTINGS_CATEGORIES = ALL_CATEGORIES.filter(
  ({ id, Section }) => Section || settingRowsOf(id).length > 0,
)

/**
 * The name shown to the user is also the search key: a message containing „in den Einstellungen
 * unter „KI““ gives the id ai. Renaming a category therefore means changing the messages that name
 * it. Categories that were filtered out are not found, so no link leads to them.
 */
export const categoryNamedIn = (message: string): string | undefined =>
  SETTINGS_CATEGORIES.find(({ name }) => message.includes(`in den Einstellungen unter „${name}“`))?.id
