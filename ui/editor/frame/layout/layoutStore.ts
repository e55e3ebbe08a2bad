/*
 * Holds the current panel layout, the id of the active preset and the user's own presets, and
 * writes them to `localStorage`. On construction it migrates old data first, then lays the last
 * session's changes over the active preset. Later edits go through `change`, which replaces the
 * state and then persists it. Loading a preset therefore discards sizes that were changed but not
 * saved as a preset.
 */
import { attempt, storedJson, storeJson } from '@/common/basics'
import { createStore, type ReadableStore } from '@/common/store'
import type { LayoutRecord } from '@/ui/editor/state'
import { DEFAULT_LAYOUT_PRESETS, type LayoutPreset, STANDARD_PRESET_ID } from './presets'

const PRESETS_KEY = 'video-editor-layout-presets'
const ACTIVE_KEY = 'video-editor-active-preset'
const VERSION_KEY = 'video-editor-layout-version'
const CURRENT_KEY = 'video-editor-current-layout'
const VERSION = 10

interface LayoutState {
  currentLayout: LayoutRecord
  activePresetId: string
  customPresets: Record<string, LayoutPreset>
}

/** Layouts of an older version no longer fit the frame; the user's own presets stay. */
const migrate = (): boolean =>
  attempt(() => {
    // A missing version counts as 0, so a first start migrates too.
    if (Number(localStorage.getItem(VERSION_KEY) ?? 0) >= VERSION) return false
    localStorage.removeItem(ACTIVE_KEY)
    localStorage.setItem(VERSION_KEY, String(VERSION))
    return true
  }, false)

function readStored(): LayoutState {
  // Has to come before the reads below: it removes the stored active id and decides whether the
  // last layout may be used.
  const migrated = migrate()
  const customPresets = storedJson<Record<string, LayoutPreset>>(PRESETS_KEY) ?? {}
  const stored = migrated ? null : attempt(() => localStorage.getItem(ACTIVE_KEY))
  const activePresetId = stored ?? STANDARD_PRESET_ID
  // Built-in presets win over custom ones, and an id found in neither gets the standard layout.
  const preset =
    DEFAULT_LAYOUT_PRESETS[activePresetId] ??
    customPresets[activePresetId] ??
    DEFAULT_LAYOUT_PRESETS[STANDARD_PRESET_ID]!
  const last = migrated ? null : storedJson<{ presetId: string; layout?: LayoutRecord }>(CURRENT_KEY)
  // Changes count only for the preset they were made on. With 'editing' active, a stored right
  // width of 444 replaces its 320, while fields that were not stored keep the preset's value.
  const changed = last?.presetId === activePresetId ? last.layout : undefined
  return { activePresetId, customPresets, currentLayout: { ...preset.layout, ...changed } }
}

/** Sizes and visibility of the window's panels, kept for the next start. */
export class LayoutStore {
  private readonly state = createStore(readStored())
  /**
   * The same object as `state`, only typed for reading, so that writes go through `change` and get
   * persisted.
   */
  readonly store: ReadableStore<LayoutState> = this.state

  get currentLayout() {
    return this.state.get().currentLayout
  }
  get activePresetId() {
    return this.state.get().activePresetId
  }
  get allPresets(): Record<string, LayoutPreset> {
    return { ...DEFAULT_LAYOUT_PRESETS, ...this.state.get().customPresets }
  }

  /**
   * Built-in presets come first, the others by name in German order. `allPresets` is a fresh
   * object each time, so sorting leaves the state alone.
   */
  getPresetList = () =>
    Object.values(this.allPresets).sort(
      (a, b) =>
        Number(Boolean(b.isDefault)) - Number(Boolean(a.isDefault)) || a.name.localeCompare(b.name, 'de'),
    )

  loadPreset = (id: string): boolean => {
    const preset = this.allPresets[id]
    if (!preset) return false
    this.change({ activePresetId: id, currentLayout: { ...preset.layout } })
    return true
  }

  setActivePresetId = (id: string) => void this.loadPreset(id)
  resetToDefault = () => void this.loadPreset(STANDARD_PRESET_ID)

  savePreset = (name: string, icon = 'layout', dockTree?: unknown): string => {
    const id = `custom_${Date.now()}`
    // A copy of what is on screen now. Later `updateLayout` calls change the current layout but
    // not this preset.
    const preset: LayoutPreset = { id, name, icon, layout: { ...this.currentLayout } }
    if (dockTree) preset.dockTree = structuredClone(dockTree)
    this.change({
      activePresetId: id,
      customPresets: { ...this.state.get().customPresets, [id]: preset },
    })
    return id
  }

  /**
   * Edits the saved preset only; the current layout stays even if that preset is active. An
   * unknown id changes nothing and still answers true.
   */
  updatePreset = (id: string, updates: Partial<LayoutPreset>): boolean => {
    if (DEFAULT_LAYOUT_PRESETS[id]) {
      console.warn('Cannot update default presets')
      return false
    }
    const { customPresets } = this.state.get()
    const preset = customPresets[id]
    if (preset) {
      // Merged on its own, because spreading `updates` would replace the whole layout with the few
      // fields given.
      const layout = { ...preset.layout, ...updates.layout }
      this.change({ customPresets: { ...customPresets, [id]: { ...preset, ...updates, layout } } })
    }
    return true
  }

  deletePreset = (id: string): boolean => {
    if (DEFAULT_LAYOUT_PRESETS[id]) {
      console.warn('Cannot delete default presets')
      return false
    }
    const { [id]: _removed, ...customPresets } = this.state.get().customPresets
    this.change({ customPresets })
    // The active id must not point to a preset that is gone, so this follows the removal.
    if (this.activePresetId === id) this.resetToDefault()
    return true
  }

  updateLayout = (partial: LayoutRecord) =>
    this.change({ currentLayout: { ...this.currentLayout, ...partial } })

  private change(partial: Partial<LayoutState>) {
    // The state is set first because `persist` reads the current layout from it.
    this.state.set((current) => ({ ...current, ...partial }))
    this.persist(partial)
  }

  /**
   * The current layout is written on each change, presets and active id only when they were part
   * of it. Deleting the last preset passes an empty object, which is truthy and so still gets
   * written.
   */
  private persist({ customPresets, activePresetId }: Partial<LayoutState>) {
    const { activePresetId: presetId, currentLayout: layout } = this.state.get()
    // The layout of this session is not worth a message.
    storeJson(CURRENT_KEY, { presetId, layout })
    if (customPresets && !storeJson(PRESETS_KEY, customPresets))
      console.warn('Layout presets are not remembered')
    if (activePresetId) attempt(() => localStorage.setItem(ACTIVE_KEY, activePresetId))
  }
}
