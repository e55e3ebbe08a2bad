/*
 * Keeps the one list of features that the editor is built from and answers what they contribute.
 * `registerFeatures` fills it; the other functions read it anew at each call, so they see only
 * what was registered before.
 */
import { registerCommands } from '@/ui/editor/commands'
import type { EditorFeature, EditorPanel, InspectorSection, MediaPanelTab, SidePanel } from './types'

interface Lists {
  panels: EditorPanel
  sections: InspectorSection
  mediaTabs: MediaPanelTab
}

const features: EditorFeature[] = []

/** Once, before the first editor opens. */
export function registerFeatures(added: readonly EditorFeature[]) {
  for (const feature of added) {
    // An id that is already there is skipped whole, so its commands aren't registered twice
    // either.
    if (features.some(({ id }) => id === feature.id)) continue
    features.push(feature)
    if (feature.commands) registerCommands(feature.commands)
  }
}

/**
 * In the order of registration; features without this kind add nothing.
 */
export const contributed = <Kind extends keyof Lists>(kind: Kind): Lists[Kind][] =>
  features.flatMap((feature) => (feature[kind] ?? []) as readonly Lists[Kind][])

export const panelsIn = (slot: EditorPanel['slot']) =>
  contributed('panels').filter((panel) => panel.slot === slot)

/** The tabs of the window's right panel, in their order. */
export const sidePanels = () =>
  contributed('panels')
    .filter((panel): panel is SidePanel => panel.slot === 'side')
    .sort((one, other) => one.place - other.place)

/**
 * Where two features offer the same dialog, the one registered later wins.
 */
export const editorDialogs = (): NonNullable<EditorFeature['dialogs']> =>
  Object.assign({}, ...features.map(({ dialogs }) => dialogs))

/** The features that take part in something: `featuresWith('dropOnLane')`. */
export const featuresWith = <Part extends keyof EditorFeature>(part: Part) =>
  features.filter((feature) => feature[part] !== undefined) as (EditorFeature &
    Required<Pick<EditorFeature, Part>>)[]
