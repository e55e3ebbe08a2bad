import { MAIN_COMPOSITION_ID } from './composition'
import { rootBin } from './defaults'
import type { EditorState } from './state'

type Defaults = { [Field in keyof EditorState]?: () => EditorState[Field] }

/** Saved beside the timeline's own fields; the host stores them untouched. Each default is made fresh. */
export const EXTENSION_DEFAULTS = {
  mediaBins: () => [rootBin()],
  smartBins: () => [],
  masterVolume: () => 100,
  projectNotes: () => '',
  sourceMarks: () => ({}),
  graphicDocument: () => null,
  backgroundLayers: () => [],
  essentialGraphics: () => [],
  masterTextStyles: () => [],
  reviewComments: () => [],
  transcripts: () => ({}),
} satisfies Defaults

type ExtensionField = keyof typeof EXTENSION_DEFAULTS

export const EXTENSION_PERSISTED_FIELDS = Object.keys(EXTENSION_DEFAULTS) as ExtensionField[]

export type EditorExtensions = Partial<Pick<EditorState, ExtensionField>> & {
  /** Nested compositions; the main one is the timeline itself. */
  compositions?: EditorState['compositions']
}

/** What a project saves under `editorExtensions`. */
export function collectExtensionFields(state: EditorState): EditorExtensions {
  const fields = EXTENSION_PERSISTED_FIELDS.filter((field) => state[field] !== undefined)
  const nested = state.compositions.filter((composition) => composition.id !== MAIN_COMPOSITION_ID)
  return {
    ...Object.fromEntries(fields.map((field) => [field, state[field]])),
    ...(nested.length && { compositions: nested }),
  }
}

/** Every field as saved, or its default where the project is older than the field. */
export function loadExtensionFields(
  saved: Partial<Record<ExtensionField, unknown>> | null | undefined,
): Required<Pick<EditorState, ExtensionField>> {
  const fields = EXTENSION_PERSISTED_FIELDS.map((field) => [
    field,
    saved?.[field] ?? EXTENSION_DEFAULTS[field](),
  ])
  return Object.fromEntries(fields)
}
