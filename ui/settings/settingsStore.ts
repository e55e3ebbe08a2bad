import { DEFAULT_EDITOR_SETTINGS, type EditorSettings, type SettingsGroup } from './defaults'
import { parseShortcut, type ShortcutValue, sameShortcut, shortcutToString } from './shortcutGrammar'
import { DEFAULT_SHORTCUT_TABLE, LEGACY_DEFAULT_SHORTCUTS } from './shortcutTables'

const SETTINGS_KEY = 'editor_settings'
const SHORTCUTS_KEY = 'editor_shortcuts_v2'
const LEGACY_SHORTCUTS_KEY = 'editor_shortcuts'

export type ShortcutMap = Record<string, ShortcutValue>

export const DEFAULT_SHORTCUTS: Readonly<ShortcutMap> = Object.fromEntries(
  Object.entries(DEFAULT_SHORTCUT_TABLE).map(([id, text]) => [id, parseShortcut(text)]),
)

const CATEGORY_NAMES = {
  file: 'Datei',
  edit: 'Bearbeiten',
  timeline: 'Timeline',
  playback: 'Wiedergabe',
  view: 'Ansicht',
  tool: 'Werkzeuge',
  clip: 'Clips',
}

export type ShortcutCategories = Record<
  keyof typeof CATEGORY_NAMES,
  { name: string; actions: { id: string; shortcut: ShortcutValue; defaultShortcut: ShortcutValue }[] }
>

export interface SettingsEvents {
  change: { path: string; value: unknown }
  reset: string | null
  shortcutChange: { action: string; shortcut: ShortcutValue }
  shortcutsReset: undefined
  import: undefined
}

export interface SettingsExport {
  settings?: Partial<EditorSettings>
  shortcuts?: ShortcutMap
  exportedAt?: number
}

type Listener = { event: keyof SettingsEvents; callback: (payload: never) => void }
type Values = Record<string, unknown>

const FORBIDDEN = new Set(['__proto__', 'constructor', 'prototype'])
const defaults = (): EditorSettings => structuredClone(DEFAULT_EDITOR_SETTINGS)
const isRecord = (value: unknown): value is Values =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The entries that differ from the defaults; `legacy` also drops what an earlier release shipped. */
export function changedShortcuts(shortcuts: ShortcutMap, { legacy = false } = {}): ShortcutMap {
  return Object.fromEntries(
    Object.entries(shortcuts).filter(
      ([id, shortcut]) =>
        Object.hasOwn(DEFAULT_SHORTCUTS, id) &&
        !(legacy && sameShortcut(shortcut, LEGACY_DEFAULT_SHORTCUTS[id])) &&
        !sameShortcut(shortcut, DEFAULT_SHORTCUTS[id]),
    ),
  )
}

/** The user's preferences and key bindings, one instance a page, saved after every change. */
export class EditorSettingsStore {
  settings = defaults()
  shortcuts: ShortcutMap = { ...DEFAULT_SHORTCUTS }
  private listeners: Listener[] = []

  constructor() {
    this.load()
  }

  get(path: string): unknown {
    return path
      .split('.')
      .reduce<unknown>(
        (level, name) => (isRecord(level) && Object.hasOwn(level, name) ? level[name] : undefined),
        this.settings,
      )
  }

  set(path: string, value: unknown) {
    const names = path.split('.')
    const last = names.pop()!
    if ([...names, last].some((name) => FORBIDDEN.has(name))) return
    let level = this.settings as Values
    for (const name of names) {
      if (!isRecord(level[name])) level[name] = {}
      level = level[name] as Values
    }
    level[last] = value
    this.emit('change', { path, value })
    this.save()
  }

  reset(group: string | null = null) {
    const fresh = defaults()
    if (group) (this.settings as Values)[group] = fresh[group as SettingsGroup] ?? {}
    else this.settings = fresh
    this.emit('reset', group)
    this.save()
  }

  getShortcut = (id: string) => this.shortcuts[id]
  getAllShortcuts = (): ShortcutMap => ({ ...this.shortcuts })
  shortcutToString = shortcutToString

  setShortcut(id: string, shortcut: ShortcutValue) {
    this.shortcuts[id] = shortcut
    this.emit('shortcutChange', { action: id, shortcut })
    this.save()
  }

  resetShortcut(id: string) {
    const shortcut = DEFAULT_SHORTCUTS[id]
    if (shortcut) this.setShortcut(id, structuredClone(shortcut))
  }

  resetShortcuts() {
    this.shortcuts = { ...DEFAULT_SHORTCUTS }
    this.emit('shortcutsReset', undefined)
    this.save()
  }

  findConflict(shortcut: ShortcutValue, skipId: string | null = null) {
    const text = shortcutToString(shortcut)
    if (!text) return null
    const found = Object.entries(this.shortcuts).find(
      ([id, other]) => id !== skipId && shortcutToString(other) === text,
    )
    return found ? { action: found[0], shortcut: found[1] } : null
  }

  getShortcutsByCategory(): ShortcutCategories {
    const categories = Object.fromEntries(
      Object.entries(CATEGORY_NAMES).map(([key, name]) => [key, { name, actions: [] }]),
    ) as unknown as ShortcutCategories
    for (const [id, shortcut] of Object.entries(this.shortcuts)) {
      const category = categories[id.split('.')[0] as keyof ShortcutCategories]
      category?.actions.push({ id, shortcut, defaultShortcut: DEFAULT_SHORTCUTS[id] })
    }
    return categories
  }

  export(): Required<SettingsExport> {
    return { settings: this.settings, shortcuts: this.shortcuts, exportedAt: Date.now() }
  }

  import(data: SettingsExport) {
    if (isRecord(data.settings)) this.settings = { ...defaults(), ...data.settings }
    if (isRecord(data.shortcuts))
      this.shortcuts = { ...DEFAULT_SHORTCUTS, ...changedShortcuts(data.shortcuts as ShortcutMap) }
    this.emit('import', undefined)
    this.save()
  }

  on<Event extends keyof SettingsEvents>(event: Event, callback: (payload: SettingsEvents[Event]) => void) {
    const listener: Listener = { event, callback }
    this.listeners.push(listener)
    return () => {
      this.listeners = this.listeners.filter((other) => other !== listener)
    }
  }

  off<Event extends keyof SettingsEvents>(event: Event, callback: (payload: SettingsEvents[Event]) => void) {
    this.listeners = this.listeners.filter((other) => other.event !== event || other.callback !== callback)
  }

  emit<Event extends keyof SettingsEvents>(event: Event, payload: SettingsEvents[Event]) {
    for (const listener of this.listeners) if (listener.event === event) listener.callback(payload as never)
  }

  save() {
    try {
      localStorage.setItem(SETTINGS_KEY, JSON.stringify(this.settings))
      localStorage.setItem(SHORTCUTS_KEY, JSON.stringify(changedShortcuts(this.shortcuts)))
    } catch (error) {
      console.warn('Failed to save settings:', error)
    }
  }

  load() {
    try {
      const settings = localStorage.getItem(SETTINGS_KEY)
      if (settings) this.settings = { ...defaults(), ...JSON.parse(settings) }
      const shortcuts = localStorage.getItem(SHORTCUTS_KEY)
      const legacy = shortcuts === null ? localStorage.getItem(LEGACY_SHORTCUTS_KEY) : null
      const stored = shortcuts ?? legacy
      if (stored)
        this.shortcuts = {
          ...DEFAULT_SHORTCUTS,
          ...changedShortcuts(JSON.parse(stored), { legacy: shortcuts === null }),
        }
    } catch (error) {
      console.warn('Failed to load settings:', error)
    }
  }
}

export const editorSettings = new EditorSettingsStore()
