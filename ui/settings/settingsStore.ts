/*
 * Keeps preferences and key bindings in memory, mirrors them to `localStorage` and tells listeners
 * what changed. Settings are stored whole and laid over fresh defaults on loading; of the bindings
 * only those that differ from a command's own key are kept, so a new default reaches whoever left
 * the old one alone. Changes go to memory first, then to the listeners, then to storage, while
 * `load` tells nobody. The shared instance loads as soon as this module is imported.
 */
import { filterValues, isRecord, lookUp, mapValues, mayFail } from '@/common/basics'
import { DEFAULT_EDITOR_SETTINGS, type EditorSettings, type SettingsGroup } from './defaults'
import { meetOnKeyboard } from './keyboard'
import { defaultShortcut, keyedCommands, type ShortcutMap, shareKeys } from './shortcutDefaults'
import { type ShortcutValue, sameShortcut, shortcutToString } from './shortcutGrammar'
import { LEGACY_DEFAULT_SHORTCUTS } from './shortcutTables'

const SETTINGS_KEY = 'editor_settings'
const SHORTCUTS_KEY = 'editor_shortcuts_v2'
/**
 * Read only when the current key gives `null`, and never written here.
 */
const LEGACY_SHORTCUTS_KEY = 'editor_shortcuts'

/**
 * The part of a command's id before the first dot picks the category; ids with another one, such
 * as `source.setIn`, are left out of the grouped list.
 */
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

interface SettingsEvents {
  change: { path: string; value: unknown }
  reset: string | null
  shortcutChange: { action: string; shortcut: ShortcutValue }
  shortcutsReset: undefined
  import: undefined
}

interface SettingsExport {
  settings?: Partial<EditorSettings>
  shortcuts?: ShortcutMap
  exportedAt?: number
}

/**
 * `never` lets callbacks for different payloads share one list; `emit` compares the event before
 * it calls, which is what makes its cast hold.
 */
type Listener = { event: keyof SettingsEvents; callback: (payload: never) => void }
type Values = Record<string, unknown>

/**
 * In a path these would lead to what objects inherit instead of to a setting.
 */
const FORBIDDEN = new Set(['__proto__', 'constructor', 'prototype'])
/**
 * A new copy each time, because `set` writes into the groups and would otherwise change the
 * shipped defaults.
 */
const defaults = (): EditorSettings => structuredClone(DEFAULT_EDITOR_SETTINGS)

/** What can't be read counts as not there, and harms nothing else that is kept. */
const stored = (key: string): unknown =>
  mayFail('Failed to load settings:', () => JSON.parse(globalThis.localStorage?.getItem(key) ?? 'null'))

/** Groups grow: a setting that is newer than what was stored keeps its default. */
function mergedSettings(stored: unknown): EditorSettings {
  const merged = defaults() as unknown as Record<string, Values>
  if (!isRecord(stored)) return merged as unknown as EditorSettings
  // Only groups and names that the defaults know are taken, and only with the same `typeof`. A
  // default of `null` tells no type, so it accepts whatever was stored.
  for (const [group, values] of Object.entries(stored)) {
    const known = lookUp(merged, group)
    if (!known || !isRecord(values)) continue
    for (const [name, value] of Object.entries(values))
      if (Object.hasOwn(known, name) && (known[name] === null || typeof value === typeof known[name]))
        known[name] = value
  }
  return merged as unknown as EditorSettings
}

/** What an earlier release stored holds every key; only those that differ from what it shipped are the user's. */
const withoutLegacy = (shortcuts: ShortcutMap): ShortcutMap =>
  filterValues(shortcuts, (shortcut, id) => !sameShortcut(shortcut, LEGACY_DEFAULT_SHORTCUTS[id]))

/** The user's preferences and key bindings, one instance a page, saved after every change. */
export class EditorSettingsStore {
  /**
   * Writing into this directly neither tells listeners nor saves. A full reset, an import and
   * `load` put a new object here, so don't hold on to it.
   */
  settings = defaults()
  /** Only what the user changed; all else is the command's own key. */
  private changed: ShortcutMap = {}
  private listeners: Listener[] = []

  constructor() {
    this.load()
  }

  /**
   * Goes down one level per name; from the first level that is no record on, the result is
   * `undefined`.
   */
  get(path: string): unknown {
    return path
      .split('.')
      .reduce<unknown>((level, name) => (isRecord(level) ? lookUp(level, name) : undefined), this.settings)
  }

  /**
   * Checks neither name nor type: a setting that the defaults lack, or a value of another type, is
   * saved but dropped at the next load.
   */
  set(path: string, value: unknown) {
    const names = path.split('.')
    const last = names.pop()!
    if ([...names, last].some((name) => FORBIDDEN.has(name))) return
    let level = this.settings as Values
    for (const name of names) {
      // Missing levels are created, and a plain value in the way is replaced by a group.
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

  /**
   * Asks for the entry itself, since `??` would turn a `null`, a key taken away on purpose, back
   * into the default.
   */
  getShortcut = (id: string): ShortcutValue =>
    Object.hasOwn(this.changed, id) ? this.changed[id] : defaultShortcut(id)
  /**
   * Goes by the defined commands: a stored binding for an unknown id stays in `changed` without
   * showing up.
   */
  getAllShortcuts = (): ShortcutMap =>
    Object.fromEntries(keyedCommands().map(({ id }) => [id, this.getShortcut(id)]))
  shortcutToString = shortcutToString

  /**
   * Going back to the default deletes the entry, so the command follows later defaults again.
   * Conflicts aren't looked for here; `giveKeys` does that before it calls this.
   */
  setShortcut(id: string, shortcut: ShortcutValue) {
    if (sameShortcut(shortcut, defaultShortcut(id))) delete this.changed[id]
    else this.changed[id] = shortcut
    this.emit('shortcutChange', { action: id, shortcut })
    this.save()
  }

  resetShortcut(id: string) {
    this.setShortcut(id, defaultShortcut(id))
  }

  resetShortcuts() {
    this.changed = {}
    this.emit('shortcutsReset', undefined)
    this.save()
  }

  /** Who has these keys already, other than this command. */
  findConflict(shortcut: ShortcutValue, skipId: string | null = null) {
    // Without `skipId` commands of every scope count. Keys are compared by their place, so with a
    // German layout `Ö` is taken if `;` is.
    const found = Object.entries(this.getAllShortcuts()).find(
      ([id, other]) => id !== skipId && (!skipId || shareKeys(id, skipId)) && meetOnKeyboard(other, shortcut),
    )
    return found ? { action: found[0], shortcut: found[1] } : null
  }

  getShortcutsByCategory(): ShortcutCategories {
    const categories: ShortcutCategories = mapValues(CATEGORY_NAMES, (name) => ({ name, actions: [] }))
    for (const [id, shortcut] of Object.entries(this.getAllShortcuts())) {
      const category = categories[id.split('.')[0] as keyof ShortcutCategories]
      category?.actions.push({ id, shortcut, defaultShortcut: defaultShortcut(id) })
    }
    return categories
  }

  /**
   * Holds every command's current key, defaults included, and the live `settings` object, not a
   * copy.
   */
  export(): Required<SettingsExport> {
    return { settings: this.settings, shortcuts: this.getAllShortcuts(), exportedAt: Date.now() }
  }

  import(data: SettingsExport) {
    // Merged over the defaults, not over the current settings: what the file leaves out goes back
    // to its default. A missing part changes nothing.
    if (isRecord(data.settings)) this.settings = mergedSettings(data.settings)
    if (isRecord(data.shortcuts))
      this.changed = filterValues(data.shortcuts, (keys, id) => !sameShortcut(keys, defaultShortcut(id)))
    this.emit('import', undefined)
    this.save()
  }

  on<Event extends keyof SettingsEvents>(event: Event, callback: (payload: SettingsEvents[Event]) => void) {
    const listener: Listener = { event, callback }
    this.listeners.push(listener)
    // Removes just this registration, whereas `off` removes each one with the same event and
    // callback.
    return () => {
      this.listeners = this.listeners.filter((other) => other !== listener)
    }
  }

  off<Event extends keyof SettingsEvents>(event: Event, callback: (payload: SettingsEvents[Event]) => void) {
    this.listeners = this.listeners.filter((other) => other.event !== event || other.callback !== callback)
  }

  /**
   * Runs the callbacks at once, before the caller saves, so one that throws keeps the rest and the
   * saving from happening. Removal makes a new list, so a callback may unsubscribe during the loop
   * without another being skipped.
   */
  emit<Event extends keyof SettingsEvents>(event: Event, payload: SettingsEvents[Event]) {
    for (const listener of this.listeners) if (listener.event === event) listener.callback(payload as never)
  }

  /**
   * If the first write throws, the second isn't tried.
   */
  save() {
    mayFail('Failed to save settings:', () => {
      localStorage.setItem(SETTINGS_KEY, JSON.stringify(this.settings))
      localStorage.setItem(SHORTCUTS_KEY, JSON.stringify(this.changed))
    })
  }

  load() {
    this.settings = mergedSettings(stored(SETTINGS_KEY))
    const shortcuts = stored(SHORTCUTS_KEY)
    // `null` means that nothing was saved under the current key. An empty record, as after
    // `resetShortcuts`, doesn't count as that, so old bindings don't come back.
    const legacy = shortcuts === null ? stored(LEGACY_SHORTCUTS_KEY) : null
    if (isRecord(shortcuts)) this.changed = shortcuts as ShortcutMap
    else if (isRecord(legacy)) this.changed = withoutLegacy(legacy as ShortcutMap)
  }
}

export const editorSettings = new EditorSettingsStore()

/**
 * `||` also catches 0 and the `NaN` that a missing or unreadable rate gives.
 */
export const newProjectRate = () => Number(editorSettings.get('project.defaultFps')) || 30
