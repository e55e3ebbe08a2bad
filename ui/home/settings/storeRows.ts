/*
 * Holds a table of settings with their labels and the control for each, and hands it out by group.
 * storeRowsOf turns a group's part of the table into a flat list, in the order written here, and
 * hasStoreRows tells whether the group is in the table.
 */
import type { EditorSettings, SettingsGroup } from '@/ui/settings'

/**
 * A boolean setting can only be a toggle. For other values a row picks between select and slider,
 * and the compiler accepts either.
 */
type Row<Value> = { label: string; description?: string } & (Value extends boolean
  ? { kind: 'toggle' }
  :
      | { kind: 'select'; options: readonly { value: string; label: string }[] }
      | { kind: 'slider'; min: number; max: number; step?: number; unit?: string })

type Rows = {
  [Group in SettingsGroup]?: { [Key in keyof EditorSettings[Group]]?: Row<EditorSettings[Group][Key]> }
}

/** The settings that take effect somewhere, by group; whoever reads another one adds its row. */
const STORE_ROWS: Rows = {
  general: {
    autoSave: {
      kind: 'toggle',
      label: 'Automatisch speichern',
      description: 'Sichert das offene Projekt, während du arbeitest.',
    },
    autoSaveInterval: {
      kind: 'slider',
      label: 'Abstand beim Speichern',
      min: 10,
      max: 600,
      step: 10,
      unit: ' s',
    },
  },
  appearance: {
    animationsEnabled: {
      kind: 'toggle',
      label: 'Animationen',
      description: 'Zeigt mit kurzen Bewegungen, wohin etwas geht.',
    },
  },
  accessibility: {
    highContrast: {
      kind: 'toggle',
      label: 'Hoher Kontrast',
      description: 'Hellere Texte und deutlichere Linien.',
    },
    reduceMotion: {
      kind: 'toggle',
      label: 'Bewegung reduzieren',
      description: 'Gilt auch, wenn dein System darum bittet.',
    },
  },
}

type AnyRow = Row<boolean> | Row<number>
interface StoreRow {
  path: string
  row: AnyRow
}

/**
 * A group without rows gives an empty list. The path joins group and key, so autoSave of general
 * becomes general.autoSave.
 */
export const storeRowsOf = (group: string): StoreRow[] =>
  Object.entries(STORE_ROWS[group as SettingsGroup] ?? {}).map(([key, row]) => ({
    path: `${group}.${key}`,
    row: row as AnyRow,
  }))

export const hasStoreRows = (group: string): boolean => group in STORE_ROWS
